import type { PhaseList } from '../../records/series.ts';

/** Makes records the phases of one course, in their order. */
export function linkPhases(phases: PhaseList, times: number[] | null, subtraction: boolean): void {
  phases.forEach((record, phaseIndex) => {
    Object.assign(record, { phases, phaseIndex, phaseTime: times?.[phaseIndex] ?? null, subtraction });
  });
}
