/** Contrast phases taken breath-hold by breath-hold, each a series whose name ends in its phase. */
import { normalOf } from '../../base/geometry/imagePlane.ts';
import { dot } from '../../base/geometry/vectors.ts';
import type { ImageRecord } from '../../base/records/images.ts';
import type { PhaseList, SeriesRecord } from '../../base/records/series.ts';
import { joined, phaseLabel } from './labels.ts';
import { groupBy } from './lists.ts';
import { isLoose } from './phaseSeries.ts';
import { linkPhases } from './phases.ts';
import { phaseTimes, secondsBetween, startOf } from './phaseTimes.ts';
import { matchesSubtractionGrid } from './subtractionGrid.ts';

/**
 * Kept in lower case because courseOf compares its lowered word with this list. The pattern below
 * is built from the same words, so a word added here both matches a name and marks its phase as
 * native.
 */
const BEFORE_CONTRAST = ['pre', 'precontrast', 'nativ', 'native', 'nat'];
const AFTER_CONTRAST = [
  ...['art', 'arterial', 'ven', 'venous', 'pv', 'portal', 'port', 'intr', 'interstitial', 'eq', 'equil', 'equilibrium'],
  ...['del', 'delay', 'delayed', 'late', 'hbp', 'hepatobiliary', 'post'],
];
/**
 * A separator must come before the word and at most two digits may follow it: "T1_Art2" gives the
 * word "Art" and leaves "T1", while "t1art" doesn't match. Without a g flag, test and exec keep no
 * position between calls.
 */
const PHASE_END = new RegExp(`[_\\s-]+(${[...BEFORE_CONTRAST, ...AFTER_CONTRAST].join('|')})\\d{0,2}$`, 'i');
/** Images that were made from others. */
const MADE = /PROJECTION|SUBTRACT|SECONDARY|MPR|REFORMAT/;
/** Copied prescriptions agree within so many millimetres. */
const SAME_PLACE = 0.1;
const LEAST_OVERLAP = 0.8;
/**
 * Seconds between the starts of the first and the last phase.
 */
const LONGEST_COURSE = 7200;

interface Phase {
  record: SeriesRecord;
  word: string;
  start: number;
}

/**
 * Changes the records in place and leaves the order of the list alone. isLoose must come before
 * the look at images[0], as it lets through only stacks of more than one image.
 */
export function joinNamedPhases(list: SeriesRecord[]): void {
  const candidates = list.filter(
    (record) =>
      record.modality === 'MR' &&
      isLoose(record) &&
      !record.subtraction &&
      !MADE.test(record.images[0]!.imageType) &&
      PHASE_END.test(record.desc.trim()),
  );
  // Positions compare only within one frame of reference, so the key holds it beside the name:
  // "t1_pre" and "T1_ART" meet under "t1" when they share a frame.
  const groups = groupBy(candidates, ({ desc, images }) =>
    [desc.trim().replace(PHASE_END, '').toLowerCase(), images[0]!.frameOfReference].join('|'),
  );
  for (const group of groups.values()) {
    const course = courseOf(group);
    if (course) join(course);
  }
}

/**
 * Expects the phase before contrast at index 0, as courseOf returns it, because phaseTimes then
 * counts from index 1. The phase word stays in the name and the label follows it.
 */
function join(phases: PhaseList): void {
  phases.byPosition = true;
  linkPhases(phases, phaseTimes(phases, true), false);
  phases.forEach((phase, i) => {
    phase.desc = joined(phase.desc.trim(), phaseLabel(i, phases.length, false));
  });
}

/** From the last series before contrast to the last that was taken in the same way. */
function courseOf(records: SeriesRecord[]): SeriesRecord[] | undefined {
  const phases = records.flatMap((record): Phase[] => {
    const start = startOf(record);
    return start === undefined ? [] : [{ record, start, word: PHASE_END.exec(record.desc.trim())![1]!.toLowerCase() }];
  });
  // One series without a time leaves the whole group unjoined, since its place in the course can't
  // be told.
  if (phases.length < records.length) return undefined;
  phases.sort((a, b) => secondsBetween(b.start, a.start));
  const isNative = ({ word }: Phase) => BEFORE_CONTRAST.includes(word);
  const native = phases.findLastIndex(isNative);
  // Taken in the order pre, nat, art, the course starts at nat and the first pre stays alone. The
  // order pre, art, pre gives nothing, as a phase after contrast lies before the last native one.
  if (native < 0 || !phases.slice(0, native).every(isNative)) return undefined;
  const course = fittingStart(phases.slice(native));
  return course && isContrastStudy(course) ? course.map(({ record }) => record) : undefined;
}

