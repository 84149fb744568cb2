/** Takes out the shading of the coil, which can differ more across a heart than blood does from muscle. */
import { CELLS, G } from '../../shortAxis/core/labels.ts';
import type { Plane } from './planes.ts';

/** What a millimetre adds to the logarithm of the signal, across and down. */
type Slope = readonly [across: number, down: number];

/** A signal at its place from the middle of the grid. */
interface Sample {
  x: number;
  y: number;
  log: number;
}

/** Millimetres around the middle, where the heart lies. */
const REACH = 65;
const EVERY = 3;
/** Lung and air tell noise. */
const LEAST_SIGNAL = 0.04;
const STEEPEST = 0.02;
const STEP = 0.002;
/** The histogram of logarithms. */
const BIN = 0.07;
const BINS = 120;
const LOWEST = -5.5;

const fromMiddle = (cell: number): [number, number] => [Math.floor(cell / G) - G / 2, (cell % G) - G / 2];

function samplesOf(plane: Plane): Sample[] {
  const samples: Sample[] = [];
  for (let x = -REACH; x <= REACH; x += EVERY)
    for (let y = -REACH; y <= REACH; y += EVERY) {
      const signal = plane[(x + G / 2) * G + y + G / 2]!;
      if (signal > LEAST_SIGNAL && x * x + y * y < REACH * REACH) samples.push({ x, y, log: Math.log(signal) });
    }
  return samples;
}

/** How widely the signals are spread over the histogram. Few tissues under even light fill few bins. */
function entropy(samples: readonly Sample[], [across, down]: Slope): number {
  const counts = new Float64Array(BINS + 1);
  for (const { x, y, log } of samples) {
    const place = (log - across * x - down * y - LOWEST) / BIN;
    const bin = Math.floor(place);
    counts[bin]! += 1 - (place - bin);
    counts[bin + 1]! += place - bin;
  }
  return counts.reduce((sum, count) => (count > 0 ? sum - count * Math.log(count / samples.length) : sum), 0);
}

function shadingOf(slices: readonly Plane[]): Slope {
  const samples = slices.map(samplesOf);
  const slopes: Slope[] = [];
  for (let across = -STEEPEST; across <= STEEPEST; across += STEP)
    for (let down = -STEEPEST; down <= STEEPEST; down += STEP) slopes.push([across, down]);
  const spread = slopes.map((slope) => samples.reduce((sum, slice) => sum + entropy(slice, slope), 0));
  return slopes[spread.indexOf(Math.min(...spread))]!;
}

/** Changes `planes`, by phase and slice. The coil lies still through the beat. */
export function evenOutLight(planes: readonly (readonly Plane[])[]): void {
  const [across, down] = shadingOf(planes[0]!);
  const gains = Float32Array.from({ length: CELLS }, (_, cell) => {
    const [x, y] = fromMiddle(cell);
    return Math.exp(-across * x - down * y);
  });
  for (const plane of planes.flat()) for (let cell = 0; cell < CELLS; cell++) plane[cell]! *= gains[cell]!;
}
