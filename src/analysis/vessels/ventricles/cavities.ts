/** The heart's cavities from the model's labels, and the plane through all four. */

import { add, cross, direction, dot, length, moved, type Triple, unit } from '../../../base/geometry/vectors.ts';
import type { PatientPoint, Vector } from '../../../base/records/points.ts';
import type { Volume } from '../../../base/records/volumes.ts';
import { mean } from '../core/line.ts';
import { cellOf, eachAxis, type RasGrid, worldOf } from '../model/rasGrid.ts';

/** The classes asked of the model; a label is a place here, from 1. */
export const CHAMBERS = [
  'heart_ventricle_right',
  'heart_ventricle_left',
  'heart_myocardium',
  'heart_atrium_left',
  'heart_atrium_right',
];
const LABELS = { RV: 1, LV: 2, MYO: 3, LA: 4, RA: 5 };
/** A ventricle meets its atrium where they lie within so many cells, and a valve takes so many such cells. */
const TOUCHING = 2;
const LEAST_VALVE_CELLS = 8;
/** A smaller ventricle is not one. */
const MIN_ML = 15;

export interface ChamberCavities {
  sets: Record<'RV' | 'LV' | 'MYO', PatientPoint[]>;
  ml: Record<'RV' | 'LV' | 'MYO', number>;
  /** The middles of the valves. */
  mitral: PatientPoint | null;
  tricuspid: PatientPoint | null;
}

export interface FourChamberPlane {
  /** Right and down on the screen, and the normal. */
  u: Vector;
  v: Vector;
  n: Vector;
  centre: PatientPoint;
  axis: [valve: PatientPoint, apex: PatientPoint] | null;
}

export const middleOf = (points: readonly Triple[]): PatientPoint => eachAxis((a) => mean(points.map((one) => one[a])));

export const hasVentricles = ({ ml }: ChamberCavities): boolean => ml.RV >= MIN_ML && ml.LV >= MIN_ML;

function touches(labels: Uint8Array, [nx, ny, nz]: Triple, [cx, cy, cz]: Triple, label: number): boolean {
  for (let z = Math.max(0, cz - TOUCHING); z <= Math.min(nz - 1, cz + TOUCHING); z++)
    for (let y = Math.max(0, cy - TOUCHING); y <= Math.min(ny - 1, cy + TOUCHING); y++)
      for (let x = Math.max(0, cx - TOUCHING); x <= Math.min(nx - 1, cx + TOUCHING); x++)
        if (labels[(z * ny + y) * nx + x] === label) return true;
  return false;
}

export function cavities(volume: Volume, grid: RasGrid, labels: Uint8Array): ChamberCavities {
  const cellsOf = (label: number) => {
    const cells: Triple[] = [];
    for (let at = labels.indexOf(label); at >= 0; at = labels.indexOf(label, at + 1)) cells.push(cellOf(grid.m, at));
    return cells;
  };
  const placed = (cells: Triple[]) => cells.map((cell) => worldOf(volume, grid, cell));
  const valve = (ventricle: Triple[], atrium: number) => {
    const meeting = ventricle.filter((cell) => touches(labels, grid.m, cell, atrium));
    return meeting.length >= LEAST_VALVE_CELLS ? middleOf(placed(meeting)) : null;
  };
  const ml = (cells: Triple[]) => (cells.length * grid.t ** 3) / 1000;
  const [right, left, wall] = [cellsOf(LABELS.RV), cellsOf(LABELS.LV), cellsOf(LABELS.MYO)];
  return {
    sets: { RV: placed(right), LV: placed(left), MYO: placed(wall) },
    ml: { RV: ml(right), LV: ml(left), MYO: ml(wall) },
    mitral: valve(left, LABELS.LA),
    tricuspid: valve(right, LABELS.RA),
  };
}

/** The main direction in which points scatter, by power iteration. */
export function longAxis(points: readonly Triple[]): Vector {
  const middle = middleOf(points);
  const offsets = points.map((point) => add(point, middle, -1));
  const scatter = ([0, 1, 2] as const).map((a) => eachAxis((b) => mean(offsets.map((one) => one[a] * one[b]))));
  let axis: Vector = [1, 1, 1];
  for (let round = 0; round < 80; round++) axis = unit(eachAxis((a) => dot(scatter[a]!, axis)));
  return axis;
}

/** Seen from below, the patient's left to the right and the back at the bottom, as an axial slice is. */
function onScreen(normal: Vector): Pick<FourChamberPlane, 'u' | 'v' | 'n'> {
  const opposite = (vector: Vector) => add([0, 0, 0], vector, -1);
  const n = normal[2] < 0 ? opposite(normal) : normal;
  const laidIn = (towards: Vector) => add(towards, n, -dot(towards, n));
  const left = laidIn([1, 0, 0]);
  const u = unit(length(left) < 0.2 ? laidIn([0, 1, 0]) : left);
  const v = cross(n, u);
  return { u, v: v[1] - v[2] < 0 ? opposite(v) : v, n };
}

/** Through both valves and the left apex. Without the valves it lies closer to a five-chamber view. */
export function fourChamber({ sets, mitral, tricuspid }: ChamberCavities): FourChamberPlane {
  const left = middleOf(sets.LV);
  if (!mitral || !tricuspid) {
    const normal = cross(longAxis([...sets.LV, ...sets.MYO]), direction(left, middleOf(sets.RV)));
    return { ...onScreen(unit(normal)), centre: left, axis: null };
  }
  const toApex = direction(mitral, left);
  const reach = sets.LV.reduce((most, point) => Math.max(most, dot(add(point, mitral, -1), toApex)), 0);
  const normal = cross(toApex, direction(mitral, tricuspid));
  return { ...onScreen(unit(normal)), centre: mitral, axis: [mitral, moved(mitral, toApex, reach)] };
}
