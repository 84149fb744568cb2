import { normalOf } from '../../../base/geometry/imagePlane.ts';
import type { ImageRecord } from '../../../base/records/images.ts';
import type { SeriesRecord } from '../../../base/records/series.ts';
import type { SliceStack } from '../../../base/records/volumes.ts';
import { refreshUi } from '../../display/redraw.ts';
import { nearestSlice } from '../../display/spaces.ts';
import { nativeStack } from '../../display/viewport/nativeStack.ts';
import type { Viewport } from '../../display/viewport.ts';
import { dropDraft } from '../../mouse/tools/pointByPoint.ts';
import { seriesPicked } from '../compare/comparison.ts';

/** The joined scroll of blocks holds the very images of its blocks. */
function indexInBlock({ images }: SeriesRecord, before: ImageRecord | null): number {
  const index = before ? images.indexOf(before) : -1;
  return index >= 0 ? index : Math.floor(images.length / 2);
}

function samePlace(stack: SliceStack, before: ImageRecord | null, index: number): number {
  if (before?.position && normalOf(before) && stack.positionOf(0)) return nearestSlice(stack, before);
  return Math.min(index, stack.count - 1);
}

/** Swaps the viewport's series for the slice at the place `from`, and nothing else. Does not draw. */
export function putPhase(
  viewport: Viewport,
  series: SeriesRecord,
  from: Pick<Viewport, 'image' | 'index'>,
  block = false,
): void {
  const { image: before, index } = from;
  const stack = nativeStack(series);
  dropDraft(viewport, viewport.series !== series);
  viewport.series = series;
  viewport.stack = stack;
  viewport.index = block ? indexInBlock(series, before) : samePlace(stack, before, index);
  seriesPicked(viewport);
}

/** Puts another member of the viewport's group in the same place: only what the images show changes. */
export function showPhase(viewport: Viewport, series: SeriesRecord, block = false): void {
  putPhase(viewport, series, viewport, block);
  viewport.draw();
  refreshUi();
}
