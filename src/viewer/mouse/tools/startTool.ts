/** How each kind of measuring tool takes a press. */
import type { RoiTool, RoiToolKind } from '../../measurements/shapes/tools.ts';
import type { Claim, Press } from '../press.ts';
import { placeMark } from './clicked.ts';
import { drawFreehand, drawShape } from './drawn.ts';
import { startGrow } from './grow.ts';
import { startGrow3d } from './grow3d.ts';
import { pickUp } from './pickUp.ts';
import { placePoint } from './pointByPoint.ts';

const STARTS: Record<RoiToolKind, (press: Press, tool: RoiTool) => Claim> = {
  drag: drawShape,
  multi: placePoint,
  free: drawFreehand,
  click: placeMark,
  select: pickUp,
  cross({ viewport, point }) {
    viewport.locateAt(point);
    return { move: (motion) => motion.point && viewport.locateAt(motion.point) };
  },
};

/** Tools that don't draw the shape their kind does. */
const OWN_STARTS: Partial<Record<RoiTool['id'], (press: Press) => Claim>> = {
  grow: startGrow,
  grow3d: startGrow3d,
};

export function roiMouseDown(press: Press, tool: RoiTool): Claim {
  return (OWN_STARTS[tool.id] ?? STARTS[tool.kind])(press, tool);
}
