/** Who may take a press on an image: the first that wants it has it, so the order is the behaviour. */

import { use } from '../../../kit/registry.ts';
import { app } from '../../display/app.ts';
import { isLoaded } from '../../display/pixels/pixelCache.ts';
import { type Claim, type Claimant, LEFT, MIDDLE, type Press, RIGHT } from '../press.ts';
import { editEllipsoid } from './editEllipsoid.ts';
import { editPoint } from './editPoint.ts';
import { fusion } from './fusion.ts';
import { menuOrTool } from './menuOrTool.ts';
import { moveCursorMark } from './moveCursorMark.ts';
import { moveSelection } from './moveSelection.ts';
import { moveValueLabel } from './moveValueLabel.ts';
import { orthoPlanes } from './orthoPlanes.ts';
import { perfusionArtery } from './perfusionArtery.ts';
import { selectionFrame } from './selectionFrame.ts';
import { pickUpOrDraw, viewingTool } from './useTool.ts';
import { vertebraPlate, vertebraPoint } from './vertebrae.ts';

const CLAIMANTS: Record<number, readonly Claimant[]> = {
  [LEFT]: [
    placeMpr3dMark,
    moveSelection,
    clearSelection,
    moveValueLabel,
    vertebraPlate,
    vertebraPoint,
    selectionFrame,
    orthoPlanes,
    fusion,
    perfusionArtery,
    curve,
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
  // Until its pixels have come, a slice can be looked for, but nothing may be marked on it.
  const claimants = isLoaded(press.image) || press.button === RIGHT ? CLAIMANTS[press.button] : [viewingTool];
  for (const claimant of claimants ?? []) {
    const claimed = claimant(press);
    if (claimed) return claimed;
  }
  return null;
}

// These come from parts of the program that may not be loaded.
function placeMpr3dMark(press: Press): Claim {
  return use('placeMpr3dMark')?.(press) ?? null;
}
function curve(press: Press): Claim {
  return use('claimCurve')?.(press) ?? null;
}

/** Whoever takes the press from here on, it is not about all that a frame caught. */
function clearSelection(): null {
  app.multi.clear();
  return null;
}
