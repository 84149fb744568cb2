/** A cine's view, phases and marks in the cardiac results store. */
import { isRecord } from '../../../../base/isRecord.ts';
import type { SaveOutcome } from '../../../../base/records/cardiac.ts';
import { VIEWS } from '../../series/longAxisCines.ts';
import type { LaxPhaseRecord, LongAxisCine } from '../../series/preparedCine.ts';
import type { Mask } from '../../shared/masks.ts';
import { keepStored, loadResult, saveResult } from '../../shared/storedResults.ts';
import type { Point } from '../../shared/view.ts';

/**
 * The order decides ties: where both phases name the same frame, a lookup with find gives 'ed'.
 */
export const PHASES = ['ed', 'es'] as const;
export type Phase = (typeof PHASES)[number];

/** A window that opens right after another closed must read what that one wrote last. */
let lastWrite: Promise<unknown> | undefined;

/** True once it is on disk. */
export function store({ key, nt, w, h, ph, view, guessed, edT, esT, esGuess }: LongAxisCine): Promise<SaveOutcome> {
  // Masks are gathered in one list and each phase keeps just their indexes. With both cavities in
  // diastole and only `lv` in systole, the indexes are 0 and 1, then 2. A cavity without a mask
  // gets no index.
  const labels: Mask[] = [];
  const entry = ({ lv, la, ...marks }: LaxPhaseRecord) => ({
    ...marks,
    ...(lv && { lv: labels.push(lv) - 1 }),
    ...(la && { la: labels.push(la) - 1 }),
  });
  const phases = { ed: entry(ph.ed), es: entry(ph.es) };
  // A guessed view is written as null, so that it does not come back later as a confirmed one.
  const record = { kind: 'lax', nt, w, h, labels, ph: phases, view: guessed ? null : view, edT, esT, esGuess };
  const written = saveResult(key, record);
  // Chained to the earlier writes, so waiting for the last one waits for them all, whichever cine
  // they belong to.
  lastWrite = Promise.all([lastWrite, written]).then(() => undefined);
  return written;
}

/**
 * Number.isFinite does not convert, so numbers stored as text are refused along with NaN and
 * infinity.
 */
const isPoint = (value: unknown): value is Point =>
  Array.isArray(value) && value.length === 2 && value.every(Number.isFinite);
const pointOf = (value: unknown) => (isPoint(value) ? value : null);

/**
 * Damaged or absent fields fall back one by one instead of failing the record. A `frac` that is
 * missing, zero or negative becomes 0.5.
 */
function marksOf(entry: Record<string, unknown>, maskAt: (index: unknown) => Mask | null): LaxPhaseRecord {
  return {
    ann: Array.isArray(entry.ann) ? entry.ann.filter(isPoint).slice(0, 2) : [],
    lv: maskAt(entry.lv),
    la: maskAt(entry.la),
    lvSeed: pointOf(entry.lvSeed),
    laSeed: pointOf(entry.laSeed),
    tv: pointOf(entry.tv),
    frac: Number(entry.frac) > 0 ? Number(entry.frac) : 0.5,
    lvEdited: !!entry.lvEdited,
    laEdited: !!entry.laEdited,
    laContourVersion: Number(entry.laContourVersion) || 0,
  };
}

/** False when something is stored and could not be read. */
export async function restore(cine: LongAxisCine): Promise<boolean> {
  await lastWrite;
  const { record, failed } = await loadResult(cine.key);
  if (!record) return !failed;
  // Frame numbers and masks fit only a cine of the same length and size, so a record that differs
  // in these is not applied.
  if (record.kind !== 'lax' || record.nt !== cine.nt || record.w !== cine.w || record.h !== cine.h) {
    keepStored(cine.key);
    return true;
  }
  // With 25 frames, 0 to 24 pass. Anything else, null included, leaves the cine's own phase in
  // place.
  const isFrame = (frame: unknown): frame is number =>
    Number.isInteger(frame) && Number(frame) >= 0 && Number(frame) < cine.nt;
  // A mask needs one value for each pixel; a missing index or a wrong length gives null, meaning
  // no contour.
  const maskAt = (index: unknown) => {
    const mask = typeof index === 'number' ? record.labels[index] : null;
    return mask?.length === cine.w * cine.h ? mask : null;
  };
  if (VIEWS.some(([view]) => view === record.view)) Object.assign(cine, { view: record.view, guessed: false });
  if (isFrame(record.edT)) cine.edT = record.edT;
  if (isFrame(record.esT)) cine.esT = record.esT;
  cine.esGuess = !!record.esGuess;
  // A phase without a stored entry keeps the marks that the cine already has.
  for (const phase of PHASES) {
    const entry = isRecord(record.ph) && record.ph[phase];
    if (isRecord(entry)) cine.ph[phase] = marksOf(entry, maskAt);
  }
  return true;
}
