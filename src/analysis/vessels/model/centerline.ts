/** The centre line of one tube-shaped mask, from end to end, in the cells of its grid. */

import { add, direction, distance, dot, length, type Triple, unit } from '../../../base/geometry/vectors.ts';
import { NodeHeap } from '../../../volumes/vessels/nodeHeap.ts';
import { leastBy, mean } from '../core/line.ts';
import { cellOf, eachAxis } from './rasGrid.ts';
import { type TubeMask, tubeMask } from './tubeMask.ts';

/** The path runs into a corner of each end: two radii of it go, by the widest radius within this reach. */
const END_REACH_MM = 40;
const MOST_CUT = 0.3;
const SMOOTHING_MM = 6;
/** An end goes on in the direction of this length of line. */
const DIRECTION_MM = 10;
const MOST_STEPS = 199;
/** Half the thickness of the disc that probes across the line, in cells. */
const DISC = 0.7;

/** Dijkstra's search over the mask; `central` makes steps near the wall dear. */
function search({ depth, steps }: TubeMask, source: number, central: boolean) {
  const reached = new Float64Array(depth.length).fill(Number.POSITIVE_INFINITY);
  const previous = new Int32Array(depth.length).fill(-1);
  const done = new Uint8Array(depth.length);
  const open = new NodeHeap();
  let farthest = source;
  reached[source] = 0;
  open.push(source, 0);
  while (open.size) {
    const cell = open.pop();
    if (done[cell]) continue;
    done[cell] = 1;
    farthest = cell;
    for (const { offset, mm } of steps) {
      const next = cell + offset;
      const cost = reached[cell]! + (central ? mm / (depth[next]! ** 2 + 0.01) : mm);
      if (!depth[next] || done[next] || cost >= reached[next]!) continue;
      reached[next] = cost;
      previous[next] = cell;
      open.push(next, cost);
    }
  }
  return { farthest, previous };
}

function longestPath(tube: TubeMask): number[] {
  const middle = leastBy(tube.cells, (cell) => -tube.depth[cell]!)!;
  const a = search(tube, middle, false).farthest;
  const b = search(tube, a, false).farthest;
  const { previous } = search(tube, a, true);
  const path: number[] = [];
  for (let cell = b; cell >= 0; cell = previous[cell]!) path.push(cell);
  return path;
}

function withoutEnds({ size, depth }: TubeMask, path: readonly number[], h: number): Triple[] {
  const points = path.map((cell) => cellOf(size, cell));
  const arcs = [0];
  for (let i = 1; i < points.length; i++) arcs.push(arcs[i - 1]! + h * distance(points[i - 1]!, points[i]!));
  const total = arcs.at(-1)!;
  const cutAt = (arc: number) => {
    const radii = path.filter((_, i) => Math.abs(arcs[i]! - arc) <= END_REACH_MM).map((cell) => depth[cell]!);
    return Math.min(2 * Math.max(...radii), MOST_CUT * total);
  };
  const [first, last] = [cutAt(0), cutAt(total)];
  const kept = points.filter((_, i) => arcs[i]! >= first && total - arcs[i]! >= last);
  return kept.length < 4 ? points : kept;
}

/** A moving mean whose window narrows at the ends, so that those stay. */
function smoothedOnce(points: readonly Triple[], reach: number): Triple[] {
  return points.map((_, i) => {
    const k = Math.min(reach, i, points.length - 1 - i);
    return eachAxis((a) => mean(points.slice(i - k, i + k + 1).map((point) => point[a])));
  });
}

function depthAt({ size, depth }: TubeMask, point: Triple): number {
  const [x, y, z] = eachAxis((a) => Math.round(point[a]));
  const within = x >= 0 && y >= 0 && z >= 0 && x < size[0] && y < size[1] && z < size[2];
  return within ? depth[(z * size[1] + y) * size[0] + x]! : 0;
}

/** The mask's cells in a disc across a direction. */
function discAt(tube: TubeMask, centre: Triple, across: Triple, radius: number): Triple[] {
  const [cx, cy, cz] = eachAxis((a) => Math.round(centre[a]));
  const cells: Triple[] = [];
  for (let z = cz - radius; z <= cz + radius; z++)
    for (let y = cy - radius; y <= cy + radius; y++)
      for (let x = cx - radius; x <= cx + radius; x++) {
        const away = add([x, y, z], centre, -1);
        if (Math.abs(dot(away, across)) <= DISC && length(away) <= radius && depthAt(tube, [x, y, z]))
          cells.push([x, y, z]);
      }
  return cells;
}

/** Carries the last end on along the middle of the mask, until the tube thins out. */
function extended(tube: TubeMask, points: readonly Triple[], h: number): Triple[] {
  const line = [...points];
  const end = points.at(-1)!;
  let onwards = direction(points[Math.max(0, points.length - 1 - Math.round(DIRECTION_MM / h))]!, end);
  if (!length(onwards)) return line;
  const radius = Math.ceil((1.5 * (depthAt(tube, end) || h)) / h) + 1;
  let reference: number | undefined;
  for (let step = 0; step < MOST_STEPS; step++) {
    const from = line.at(-1)!;
    const cells = discAt(tube, add(from, onwards), onwards, radius);
    reference ??= cells.length;
    if (cells.length < Math.max(4, 0.6 * reference)) break;
    const middle = eachAxis((a) => mean(cells.map((cell) => cell[a])));
    if (!depthAt(tube, middle)) break;
    onwards = unit(add(onwards, direction(from, middle), 0.3 / 0.7));
    line.push(middle);
  }
  return line;
}

/**
 * `h` is the size of a cell in millimetres. The line starts at the end nearer to `near`. With a `label` only its cells
 * are the mask, otherwise all that are not 0. Null when there is no line.
 */
export function centerline(mask: Uint8Array, size: Triple, h: number, near?: Triple, label?: number): Triple[] | null {
  const tube = tubeMask(mask, size, h, (value) => (label ? value === label : value > 0));
  const path = tube ? longestPath(tube) : [];
  if (!tube || path.length < 2) return null;
  const reach = Math.max(2, Math.round(SMOOTHING_MM / h));
  const smooth = smoothedOnce(smoothedOnce(withoutEnds(tube, path, h), reach), reach);
  const whole = extended(tube, extended(tube, smooth, h).reverse(), h).reverse();
  const line = whole.map((point) => add(point, tube.from));
  return near && distance(line.at(-1)!, near) < distance(line[0]!, near) ? line.reverse() : line;
}
