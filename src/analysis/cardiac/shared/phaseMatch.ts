/** Which frame of one cine shows the same moment of the heartbeat as a frame of another. */
import type { ImageRecord } from '../../../base/records/images.ts';
import { LONGEST_BEAT_MS } from '../../../dicom/recognising/dynamics.ts';

export type TimedFrame = Pick<ImageRecord, 'triggerTime' | 'nominalInterval' | 'heartRate'>;

export interface PhaseMatch {
  /** −1 when the input is unusable. */
  index: number;
  /** By the share of the R-R interval, by trigger time, or by frame number alone. */
  method: 'rr' | 'trigger' | 'index' | 'none';
  deltaMs?: number;
}

/** The R-R interval in milliseconds; NaN when unknown. */
export function beatOf({ nominalInterval = 0, heartRate = 0 }: TimedFrame): number {
  if (nominalInterval >= 250 && nominalInterval <= LONGEST_BEAT_MS) return nominalInterval;
  return heartRate >= 24 && heartRate <= 240 ? 60000 / heartRate : Number.NaN;
}

/** Each frame has a time of its own within one beat. */
export function isTimed(frames: readonly TimedFrame[]): boolean {
  const times = frames.map(({ triggerTime }) => triggerTime ?? Number.NaN);
  const inBeat = times.every((time) => time >= 0 && time < LONGEST_BEAT_MS);
  return frames.length > 1 && inBeat && new Set(times).size === times.length;
}

const shareOf = (frame: TimedFrame) => (frame.triggerTime! / beatOf(frame)) % 1;

function match(source: readonly TimedFrame[], index: number, target: readonly TimedFrame[]): PhaseMatch {
  const from = source[index];
  if (!from || !target.length) return { index: -1, method: 'none' };
  if (!isTimed(source) || !isTimed(target))
    return { index: Math.min(target.length - 1, Math.floor((index / source.length) * target.length)), method: 'index' };

  const relative = [...source, ...target].every((frame) => frame.triggerTime! <= beatOf(frame));
  const distances = target.map((frame) => {
    if (!relative) return Math.abs(frame.triggerTime! - from.triggerTime!);
    // The end of one beat lies next to the start of the next.
    const gap = Math.abs(shareOf(frame) - shareOf(from));
    return Math.min(gap, 1 - gap);
  });
  const best = distances.reduce((kept, distance, i) => (distance < distances[kept]! - 1e-12 ? i : kept), 0);
  return {
    index: best,
    method: relative ? 'rr' : 'trigger',
    deltaMs: distances[best]! * (relative ? beatOf(from) : 1),
  };
}

export const VurarePhase = { match };
