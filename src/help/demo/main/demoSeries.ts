/** The series of the two demo studies, slice by slice. */
import type { Element } from '../../../dicom/main/writing/elements.ts';
import { chestSlices } from './chest.ts';
import { headAt, type Tissue } from './head.ts';
import type { Triple } from './shapes.ts';

/**
 * Unit vectors in patient axes. The normal is the cross product of across and down, and the slices
 * are stacked along it.
 */
interface Plane {
  across: Triple;
  down: Triple;
  normal: Triple;
}

export interface DemoSeries {
  modality: 'MR' | 'CT';
  description: string;
  plane: Plane;
  /** The middle of the stack. */
  centre: Triple;
  /**
   * Has to be the same for entries that share a description, because writeDemoFiles multiplies by
   * it to number their instances.
   */
  slices: number;
  thickness: number;
  side: number;
  spacing: number;
  noise: number;
  window: [level: number, width: number];
  elements: Element[];
  /** The stored values of the slice whose first pixel lies at `corner`. */
  draw(corner: Triple): Float32Array;
}

const AXIAL: Plane = { across: [1, 0, 0], down: [0, 1, 0], normal: [0, 0, 1] };
/**
 * The normal points to the patient's right, so the stack runs from left to right: slice 0 lies at
 * x = 68, the last at x = -62.
 */
const SAGITTAL: Plane = { across: [0, 1, 0], down: [0, 0, -1], normal: [-1, 0, 0] };
const CORONAL: Plane = { across: [1, 0, 0], down: [0, 0, -1], normal: [0, 1, 0] };
const HEAD_FIELD_MM = 230;
/**
 * Stored values must not be negative, so the chest is stored 1024 higher, and a reader adds this
 * intercept to get back: -1000 is stored as 24.
 */
const CT_INTERCEPT = -1024;

interface Sequence {
  description: string;
  plane: Plane;
  signal(tissue: Tissue): number;
  /**
   * Sets the window: level at half of it and width equal to it, so that 0 is black and this value
   * white.
   */
  brightest: number;
  times: [repetition: number, echo: number];
  /**
   * Present, even as 0, it marks a diffusion scan, which gets the coarser 128 grid and the EP
   * sequence. Hence the comparisons with undefined, as a plain truth test would miss b = 0.
   */
  b?: number;
}

/**
 * The order gives the series numbers. The two diffusion entries stand side by side, otherwise
 * their shared series would have a gap in its instance numbers.
 */
const SEQUENCES: Sequence[] = [
  { description: 'T2 TSE tra', plane: AXIAL, signal: ({ t2 }) => t2, brightest: 1200, times: [4500, 100] },
  { description: 'T2 FLAIR tra', plane: AXIAL, signal: ({ flair }) => flair, brightest: 950, times: [9000, 110] },
  { description: 'T1 SE sag', plane: SAGITTAL, signal: ({ t1 }) => t1, brightest: 1000, times: [550, 10] },
  { description: 'T2 TSE cor', plane: CORONAL, signal: ({ t2 }) => t2, brightest: 1200, times: [4500, 100] },
  ...[0, 1000].map(
    (b): Sequence => ({
      description: 'DWI tra',
      plane: AXIAL,
      // Signal decays with b and adc. At b = 1000 the infarct keeps 900 * exp(-0.38), about 615,
      // while grey matter falls to 720 * exp(-0.85), about 308, so the infarct shines. At b = 0
      // this is b0 itself.
      signal: ({ b0, adc }) => b0 * Math.exp(-b * adc * 1e-6),
      brightest: b ? 700 : 1600,
      times: [4000, 85],
      b,
    }),
  ),
];

function headSeries({ description, plane, signal, brightest, times, b }: Sequence): DemoSeries {
  const side = b === undefined ? 288 : 128;
  const spacing = HEAD_FIELD_MM / side;
  const { across, down } = plane;
  const elements: Element[] = [
    ['x00180020', 'CS', b === undefined ? 'SE' : 'EP'],
    ['x00180021', 'CS', 'NONE'],
    ['x00180023', 'CS', '2D'],
    ['x00180080', 'DS', times[0]],
    ['x00180081', 'DS', times[1]],
    ['x00180087', 'DS', 1.5],
  ];
  if (b !== undefined) elements.push(['x00189087', 'FD', b]);
  return {
    ...{ modality: 'MR', description, plane, slices: 27, thickness: 5, side, spacing, noise: 11, elements },
    // The middle sagittal slice lies beside the fissure, where there is something to see.
    centre: plane === AXIAL ? [0, 0, 15] : [plane === SAGITTAL ? 3 : 0, 0, -15],
    window: [brightest / 2, brightest],
    draw: ([x, y, z]) =>
      new Float32Array(side * side).map((_, at) => {
        // Pixels run row by row: the remainder is the column, the quotient the row, both turned
        // into millimetres.
        const [u, v] = [(at % side) * spacing, Math.floor(at / side) * spacing];
        // z needs no share of u, because across has no z part in any of the three planes. A tilted
        // plane would need one.
        return signal(headAt(x + u * across[0] + v * down[0], y + u * across[1] + v * down[1], z + v * down[2]));
      }),
  };
}

function chestSeries(): DemoSeries {
  const [side, spacing] = [352, 1.1];
  // Prepared once for the series and then asked for every slice by its z.
  const sliceAt = chestSlices(side, spacing);
  return {
    ...{ modality: 'CT', description: 'Chest CTA 2.5 mm', plane: AXIAL, slices: 120, thickness: 2.5, side, spacing },
    centre: [0, 0, 0],
    noise: 9,
    window: [60, 600],
    elements: [
      ['x00180010', 'LO', 'IODINE'],
      ['x00180060', 'DS', 120],
      ['x00281052', 'DS', CT_INTERCEPT],
      ['x00281053', 'DS', 1],
    ],
    draw: ([, , z]) => sliceAt(z).map((value) => value - CT_INTERCEPT),
  };
}

export const demoSeries = (): DemoSeries[] => [...SEQUENCES.map(headSeries), chestSeries()];
