/** From phase-contrast images to velocities in cm/s, and from trigger times to the heartbeat. */
import type { ImageRecord } from '../../../../base/records/images.ts';
import { vencOf } from '../../series/flowImage.ts';

/** Velocity or magnitude. */
export type ImageKind = 'v' | 'm';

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
  /** The phases cover the whole heartbeat. */
  full: boolean;
  hr: number;
}

/** Null for scanners that write the same image type on both kinds. */
export function kindByHeader({ imageType }: ImageRecord): ImageKind | null {
  const values = imageType.split('\\').map((value) => value.trim());
  if (values.some((value) => /^(P$|PHASE|VELOCITY)/.test(value) && value !== 'PHASE CONTRAST')) return 'v';
  return values.some((value) => /^(M$|FFE$|MAG)/.test(value)) ? 'm' : null;
}

/** A magnitude has no negative values. */
export const kindByPixels = ({ min, max }: ImageRecord): ImageKind => (-min > 0.3 * Math.max(1, max) ? 'v' : 'm');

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

/** Phases that stop short of the next beat each stand for their step; the rest of the diastole is not made up. */
export function beat(times: readonly number[], nominalInterval = 0, heartRate = 0): FlowBeat {
  const step = median(times.slice(1).flatMap((time, i) => (time > times[i]! ? time - times[i]! : [])));
  const span = step * times.length;
  const rr = nominalInterval > 0 ? nominalInterval : span;
  if (!(rr > 0)) {
    const hr = heartRate > 0 ? heartRate : Number.NaN;
    return { rr: 60_000 / hr, dt: Number.NaN, full: false, hr };
  }
  const full = Math.abs(span - rr) / rr < 0.05;
  return { rr, dt: (full ? rr / times.length : step) / 1000, full, hr: 60_000 / rr };
}
