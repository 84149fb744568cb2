import { markerAt } from '../cursor3d.ts';
import type { Claim, Press } from '../press.ts';

export const MARK_REACH = 12;

/** The mark of the 3D cursor is dragged to another place. */
export function moveCursorMark({ viewport, image, transform, tool, x, y }: Press): Claim {
  const mark = markerAt(image, transform, tool);
  if (!mark || Math.hypot(mark[0] - x, mark[1] - y) > MARK_REACH) return null;
  return { move: ({ point }) => point && viewport.locateAt(point) };
}
