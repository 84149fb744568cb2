/** The doctor's work on a plane, in the results store and, for when that fails, in the page's memory. */
import * as v from 'valibot';
import type { CardiacRecord, SaveOutcome } from '../../../../base/records/cardiac.ts';
import { keepStored, loadResult, saveResult } from '../../shared/storedResults.ts';
import { type FlowPlane, type PlaneWork, prepare } from './planes.ts';
import { type FlowVessel, VESSEL_IDS } from './vessels.ts';

const number = v.pipe(v.number(), v.finite());
const phases = v.fallback(v.array(number), () => []);

const storedVessel = v.object({
  id: v.picklist(VESSEL_IDS),
  kind: v.picklist(['thr', 'circle']),
  seed: v.tuple([number, number]),
  r: v.optional(number),
  t0: v.fallback(number, 0),
  frac: v.optional(number),
  kept: phases,
  edited: phases,
  flip: v.fallback(v.boolean(), false),
  /** For each phase its mask's place in `labels`. */
  masks: v.array(number),
});

const storedPlane = v.object({
  kind: v.literal('flow'),
  nt: number,
  w: number,
  h: number,
  vessels: v.array(v.unknown()),
  vencTyped: v.fallback(number, 0),
  bgRoi: v.fallback(v.nullable(v.object({ x: number, y: number, r: v.pipe(number, v.gtValue(0)) })), null),
  range: v.fallback(v.nullable(v.tuple([number, number])), null),
});

/** By the planes' keys: work whose last save has not reached the disk. */
const unsaved = new Map<string, PlaneWork>();

function recordOf({ nt, w, h, vessels, vencTyped, bgRoi, range }: FlowPlane): CardiacRecord {
  const labels = [...new Set(vessels.flatMap(({ masks }) => masks))];
  const entries = vessels.map(({ res: _, masks, ...vessel }) => ({
    ...vessel,
    masks: masks.map((mask) => labels.indexOf(mask)),
  }));
  return { kind: 'flow', nt, w, h, labels, vessels: entries, vencTyped, bgRoi, range };
}

/** Null for a record that is not of this plane. A vessel that is damaged is left out, and `whole` is false. */
function workOf(record: CardiacRecord, { nt, w, h }: FlowPlane): { work: PlaneWork; whole: boolean } | null {
  const { success, output } = v.safeParse(storedPlane, record);
  if (!success || output.nt !== nt || output.w !== w || output.h !== h) return null;
  const vessels = output.vessels.flatMap((entry): FlowVessel[] => {
    const parsed = v.safeParse(storedVessel, entry);
    if (!parsed.success) return [];
    const masks = parsed.output.masks.flatMap((index) => {
      const mask = record.labels[index];
      return mask?.length === w * h ? [mask] : [];
    });
    const sound = masks.length === nt && parsed.output.masks.length === nt && masks[parsed.output.t0];
    return sound ? [{ ...parsed.output, masks }] : [];
  });
  const { vencTyped, bgRoi, range } = output;
  const fits = range && range[0] >= 0 && range[0] < range[1] && range[1] < nt;
  const work = { vessels, vencTyped: Math.max(0, vencTyped), bgRoi, range: fits ? range : null };
  return { work, whole: vessels.length === output.vessels.length };
}

/** True once it is on disk. */
export async function store(plane: FlowPlane): Promise<SaveOutcome> {
  const { key, vessels, vencTyped, bgRoi, range } = plane;
  const work = { vessels, vencTyped, bgRoi, range };
  unsaved.set(key, work);
  const saved = await saveResult(key, recordOf(plane));
  // What another window has saved since is what the next opening should show.
  if (saved && unsaved.get(key) === work) unsaved.delete(key);
  return saved;
}

/** `saved` is the time of the record that gave outlines, else 0; `failed` says that stored work could not be taken. */
export async function restore(plane: FlowPlane): Promise<{ saved: number; failed: boolean }> {
  const inMemory = unsaved.get(plane.key);
  if (inMemory) {
    take(plane, inMemory);
    return { saved: 0, failed: false };
  }
  const { record, failed } = await loadResult(plane.key);
  if (!record) return { saved: 0, failed };
  const read = workOf(record, plane);
  if (!read?.whole) keepStored(plane.key);
  if (read) take(plane, read.work);
  return { saved: plane.vessels.length ? record.saved : 0, failed: !read?.whole };
}

function take(plane: FlowPlane, work: PlaneWork): void {
  // Where the files state their velocities, the VENC can't be typed either.
  const vencTyped = !plane.scale || plane.scale.rule === 'range' ? work.vencTyped : 0;
  Object.assign(plane, work, { vencTyped });
  if (vencTyped) prepare(plane);
}
