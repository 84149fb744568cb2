/** From phase-contrast images to velocities in cm/s, and from trigger times to the heartbeat. */
import type { ImageRecord } from '../../../../base/records/images.ts';
import { vencOf } from '../../series/flowImage.ts';

/** The velocity of a pixel is (pixel − `mid`) × `k`. */
export interface VelocityScale {
  k: number;
  mid: number;
  venc?: number;
  rule: 'ge' | 'units' | 'range';
}

/** NaN where the files don't tell. */
export interface FlowBeat {
  /** Milliseconds of one heartbeat. */
  rr: number;
  /** Seconds that one phase stands for. */
  dt: number;
  /** Nothing in the files says that the phases stop short of the next beat. */
  full: boolean;
  hr: number;
  /** Milliseconds that the phases cover. */
  covered: number;
  /** By velocity image, how many phases it stands for: more than one beside a phase without an image. */
  shares: number[];
  /** The phases without a velocity image, counted from 0 among all phases. */
  missing: number[];
}

/**
 * `typedVenc` is the doctor's, or 0. `signed` is judged once for all phases of a plane: one in which nothing flows
 * backwards has no negative pixel, and would be a whole VENC off.
 */
export function scaleOf(image: ImageRecord, typedVenc: number, signed: boolean): VelocityScale | null {
  const venc = typedVenc > 0 ? typedVenc : vencOf(image);
  const { geVenc = 0, geScale = 0 } = image.flow ?? {};
  if (geVenc > 0 && !typedVenc)
    return { k: geScale > 0 ? geVenc / (Math.PI * geScale) / 10 : 0.1, mid: 0, venc, rule: 'ge' };
  if (/cm\/s/i.test(image.rescaleType)) return { k: 1, mid: 0, venc, rule: 'units' };
  if (/mm\/s/i.test(image.rescaleType)) return { k: 0.1, mid: 0, venc, rule: 'units' };
  if (!venc) return null;
  const half = 2 ** ((image.bitsStored || 12) - 1) * (image.slope || 1);
  return { k: venc / half, mid: signed ? 0 : (image.intercept || 0) + half, venc, rule: 'range' };
}

/** A pixel without a value stands still. */
export const velocity = (pixels: ArrayLike<number>, { k, mid }: VelocityScale): Float32Array =>
  Float32Array.from(pixels, (pixel) => (pixel - mid) * k || 0);

function median(values: readonly number[]): number {
  const sorted = values.toSorted((a, b) => a - b);
  const middle = (sorted.length - 1) / 2;
  return sorted.length ? (sorted[Math.floor(middle)]! + sorted[Math.ceil(middle)]!) / 2 : Number.NaN;
}

/**
 * The places of the images among all phases of the beat, and those of the phases without one: an uneven step tells of
 * them, or a magnitude that stands alone.
 */
function placesOf(times: readonly number[], magnitudeTimes: readonly number[], step: number) {
  const alone = magnitudeTimes.filter((other) => times.every((time) => Math.abs(time - other) > step / 2));
  const known = [...times.map((time, image) => ({ time, image })), ...alone.map((time) => ({ time, image: -1 }))];
  known.sort((a, b) => a.time - b.time);
  const places: number[] = [];
  const missing: number[] = [];
  let next = 0;
  for (const [i, { time, image }] of known.entries()) {
    const steps = i ? Math.round((time - known[i - 1]!.time) / step) : 1;
    for (let gap = Math.min(steps, times.length); gap > 1; gap--) missing.push(next++);
    if (image < 0) missing.push(next++);
    else places[image] = next++;
  }
  return { places, missing };
}

/** What a phase without an image would have added is shared out between its neighbours. */
function sharesOf(places: readonly number[], missing: readonly number[]): number[] {
  const shares = places.map(() => 1);
  for (const gap of missing) {
    const before = places.findLastIndex((place) => place < gap);
    const beside = [before, before + 1].filter((i) => i >= 0 && i < places.length);
    for (const i of beside) shares[i]! += 1 / beside.length;
  }
  return shares;
}

/** Heartbeats differ by so much from each other. */
const TOLERANCE = 0.05;

export const stopsShort = ({ covered, rr }: FlowBeat): boolean => covered <= (1 - TOLERANCE) * rr;
/** The heart rate of the files is not the one at which the phases were taken. */
export const runsOver = ({ covered, rr }: FlowBeat): boolean => covered >= (1 + TOLERANCE) * rr;

/** The heartbeat as the files tell it. */
export interface BeatTags {
  nominalInterval?: number;
  heartRate?: number;
}

/**
 * Phases that stop short of the next beat each stand for their step; the rest of the diastole is not made up. A mean heart
 * rate tells the length of a beat, but not that its phases are incomplete.
 */
export function beat(
  times: readonly number[],
  { nominalInterval = 0, heartRate = 0 }: BeatTags,
  magnitudeTimes: readonly number[] = [],
): FlowBeat {
  const step = median(times.slice(1).flatMap((time, i) => (time > times[i]! ? time - times[i]! : [])));
  const { places, missing } = placesOf(times, step > 0 ? magnitudeTimes : [], step);
  const all = times.length + missing.length;
  const covered = step * all;
  const told = nominalInterval > 0 ? nominalInterval : heartRate > 0 ? 60_000 / heartRate : Number.NaN;
  const rr = told > 0 ? told : covered;
  const whole = Math.abs(covered - rr) / rr < TOLERANCE;
  return {
    rr,
    dt: (whole ? rr / all : step) / 1000,
    full: whole || (covered > 0 && !(nominalInterval > 0)),
    hr: 60_000 / rr,
    covered,
    shares: sharesOf(places, missing),
    missing,
  };
}
