/** Window/level of the three modes, in sample values from 0 to 1. */
import { timeSlicer } from '../../../base/yielding.ts';
import { percentiles } from '../../../dicom/painting/percentiles.ts';
import { CT_HI, CT_LO, ctNorm } from './ctScale.ts';
import type { SampledVolume } from './sampledVolume.ts';

export type RenderMode = 'mip' | 'minip' | 'vr';
export type SampleWindow = readonly [black: number, white: number];
export type Windows = Record<RenderMode, SampleWindow>;

const inHu = (from: number, to: number): SampleWindow => [ctNorm(from), ctNorm(to)];

/** Contrast and bone; the airways; the whole scale, since CT presets give their colours by HU. */
export const CT_WIN: Readonly<Windows> = { mip: inHu(100, 700), minip: inHu(-1000, -500), vr: inHu(CT_LO, CT_HI) };

/** Quantiles of the projection's maxima. A window taken from the voxels leaves the brain glowing over its vessels. */
const MIP_LOW = 0.7;
const MIP_HIGH = 0.995;
/** With less of the projections above air than this, they show vessels alone, as a subtracted angiography does. */
const SPARSE = 0.25;
const NARROWEST = 0.05;

export const middleOf = ([black, white]: SampleWindow): number => (black + white) / 2;
export const widthOf = ([black, white]: SampleWindow): number => white - black;
export const windowAround = (middle: number, width: number): SampleWindow => [middle - width / 2, middle + width / 2];

export async function startWindows(vol: SampledVolume, ct: boolean): Promise<Windows> {
  if (ct) return { ...CT_WIN };
  const levels = (values: ArrayLike<number>, at: number[]) => percentiles(values, at).map((byte) => byte / 255);
  const between = (from: number, to: number): SampleWindow => [from, Math.max(to, from + NARROWEST)];
  const [p50 = 0, p90 = 0, p99 = 0, p999 = 0] = levels(vol.sample, [0.5, 0.9, 0.99, 0.999]);
  const maxima = await projections(vol);
  const [darkest = 0, background = 0, high = 0] = levels(maxima, [0, MIP_LOW, MIP_HIGH]);
  const filled = maxima.filter((byte) => byte / 255 >= darkest).length / maxima.length;
  const low = filled < SPARSE ? 0 : background;
  return { mip: between(low, high), minip: between(0, p90), vr: between(p99 - p90 < 0.02 ? p50 : p90, p999) };
}

/** The maxima through the slices and then those down the rows, at every second sample. */
async function projections({ sample, W, H, D }: SampledVolume): Promise<Uint8Array> {
  const [columns, rows] = [Math.ceil(W / 2), Math.ceil(H / 2)];
  const maxima = new Uint8Array(columns * (rows + D));
  const raise = (to: number, from: number) => {
    for (let x = 0; x < columns; x++) maxima[to + x] = Math.max(maxima[to + x]!, sample[from + 2 * x]!);
  };
  const pause = timeSlicer();
  for (let k = 0; k < D; k++) {
    for (let y = 0; y < H; y++) {
      if (y % 2 === 0) raise((y / 2) * columns, (k * H + y) * W);
      raise((rows + k) * columns, (k * H + y) * W);
    }
    await pause();
  }
  return maxima;
}
