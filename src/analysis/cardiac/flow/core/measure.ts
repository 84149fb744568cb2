/** The numbers of one vessel. */
import { indicesOf, type Mask } from '../../shared/masks.ts';
import { type BackgroundPlane, offsetOf, unwrap } from './corrections.ts';
import type { FlowBeat } from './velocity.ts';

/** Phase indices, both included. */
export type PhaseRange = [first: number, last: number];

export interface MeasureOptions extends Pick<FlowBeat, 'rr' | 'dt' | 'full'> {
  /** How many phases each image stands for; one each when absent. */
  shares?: readonly number[];
  w: number;
  plane?: BackgroundPlane | null;
  /** The background region's velocity in each phase. */
  offsets?: readonly number[] | null;
  unwrap?: boolean;
  venc?: number;
  /** The doctor swapped the forward direction. */
  flip?: boolean;
  /** Limits the volumes, but neither the peaks nor the choice of the forward direction. */
  range?: PhaseRange | null;
}

/** All in the vessel's forward direction: flows in ml/s, volumes in ml, velocities in cm/s, areas in cm². */
export interface FlowMeasures {
  q: number[];
  /** Turns the scanner's direction into the forward one. */
  sign: number;
  fwd: number;
  /** Zero or negative. */
  back: number;
  net: number;
  /** The regurgitation fraction in percent. */
  rf: number;
  /** Litres. */
  perMin: number;
  peak: number;
  vmax: number;
  vmin: number;
  /** mmHg, by the simplified Bernoulli equation. */
  gradient: number;
  areaMin: number;
  areaMax: number;
  /** How often 2 × VENC was added or taken away. */
  wrapped: number;
  aliased: boolean;
}

const sum = (values: readonly number[]) => values.reduce((total, value) => total + value, 0);
const most = (values: readonly number[]) => values.reduce((a, b) => Math.max(a, b), -Infinity);
const least = (values: readonly number[]) => values.reduce((a, b) => Math.min(a, b), Infinity);

/** `pixelArea` is in mm². */
export function measure(
  vels: readonly Float32Array[],
  masks: readonly Mask[],
  pixelArea: number,
  options: MeasureOptions,
): FlowMeasures {
  const { w, plane, offsets, venc = 0, range, rr, dt, full } = options;
  let wrapped = 0;
  const phases = masks.map((mask, t) => {
    const zero = (at: number) => (plane ? offsetOf(plane, at % w, Math.floor(at / w)) : 0) + (offsets?.[t] ?? 0);
    const values = indicesOf(mask).map((at) => vels[t]![at]! - zero(at));
    if (options.unwrap && venc > 0) wrapped += unwrap(mask, w, values, venc);
    return values;
  });
  const cm2 = pixelArea / 100;
  const flows = phases.map((values) => sum(values) * cm2);
  const sign = (sum(flows) < 0 ? -1 : 1) * (options.flip ? -1 : 1);
  const q = flows.map((flow) => flow * sign);
  const lasting = q.map((flow, t) => flow * (options.shares?.[t] ?? 1));
  const counted = range ? lasting.slice(range[0], range[1] + 1) : lasting;
  const fwd = sum(counted.filter((flow) => flow > 0)) * dt;
  const back = sum(counted.filter((flow) => flow < 0)) * dt;
  const velocities = phases.flat().map((value) => value * sign);
  const [vmax, vmin] = [most(velocities), least(velocities)];
  const areas = phases.flatMap(({ length }) => (length ? length * cm2 : []));
  return {
    q,
    sign,
    fwd,
    back,
    net: fwd + back,
    rf: fwd > 0 ? (-back / fwd) * 100 : Number.NaN,
    perMin: full && !range ? ((fwd + back) * 60) / rr : Number.NaN,
    peak: most(q),
    vmax,
    vmin,
    gradient: 4 * (vmax / 100) ** 2,
    areaMin: least(areas),
    areaMax: most(areas),
    wrapped,
    aliased: venc > 0 && Math.max(vmax, -vmin) > 0.98 * venc,
  };
}
