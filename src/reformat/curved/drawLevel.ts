/** Where the cross-section lies, marked in the other viewports. */
import { hasPatientPlane, type PlacedImage } from '../../base/geometry/imagePlane.ts';
import { moved } from '../../base/geometry/vectors.ts';
import { toScreen } from '../../base/geometry/viewTransform.ts';
import type { ImageRecord } from '../../base/records/images.ts';
import type { ViewportPoint } from '../../base/records/points.ts';
import type { ViewTransform } from '../../base/records/views.ts';
import type { Layer } from '../../viewer/display/frame/layers.ts';
import type { Viewport } from '../../viewer/display/viewport.ts';
import type { CurveAxis } from '../../volumes/curvedStack.ts';
import type { SectionStack } from '../../volumes/sectionStack.ts';
import { cprProject, isInSlice } from './projection.ts';
import { Cpr, curvedStackOf, isPlaneView, sectionStackOf } from './state.ts';
import { between, COLOURS, strokeLines, strokeRing } from './strokes.ts';

type Segment = [ViewportPoint, ViewportPoint];

/** Viewport pixels from the curve: the reach of a vessel's mark, and of its ticks in a plane. */
const MARK_REACH = 18;
const TICK = { from: 5, to: 13 };
const RING = 5;

const lengthOf = ([a, b]: Segment) => Math.hypot(b[0] - a[0], b[1] - a[1]);

/** The line across a whole straightened image at a sample of the curve. */
function lineAcross({ cols, rows }: ImageRecord, transform: ViewTransform, along: CurveAxis, sample: number): Segment {
  // The half puts the line through the middle of the sample's row or column: sample 10 is marked
  // at 10.5, not on the edge at 10.
  const level = sample + 0.5;
  return along === 'y'
    ? [toScreen(transform, [0, level]), toScreen(transform, [cols, level])]
    : [toScreen(transform, [level, 0]), toScreen(transform, [level, rows])];
}

/** A short mark across the curve at one of its samples, in a straightened image. */
export function cprAngioMark(
  viewport: Viewport,
  context: CanvasRenderingContext2D,
  image: ImageRecord,
  transform: ViewTransform,
  sample: number,
  colour: string,
  dashed = false,
): void {
  const stack = curvedStackOf(viewport);
  if (!stack) return;
  const line = lineAcross(image, transform, stack.along, sample);
  // The part of the line to each side of its middle. On a line of 360 pixels it is 18 / 360 =
  // 0.05, so the mark runs from 0.45 to 0.55. The cap keeps the mark inside an image that is less
  // than 36 pixels across.
  const reach = Math.min(0.5, MARK_REACH / lengthOf(line));
  const mark = [between(...line, 0.5 - reach), between(...line, 0.5 + reach)];
  strokeLines(context, { colour, width: 1, dash: dashed ? [3, 3] : [] }, [mark]);
}

/** The axes of the cross-section's square; for a vessel only short ticks, which leave the lumen free. */
function markInPlane(context: CanvasRenderingContext2D, image: PlacedImage, t: ViewTransform, sections: SectionStack) {
  // The caller has already found the sections in this viewport, so it can't be null here.
  const { index } = Cpr.sec!;
  const point = sections.positionOf(index);
  const { rowDir, colDir, cols, colSpacing } = sections.get(index);
  const half = (cols * colSpacing) / 2;
  const centre = cprProject(image, t, point);
  // The ends are set out in millimetres in the patient and projected only then, so an axis that is
  // tilted to the plane looks shorter, and one seen end-on shrinks to a point.
  const axes = [rowDir!, colDir!].map((axis) =>
    [-half, half].map((mm) => cprProject(image, t, moved(point, axis, mm)).s),
  );
  // The plain mark only fades when its centre is far from the slice; the vessel's ticks vanish
  // altogether.
  if (!Cpr.vessel) {
    const pen = { colour: COLOURS.level, width: 1.5, opacity: centre.near ? 1 : 0.35 };
    strokeLines(context, pen, axes);
    strokeRing(context, pen, centre.s, RING);
  } else if (isInSlice(centre)) {
    // Each of the four ends gets a tick from 5 to 13 pixels out from the centre, cut short at the
    // end itself: for an end 8 pixels away it runs from 5 to 8. An end within 5 pixels gets none,
    // which also keeps a size of zero out of the division.
    const ticks = axes.flat().flatMap((end) => {
      const size = lengthOf([centre.s, end]);
      const at = (pixels: number) => between(centre.s, end, Math.min(1, pixels / size));
      return size > TICK.from ? [[at(TICK.from), at(TICK.to)]] : [];
    });
    strokeLines(context, { colour: COLOURS.vessel, width: 1 }, ticks);
  }
}

export const cprLevelDraw: Layer = (viewport, context, image, transform) => {
  const sections = sectionStackOf(Cpr.sec);
  if (!sections || viewport.series !== Cpr.series) return;
  // Sections are numbered apart from the curve's samples, and a straightened image is laid out by
  // samples, so the section's number is translated first.
  const sample = sections.idx[Cpr.sec!.index]!;
  const straightened = curvedStackOf(viewport);
  // A vessel gets a short mark in the middle of the straightened image, a plain curve a dashed
  // line across all of it; the planes get the section's axes instead.
  if (straightened && Cpr.vessel) cprAngioMark(viewport, context, image, transform, sample, COLOURS.vessel);
  else if (straightened) {
    const line = lineAcross(image, transform, straightened.along, sample);
    strokeLines(context, { colour: COLOURS.level, width: 1.5, dash: [6, 4] }, [line]);
  } else if (isPlaneView(viewport) && hasPatientPlane(image)) markInPlane(context, image, transform, sections);
};
