import type { PhaseList } from '../../base/records/series.ts';

/** Makes records the phases of one course, in their order. */
export function linkPhases(phases: PhaseList, times: number[] | null, subtraction: boolean): void {
  phases.forEach((record, i) => {
    record.phases = phases;
    record.phaseIndex = i;
    record.phaseTime = times?.[i] ?? null;
    record.subtraction = subtraction;
  });
}
