/** What vessel mode draws over the cross-section and the straightened views. */

import { hasPatientPlane, type PlacedImage } from '../../../base/geometry/imagePlane.ts';
import { along } from '../../../base/geometry/vectors.ts';
import { toScreen } from '../../../base/geometry/viewTransform.ts';
import type { ImageRecord } from '../../../base/records/images.ts';
import type { ImagePoint, PatientPoint, ViewportPoint } from '../../../base/records/points.ts';
import type { ViewTransform } from '../../../base/records/views.ts';
import { T } from '../../../i18n/language.ts';
import { cprAngioMark } from '../../../reformat/curved/drawLevel.ts';
import { cprProject } from '../../../reformat/curved/projection.ts';
import { Cpr, curvedStackOf } from '../../../reformat/curved/state.ts';
import { strokeLines, strokeRing } from '../../../reformat/curved/strokes.ts';
import { canvasSize } from '../../../viewer/display/frame/canvasSize.ts';
import type { Layer } from '../../../viewer/display/frame/layers.ts';
import type { Viewport } from '../../../viewer/display/viewport.ts';
import { RAYS, rayIndex } from '../../../volumes/vessels/lumenSection.ts';
import { type Lumen, wallOf } from '../core/line.ts';
import { TOOLS } from '../core/names.ts';
import type { MeasuredVessel } from '../core/part.ts';
import { followLine, outlineShown } from '../state/outlining.ts';
import { current, onCt, shownVessel, state } from '../state/state.ts';
import { refreshSection } from './panel.ts';

type Context = CanvasRenderingContext2D;

const GREEN = '#77ceb2';
const AMBER = '#dfbd78';
const LABEL = { font: '600 11px Inter, "Noto Sans Georgian", system-ui, sans-serif', right: 22, up: 8, margin: 4 };
/** The graph lies this many image pixels from the edge, and takes this part of the image. */
const GRAPH = { margin: 4, amplitude: 0.22 };
/**
 * Keeps the calcium arcs clear of the contour they run beside.
 */
const CALCIUM_OUTSIDE_MM = 1;

/**
 * Each ray that meets calcium gives one short segment, from itself to the next ray. Neighbouring
 * hits share an end and so join into an arc. With a radius of 3 mm the arc is drawn 4 mm from the
 * centre.
 */
function calciumArcs({ volume }: MeasuredVessel, lumen: Lumen): PatientPoint[][] {
  const { centre, u, v, R } = lumen;
  const outside = (k: number) => {
    const [[x, y], radius] = [RAYS[k]!, R[k]! + CALCIUM_OUTSIDE_MM];
    return along(centre, u, x * radius, v, y * radius);
  };
  return [...wallOf(volume, lumen).ray].flatMap((met, k) => (met ? [[outside(k), outside(rayIndex(k + 1))]] : []));
}

function drawSection(
  index: number,
  ctx: Context,
  image: PlacedImage,
  transform: ViewTransform,
  vessel: MeasuredVessel,
) {
  // Contours, diameters and clicks are kept as patient positions, so they are projected anew for
  // the image and zoom of each frame.
  const place = (point: PatientPoint) => cprProject(image, transform, point).s;
  const placed = (lines: readonly PatientPoint[][]) => lines.map((line) => line.map(place));
  const { pending } = state;
  // Also without a lumen: the doctor measures by hand just where no contour was found.
  const outer = current().measures.flatMap(({ kind, a, pts }) => (kind === 'wall' && a === index && pts ? [pts] : []));
  strokeLines(ctx, { colour: AMBER, width: 1.5 }, placed(outer));
  // The first of the two clicks is ringed only on the section where it was made.
  if (pending?.kind === 'wall' && pending.first?.s === index)
    strokeRing(ctx, { colour: AMBER, width: 1.5 }, place(pending.first.point), 2);
  const lumen = vessel.Q[index];
  if (!lumen) return;
  // A doubtful lumen is amber throughout: its contour, its diameters and its centre.
  const colour = lumen.doubtful ? AMBER : GREEN;
  // The first point is repeated at the end to close the outline.
  strokeLines(ctx, { colour, width: 1.5 }, placed([[...lumen.contour, lumen.contour[0]!]]));
  if (onCt()) strokeLines(ctx, { colour: AMBER, width: 1.5 }, placed(calciumArcs(vessel, lumen)));
  strokeLines(ctx, { colour, width: 1, dash: [4, 3] }, placed([lumen.dminLine, lumen.dmaxLine]));
  strokeRing(ctx, { colour, width: 1.2 }, place(lumen.centre), 4);
}

