/** What one pixel's curves say. */
import type { Pixels } from './brain.ts';
import { highestAt } from './curves.ts';
import { deconvolver } from './deconvolution.ts';
import type { MapId } from './settings.ts';
import { type BolusTiming, smoothedSignal } from './timing.ts';

/** The haematocrit of large vessels against that of capillaries, and the brain's density in g/ml. */
const KH = 0.73;
const RHO = 1.04;
/** Seconds. A shorter transit is noise, and would give any flow. */
const SHORTEST_TRANSIT = 0.5;
/** Of a pixel's peak: above it the first pass is not over. */
const STILL_PASSING = 0.3;
const HIGHEST_PBP = 150;

export type SliceMaps = Record<MapId, Float32Array>;
/** Writes the values of a ΔR2* curve into a pixel of the maps. */
export type FlowModel = (curve: Float64Array, maps: SliceMaps, pixel: number) => void;

/** Late tissue, such as that behind a stenosis, keeps its pass open longer than the brain as a whole. */
function firstPassEnd(curve: Float64Array, { arrival, peak, end, autoEnd }: BolusTiming): number {
  if (!autoEnd) return end;
  const last = curve.length - 1;
  const decay = end - peak;
  const ownPeak = highestAt(curve, arrival, Math.min(last, end + decay));
  const latest = Math.min(last, ownPeak + 3 * decay);
  let ownEnd = Math.max(end, Math.min(last, ownPeak + decay));
  while (ownEnd < latest && curve[ownEnd]! > STILL_PASSING * curve[ownPeak]!) ownEnd++;
  return ownEnd;
}

/** Without an artery: area and first moment of the first pass. */
export function relativeModel(tm: BolusTiming, t: readonly number[], weights: readonly number[]): FlowModel {
  return (curve, { rcbv, rcbf, mtt }, pixel) => {
    let area = 0;
    let moment = 0;
    for (let phase = tm.arrival, end = firstPassEnd(curve, tm); phase <= end; phase++) {
      area += curve[phase]! * weights[phase]!;
      moment += curve[phase]! * (t[phase]! - t[tm.arrival]!) * weights[phase]!;
    }
    const transit = area > 0 ? moment / area : 0;
    rcbv[pixel] = area;
    mtt[pixel] = transit;
    rcbf[pixel] = transit > SHORTEST_TRANSIT ? area / transit : 0;
  };
}

/** With an artery: ml/100 g, ml/100 g/min and seconds. */
export function arterialModel(aif: readonly number[], skip: number, dt: number, svd: number): FlowModel {
  const residueOf = deconvolver(aif, skip, dt, svd);
  const areaOf = (curve: ArrayLike<number>) => {
    let sum = 0;
    for (let phase = skip; phase < curve.length; phase++) sum += curve[phase]!;
    return sum * dt;
  };
  const arteryArea = areaOf(aif);
  return (curve, { rcbv, rcbf, mtt, tmax }, pixel) => {
    const residue = residueOf(curve);
    const lag = highestAt(residue);
    const flow = (KH / RHO) * residue[lag]! * 6000;
    const volume = arteryArea > 0 ? (KH / RHO) * (areaOf(curve) / arteryArea) * 100 : 0;
    rcbv[pixel] = volume;
    if (!(flow > 0)) return;
    rcbf[pixel] = flow;
    mtt[pixel] = (volume / flow) * 60;
    // The second half of the circle is tissue that fills before the artery.
    tmax[pixel] = (lag > residue.length / 2 ? lag - residue.length : lag) * dt;
  };
}

/** The phase of a pixel's lowest signal. */
export function troughAt(row: readonly Pixels[], pixel: number, skip: number): number {
  let trough = skip;
  let least = Number.POSITIVE_INFINITY;
  for (let phase = skip; phase < row.length; phase++) {
    const signal = smoothedSignal(row, pixel, phase, skip);
    if (!(signal < least)) continue;
    trough = phase;
    least = signal;
  }
  return trough;
}

/** The unsmoothed signal around the trough in percent of the baseline. */
export function troughPercent(row: readonly Pixels[], pixel: number, skip: number, trough: number, s0: number): number {
  const before = row[Math.max(skip, trough - 1)]![pixel]!;
  const after = row[Math.min(row.length - 1, trough + 1)]![pixel]!;
  return Math.min(HIGHEST_PBP, (Math.min(before, row[trough]![pixel]!, after) / s0) * 100);
}
