/** The centre of the left ventricle on a slice, and where the right one joins it. */
import type { Point } from '../../shared/view.ts';
import { gap } from './contourLines.ts';
import {
  CELLS,
  cellCentre,
  cellX,
  cellY,
  centroid,
  LBL,
  perSlice,
  REGION,
  type Slice,
  talliesOf,
  touches,
} from './labels.ts';

export type Insertions = [Point, Point];

export interface SliceMarks {
  c: Point;
  /** The angle of the middle of the septum; absent, like `ins`, where the ventricles hardly touch. */
  mid?: number;
  ins?: Insertions;
}

const TURN = 2 * Math.PI;
const BINS = 72;
const LEAST_CONTACT_BINS = 6;

/** From the x direction towards the y direction. */
export const angleFrom = (centre: Point, [x, y]: Point): number => Math.atan2(y - centre[1], x - centre[0]);

/** Into [−π, π). */
export const wrapAngle = (angle: number): number => angle - TURN * Math.floor((angle + Math.PI) / TURN);

/** For each direction from the centre, the outermost wall cell that touches the right ventricle. */
function contacts(slice: Slice, centre: Point): (Point | undefined)[] {
  const bins = new Array<Point | undefined>(BINS).fill(undefined);
  for (let cell = 0; cell < CELLS; cell++) {
    if (slice[cell] !== LBL.myo || !touches(slice, cellX(cell), cellY(cell), REGION.rv)) continue;
    const point = cellCentre(cell);
    const bin = Math.floor(((angleFrom(centre, point) + TURN) / TURN) * BINS) % BINS;
    if (!bins[bin] || gap(point, centre) > gap(bins[bin], centre)) bins[bin] = point;
  }
  return bins;
}

const foundMarks = perSlice((slice): SliceMarks | undefined => {
  const c = centroid([talliesOf(slice).lv]);
  if (!c) return undefined;
  const bins = contacts(slice, c);
  if (bins.filter(Boolean).length < LEAST_CONTACT_BINS) return { c };
  const freeRuns = bins.map((_, from) => bins.findIndex((_, count) => bins[(from + count) % BINS]));
  const free = Math.max(...freeRuns);
  const start = freeRuns.indexOf(free);
  const mid = (((start + free + (BINS - free) / 2) % BINS) / BINS) * TURN;
  return { c, mid, ins: [bins[(start + free) % BINS]!, bins.at(start - 1)!] };
});

/** With the doctor's points, the septum is the arc between them on the side where the contact was found. */
export function marksOf(slice: Slice, doctors?: Insertions): SliceMarks | undefined {
  const marks = foundMarks(slice);
  if (!marks || !doctors) return marks;
  const first = angleFrom(marks.c, doctors[0]);
  const half = first + wrapAngle(angleFrom(marks.c, doctors[1]) - first) / 2;
  const opposite = marks.mid !== undefined && Math.abs(wrapAngle(half - marks.mid)) > Math.PI / 2;
  return { c: marks.c, mid: opposite ? half + Math.PI : half, ins: doctors };
}
