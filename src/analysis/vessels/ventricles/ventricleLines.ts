/** The widest line across each ventricle: found among the model's cells, then set on the image itself. */

import { add, along, direction, distance, dot, moved, type Triple } from '../../../base/geometry/vectors.ts';
import { clamp } from '../../../base/numbers.ts';
import type { ImagePoint, PatientPoint } from '../../../base/records/points.ts';
import type { Volume } from '../../../base/records/volumes.ts';
import { obliqueStack } from '../../../volumes/obliqueStack.ts';
import { sampler } from '../../../volumes/sampling.ts';
import { median } from '../../../volumes/vessels/values.ts';
import { type ChamberCavities, type FourChamberPlane, longAxis, middleOf } from './cavities.ts';
import { bestChord, type ChamberChord, chordAt, chords, lengthOf, longestOf } from './chords.ts';

interface VentricleLine {
  mm: number;
  pts: ImagePoint[];
  /** For each end: it stands where the model put it. */
  model: boolean[];
  /** Its blood stands out from the myocardium. */
  bright: boolean;
}

export interface VentricleLines {
  /** In the oblique stack of the plane. */
  slice: number;
  /** Null without contrast: the doctor could not check a line on the image. */
  lines: Record<'RV' | 'LV', VentricleLine> | null;
}

const AIR_HU = -1000;
const LOW_CONTRAST_HU = 60;
/** A ventricle is widest between these parts of the way from the valve to the apex, when that is long enough to tell. */
const BASE = { from: 0.08, to: 0.6, leastMm: 30 };
const LEAST_AXIS_MM = 20;
/** With less of the long axis in the slice, the heart stands upright across the slices. */
const LEAST_IN_SLICE = 0.35;
/** The blood's density is read this far from the ends of the model's chord. */
const BLOOD_MARGIN_MM = 4;
const LEAST_CHORD_MM = 8;

/** The slice through the plane's centre. Places on it are millimetres along its rows and down its columns. */
function sliceOf(volume: Volume, { u, v, n, centre }: FourChamberPlane) {
  const stack = obliqueStack(volume, u, v, n);
  const slice = clamp(Math.round(stack.levelOf(centre)), 0, stack.count - 1);
  const { position, colSpacing, rowSpacing } = stack.get(slice)!;
  const read = sampler(volume);
  return {
    slice,
    step: stack.step ?? 1,
    /** The third value is the height above the plane. */
    into(point: PatientPoint): Triple {
      const from = add(point, position!, -1);
      return [dot(from, u), dot(from, v), dot(add(point, centre, -1), n)];
    },
    hu(x: number, y: number, height = 0): number {
      const value = read(moved(along(position!, u, x, v, y), n, height));
      return Number.isNaN(value) ? AIR_HU : value;
    },
    pixelOf: (x: number, y: number): ImagePoint => [x / colSpacing + 0.5, y / rowSpacing + 0.5],
  };
}

/** The direction of the heart's long axis within the slice. */
function axisInSlice(sets: Record<'RV' | 'LV' | 'MYO', Triple[]>, ends: Triple[] | null): [x: number, y: number] {
  const [x, y] = ends ? direction(ends[0]!, ends[1]!) : longAxis([...sets.LV, ...sets.MYO]);
  const [acrossX, acrossY] = add(middleOf(sets.LV), middleOf(sets.RV), -1);
  const [dx, dy] = Math.hypot(x, y) > LEAST_IN_SLICE ? [x, y] : [-acrossY, acrossX];
  return [dx / Math.hypot(dx, dy), dy / Math.hypot(dx, dy)];
}

function bloodOf(hu: (a: number, b: number) => number, chord: ChamberChord): number {
  const count = Math.max(0, Math.floor((lengthOf(chord) - 2 * BLOOD_MARGIN_MM) / 0.5) + 1);
  return median(Array.from({ length: count }, (_, i) => hu(chord.a, chord.b0 + BLOOD_MARGIN_MM + 0.5 * i)));
}

/** The best of the chords about the model's wide ones, set on the image. */
function onImage(hu: (a: number, b: number) => number, all: ChamberChord[], widest: ChamberChord, threshold: number) {
  const set = all
    .filter((chord) => lengthOf(chord) >= lengthOf(widest) / 2)
    .flatMap((chord) => [-1, 0, 1].map((shift) => chordAt(hu, { ...chord, a: chord.a + shift }, threshold)));
  return bestChord(set.filter((chord) => lengthOf(chord) >= LEAST_CHORD_MM));
}

/** `h` is the size of the model's cells. Null when the plane misses a ventricle. */
export function ventricleLines(
  volume: Volume,
  cavities: ChamberCavities,
  plane: FourChamberPlane,
  h: number,
): VentricleLines | null {
  const { slice, step, into, hu: huAt, pixelOf } = sliceOf(volume, plane);
  const sets = { RV: cavities.sets.RV.map(into), LV: cavities.sets.LV.map(into), MYO: cavities.sets.MYO.map(into) };
  const ends = plane.axis && distance(...plane.axis) > LEAST_AXIS_MM ? plane.axis.map(into) : null;
  const [ux, uy] = axisInSlice(sets, ends);
  const turned = ([x, y]: Triple) => [x * ux + y * uy, y * ux - x * uy] as const;
  const back = (a: number, b: number) => [a * ux - b * uy, a * uy + b * ux] as const;
  const hu = (a: number, b: number) => huAt(...back(a, b));
  const [valve = 0, apex = 0] = ends?.map((end) => turned(end)[0]) ?? [];
  const span = apex - valve;
  const atBase = (a: number) => span < BASE.leastMm || (a - valve >= BASE.from * span && a - valve <= BASE.to * span);
  const myocardium = median(sets.MYO.map((point) => huAt(...point)));

  function lineAcross(cells: Triple[]): VentricleLine | null {
    // A layer one cell thick each way: a thinner one has holes where the plane is tilted to the grid.
    const near = cells.filter(([, , height]) => Math.abs(height) <= Math.max(step, h)).map(turned);
    const base = near.filter(([a]) => atBase(a));
    const all = chords(base.length ? base : near, h);
    const widest = longestOf(all);
    if (!widest) return null;
    const blood = bloodOf(hu, widest);
    const bright = blood - myocardium >= LOW_CONTRAST_HU;
    const chord = (bright && onImage(hu, all, widest, (blood + myocardium) / 2)) || widest;
    const pts = [chord.b0, chord.b1].map((b) => pixelOf(...back(chord.a, b)));
    return { mm: lengthOf(chord), pts, model: chord.model, bright };
  }

  const [RV, LV] = [lineAcross(sets.RV), lineAcross(sets.LV)];
  return RV && LV && { slice, lines: RV.bright || LV.bright ? { RV, LV } : null };
}
