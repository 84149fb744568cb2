import type { PhaseList } from '../../base/records/series.ts';

/** A phase with fewer images than this share of the largest one is no phase. */
export const LEAST_SHARE = 0.8;

/** Whether the scan was stopped in its last phase, by the numbers of the phases' images. */
export function wasStopped(sizes: readonly number[]): boolean {
  const whole = sizes.slice(0, -1);
  return whole.length > 1 && sizes.at(-1)! < LEAST_SHARE * Math.max(...whole);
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
