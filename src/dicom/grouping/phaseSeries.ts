/** Phases that the scanner stored as series of their own, one under the name of the other. */
import { distance } from '../../base/geometry/vectors.ts';
import type { ImageRecord } from '../../base/records/images.ts';
import type { PhaseList, SeriesRecord } from '../../base/records/series.ts';
import { joined, phaseLabel, UNFINISHED } from './labels.ts';
import { groupBy, upperMedian } from './lists.ts';
import { arePhases, beginsNative, linkPhases, wasStopped } from './phases.ts';
import { pastMidnight, phaseTimes, startOf } from './phaseTimes.ts';
import { planeKey } from './planes.ts';
import { isSavedSubtraction } from './savedSubtractions.ts';

/** "Ph3/t1_fl3d" and "ph3:SUB:…" */
const PHASE = /\bph(\d+)\/|^ph(\d+):/i;
const SUBTRACTION = /(^|[_\s])subtr?([_\s]|$)/i;
/** GE names a subtraction by the examination, series and image numbers of both its sources. */
const IMAGE_NUMBERS = /^\(\d+\/(\d+)\/\d+\)\s*-\s*\(\d+\/\d+\/\d+\)$/;

/** Only so many repeats under one name are a dynamic. */
const FEWEST_REPEATS = 3;
/** Its longest step against the others. */
const MOST_UNEVEN = 2.5;
/** Millimetres within which two images are one slice. */
const SAME_PLACE = 0.5;

/** Gives subtractions the name of the series that they were made from. */
export function nameSubtractions(list: SeriesRecord[]): void {
  for (const record of list) {
    const number = IMAGE_NUMBERS.exec(record.desc.trim())?.[1];
    if (number === undefined) continue;
    const source = list.find((other) => other.number === Number(number));
    record.desc = `Субтракция: ${source ? withoutPhase(source) : `серия ${number}`}`;
  }
}

function withoutPhase({ desc }: SeriesRecord): string {
  return desc.replace(PHASE, '');
}

/** 0 for a series without one: the phase before contrast. */
function phaseNumber({ desc }: SeriesRecord): number {
  const match = PHASE.exec(desc);
  return Number(match?.[1] ?? match?.[2] ?? 0);
}

const temporalPosition = ({ images }: SeriesRecord): number => images[0]!.temporalPosition ?? 0;

/** A stack that nothing has linked yet. */
export function isLoose(record: SeriesRecord): boolean {
  const { phases, bGroup, echoGroup, localizer, images } = record;
  return !phases && !bGroup && !echoGroup && !localizer && images.length > 1 && !isSavedSubtraction(record);
}

export function joinPhaseSeries(list: SeriesRecord[]): void {
  // A projection of each phase is no phase.
  const candidates = list.filter(
    (record) => record.modality !== 'CT' && isLoose(record) && !record.images[0]!.imageType.includes('PROJECTION'),
  );
  for (const repeats of groupBy(candidates, withoutPhase).values()) for (const run of runsOf(repeats)) joinCourse(run);
}

/** A dynamic that was taken again under the same name: it starts anew with its numbers, or after a long pause. */
function runsOf(repeats: SeriesRecord[]): SeriesRecord[][] {
  const inOrder = repeats.toSorted((a, b) => a.number - b.number);
  const places = inOrder.map((record) => phaseNumber(record) || temporalPosition(record));
  const starts = inOrder.map(startOf);
  const different = new Set(places).size;
  let begins = (i: number) => places[i]! <= places[i - 1]!;
  if (different === 1) {
    if (starts.includes(undefined)) return [repeats];
    const course = pastMidnight(starts as number[]);
    const pause = MOST_UNEVEN * upperMedian(course.slice(1).map((start, i) => start - course[i]!));
    begins = (i) => course[i]! - course[i - 1]! > pause;
  } else if (different === places.length) return [repeats];
  const runs: SeriesRecord[][] = [];
  for (const [i, record] of inOrder.entries())
    if (i === 0 || begins(i)) runs.push([record]);
    else runs.at(-1)!.push(record);
  // A phase before contrast is followed by a pause as well.
  return runs.every(({ length }) => length >= FEWEST_REPEATS) ? runs : [repeats];
}

function joinCourse(phases: PhaseList): void {
  phases.sort(
    (a, b) => phaseNumber(a) - phaseNumber(b) || temporalPosition(a) - temporalPosition(b) || a.number - b.number,
  );
  const unfinished = wasStopped(phases.map(({ images }) => images.length)) ? phases.pop() : undefined;
  if (phases.length < 2 || !sameStack(phases)) return;
  const byType = phases.every(({ images }) => images[0]!.imageType.includes('SUBTRACT'));
  if (!byType && !phases.some(phaseNumber) && !sameVolumeOverTime(phases)) return;
  const subtraction = byType || phases.every(({ desc }) => SUBTRACTION.test(desc));
  const isNative = !subtraction && beginsNative(phases.map(({ images }) => images[0]));
  linkPhases(phases, phaseTimes(phases, isNative), subtraction);
  phases.forEach((phase, i) => {
    phase.desc = joined(withoutPhase(phase), phaseLabel(i, phases.length, isNative));
  });
  if (!unfinished) return;
  unfinished.desc = joined(withoutPhase(unfinished), UNFINISHED);
  phases.unfinished = unfinished;
}

/** The same slices in one plane. A phase may lack a few of them. */
function sameStack(phases: SeriesRecord[]): boolean {
  const fullest = fullestOf(phases);
  const plane = planeKey(fullest[0]!);
  const sizes = phases.map(({ images }) => images.length);
  if (new Set(sizes).size > 1 && !arePhases(sizes)) return false;
  return phases.every(
    ({ images }) =>
      planeKey(images[0]!) === plane &&
      (images.length === fullest.length || images.every((image) => isIn(fullest, image))),
  );
}

const fullestOf = (phases: SeriesRecord[]): ImageRecord[] =>
  phases.reduce((most, one) => (one.images.length > most.images.length ? one : most)).images;

const isIn = (stack: ImageRecord[], { position }: ImageRecord): boolean =>
  !!position && stack.some((other) => other.position && distance(position, other.position) <= SAME_PLACE);

/** One acquisition that was repeated under one name, not a series that was taken again later. */
function sameVolumeOverTime(list: SeriesRecord[]): boolean {
  const fullest = fullestOf(list);
  if (list.length < FEWEST_REPEATS || fullest[0]!.modality !== 'MR') return false;
  // A phase that lacks slices was compared slice by slice.
  const inPlace = list.every(
    ({ images }) =>
      images.length < fullest.length || [0, -1].every((i) => isIn(fullest.slice(i).slice(0, 1), images.at(i)!)),
  );
  const starts = list.toSorted((a, b) => a.number - b.number).map(startOf);
  if (!inPlace || starts.includes(undefined)) return false;
  const course = pastMidnight(starts as number[]);
  const steps = course.slice(1).map((start, i) => start - course[i]!);
  const [shortest, longest] = [Math.min(...steps), Math.max(...steps)];
  // Repeats are rarely even when the patient has moved.
  return shortest > 0 && longest <= 300 && longest <= MOST_UNEVEN * shortest;
}
