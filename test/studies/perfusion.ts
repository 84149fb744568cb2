/** A brain in which a bolus passes: two tissues and an artery, on 128 × 128 pixels of 1 mm. */
import type { SeriesDescription } from './study.ts';

const dip = (first: number, values: number[]) => (phase: number) => values[phase - first] ?? 1000;
const tissueA = dip(14, [960, 920, 900, 920, 960]);
const tissueB = dip(14, [920, 840, 800, 840, 920]);
const artery = dip(13, [700, 300, 300, 700]);

/** A pixel in the middle of each. */
export const IN_BRAIN = { a: [45, 55], b: [90, 55], artery: [75, 55] } as const;

export function bolusSignal(x: number, y: number, phase: number): number {
  if (y < 30 || y >= 80) return 0;
  if (x >= 20 && x < 70) return tissueA(phase);
  if (x >= 80 && x < 100) return tissueB(phase);
  return Math.abs(x - 75) <= 1 && Math.abs(y - 55) <= 1 ? artery(phase) : 0;
}

/** 40 phases every 1.5 s. */
export const bolusSeries = (more: Partial<SeriesDescription> = {}): SeriesDescription => ({
  description: 'DSC',
  slices: 5,
  rows: 128,
  cols: 128,
  spacing: 1,
  phases: 40,
  phaseSeconds: 1.5,
  tags: { RepetitionTime: 1500, EchoTime: 30 },
  phantom: ({ col, row, phase }) => bolusSignal(col, row, phase),
  ...more,
});