/** Up to the first phase that was taken otherwise. Nothing when later ones are as the first again. */
function fittingStart(phases: Phase[]): Phase[] | undefined {
  const native = phases[0]!.record.images;
  const fitting = phases.map(({ record }) => fits(record.images, native));
  const end = fitting.indexOf(false);
  if (end < 0) return phases;
  // Fits of true, true, false keep the first two phases; true, false, true gives nothing. When the
  // first image has no normal or position, all are false, and isContrastStudy turns down the empty
  // slice.
  return fitting.includes(true, end) ? undefined : phases.slice(0, end);
}

/** A plain pair before and after contrast stays two series. */
function isContrastStudy(phases: Phase[]): boolean {
  // So pre with post stays apart, while pre with art is joined, and so is pre with two series
  // named post.
  const plain = phases.every(({ word }) => word === 'post' || BEFORE_CONTRAST.includes(word));
  if (phases.length < 2 || (phases.length === 2 && plain)) return false;
  const rising = phases.every(({ start }, i) => i === 0 || start > phases[i - 1]!.start);
  return rising && phases.at(-1)!.start - phases[0]!.start <= LONGEST_COURSE;
}

/** The same grid and sequence, over most of the same slices: a breath-hold may shorten the range. */
function fits(images: ImageRecord[], native: ImageRecord[]): boolean {
  const first = native[0]!;
  const { rowDir, colDir, position } = first;
  const normal = normalOf(first);
  if (!normal || !position) return false;
  // Slices may differ along the normal but not within the plane. This also makes sure that each
  // image has a position, which the filter below relies on.
  const inLine = images.every(
    (image) =>
      image.position &&
      sameSequence(first, image) &&
      [rowDir!, colDir!].every((axis) => Math.abs(dot(image.position!, axis) - dot(position, axis)) <= SAME_PLACE),
  );
  if (!inLine) return false;
  const levels = native.flatMap((image) => (image.position ? dot(image.position, normal) : []));
  const shared = images.filter((image) => {
    const level = dot(image.position!, normal);
    return levels.some((other) => Math.abs(level - other) <= SAME_PLACE);
  });
  // Stacks of 10 and 9 images need 8 shared slices, as 0.8 × 9 is 7.2. A short stack that lies
  // wholly inside a long one passes as well.
  return shared.length >= LEAST_OVERLAP * Math.min(images.length, native.length);
}

/** Relative differences at which the brightness still has one scale. */
const TOLERANCES = {
  repetitionTime: 0.05,
  echoTime: 0.05,
  flipAngle: 0.02,
  inversionTime: 0.01,
  scaleSlope: 0.000001,
} as const;
const EQUAL = ['scanningSequence', 'mrAcqType', 'coil', 'gain'] as const;
const IMAGE_TYPES = ['NORM', 'DIS2D', 'DIS3D', 'WATER', 'FAT'];

function sameSequence(a: ImageRecord, b: ImageRecord): boolean {
  const tolerances = Object.entries(TOLERANCES) as [keyof typeof TOLERANCES, number][];
  // "FS\OSP" and "FS" both come out as "FS", so a difference in that one word doesn't part two
  // phases.
  const options = (text: string) => wordsOf(text, (word) => word !== '' && word !== 'OSP');
  const types = (text: string) => wordsOf(text, (word) => IMAGE_TYPES.includes(word));
  return (
    matchesSubtractionGrid(a, b, false) &&
    tolerances.every(([field, tolerance]) => areNear(a[field], b[field], tolerance)) &&
    EQUAL.every((field) => a[field] === b[field]) &&
    options(a.sequenceVariant) === options(b.sequenceVariant) &&
    options(a.scanOptions) === options(b.scanOptions) &&
    types(a.imageType) === types(b.imageType)
  );
}

/**
 * Flip angles of 10 and 30 differ by 20, far over the 0.02 × 30 = 0.6 allowed. Two missing values
 * agree, a missing and a given one don't.
 */
function areNear(a: number | undefined, b: number | undefined, tolerance: number): boolean {
  if (a === undefined || b === undefined) return a === b;
  return Math.abs(a - b) <= tolerance * Math.max(Math.abs(a), Math.abs(b));
}

/** Equal for texts with the same words, in whatever order. */
function wordsOf(text: string, counts: (word: string) => boolean): string {
  const words = text.split('\\').map((word) => word.trim());
  return [...new Set(words.filter(counts))].sort().join('\\');
}
