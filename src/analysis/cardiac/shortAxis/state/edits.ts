/** Every change that the doctor makes to an analysis, and taking it back. */
import { applyRegion } from '../core/cellEdits.ts';
import { type Kind, putSlice, type Slice } from '../core/labels.ts';
import { alignedFrame, planRvEdit, type RvEdit, type RvEditPlan, rvRegions } from '../core/rvRegions.ts';
import { moveCrop } from '../enhancement/carryContours.ts';
import type { LgeSettings } from '../enhancement/settings.ts';
import {
  type Contours,
  frameKey,
  imageAt,
  type KeyPhases,
  leftOut,
  outlinedPhases,
  type PhaseBounds,
  sliceAt,
} from './analysis.ts';
import { goTo } from './frames.ts';
import { keyPhasesOf, results } from './functionResults.ts';
import { save } from './saving.ts';
import { type Frame, mayEdit, refresh, type Session, type Tool } from './session.ts';

const UNDO_STEPS = 30;

export const openSlice = (s: Session): Slice | undefined => sliceAt(s.a, s.t, s.z);

export function setTool(s: Session, tool: Tool): void {
  Object.assign(s, { tool, brush: 0, clicks: null, preview: null, ring: null });
  s.events.emit('hint', null);
  s.events.emit('controls');
}

/** Follows every edit. */
export function edited(s: Session): void {
  refresh(s);
  save(s);
}

/** Follows every decision. */
function decided(s: Session): void {
  refresh(s);
  save(s, true);
}

/** Comes before the first change of an edit. */
export function keepForUndo(s: Session, frames: readonly Frame[] = [s]): void {
  const slices = frames.map(({ t, z }) => ({ t, z, slice: sliceAt(s.a, t, z)! }));
  const { thresh, untouched } = s.a;
  // Contours that are as nobody had touched them count like that again.
  const entry = { t: s.t, z: s.z, slices, thresh: new Set(thresh), contours: { untouched } };
  s.undo = [...s.undo, entry].slice(-UNDO_STEPS);
  s.a.untouched = false;
  s.events.emit('controls');
}

/** After contours were replaced by others. `whole`: all of them, with what the doctor had decided on them. */
export function keepContours(s: Session, before: Contours, whole: boolean): void {
  if (!before.labels.some(Boolean)) return;
  // The drawings of late enhancement go with the grid, and stay.
  const { lge: _, ...all } = before;
  const { labels, range, auto, draft, untouched, thresh } = before;
  const contours = whole ? all : { labels, range, auto, draft, untouched };
  s.undo = [...s.undo, { t: s.t, z: s.z, slices: [], thresh, contours }].slice(-UNDO_STEPS);
}

/** Comes before a change of insertion points. */
export function keepDots(s: Session): void {
  const entry = { t: s.t, z: s.z, slices: [], thresh: s.a.thresh, contours: { ins: { ...s.a.ins } } };
  s.undo = [...s.undo, entry].slice(-UNDO_STEPS);
  s.events.emit('controls');
}

export type LgeDrawings = Pick<LgeSettings, 'roi' | 'exclude' | 'mvo'>;

/** The circles and outlines of late enhancement on the open slice; undefined takes them away. */
export function drawOnSlice(
  s: Session,
  changes: { [K in keyof LgeDrawings]?: LgeDrawings[K][string] | undefined },
): void {
  const lge = s.a.lge!;
  const { roi, exclude, mvo } = lge;
  s.undo = [...s.undo, { t: s.t, z: s.z, slices: [], thresh: s.a.thresh, drawings: { roi, exclude, mvo } }];
  s.undo = s.undo.slice(-UNDO_STEPS);
  for (const [name, drawing] of Object.entries(changes) as [keyof LgeDrawings, never][]) {
    const { [s.z]: _, ...others } = lge[name];
    Object.assign(lge, { [name]: drawing ? { ...others, [s.z]: drawing } : others });
  }
  s.events.emit('controls');
  edited(s);
}

export const putOpenSlice = (s: Session, slice: Slice): void => putSlice(s.a.labels[s.t]!, s.z, slice);

