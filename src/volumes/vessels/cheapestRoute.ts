/** Dijkstra's search through a box of nodes, each joined to its 26 neighbours. */
import type { Triple } from '../../base/geometry/vectors.ts';

import { NodeHeap } from './nodeHeap.ts';

export interface CostGrid {
  /** Nodes along each axis; the first axis runs fastest. */
  sizes: Triple;
  /** Millimetres between nodes. */
  spacing: Triple;
  /** Of one millimetre at each node. A node with NaN is never entered. */
  costs: Float32Array;
}

const STEPS = [-1, 0, 1];

function neighbourSteps({ sizes: [nx, ny], spacing: [sx, sy, sz] }: CostGrid) {
  const all = STEPS.flatMap((dz) => STEPS.flatMap((dy) => STEPS.map((dx) => ({ dx, dy, dz }))));
  return all
    .map(({ dx, dy, dz }) => ({
      dx,
      dy,
      dz,
      offset: (dz * ny + dy) * nx + dx,
      mm: Math.hypot(dx * sx, dy * sy, dz * sz),
    }))
    .filter(({ mm }) => mm > 0);
}

/** The nodes from one to another, both included; null when there is no way. */
export function cheapestRoute(grid: CostGrid, from: Triple, to: Triple): Triple[] | null {
  const [nx, ny, nz] = grid.sizes;
  const indexOf = ([x, y, z]: Triple) => (z * ny + y) * nx + x;
  const placeOf = (node: number): Triple => [node % nx, Math.floor(node / nx) % ny, Math.floor(node / (nx * ny))];
  const [start, end] = [indexOf(from), indexOf(to)];
  const { costs } = grid;
  const steps = neighbourSteps(grid);
  const distances = new Float32Array(costs.length).fill(Number.POSITIVE_INFINITY);
  const previous = new Int32Array(costs.length).fill(-1);
  const done = new Uint8Array(costs.length);
  const open = new NodeHeap();
  distances[start] = 0;
  open.push(start, 0);
  while (open.size) {
    const node = open.pop();
    if (node === end) break;
    if (done[node]) continue;
    done[node] = 1;
    const [x, y, z] = placeOf(node);
    for (const { dx, dy, dz, offset, mm } of steps) {
      if (x + dx < 0 || y + dy < 0 || z + dz < 0 || x + dx >= nx || y + dy >= ny || z + dz >= nz) continue;
      const next = node + offset;
      if (done[next]) continue;
      const reached = distances[node]! + (mm * (costs[node]! + costs[next]!)) / 2;
      if (!(reached < distances[next]!)) continue;
      distances[next] = reached;
      previous[next] = node;
      open.push(next, reached);
    }
  }
  if (end !== start && previous[end]! < 0) return null;
  const route: Triple[] = [];
  for (let node = end; node >= 0; node = previous[node]!) route.push(placeOf(node));
  return route.reverse();
}
