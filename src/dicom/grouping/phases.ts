import type { ImageRecord } from '../../base/records/images.ts';
import type { PhaseList } from '../../base/records/series.ts';
import { LONGEST_BEAT_MS } from '../recognising/dynamics.ts';
import { areDistinct } from './lists.ts';
import { startOf } from './phaseTimes.ts';

/** A phase has at least this share of the largest one's images, and so have all phases together. */
export const LEAST_SHARE = 0.8;

/** One lost image doesn't unmake a phase, however few slices it has. */
const isPhase = (size: number, largest: number) => size >= Math.min(LEAST_SHARE * largest, largest - 1) && size > 0;

/** Whether phases with so many images are those of one course, in which an image may be missing here and there. */
export function arePhases(sizes: readonly number[]): boolean {
  const largest = Math.max(...sizes);
  const all = sizes.reduce((sum, size) => sum + size, 0);
  return largest > 1 && all >= LEAST_SHARE * largest * sizes.length && sizes.every((size) => isPhase(size, largest));
}

/** As scanners and radiographers name a CT before contrast. */
const NATIVE = /nativ|нативн|(pre|non|without|w\/o|un)[ _-]?(contrast|enhanced)|без ?контр|б\/к/i;

/** Not every file of a heartbeat tells the time since its beginning, but then the clock does. */
function areOneBeat(phases: readonly (ImageRecord | undefined)[]): boolean {
  const triggers = phases.map((image) => image?.triggerTime);
  if (areDistinct(triggers)) return Math.max(...triggers) <= LONGEST_BEAT_MS;
  const starts = phases.map((image) => image && startOf({ images: [image] }));
  return areDistinct(starts) && 1000 * (Math.max(...starts) - Math.min(...starts)) <= LONGEST_BEAT_MS;
}

/**
 * Whether a course begins before contrast, by an image of each phase. A dynamic MR does, and neither a subtraction nor a
 * heartbeat. A CT may begin with the arterial phase, so its files must tell.
 */
export function beginsNative(phases: readonly (ImageRecord | undefined)[]): boolean {
  const [first, ...later] = phases;
  if (!first || first.imageType.includes('SUBTRACT')) return false;
  if (areOneBeat(phases)) return false;
  if (first.modality !== 'CT') return true;
  return NATIVE.test(first.seriesDesc) || (!first.contrastAgent && later.some((image) => image?.contrastAgent));
}

/** Whether the scan was stopped in its last phase, by the numbers of the phases' images. */
export function wasStopped(sizes: readonly number[]): boolean {
  const whole = sizes.slice(0, -1);
  return whole.length > 1 && !isPhase(sizes.at(-1)!, Math.max(...whole));
}

/** Makes records the phases of one course, in their order. */
export function linkPhases(phases: PhaseList, times: number[] | null, subtraction: boolean): void {
  phases.forEach((record, i) => {
    record.phases = phases;
    record.phaseIndex = i;
    record.phaseTime = times?.[i] ?? null;
    record.subtraction = subtraction;
  });
}
