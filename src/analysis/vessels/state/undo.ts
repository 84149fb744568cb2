/**
 * The way back from every change of the doctor's work. Each change is a step, also one that only adds something:
 * otherwise undoing an older step would take away what was added since.
 */

import type { ContourStroke } from '../core/contour.ts';
import type { VesselLine } from '../core/line.ts';
import type { RegionId } from '../core/names.ts';
import { current, state, storeLine, type VesselEntry, vesselEvents } from './state.ts';

/** The whole list as it was. Contours are corrected in place, but those strokes are undone before. */
export interface ListStep {
  kind: 'list';
  vessels: { vessel: VesselEntry; was: VesselEntry }[];
  cur: number;
  region: RegionId;
  /** Of a changed line: as it was, and the press or key that began to change it. */
  line?: VesselLine;
  gesture?: number;
}

export type UndoStep = ListStep | { kind: 'stroke'; vessel: VesselEntry; stroke: ContourStroke };

const MOST_STEPS = 40;

/** A drag changes the line at every move, and is one step. */
let gesture = 0;
for (const type of ['pointerdown', 'keydown'] as const) addEventListener(type, () => gesture++, true);

function addStep(step: UndoStep): void {
  state.undo = [...state.undo, step].slice(-MOST_STEPS);
  vesselEvents.emit('undo');
}

const listNow = (): ListStep => ({
  kind: 'list',
  vessels: state.vessels.map((vessel) => ({ vessel, was: { ...vessel, Q: [...vessel.Q], evar: { ...vessel.evar } } })),
  cur: state.cur,
  region: state.region,
});

/** Before anything in the list changes, but for the current line. */
export function rememberVessels(): void {
  storeLine();
  addStep(listNow());
}

export const rememberStroke = (stroke: ContourStroke): void => addStep({ kind: 'stroke', vessel: current(), stroke });

/** When the current line has changed already: `line` and `drawn` are what it was. Gives what it held before. */
export function rememberLine(
  line: VesselLine,
  drawn: Pick<VesselEntry, 'pts' | 'bridges'>,
): { line: VesselLine; was: VesselEntry } {
  const last = state.undo.at(-1);
  if (last?.kind === 'list' && last.line && last.gesture === gesture) {
    const { vessel, was } = last.vessels[last.cur]!;
    if (vessel === current()) return { line: last.line, was };
  }
  const step: ListStep = { ...listNow(), line, gesture };
  const { was } = step.vessels[step.cur]!;
  Object.assign(was, drawn);
  addStep(step);
  return { line, was };
}
