/** A short axis with known volumes: rectangles on pixels of 1 mm, so that the grid at (0, 0) is the image. */
import type { CardiacRecord } from '../../src/base/records/cardiac.ts';
import type { SeriesDescription, StudyDescription } from './study.ts';

const GRID = 192;
const WALL = 5;
type Box = [left: number, top: number, width: number, height: number];

/** Both cavities are 25 × 50 mm in diastole and 20 × 25 mm in systole. */
export const DIASTOLE = { lv: [60, 30, 25, 50] as Box, rv: [30, 30, 25, 50] as Box };
export const SYSTOLE = { lv: [60, 40, 20, 25] as Box, rv: [35, 40, 20, 25] as Box };

const within = ([left, top, width, height]: Box, x: number, y: number, margin = 0) =>
  x >= left - margin && x < left + width + margin && y >= top - margin && y < top + height + margin;

export function heartLabel({ lv, rv, wall = WALL }: typeof DIASTOLE & { wall?: number }, x: number, y: number): number {
  if (within(lv, x, y, wall)) return within(lv, x, y) ? 3 : 2;
  return within(rv, x, y) ? 1 : 0;
}

export function labelVolume(slices: number, label: (x: number, y: number, z: number) => number): Uint8Array {
  return Uint8Array.from({ length: GRID * GRID * slices }, (_, i) => {
    const cell = Math.floor(i / slices);
    return label(Math.floor(cell / GRID), cell % GRID, i % slices);
  });
}

const STACK = { slices: 8, rows: 112, cols: 112, spacing: 1, thickness: 8, step: 10 };

/** 25 phases 30 ms apart, at a heart rate of 70. */
export const heartCine = (more: SeriesDescription = {}): SeriesDescription => ({
  ...STACK,
  description: 'SAX cine',
  phases: 25,
  phaseSeconds: 0,
  tags: ({ phase }) => ({ TriggerTime: phase * 30, HeartRate: 70 }),
  phantom: ({ col, row, phase }) => [40, 800, 200, 800][heartLabel(phase === 9 ? SYSTOLE : DIASTOLE, col, row)]!,
  ...more,
});

/** On the cine's slices, in diastole. A tenth of the wall, 5 × 17 mm of its free side, is enhanced. */
export const lateEnhancement = (more: SeriesDescription = {}): SeriesDescription => ({
  ...STACK,
  description: 'SAX LGE',
  tags: { InversionTime: 250, TriggerTime: 10 },
  phantom: ({ col, row }) =>
    within([85, 46, 5, 17], col, row) ? 400 : [40, 500, 200, 500][heartLabel(DIASTOLE, col, row)]!,
  ...more,
});

/** A man of 1.80 m and 80 kg: 2 m². */
export const heartStudy = (...series: SeriesDescription[]): StudyDescription => ({
  uid: '1.7',
  patient: { sex: 'M' },
  tags: { PatientSize: 1.8, PatientWeight: 80 },
  series,
});

/** Of the cine as the study's first series. */
export const heartKey = (slices = STACK.slices): string => `1.7|1.7.1|1|25|${slices}`;

/** Phases 1 and 10 outlined, or every phase. */
export function heartRecord({ slices = STACK.slices, everyPhase = false } = {}): CardiacRecord {
  const [diastole, systole] = [DIASTOLE, SYSTOLE].map((shape) =>
    labelVolume(slices, (x, y) => heartLabel(shape, x, y)),
  );
  const labels = Array.from({ length: 25 }, (_, t) => (t === 9 ? systole! : t === 0 || everyPhase ? diastole! : null));
  return { nt: 25, nz: slices, cx0: 0, cy0: 0, labels, lock: { ed: 0, es: 9, rved: 0, rves: 9 } };
}
