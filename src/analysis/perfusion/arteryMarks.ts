/** The arteries on the images, and the one that is lit while the pointer rests on its row or curve. */
import { toScreen } from '../../base/geometry/viewTransform.ts';
import type { ViewportPoint } from '../../base/records/points.ts';
import type { SeriesRecord } from '../../base/records/series.ts';
import { font } from '../../viewer/charts/plot/pen.ts';
import { app } from '../../viewer/display/app.ts';
import type { Layer } from '../../viewer/display/frame/layers.ts';
import type { Viewport } from '../../viewer/display/viewport.ts';
import { arteryColour } from './core/arteries.ts';
import { meanOf } from './core/curves.ts';
import { levelOf, onLevel } from './core/sliceTable.ts';
import { belongsTo, groupOf, sourceOf } from './group.ts';
import { perfusionEvents, state } from './state.ts';
import { showsOwnSlices, viewportsOf } from './viewports.ts';

/** Where the viewports stood before an artery was lit. */
let slicesBefore: Map<Viewport, number> | null = null;

/** Takes the viewports to an artery's slice; null brings them back. */
export function highlight(source: SeriesRecord, index: number | null): void {
  // An index without an artery counts as null, so it also puts the light out and brings the
  // viewports back.
  const artery = index === null ? undefined : groupOf(source).perfOpts?.aif?.arteries[index];
  const lit = artery ? { source, index: index! } : null;
  if (lit?.index === state.lit?.index) return;
  state.lit = lit;
  const viewports = viewportsOf(source).filter(showsOwnSlices);
  // Filled only when nothing is remembered: going straight from one artery to another keeps the
  // places from before the first, not the first artery's slice.
  slicesBefore ??= new Map(viewports.map((viewport) => [viewport, viewport.index]));
  for (const viewport of viewports) {
    const { images } = viewport.series!;
    const slice = artery
      ? images.findIndex((image) => onLevel(levelOf(image), artery.level))
      : slicesBefore.get(viewport);
    // `findIndex` gives -1 if the series has no slice at that level, and the map gives undefined
    // for a viewport that it does not hold. In both cases the viewport stays where it is.
    if (slice !== undefined && images[slice]) viewport.index = slice;
    viewport.draw();
  }
  if (!artery) slicesBefore = null;
  perfusionEvents.emit('litChanged');
}

/**
 * Only lays the path; the caller fills or strokes it. Without `beginPath`, each stroke would draw
 * the earlier circles again.
 */
function circle(context: CanvasRenderingContext2D, [x, y]: readonly number[], radius: number): void {
  context.beginPath();
  context.arc(x!, y!, radius, 0, 2 * Math.PI);
}

function drawArtery(context: CanvasRenderingContext2D, points: ViewportPoint[], index: number, lit: boolean): void {
  const colour = arteryColour(index);
  Object.assign(context, { fillStyle: colour, strokeStyle: lit ? '#fff' : '#000', lineWidth: lit ? 2 : 1 });
  for (const point of points) {
    circle(context, point, lit ? 5 : 3);
    context.fill();
    context.stroke();
  }
  if (lit) {
    const [cx, cy] = [meanOf(points.map(([x]) => x)), meanOf(points.map(([, y]) => y))];
    Object.assign(context, { strokeStyle: colour, lineWidth: 1.5 });
    // The ring goes 9 beyond the farthest point. Points at (100, 100) and (110, 100) have their
    // centre at x = 105 and lie 5 from it, so the radius is 14. A single point gets 9, which
    // clears its dot of 5.
    circle(context, [cx, cy], Math.max(...points.map(([x, y]) => Math.hypot(x - cx, y - cy))) + 9);
    context.stroke();
  }
  // The label starts beside the rightmost point, so that it runs away from the other dots.
  const [x, y] = points.reduce((rightmost, point) => (point[0] > rightmost[0] ? point : rightmost));
  Object.assign(context, { font: font(lit ? 13 : 11, 700), strokeStyle: '#000', lineWidth: lit ? 3 : 1 });
  // The outline goes first, since the fill must lie over its inner half to keep the letters
  // readable. `fillStyle` is still the artery's colour from the dots.
  context.strokeText(`A${index + 1}`, x + 6, y);
  context.fillText(`A${index + 1}`, x + 6, y);
}

export const drawArteries: Layer = (viewport, context, image, transform) => {
  const source = sourceOf(viewport.series);
  const aif = source && groupOf(source).perfOpts?.aif;
  if (!aif || app.annotations === 'none' || !showsOwnSlices(viewport)) return;
  // Saved and restored so that the text alignment, fonts and colours set here do not reach
  // whatever is drawn next on this context.
  context.save();
  Object.assign(context, { textAlign: 'left', textBaseline: 'middle' });
  for (const [index, { level, pts }] of aif.arteries.entries()) {
    if (!onLevel(level, levelOf(image))) continue;
    // Half a pixel moves the mark from the corner to the middle: column 12 spans 12 to 13, so its
    // dot sits at 12.5.
    const points = pts.map(([x, y]) => toScreen(transform, [x + 0.5, y + 0.5]));
    // The index alone is not enough, as another series may have an artery with the same number.
    drawArtery(context, points, index, state.lit?.index === index && belongsTo(source, state.lit.source));
  }
  context.restore();
};
