/** The angiography window's state. */
import type { PhaseList } from '../../base/records/series.ts';
import { app } from '../../viewer/display/app.ts';
import type { SaveState } from '../derivedMaps/saveButton.ts';
import type { AngioMaps, PhaseMip } from './calculations.ts';

interface AngioState extends SaveState {
  /** Indices of the phase in the single viewport, and of those in the two compared. */
  phase: number;
  left: number;
  right: number;
  /** A suggestion: where the arteries are first at their brightest. */
  peak?: number;
  mips?: PhaseMip[];
  maps?: AngioMaps;
  cine?: ReturnType<typeof setInterval>;
}

export const state: AngioState = { phase: 0, left: 0, right: 0, saved: false, saving: false };

export const toolPhases = (): PhaseList | undefined => app.toolSeries?.phases;
