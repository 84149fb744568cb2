/** Who may take a press on an image: the first that wants it has it, so the order is the behaviour. */

import { app } from '../../display/app.ts';
import { use } from '../../kit/registry.ts';
import { curvePoints, perfusionArtery, vesselContour } from '../claimants/curve.ts';
import { editPoint } from '../claimants/editPoint.ts';
import { fusion } from '../claimants/fusion.ts';
import { menuOrTool } from '../claimants/menuOrTool.ts';
import { moveCatch } from '../claimants/moveCatch.ts';
import { moveCursorMark } from '../claimants/moveCursorMark.ts';
import { moveValueLabel } from '../claimants/moveValueLabel.ts';
import { orthoPlanes } from '../claimants/orthoPlanes.ts';
import { selectionFrame } from '../claimants/selectionFrame.ts';
import { pickUpOrDraw, viewingTool } from '../claimants/useTool.ts';
import { vertebraPlate, vertebraPoint } from '../claimants/vertebrae.ts';
import { type Claim, type Claimant, LEFT, MIDDLE, type Press, RIGHT } from './press.ts';

const CLAIMANTS: Record<number, readonly Claimant[]> = {
  [LEFT]: [
    placeMpr3dMark,
    moveCatch,
    letGoOfCatch,
    moveValueLabel,
    vertebraPlate,
    vertebraPoint,
    selectionFrame,
    orthoPlanes,
    fusion,
    perfusionArtery,
    vesselContour,
    curvePoints,
    editEllipsoid,
    editPoint,
    moveCursorMark,
    pickUpOrDraw,
    viewingTool,
  ],
  [MIDDLE]: [viewingTool],
  [RIGHT]: [menuOrTool],
};

export function claim(press: Press): Claim {
  for (const claimant of CLAIMANTS[press.button] ?? []) {
    const claimed = claimant(press);
    if (claimed) return claimed;
  }
  return null;
}

// These two come from parts of the program that may not be loaded.
function placeMpr3dMark(press: Press): Claim {
  return use('placeMpr3dMark')?.(press) ?? null;
}
function editEllipsoid(press: Press): Claim {
  return use('editEllipsoid')?.(press) ?? null;
}

/** Whoever takes the press from here on, it is not about all that a frame caught. */
function letGoOfCatch(): null {
  app.multi.clear();
  return null;
}
