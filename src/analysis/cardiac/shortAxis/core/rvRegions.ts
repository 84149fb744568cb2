/** A right ventricle that falls apart into regions, and following one of them through slices and phases. */
import type { PlacedImage } from '../../../../base/geometry/imagePlane.ts';
import { add, distance, dot, length } from '../../../../base/geometry/vectors.ts';
import { unitNormal } from '../../series/slices.ts';
import type { Point } from '../../shared/view.ts';
import { nearestOn } from './contourLines.ts';
import { CELLS, cellCentre, cellX, cellY, G, LBL, labelAt, perSlice } from './labels.ts';
import { meanPoint } from './strokes.ts';

export interface RvRegion {
  cells: number[];
  /** Where its number is drawn. */
  anchor: Point;
}

export type RvScope = 'frame' | 'phase' | 'series';
export type RvMode = 'remove' | 'keep';

export interface RvEdit {
  nt: number;
  nz: number;
  /** The chosen frame, and a cell of the chosen region in it. */
  t: number;
  z: number;
  seed: number;
  mode: RvMode;
  scope: RvScope;
  /** None for a frame that takes no part. */
  regionsAt(t: number, z: number): RvRegion[];
  isAligned(t: number, z: number): boolean;
}

export interface RvEditPlan {
  /** The cells that become background. */
  frames: { t: number; z: number; cells: number[] }[];
  /** Frames with several regions that are left to the doctor. */
  review: number;
}

/** Cells that touch at a side or a corner make one region. */
export const rvRegions = perSlice((slice) => {
  const taken = new Uint8Array(CELLS);
  const regions: RvRegion[] = [];
  for (let first = 0; first < CELLS; first++) {
    if (slice[first] !== LBL.rv || taken[first]) continue;
    taken[first] = 1;
    const cells = [first];
    for (const cell of cells)
      for (let x = cellX(cell) - 1; x <= cellX(cell) + 1; x++)
        for (let y = cellY(cell) - 1; y <= cellY(cell) + 1; y++) {
          if (labelAt(slice, x, y) !== LBL.rv || taken[x * G + y]) continue;
          taken[x * G + y] = 1;
          cells.push(x * G + y);
        }
    const centres = cells.map(cellCentre);
    regions.push({ cells, anchor: centres[nearestOn(centres, meanPoint(centres)).i]! });
  }
  return regions;
});

interface Confirmed {
  regions: RvRegion[];
  selected: RvRegion;
}

/** The same region in the next frame: it neither splits nor merges, and half of each overlaps the other. */
function match({ regions: before, selected }: Confirmed, regions: RvRegion[]): RvRegion | undefined {
  const sharedWith = (region: RvRegion) => {
    const cells = new Set(region.cells);
    return (other: RvRegion) => other.cells.filter((cell) => cells.has(cell)).length;
  };
  const overlap = sharedWith(selected);
  const [found, second] = regions.filter(overlap);
  if (!found || second || 2 * overlap(found) < Math.max(selected.cells.length, found.cells.length)) return undefined;
  return before.filter(sharedWith(found)).length === 1 ? found : undefined;
}

/** The indices below `from` downwards, and those above it upwards. */
const outwards = (from: number, count: number) => [
  Array.from({ length: from }, (_, i) => from - 1 - i),
  Array.from({ length: count - 1 - from }, (_, i) => from + 1 + i),
];

export function planRvEdit(edit: RvEdit): RvEditPlan {
  const plan: RvEditPlan = { frames: [], review: 0 };
  const slices = [edit.z, ...(edit.scope === 'frame' ? [] : outwards(edit.z, edit.nz).flat())];

  function select(t: number, z: number, regions: RvRegion[], neighbours: Confirmed[]): RvRegion | undefined {
    if (t === edit.t && z === edit.z) return regions.find(({ cells }) => cells.includes(edit.seed));
    const matches = edit.isAligned(t, z) ? neighbours.map((neighbour) => match(neighbour, regions)) : [];
    return matches.every((one) => one === matches[0]) ? matches[0] : undefined;
  }

  function planPhase(t: number, previous: Confirmed[]): Confirmed[] {
    const confirmed: Confirmed[] = [];
    for (const z of slices) {
      const regions = edit.regionsAt(t, z);
      if (regions.length < 2) continue;
      const neighbours = [confirmed[z + Math.sign(edit.z - z)], previous[z]].filter((one) => !!one);
      const selected = select(t, z, regions, neighbours);
      if (!selected) {
        plan.review++;
        continue;
      }
      confirmed[z] = { regions, selected };
      const cleared = regions.filter((region) => (region === selected) === (edit.mode === 'remove'));
      plan.frames.push({ t, z, cells: cleared.flatMap(({ cells }) => cells) });
    }
    return confirmed;
  }

  const chosen = planPhase(edit.t, []);
  if (edit.scope === 'series')
    for (const phases of outwards(edit.t, edit.nt)) phases.reduce((previous, t) => planPhase(t, previous), chosen);
  plan.frames.sort((a, b) => a.t - b.t || a.z - b.z);
  return plan;
}

const DIRECTION_TOLERANCE = 1e-4;

function isSquare({ rowDir, colDir }: PlacedImage): boolean {
  const errors = [length(rowDir) - 1, length(colDir) - 1, dot(rowDir, colDir)];
  return errors.every((error) => Math.abs(error) <= DIRECTION_TOLERANCE);
}

/** Whether the candidate lies on the reference's grid, moved by `sliceDelta` slices. */
export function alignedFrame(reference: PlacedImage, candidate: PlacedImage, sliceDelta: number, spacing: number) {
  const both = [reference, candidate];
  if (!both.every(isSquare)) return false;
  // Images that record no pixel size at all can still lie in place; one that lost a part of it can't be judged.
  const sizes = both.flatMap(({ colSpacing, rowSpacing }) => [colSpacing, rowSpacing]);
  if (sizes.some(Boolean) && !sizes.every((size) => size > 0)) return false;
  if (new Set(both.map(({ frameOfReference }) => frameOfReference).filter(Boolean)).size > 1) return false;
  const turn = Math.max(distance(reference.rowDir, candidate.rowDir), distance(reference.colDir, candidate.colDir));
  const normal = unitNormal(reference);
  const residual = (from: (image: PlacedImage) => Parameters<typeof add>[0]) =>
    add(add(from(candidate), from(reference), -1), normal, -sliceDelta * spacing);
  const centres = residual(({ position }) => position);
  // The grid counts from the first pixel's outer corner, not from its centre.
  const corners = residual((image) =>
    add(add(image.position, image.rowDir, -image.colSpacing / 2), image.colDir, -image.rowSpacing / 2),
  );
  const inPlace = length(centres) < 0.5 && length(corners) < 0.5 && Math.abs(dot(centres, normal)) < spacing / 2;
  return turn <= DIRECTION_TOLERANCE && inPlace;
}
