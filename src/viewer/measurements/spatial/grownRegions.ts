/** A grown region on the slices that it was drawn on: its outlines, its volume and its statistics. */
import { recordedStep } from '../../../base/geometry/imagePlane.ts';
import type { ImageRecord } from '../../../base/records/images.ts';
import type { GrownRegion, SliceContour } from '../../../base/records/measurements.ts';
import type { SliceStack } from '../../../base/records/volumes.ts';
import { measuredSeries } from '../../../volumes/measuredSeries.ts';
import type { Viewport } from '../../display/viewport.ts';
import { savedMeasure } from '../lists/earlierLists.ts';
import { GrowCore } from '../shapes/growCore.ts';
import type { Mark } from '../shapes/mark.ts';
import { regionStats } from '../shapes/regions/regionStats.ts';
import { type Frame, imageOfSlice } from '../slicePlanes.ts';
import { geometryOf, spacing, thicknesses } from './grownGeometry.ts';
import { fmtVolume, withStats } from './volumeText.ts';
import { pooled, type SliceCount, type VoxelStats, voxelCounter } from './voxelStats.ts';

/** In a combined series the region is seen through a view, whose slices are numbered otherwise. */
function contoursOn(region: GrownRegion, slice: number): SliceContour[] {
  const { sl, cs } = savedMeasure(region) as GrownRegion;
  return cs[sl[region.sl.indexOf(slice)]!] ?? [];
}

function nextSlice(frame: Frame, slice: number): ImageRecord | undefined {
  const image = imageOfSlice(frame, slice);
  if (!image || !frame.series || frame.stack?.plane) return imageOfSlice(frame, slice + 1);
  const { images } = measuredSeries(frame.series, image);
  return images[images.indexOf(image) + 1];
}

/** A single slice is as thick as the way to the next one. */
function sliceSpacing(frame: Frame, { sl }: GrownRegion): number {
  const images = sl.map((slice) => imageOfSlice(frame, slice));
  if (sl.length === 1) images.push(nextSlice(frame, sl[0]!));
  return spacing(images) ?? frame.stack?.step ?? (images[0] ? recordedStep(images[0]) : 0);
}

function volumeOf(frame: Frame, region: GrownRegion, shown: ImageRecord): number {
  const images = region.sl.map((slice) => imageOfSlice(frame, slice) ?? shown);
  const thick = thicknesses(images, sliceSpacing(frame, region));
  return region.sl.reduce((sum, slice, i) => {
    const pixels = contoursOn(region, slice).reduce((all, { edge }) => all + GrowCore.area(edge), 0);
    const { colSpacing, rowSpacing } = images[i]!;
    return sum + (pixels * colSpacing * rowSpacing * thick[i]! || 0);
  }, 0);
}

function counterOf(stack: SliceStack, region: GrownRegion): () => VoxelStats | null {
  const slices: SliceCount[] = [];
  for (const slice of region.sl) {
    const image = stack.get(slice);
    if (!image) return () => null;
    const outlines = contoursOn(region, slice);
    slices.push([image, () => pooled(outlines.map(({ edge }) => regionStats(image, { type: 'polygon', pts: edge })))]);
  }
  if (!stack.plane) return voxelCounter(slices);
  return countedOnce(slices);
}

/** Computed slices have their pixels at once, and must not be held in memory. */
function countedOnce(slices: readonly SliceCount[]): () => VoxelStats {
  const stats = pooled(slices.map(([, count]) => count()));
  return () => stats;
}

interface Numbers {
  mm3: number;
  stats(): VoxelStats | null;
}

/** By the outlines, which are replaced when they change, and by the stack, since phases share one region. */
const known = new WeakMap<GrownRegion['cs'], WeakMap<SliceStack, Numbers>>();

function numbersOf(frame: Frame, region: GrownRegion, image: ImageRecord): Numbers {
  const { stack } = frame;
  if (!stack) return { mm3: 0, stats: () => null };
  const byStack = known.get(region.cs) ?? new WeakMap<SliceStack, Numbers>();
  const numbers = byStack.get(stack) ?? { mm3: volumeOf(frame, region, image), stats: counterOf(stack, region) };
  known.set(region.cs, byStack.set(stack, numbers));
  return numbers;
}

export function volumeLine({ sl, incomplete }: GrownRegion, mm3: number): string {
  const line = mm3 > 0 ? `Объём: ${fmtVolume(mm3 / 1000)} см³ на ${sl.length} срез.` : `${sl.length} срез.`;
  return incomplete
    ? [line, 'Объём может быть неполным: контур дошёл до последнего доступного среза'].join('\n')
    : line;
}

/** Until all its slices are read, a region tells what was counted when it was drawn, on that series alone. */
function g3Text(frame: Frame, region: GrownRegion, image: ImageRecord): string {
  const { mm3, stats } = numbersOf(frame, region, image);
  const saved = !region.series || region.series === frame.series?.uid ? region.res : null;
  return withStats(image, stats() ?? saved, volumeLine(region, mm3));
}

/** The outlines of one slice as one mark, whose value stands by the largest. */
export function outlinesMark(
  region: GrownRegion,
  [first, ...others]: readonly SliceContour[],
  text: string,
): Mark | null {
  if (!first) return null;
  const { type, color } = region;
  return {
    type,
    color,
    auto: true,
    pts: first.pts,
    pieces: others.map(({ pts }) => pts),
    ellText: text,
    labelOwner: region,
  };
}

export function grownOnSlice(frame: Frame, region: GrownRegion, image: ImageRecord): Mark | null {
  const outlines = contoursOn(region, frame.index);
  const mark = outlines.length ? outlinesMark(region, outlines, g3Text(frame, region, image)) : null;
  return mark && { ...mark, lab: region.lab };
}

/** Keeps with a new region what other series and planes need to show it. */
export function g3Freeze(viewport: Viewport, region: GrownRegion): void {
  const { image, series } = viewport;
  if (!image || !series) return;
  const slices = new Map(region.sl.map((slice) => [slice, imageOfSlice(viewport, slice)]));
  const geo = geometryOf(slices, sliceSpacing(viewport, region) || 1);
  if (!geo) return;
  const { mm3, stats } = numbersOf(viewport, region, image);
  const res = { mm3, ...(stats() ?? pooled([])) };
  Object.assign(region, { geo, for: image.frameOfReference || '', series: series.uid, res });
}
