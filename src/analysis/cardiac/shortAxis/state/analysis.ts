/** One analysis: a series, its contours and the doctor's decisions. Nothing here touches the page. */
import { centreOf, type PlacedImage } from '../../../../base/geometry/imagePlane.ts';
import { add, dot } from '../../../../base/geometry/vectors.ts';
import { UNKNOWN_UID } from '../../../../base/records/images.ts';
import type { Vector } from '../../../../base/records/points.ts';
import type { ShortAxisCandidate } from '../../series/shortAxisSeries.ts';
import { alignedStacks, type PhaseStack, unit, unitNormal, upperMedian } from '../../series/slices.ts';
import type { Body } from '../../shared/body.ts';
import { type Point, type SliceView, sizeInMm } from '../../shared/view.ts';
import { type ContourLine, linesOf } from '../core/contourLines.ts';
import { cropAround, gridToPatient, NO_CROP, patientToGrid, shifted } from '../core/gridSpace.ts';
import { allSlices, isAboveValve, type LabelVolume, type LBL, type Slice, sliceOf, talliesOf } from '../core/labels.ts';
import { PREPROCESSING, type Range } from '../core/modelInput.ts';
import { type Insertions, marksOf, type SliceMarks } from '../core/sliceMarks.ts';
import { defaultSettings, type LgeSettings } from '../enhancement/settings.ts';

/** Diastole and systole of the left and of the right ventricle. */
export type KeyPhases = Record<'ed' | 'es' | 'rved' | 'rves', number>;
export const KEY_PHASES = ['ed', 'es', 'rved', 'rves'] as const;

/** Millimetres along the ventricle's axis; "set" where the doctor moved the line. */
export interface PhaseBounds {
  base: number;
  apex: number;
  baseSet?: boolean;
  apexSet?: boolean;
}

interface Patient extends Body {
  hr: number | string;
  sex: string;
  age: string;
}

/** What a model run replaces, and puts back when it fails. */
export interface Contours {
  /** Null for a phase that is not outlined. */
  labels: (LabelVolume | null)[];
  /** The grid's corner in image millimetres. */
  crop: Point;
  preprocessing: string;
  /** By phase, once it was shown or segmented with this crop. */
  range: Range[];
  /** The built-in segmenter drew some of the contours. */
  draft: boolean;
  /** Drawn automatically, and the doctor has corrected no contour and judged no slice since. */
  untouched: boolean;
  /** By phase: slices whose left ventricle the basal rule leaves out. */
  auto: Record<number, number[]>;
  /** By phase and slice, the doctor's word: counted, or left out whole. */
  over: Record<number, Map<number, boolean>>;
  lock: (KeyPhases & { manual?: boolean }) | null;
  /** Frames where the threshold tool moved papillary muscles into the wall. */
  thresh: Set<string>;
  /** By phase, only where the doctor moved a line. */
  bounds: Record<number, PhaseBounds>;
  /** By frame, the insertion points that the doctor moved. */
  ins: Record<string, Insertions>;
  /** From base to apex, once it is certain. */
  axis: Vector | null;
  lge: LgeSettings | null;
}

export interface Analysis extends Contours {
  readonly candidate: ShortAxisCandidate;
  readonly stacks: PhaseStack[];
  readonly nt: number;
  readonly nz: number;
  /** Millimetres between slices. */
  readonly spacing: number;
  /** In the results store. */
  readonly key: string;
  patient: Patient;
}

export const frameKey = (t: number, z: number): string => `${t}|${z}`;
export const upTo = (count: number): number[] => Array.from({ length: count }, (_, i) => i);

/** An analysis without contours. */
export function withoutContours(nt: number) {
  const labels = new Array<LabelVolume | null>(nt).fill(null);
  const decisions = { over: {}, lock: null, thresh: new Set<string>(), bounds: {}, ins: {} };
  return {
    labels,
    preprocessing: PREPROCESSING,
    range: [],
    draft: false,
    untouched: false,
    auto: {},
    axis: null,
    ...decisions,
  };
}

/** For the way back. Whoever replaces contours makes new volumes, so the lists alone are copied. */
export function contoursOf(a: Analysis): Contours {
  const { crop, preprocessing, draft, untouched, lock, thresh, axis, lge } = a;
  const lists = { labels: [...a.labels], range: a.range.slice() };
  const byPhase = { auto: { ...a.auto }, ins: { ...a.ins }, over: { ...a.over }, bounds: { ...a.bounds } };
  return { crop, preprocessing, draft, untouched, lock, thresh, axis, lge, ...lists, ...byPhase };
}

/** In the results store, of a heart whose slices begin with this image. */
export function keyOf({ lge }: ShortAxisCandidate, first: PlacedImage, nt: number, nz: number): string {
  // Series of different patients may all lack a UID.
  const series = first.seriesUid === UNKNOWN_UID ? first.sopUid || first.filePath : first.seriesUid;
  return [first.studyUid, series, first.seriesNumber, nt, nz, ...(lge ? ['lge'] : [])].join('|');
}

export function createAnalysis(candidate: ShortAxisCandidate): Analysis {
  const stacks = alignedStacks(candidate.group);
  const { images, spacing } = stacks[0]!;
  const first = images[0]!;
  const [nt, nz] = [stacks.length, images.length];
  const rate = upperMedian(images.map(({ heartRate = 0 }) => heartRate).filter((value) => value > 0));
  const sex = ['M', 'F'].includes(first.patientSex) ? first.patientSex : '';
  const { width, height } = sizeInMm(first);
  return {
    ...withoutContours(nt),
    ...{ candidate, stacks, nt, nz, spacing, key: keyOf(candidate, first, nt, nz) },
    crop: cropAround([width / 2, height / 2]),
    lge: candidate.lge ? defaultSettings() : null,
    patient: { hr: rate ? Math.round(rate) : '', sex, age: first.patientAge, height: '', weight: '' },
  };
}

