/** Carries the contours of one cine phase onto a late-enhancement stack, by their places in the patient. */
import { add, dot } from '../../../../base/geometry/vectors.ts';
import { unitNormal } from '../../series/slices.ts';
import type { Point } from '../../shared/view.ts';
import { cropAround, gridToPatient, NO_CROP, patientToGrid, shifted } from '../core/gridSpace.ts';
import { allSlices, CELLS, cellAt, cellCentre, centroid, G, putSlice, sliceOf, talliesOf } from '../core/labels.ts';
import { type Analysis, applyBasalRule, cropOn, firstImage, imageAt, outlinedPhases, upTo } from '../state/analysis.ts';
import { movedDrawings } from './settings.ts';

export interface Transfer {
  phase: number;
  /** From the phase's trigger time to the stack's; NaN when one is unknown. */
  deltaMs: number;
  /** The largest distance between a slice and the cine slice that it took its contours from. */
  farthest: number;
  /** Slices without a cine slice near them. */
  missing: number[];
}

const GRID_MIDDLE: Point = [G / 2, G / 2];

/** Moves the grid on the image. What is kept in grid millimetres stays on its place of the image. */
export function moveCrop(a: Analysis, crop: Point): void {
  const shift = shifted(a.crop, crop, -1);
  for (const [frame, [one, other]] of Object.entries(a.ins))
    a.ins[frame] = [shifted(one, shift), shifted(other, shift)];
  a.lge &&= movedDrawings(a.lge, a.crop, crop);
  a.crop = crop;
  a.range = [];
}

/** `cine` has at least one outlined phase. */
export function carryContours(cine: Analysis, a: Analysis): Transfer {
  const delta = (t: number) => Math.abs(Number(firstImage(cine, t).triggerTime) - Number(firstImage(a).triggerTime));
  const cost = (t: number) => (Number.isNaN(delta(t)) ? Number(t !== cine.lock?.ed) : delta(t));
  const phase = outlinedPhases(cine).sort((one, other) => cost(one) - cost(other))[0]!;
  const source = cine.labels[phase]!;
  const images = cine.stacks[phase]!.images.slice(0, cine.nz);

  const cavities = allSlices(source).map((slice) => talliesOf(slice).lv);
  const centre = centroid([cavities[cine.nz >> 1]!]) ?? centroid(cavities) ?? GRID_MIDDLE;
  const middle = images[images.length >> 1]!;
  const heart = gridToPatient(middle, cropOn(cine, middle), centre);
  moveCrop(a, cropAround(patientToGrid(firstImage(a), NO_CROP, heart)));

  const transfer: Transfer = { phase, deltaMs: delta(phase), farthest: 0, missing: [] };
  const labels = new Uint8Array(CELLS * a.nz);
  for (const z of upTo(a.nz)) {
    const image = imageAt(a, 0, z)!;
    const own = cropOn(a, image);
    const place = gridToPatient(image, own, GRID_MIDDLE);
    const distances = images.map(({ position }) => Math.abs(dot(add(place, position, -1), unitNormal(images[0]!))));
    const away = Math.min(...distances);
    if (away > Math.max(5, 0.6 * cine.stacks[phase]!.spacing)) {
      transfer.missing.push(z);
      continue;
    }
    transfer.farthest = Math.max(transfer.farthest, away);
    const nearest = distances.indexOf(away);
    const from = sliceOf(source, nearest);
    const crop = cropOn(cine, images[nearest]!);
    const onCine = (cell: number) =>
      cellAt(patientToGrid(images[nearest]!, crop, gridToPatient(image, own, cellCentre(cell))));
    putSlice(
      labels,
      z,
      from.map((_, cell) => from[onCine(cell)] ?? 0),
    );
  }
  Object.assign(a, { labels: [labels], lock: null, draft: cine.draft, untouched: cine.untouched });
  applyBasalRule(a, 0);
  return transfer;
}