/** One whole edit of the open frame. */
export function replaceSlice(s: Session, slice: Slice, { byThreshold = false } = {}): void {
  keepForUndo(s);
  putOpenSlice(s, slice);
  if (byThreshold) s.a.thresh.add(frameKey(s.t, s.z));
  edited(s);
}

export function undo(s: Session): void {
  const entry = s.undo.at(-1);
  if (!entry || s.pressed || !mayEdit(s)) return;
  s.undo = s.undo.slice(0, -1);
  if (entry.contours?.crop) moveCrop(s.a, entry.contours.crop);
  Object.assign(s.a, entry.contours);
  Object.assign(s.a.lge ?? {}, entry.drawings);
  for (const { t, z, slice } of entry.slices) putSlice(s.a.labels[t]!, z, slice);
  s.a.thresh = entry.thresh;
  s.hotKind = null;
  s.events.emit('controls');
  edited(s);
  void goTo(s, entry);
}

export function deleteStructure(s: Session, kind: Kind): void {
  const slice = openSlice(s);
  if (!slice || s.pressed || !mayEdit(s)) return;
  s.hotKind = null;
  s.ring = null;
  replaceSlice(s, applyRegion(slice, kind, null));
}

/** The doctor's word on a slice, in the open phase or in every outlined one. The slice opens. */
export function setCounted(s: Session, z: number, on: boolean, every = false): void {
  if (!mayEdit(s)) return;
  for (const t of every ? outlinedPhases(s.a) : [s.t]) s.a.over[t] = new Map(s.a.over[t]).set(z, on);
  s.a.untouched = false;
  decided(s);
  void goTo(s, { z });
}

/** Without bounds the automatic ones hold again. */
export function setBounds(s: Session, t: number, bounds: PhaseBounds | undefined): void {
  if (!mayEdit(s)) return;
  if (bounds) s.a.bounds[t] = bounds;
  else delete s.a.bounds[t];
  s.a.untouched = false;
  decided(s);
}

/** Fixes diastole and systole at the largest and the smallest volume. */
export function lockByVolume({ a }: Session): void {
  a.lock = null;
  a.lock = keyPhasesOf(results(a)!);
}

export type PhaseChoice = keyof KeyPhases | 'auto';

export function setPhase(s: Session, what: PhaseChoice, t = s.t): void {
  if (!mayEdit(s)) return;
  if (!s.res) {
    s.note('Сначала обведите контуры: диастолу и систолу назначают среди обведённых фаз.');
    return;
  }
  if (what !== 'auto' && !s.a.labels[t]) {
    s.note(
      `Фаза ${t + 1} не обведена: обведите её («Обвести автоматически» ▾ → «Текущая фаза») и назначьте снова.`,
      true,
    );
    return;
  }
  const chosen = { ed: { ed: t, rved: t }, es: { es: t, rves: t }, rved: { rved: t }, rves: { rves: t } };
  if (what === 'auto') lockByVolume(s);
  else s.a.lock = { ...keyPhasesOf(s.res), ...chosen[what], manual: true };
  decided(s);
}

export function planRv({ a, t, z }: Session, choice: Pick<RvEdit, 'seed' | 'mode' | 'scope'>): RvEditPlan {
  return planRvEdit({
    ...{ ...choice, t, z, nt: a.nt, nz: a.nz },
    regionsAt: (phase, slice) =>
      a.labels[phase] && !leftOut(a, phase, slice) ? rvRegions(sliceAt(a, phase, slice)!) : [],
    isAligned(phase, slice) {
      const [reference, candidate] = [imageAt(a, t, z), imageAt(a, phase, slice)];
      return !!reference && !!candidate && alignedFrame(reference, candidate, slice - z, a.spacing);
    },
  });
}

/** One undo takes all its frames back. */
export function applyRvPlan(s: Session, { frames }: RvEditPlan): void {
  keepForUndo(s, frames);
  for (const { t, z, cells } of frames) {
    const slice = sliceAt(s.a, t, z)!.slice();
    for (const cell of cells) slice[cell] = 0;
    putSlice(s.a.labels[t]!, z, slice);
  }
  s.hotKind = null;
  edited(s);
}
