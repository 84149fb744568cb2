/** Who may take a press on an image: the first that wants it has it, so the order is the behaviour. */

import { app } from '../../display/app.ts';
import { editPoint } from '../claimants/editPoint.ts';
import { menuOrTool } from '../claimants/menuOrTool.ts';
import { moveCatch } from '../claimants/moveCatch.ts';
import { moveCursorMark } from '../claimants/moveCursorMark.ts';
import { moveValueLabel } from '../claimants/moveValueLabel.ts';
import { selectionFrame } from '../claimants/selectionFrame.ts';
import { pickUpOrDraw, viewingTool } from '../claimants/useTool.ts';
import { type Claim, type Claimant, LEFT, MIDDLE, type Press, RIGHT } from './press.ts';

/** Places of parts of the program that may not be loaded. */
type Place =
  'mpr3dMark' | 'vertebra' | 'orthoPlanes' | 'fusion' | 'perfusionArtery' | 'vesselContour' | 'curve' | 'ellipsoid';

const others = new Map<Place, Claimant>();

export function setClaimant(place: Place, claimant: Claimant): void {
  others.set(place, claimant);
}

const at =
  (place: Place): Claimant =>
  (press) =>
    others.get(place)?.(press) ?? null;

const CLAIMANTS: Record<number, readonly Claimant[]> = {
  [LEFT]: [
    at('mpr3dMark'),
    moveCatch,
    letGoOfCatch,
    moveValueLabel,
    at('vertebra'),
    selectionFrame,
    at('orthoPlanes'),
    at('fusion'),
    at('perfusionArtery'),
    at('vesselContour'),
    at('curve'),
    at('ellipsoid'),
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

/** Whoever takes the press from here on, it is not about all that a frame caught. */
function letGoOfCatch(): null {
  app.multi.clear();
  return null;
}