function drawLabel(ctx: Context, text: string, colour: string, [x, y]: ViewportPoint): void {
  ctx.save();
  Object.assign(ctx, { font: LABEL.font, fillStyle: colour, textAlign: 'left', textBaseline: 'alphabetic' });
  const farthest = canvasSize(ctx)[0] - LABEL.margin - ctx.measureText(text).width;
  // The left margin is applied last, so a text wider than the canvas still shows its beginning. On
  // a canvas 300 wide, a text of 100 may start at 196 at most: a mark at x = 250 asks for 272 and
  // gets 196.
  const left = Math.max(LABEL.margin, Math.min(x + LABEL.right, farthest));
  // A dark rim keeps it readable over a wide, bright lumen.
  Object.assign(ctx, { strokeStyle: 'rgb(0 0 0 / 80%)', lineWidth: 3, lineJoin: 'round' });
  // The rim is stroked before the fill, otherwise it would cover the letters.
  ctx.strokeText(text, left, y - LABEL.up);
  ctx.fillText(text, left, y - LABEL.up);
  ctx.restore();
}

/**
 * Draws the graph, the marks of measures and their labels along the vessel. Sections are counted
 * by `s`, while `idx[s]` is the row or column of the straightened image where that section lies.
 * Everything placed along the vessel has to go through `idx`.
 */
function drawStraightened(
  viewport: Viewport,
  context: Context,
  image: ImageRecord,
  transform: ViewTransform,
  vessel: MeasuredVessel,
) {
  const { idx } = vessel.line;
  // When the vessel runs down the image its sections are rows, and the breadth is counted in
  // columns. Otherwise the two change places.
  const downwards = curvedStackOf(viewport)!.along === 'y';
  const breadth = downwards ? image.cols : image.rows;
  // The half brings the point to the middle of its row or column.
  const at = (s: number, across: number) => {
    const point: ImagePoint = downwards ? [across, idx[s]! + 0.5] : [idx[s]! + 0.5, across];
    return toScreen(transform, point);
  };

  // A section without a lumen counts as 0, which the loop below takes for a gap.
  const values = vessel.Q.map((lumen) => lumen?.[state.graph] ?? 0);
  // The largest value takes the full amplitude. With a breadth of 200 and a largest value of 8,
  // one unit is 5.5 pixels, and the peak stands at 200 - 4 - 44 = 152. The 1 prevents a division
  // by zero when no section has a value.
  const scale = (GRAPH.amplitude * breadth) / Math.max(1, ...values);
  const runs: ViewportPoint[][] = [[]];
  // A gap ends the current run, so the graph isn't drawn across it. The values 5, 6, 0, 0, 7 give
  // the runs 5, 6 and 7: the second 0 finds an empty run and starts no other.
  for (const [s, value] of values.entries()) {
    if (value) runs.at(-1)!.push(at(s, breadth - GRAPH.margin - value * scale));
    else if (runs.at(-1)!.length) runs.push([]);
  }
  strokeLines(context, { colour: GREEN, width: 1.5 }, runs);

  const mark = (s: number, colour: string) =>
    cprAngioMark(viewport, context, image, transform, idx[s]!, colour, colour === AMBER);
  for (const { kind, a, b, at: pointed, label } of current().measures) {
    // A measure that reaches past the end of the line has no place in `idx`. Testing `b` covers
    // `a` too as long as `a` isn't the greater.
    if (b >= idx.length) continue;
    mark(a, AMBER);
    mark(b, AMBER);
    // Compared with undefined, since 0 is a valid section.
    if (pointed !== undefined) mark(pointed, GREEN);
    const colour = pointed === undefined ? AMBER : GREEN;
    drawLabel(context, `${T(TOOLS[kind])}: ${T(label)}`, colour, at(pointed ?? a, breadth / 2));
  }
  const { pending } = state;
  // Tools that work along the vessel keep their first click as a section number. The outer
  // diameter keeps an object with a point, which `drawSection` rings instead.
  if (pending && 'first' in pending && typeof pending.first === 'number') mark(pending.first, AMBER);
  // Marks past the end of the line are skipped, as with the measures.
  if (state.region === 'aorta') for (const s of Object.values(current().evar)) if (s < idx.length) mark(s, AMBER);
}

/**
 * Draws only on viewports that show the series of the curved reformat, and tells the cross-section
 * from the straightened views by the stack. Drawing also keeps the panel in step: each frame of
 * the cross-section ends with `refreshSection`, so the figures follow the scrolling without an
 * event of their own.
 */
export const drawVessel: Layer = (viewport, context, image, transform) => {
  if (!state.on || viewport.series !== Cpr.series) return;
  followLine();
  const vessel = shownVessel();
  if (!vessel) return;
  if (viewport.stack === Cpr.sec?.stack && hasPatientPlane(image)) {
    outlineShown();
    drawSection(viewport.index, context, image, transform, vessel);
    refreshSection();
  } else if (curvedStackOf(viewport)) drawStraightened(viewport, context, image, transform, vessel);
};
