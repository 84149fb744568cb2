/** A measured plane: its velocity and magnitude images, paired and converted. */
import type { ImageRecord } from '../../../../base/records/images.ts';
import { groupBy } from '../../../../dicom/grouping/lists.ts';
import { LEAST_PHASES, placeOf } from '../../series/flowGroups.ts';
import type { BackgroundPlane } from '../core/corrections.ts';
import { byKind } from '../core/imageKinds.ts';
import type { PhaseRange } from '../core/measure.ts';
import type { Grid } from '../core/outline.ts';
import { beat, type FlowBeat, scaleOf, type VelocityScale, velocity } from '../core/velocity.ts';
import type { FlowVessel } from './vessels.ts';

type Pixels = ArrayLike<number>;

/** What the doctor did on a plane. */
export interface PlaneWork {
  vessels: FlowVessel[];
  /** In cm/s; 0 for none. */
  vencTyped: number;
  /** A circle over still tissue, in image pixels. */
  bgRoi: { x: number; y: number; r: number } | null;
  /** The counted part of the cycle; null for all of it. */
  range: PhaseRange | null;
}

export interface FlowPlane extends Grid, PlaneWork {
  /** Names its record in the store. */
  key: string;
  vel: ImageRecord[];
  /** How many velocities each phase has, along as many axes. Nothing says which of several runs through the plane. */
  directions: number;
  /** The plane holds on to its pixels, since the viewer's cache may let them go. */
  velPixels: Pixels[];
  magPixels: Pixels[] | null;
  nt: number;
  /** In mm²; NaN when unknown. */
  pxArea: number;
  /** Trigger times in ms, or the phases' indices where `timed` is false. */
  times: number[];
  timed: boolean;
  beat: FlowBeat;
  scale: VelocityScale | null;
  vels: Float32Array[] | null;
  /** The images in which outlines are looked for. */
  mags: Pixels[];
  /** Undefined until it is first needed; null when the fit failed. */
  fit?: BackgroundPlane | null;
  /** The background circle's velocity in each phase. */
  bgOff?: number[] | null;
}

const inTime = (a: ImageRecord, b: ImageRecord) =>
  (a.triggerTime ?? 0) - (b.triggerTime ?? 0) || (a.instanceNumber ?? 0) - (b.instanceNumber ?? 0);

/** `groups` hold the images of one place each, with their pixels where these could be read. */
export function planesOf(groups: readonly ImageRecord[][]): FlowPlane[] {
  const planes = groups.flatMap(pair);
  // Several planes of one series would get each other's outlines.
  for (const same of groupBy(planes, ({ key }) => key).values())
    if (same.length > 1) for (const plane of same) plane.key += `|${placeOf(plane.vel[0]!)}`;
  return planes;
}

/** Files get lost: so many magnitudes more or fewer than velocities are still those of the same scan. */
const LOST_SHARE = 0.2;

function pair(group: readonly ImageRecord[]): FlowPlane[] {
  const readable = group.filter(({ pixels }) => pixels).sort(inTime);
  const series = [...groupBy(readable, ({ seriesUid }) => seriesUid).values()].map(byKind);
  return series.flatMap(({ vel, mag }) => {
    const [first] = vel;
    const sameSize = ({ rows, cols }: ImageRecord) => rows === first!.rows && cols === first!.cols;
    if (!first || vel.length < LEAST_PHASES || !vel.every(sameSize)) return [];
    const fits = (images: ImageRecord[]) =>
      Math.abs(images.length - vel.length) <= LOST_SHARE * vel.length && images.every(sameSize);
    const lost = ({ length }: ImageRecord[]) => Math.abs(length - vel.length);
    const apart = ([image]: ImageRecord[]) => Math.abs((image!.seriesNumber ?? 0) - (first.seriesNumber ?? 0));
    const beside = series.flatMap((other) => (!other.vel.length && fits(other.mag) ? [other.mag] : []));
    beside.sort((a, b) => lost(a) - lost(b) || apart(a) - apart(b));
    return makePlane(vel, fits(mag) ? mag : beside[0]);
  });
}

const isTimed = (images: readonly ImageRecord[]) => images.every(({ triggerTime }) => Number.isFinite(triggerTime));

/** The magnitude of each phase; the nearest one where that is missing. */
function alongside(vel: readonly ImageRecord[], mag: readonly ImageRecord[]): ImageRecord[] | null {
  if (!isTimed([...vel, ...mag])) return vel.length === mag.length ? [...mag] : null;
  const away = (a: ImageRecord, b: ImageRecord) => Math.abs(a.triggerTime! - b.triggerTime!);
  return vel.map((image) => mag.reduce((near, one) => (away(one, image) < away(near, image) ? one : near)));
}

function makePlane(vel: ImageRecord[], mag: ImageRecord[] = []): FlowPlane {
  const first = vel[0]!;
  const { studyUid, seriesUid, seriesNumber, cols: w, rows: h } = first;
  const timed = isTimed(vel);
  const magnitudeTimes = isTimed(mag) ? mag.map(({ triggerTime }) => triggerTime!) : [];
  const times = vel.map(({ triggerTime }, t) => (timed ? triggerTime! : t));
  const plane: FlowPlane = {
    key: ['flow', studyUid, seriesUid, seriesNumber ?? '', vel.length, w, h].join('|'),
    vel,
    directions: timed ? Math.round(vel.length / new Set(times).size) : 1,
    velPixels: vel.map(({ pixels }) => pixels!),
    magPixels: (mag.length && alongside(vel, mag)?.map(({ pixels }) => pixels!)) || null,
    nt: vel.length,
    w,
    h,
    pxArea: first.rowSpacing * first.colSpacing || Number.NaN,
    times,
    timed,
    beat: beat(timed ? times : [], first, magnitudeTimes),
    scale: null,
    vels: null,
    mags: [],
    vessels: [],
    vencTyped: 0,
    bgRoi: null,
    range: null,
  };
  prepare(plane);
  return plane;
}

/** Converts the velocities; again after the doctor typed a VENC. */
export function prepare(plane: FlowPlane): void {
  const { vel, velPixels, vencTyped } = plane;
  const signed = vel.some(({ min }) => min < 0);
  const scale = scaleOf(vel[0]!, vencTyped, signed);
  plane.scale = scale;
  plane.vels = scale && velPixels.map((pixels, t) => velocity(pixels, scaleOf(vel[t]!, vencTyped, signed) ?? scale));
  plane.mags = plane.magPixels ?? (plane.vels ?? velPixels).map((values) => Float32Array.from(values, Math.abs));
  plane.fit = undefined;
}
