import type { Rectangle } from '../types.ts';

/** The frame that the desktop draws above a window, which counts as outside it. */
const FRAME_HEIGHT = 32;
/** A new window lets the one behind it be seen. */
const STEP = 28;

const within = (value: number, least: number, most: number) => Math.round(Math.max(least, Math.min(value, most)));

/**
 * Where a window stands that nobody has placed: a step beside the one in front, else in the middle of the screen,
 * and no larger than that. A smaller one in front, such as the start window, would be covered anyway.
 */
export function newPlace(
  size: { width: number; height: number },
  { x, y, width, height }: Rectangle,
  front: Rectangle | null,
): Rectangle {
  const top = y + FRAME_HEIGHT;
  const own = { width: Math.min(size.width, width), height: Math.min(size.height, height - FRAME_HEIGHT) };
  const beside = front && (front.width >= own.width || front.height >= own.height) ? front : null;
  const [right, bottom] = [x + width - own.width, y + height - own.height];
  return {
    x: within(beside ? beside.x + STEP : (x + right) / 2, x, right),
    y: within(beside ? beside.y + STEP : (top + bottom) / 2, top, bottom),
    ...own,
  };
}
