/** Shows in every other viewport where the active viewport's slice lies. */
import { hasPatientPlane, normalOf } from '../../../base/geometry/imagePlane.ts';
import { toScreen } from '../../../base/geometry/viewTransform.ts';
import type { ViewportPoint } from '../../../base/records/points.ts';
import type { ReformattedImage } from '../../../base/records/volumes.ts';
import { use } from '../../../kit/registry.ts';
import { app } from '../app.ts';
import { regAt, sameSpace, sameSpaceStrict } from '../spaces.ts';
import type { Layer } from './layers.ts';
import { cutLine, withinImage } from './planeCut.ts';

/** Planes within about 11.5° of each other have no line worth showing. */
const PARALLEL = 0.2;
const SAME_SPACE = 'rgb(80, 170, 255)';
const SLAB_BORDER = 'rgba(80, 170, 255, 0.85)';
const BY_EYE = 'rgb(255, 80, 80)';
const TICK = 16;

/**
 * Cuts this image's plane with the active slice's and strokes the result on the screen. The early
 * returns come before `save`, so they leave the context untouched.
 */
export const drawReferenceLines: Layer = (viewport, context, image, transform) => {
  const { active, refLines } = app;
  if (refLines === 'off' || !active || viewport === active || !hasPatientPlane(image)) return;
  const shown = active.image;
  if (!hasPatientPlane(shown) || !sameSpace(image, shown)) return;
  // A copy takes the converted position, so the image record keeps its own; both planes must go
  // through `regAt` before they are compared.
  const here = { ...image, position: regAt(image, image.position) };
  const line = cutLine(here, normalOf(shown)!, regAt(shown, shown.position), PARALLEL);
  if (!line) return;

  // `c` is in millimetres along the active slice's normal, so subtracting a shift gives the cut of
  // a plane moved that far. Undefined when it misses the image, which `stroke` accepts.
  const onScreen = (shift: number) =>
    withinImage({ ...line, c: line.c - shift }, image.cols, image.rows)?.map((point) => toScreen(transform, point));
  const cpr = use('Cpr');
  // In viewports of the vessel's own series only the ends of the line are drawn, even when whole
  // lines are chosen.
  const alongVessel = !!cpr?.on && cpr.vessel && cpr.series === viewport.series;
  const atEdges = refLines === 'edges' || alongVessel;
  context.save();
  context.lineWidth = 1;
  if (!atEdges) {
    context.strokeStyle = SLAB_BORDER;
    context.setLineDash([6, 4]);
    for (const offset of slabBorders(shown)) stroke(context, onScreen(offset));
  }
  const strict = sameSpaceStrict(shown, image);
  context.strokeStyle = strict ? SAME_SPACE : BY_EYE;
  // The empty pattern also ends the dashes that the slab borders may have left.
  context.setLineDash(strict ? [] : [7, 5]);
  const ends = onScreen(0);
  if (!atEdges) stroke(context, ends);
  else if (ends) {
    context.lineWidth = alongVessel ? 1 : 2.5;
    for (const tick of ticks(ends as [ViewportPoint, ViewportPoint])) stroke(context, tick);
  }
  context.restore();
};

/** Millimetres from the slice's plane to both faces of a thick slab. */
function slabBorders({ slab, sliceThickness = 0 }: Partial<ReformattedImage>): number[] {
  if (!slab || sliceThickness <= 0) return [];
  // Without offsets of its own, a 10 mm slab gives -5 and 5.
  return slab.offsets ?? [-sliceThickness / 2, sliceThickness / 2];
}

function stroke(context: CanvasRenderingContext2D, ends: ViewportPoint[] | undefined): void {
  if (!ends) return;
  context.beginPath();
  context.moveTo(...(ends[0]! as [number, number]));
  context.lineTo(...(ends[1]! as [number, number]));
  context.stroke();
}

/** A short piece of the line at each of its ends. */
function ticks([p, q]: [ViewportPoint, ViewportPoint]): ViewportPoint[][] {
  // A line of 64 pixels gives a share of 0.25, so 16 at each end; below 32 the share stops at 0.5
  // and the pieces meet in the middle. A length of zero divides by 1 instead.
  const share = Math.min(0.5, TICK / (Math.hypot(q[0] - p[0], q[1] - p[1]) || 1));
  const [dx, dy] = [(q[0] - p[0]) * share, (q[1] - p[1]) * share];
  return [
    [p, [p[0] + dx, p[1] + dy]],
    [q, [q[0] - dx, q[1] - dy]],
  ];
}
