/** The measurements of the shown slice: on the image, and with their values in the rows below it. */

import type { ImageRecord } from '../../base/records/images.ts';
import type { Measurement } from '../../base/records/measurements.ts';
import type { ViewTransform } from '../../base/records/views.ts';
import { use } from '../../kit/registry.ts';
import { app } from '../display/app.ts';
import type { Layer } from '../display/frame/layers.ts';
import type { Viewport } from '../display/viewport.ts';
import { measuresHere, numberedMeasures, valuedMeasure } from './lists/viewportLists.ts';
import { perfusionMapsOf } from './mirror/roiSharing.ts';
import { markOnSlice } from './onSlice.ts';
import { type MeasureRow, showRows } from './rows.ts';
import { drawMark } from './shapes/drawing/drawMark.ts';
import { labelText } from './shapes/labelText.ts';
import { mirrorRatio } from './shapes/regions/mirrorRatio.ts';
import { isClosed } from './shapes/tools.ts';
import { sectionsHere } from './spatial/sections.ts';

const isSelected = (one: Measurement) => app.selected === one || app.multi.has(one);

/**
 * Below the perfusion curves, and in the results of a Dixon Q window, stand the values of each region; rows would only
 * cover the image.
 */
export function regionsAreInTable({ series }: Viewport): boolean {
  const charts = use('Charts');
  return app.tool === 'liver' ? !!charts?.shown : !!charts?.showsCurves && perfusionMapsOf(series).length > 0;
}

export const drawMeasures: Layer = (viewport, context, image, transform) => {
  const bottom = app.mlabels === 'bottom';
  const numbers = new Map(numberedMeasures(viewport).map((one, i) => [one, i + 1]));
  const shown = measuresHere(viewport).filter(({ findingHidden }) => !findingHidden);
  const inTable = regionsAreInTable(viewport);
  const rows: MeasureRow[] = [];
  context.save();
  // Every colour of a mark also occurs on a colour map.
  if (image.clut) Object.assign(context, { shadowColor: '#000', shadowBlur: 2 * devicePixelRatio });
  for (const measurement of shown) {
    const mark = markOnSlice(viewport, measurement, image);
    if (!mark) continue;
    const number = numbers.get(measurement) ?? 0;
    const selected = isSelected(measurement);
    const { hoveredMark } = viewport;
    const handles = hoveredMark?.m === measurement && hoveredMark.image === image;
    drawMark(context, transform, image, mark, selected, { badge: bottom ? number : 0, handles });
    // The table lacks a mirror region's ratio to its original.
    if (!bottom || !valuedMeasure(measurement) || (inTable && isClosed(measurement) && !measurement.mirrored)) continue;
    const text = [labelText(image, mark), mirrorRatio(image, measurement, shown)].filter(Boolean).join('\n');
    rows.push({ number, mark, text, selected, measurement });
  }
  context.restore();
  let number = numbers.size;
  for (const { measurement, mark } of sectionsHere(viewport)) {
    const selected = isSelected(measurement);
    number++;
    drawMark(context, transform, image, mark, selected, { badge: bottom ? number : 0 });
    if (bottom) rows.push({ number, mark, text: labelText(image, mark), selected, measurement });
  }
  const live = drawDraft(viewport, context, image, transform, bottom ? numbers.size + 1 : 0);
  showRows(viewport, live ? [...rows, live] : rows);
};

/** The measurement being drawn; gives its row where there are rows. */
function drawDraft(
  viewport: Viewport,
  context: CanvasRenderingContext2D,
  image: ImageRecord,
  transform: ViewTransform,
  number: number,
): MeasureRow | undefined {
  const { draft, index } = viewport;
  // It would be measured on the slice where it was begun.
  const mark = draft && (draft.sl || draft.slice === index) && markOnSlice(viewport, draft, image, true);
  if (!mark) return undefined;
  const numbered = number > 0 && valuedMeasure(draft);
  // A mark that is seen through a view tells its value on the image.
  const badge = numbered && (mark === draft || draft.type === 'grow3d') ? number : 0;
  drawMark(context, transform, image, mark, false, { badge, handles: true });
  return numbered ? { number, mark, text: labelText(image, mark), selected: false } : undefined;
}
