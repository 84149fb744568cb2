import type { Rectangle } from '../types.ts';

/** The frame that the desktop draws above a window, which counts as outside it. */
const FRAME_HEIGHT = 32;
/** A new window lets the one behind it be seen. */
const STEP = 28;

const within = (value: number, least: number, most: number) => Math.round(Math.max(least, Math.min(value, most)));

/** No larger than the room, and wholly in it. */
export function fitInto(room: Rectangle, { x, y, ...wanted }: Rectangle): Rectangle {
  const size = { width: Math.min(wanted.width, room.width), height: Math.min(wanted.height, room.height) };
  return {
    x: within(x, room.x, room.x + room.width - size.width),
    y: within(y, room.y, room.y + room.height - size.height),
    ...size,
  };
}

/**
 * Where a window stands that nobody has placed: a step beside the one in front, else in the middle of the screen,
 * and no larger than that. A smaller one in front, such as the start window, would be covered anyway.
 */
export function newPlace(
  { width, height }: { width: number; height: number },
  screen: Rectangle,
  front: Rectangle | null,
): Rectangle {
  const room = { ...screen, y: screen.y + FRAME_HEIGHT, height: screen.height - FRAME_HEIGHT };
  const middle = { x: room.x + (room.width - width) / 2, y: room.y + (room.height - height) / 2 };
  const covers = front && front.width < Math.min(width, room.width) && front.height < Math.min(height, room.height);
  const corner = front && !covers ? { x: front.x + STEP, y: front.y + STEP } : middle;
  return fitInto(room, { ...corner, width, height });
}