export const imageAt = (a: Analysis, t: number, z: number): PlacedImage | undefined => a.stacks[t]?.images[z];
export const firstImage = (a: Analysis, t = 0): PlacedImage => a.stacks[t]!.images[0]!;
/** Millimetres up to which images are taken to begin at one place, as contours have been stored. */
const OWN_FIELD = 5;

/** Where an image begins on the first one, in millimetres: a slice that was taken again may have a field of its own. */
function originOf(a: Analysis, image: PlacedImage): Point {
  const origin = patientToGrid(firstImage(a), NO_CROP, gridToPatient(image, NO_CROP, [0, 0]));
  return Math.hypot(...origin) < OWN_FIELD ? [0, 0] : origin;
}

/** The grid's corner on one of the images. */
export const cropOn = (a: Analysis, image: PlacedImage, crop = a.crop): Point => shifted(crop, originOf(a, image), -1);

/** What a canvas shows of one of the images when the view is that of the first. */
export function viewOn(a: Analysis, image: PlacedImage, { k, x0, y0 }: SliceView): SliceView {
  const [x, y] = originOf(a, image);
  return { k, x0: x0 - x, y0: y0 - y };
}

/** How many images a slice has: where one is missing in a phase, a neighbouring phase lends its own. */
export const framesOf = ({ stacks }: Analysis, z: number): number =>
  new Set(stacks.map(({ images }) => images[z])).size;

export const triggerTimes = (a: Analysis) => upTo(a.nt).map((t) => firstImage(a, t).triggerTime);

export const outlinedPhases = (a: Analysis): number[] => upTo(a.nt).filter((t) => a.labels[t]);
export const isOutlined = (a: Analysis): boolean => a.labels.some(Boolean);

export function sliceAt(a: Analysis, t: number, z: number): Slice | undefined {
  const labels = a.labels[t];
  return labels ? sliceOf(labels, z) : undefined;
}

/** Square millimetres of one label. */
export function areaOf(a: Analysis, t: number, z: number, label: keyof typeof LBL): number {
  const slice = sliceAt(a, t, z);
  return slice ? talliesOf(slice)[label].count : 0;
}

export function applyBasalRule(a: Analysis, t: number): void {
  a.auto[t] = allSlices(a.labels[t]!).flatMap((slice, z) => (isAboveValve(slice) ? [z] : []));
}

/** To the patient's left, forwards and down: where the apex usually points. */
const USUAL_APEX = unit([1, -1, -1]);

/** The slices' normal, turned towards the apex. */
export function apexDirection(a: Analysis): Vector {
  if (a.axis) return a.axis;
  const first = firstImage(a);
  const cosine = dot(unit(add(imageAt(a, 0, a.nz - 1)!.position, first.position, -1)), USUAL_APEX);
  const plain = Math.abs(cosine) >= 0.25;
  // A stack that lies across the usual direction has its base where the cavity is wider.
  const t = a.lock?.ed ?? outlinedPhases(a)[0] ?? 0;
  const inOrder = plain ? cosine > 0 : areaOf(a, t, 0, 'lv') > areaOf(a, t, a.nz - 1, 'lv');
  const axis = add([0, 0, 0], unitNormal(first), inOrder ? 1 : -1);
  if (plain || a.labels[t]) a.axis = axis;
  return axis;
}

/** Millimetres along the ventricle, growing towards the apex. */
export const levelOf = (a: Analysis, z: number): number => dot(centreOf(imageAt(a, 0, z)!), apexDirection(a));

export const fromBase = (a: Analysis, slices: readonly number[]): number[] =>
  slices.toSorted((one, other) => levelOf(a, one) - levelOf(a, other));

function outOfBounds(a: Analysis, t: number, z: number): boolean {
  const bounds = a.bounds[t];
  return !!bounds && (levelOf(a, z) < bounds.base || levelOf(a, z) > bounds.apex);
}

/** Whether the left ventricle of a slice counts. */
export const counted = (a: Analysis, t: number, z: number): boolean =>
  a.over[t]?.get(z) ?? !(a.auto[t]?.includes(z) || outOfBounds(a, t, z));

/** Only the doctor takes the right ventricle away too. */
export const leftOut = (a: Analysis, t: number, z: number): boolean => a.over[t]?.get(z) === false;

export const countedSlices = (a: Analysis, t: number): number[] => upTo(a.nz).filter((z) => counted(a, t, z));

/** The doctor's bounds, or the ends of the slices that count. */
export function boundsOf(a: Analysis, t: number): PhaseBounds | undefined {
  if (a.bounds[t]) return a.bounds[t];
  const filled = countedSlices(a, t).filter((z) => areaOf(a, t, z, 'lv') || areaOf(a, t, z, 'myo'));
  const levels = filled.map((z) => levelOf(a, z));
  if (!levels.length) return undefined;
  return { base: Math.min(...levels) - a.spacing / 2, apex: Math.max(...levels) + a.spacing / 2 };
}

/** The lines of what counts in a frame. */
export function linesAt(a: Analysis, t: number, z: number): ContourLine[] {
  const slice = sliceAt(a, t, z);
  if (!slice || leftOut(a, t, z)) return [];
  return counted(a, t, z) ? linesOf(slice) : linesOf(slice).filter(({ kind }) => kind === 'rv');
}

export function marksAt(a: Analysis, t: number, z: number): SliceMarks | undefined {
  const slice = sliceAt(a, t, z);
  return slice && counted(a, t, z) ? marksOf(slice, a.ins[frameKey(t, z)]) : undefined;
}
