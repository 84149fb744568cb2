/** How each kind of measuring tool takes a press. */
import type { MarkTool, OtherTool, RoiTool } from '../../measurements/shapes/tools.ts';
import type { Claim, Press } from '../press.ts';
import { placeMark } from './clicked.ts';
import { drawFreehand, drawShape } from './drawn.ts';
import { startGrow } from './grow.ts';
import { startGrow3d } from './grow3d.ts';
import { pickUp } from './pickUp.ts';
import { placePoint } from './pointByPoint.ts';

const STARTS: Record<MarkTool['kind'], (press: Press, tool: MarkTool) => Claim> = {
  drag: drawShape,
  multi: placePoint,
  free: drawFreehand,
  click: placeMark,
};

/**
 * Each entry matches a tool id, not a kind. Only `cross` is written out here: it locates on the
 * press and again for each motion that has a point.
 */
const OTHER_STARTS: Record<OtherTool['id'], (press: Press) => Claim> = {
  grow: startGrow,
  select: pickUp,
  cross({ viewport, point }) {
    viewport.locateAt(point);
    return { move: (motion) => motion.point && viewport.locateAt(motion.point) };
  },
};

/**
 * Tools without a shape are chosen by id. The `grow3d` check has to come before the kind lookup,
 * which would otherwise give it the start of its kind.
 */
export function roiMouseDown(press: Press, tool: RoiTool): Claim {
  if (!tool.shape) return OTHER_STARTS[tool.id](press);
  return tool.id === 'grow3d' ? startGrow3d(press) : STARTS[tool.kind](press, tool);
}
