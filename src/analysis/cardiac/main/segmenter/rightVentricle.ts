/** The right cavity: the blood that lies along the wall of the left ventricle, on one side through all slices. */
import type { Point } from '../../shared/view.ts';
import { gap } from '../../shortAxis/core/contourLines.ts';
import { cellCentre, type Mask } from '../../shortAxis/core/labels.ts';
import { type Cavity, levelOf } from './leftVentricle.ts';
import { components, dilate, distanceTo, erode, maskOf, maskWhere, type Plane } from './planes.ts';
import { DIRECTIONS } from './rings.ts';

export interface WalledSlice {
  plane: Plane;
  cavity: Cavity;
  /** The left ventricle with its wall. */
  left: Mask;
}

/** Millimetres from the septum to the free wall, at most. */
const WIDEST = 55;
/** Blood this near the wall lies along the septum. */
const CONTACT = 6;
/** Layers of fat are bright as well, but thinner than twice this. */
const THIN = 2;
const LEAST_AREA = 30;

/** The thick bright parts beside the left ventricle, each with its cells that lie along the wall. */
function brightParts({ plane, cavity, left }: WalledSlice, allowed?: Mask) {
  const away = distanceTo(left);
  const level = levelOf(cavity, 0.45);
  const bright = maskWhere(
    (cell) => away[cell]! > 0 && away[cell]! < WIDEST && plane[cell]! >= level && allowed?.[cell] !== 0,
  );
  return components(erode(bright, THIN))
    .map((cells) => ({ cells, contact: cells.filter((cell) => away[cell]! <= CONTACT) }))
    .filter(({ cells, contact }) => cells.length >= LEAST_AREA / 3 && contact.length);
}

/** The cosine between a direction and the way from the cavity's centre to a cell. */
function alignment({ centre }: Cavity, cell: number, [dx, dy]: Point): number {
  const point = cellCentre(cell);
  return ((point[0] - centre[0]) * dx + (point[1] - centre[1]) * dy) / gap(point, centre);
}

/** The side on which most blood touches the wall. */
export function septumDirection(slices: readonly WalledSlice[]): Point {
  const contacts = slices.map((slice) => brightParts(slice).flatMap(({ contact }) => contact));
  const touching = DIRECTIONS.map((direction) =>
    slices.reduce((sum, { cavity }, i) => {
      return contacts[i]!.reduce((total, cell) => total + Math.max(0, alignment(cavity, cell, direction)), sum);
    }, 0),
  );
  return DIRECTIONS[touching.indexOf(Math.max(...touching))]!;
}

/** `allowed` is where the neighbouring slice lets it be. Trabeculae count as cavity. */
export function fitRightCavity(slice: WalledSlice, septum: Point, allowed?: Mask): Mask | undefined {
  const { cavity, left } = slice;
  const onItsSide = maskWhere((cell) => allowed?.[cell] !== 0 && alignment(cavity, cell, septum) > -0.15);
  const facing = ({ contact }: { contact: number[] }) => contact.some((cell) => alignment(cavity, cell, septum) > 0.5);
  const parts = brightParts(slice, onItsSide).filter(facing);
  const largest = Math.max(...parts.map(({ cells }) => cells.length));
  const core = parts.filter(({ cells }) => cells.length >= largest / 3).flatMap(({ cells }) => cells);
  if (!core.length) return undefined;

  const blood = dilate(maskOf(core), THIN + 0.5);
  const nearBlood = dilate(blood, 4);
  const filled = erode(dilate(blood, 7), 7);
  const joined = erode(
    dilate(
      maskWhere((cell) => filled[cell] || left[cell]),
      3,
    ),
    3,
  );
  const right = components(maskWhere((cell) => !left[cell] && (filled[cell] || (joined[cell] && nearBlood[cell]))));
  const kept = right.filter(({ length }) => length >= LEAST_AREA).flat();
  return kept.length ? maskOf(kept) : undefined;
}
