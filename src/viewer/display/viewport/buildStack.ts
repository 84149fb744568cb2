/** The slices that a viewport scrolls through, resliced from the series' volume where needed. */

import type { SeriesRecord } from '../../../base/records/series.ts';
import type { Orientation, SlabRequest, SlabSetting, SliceStack, Volume } from '../../../base/records/volumes.ts';
import { use } from '../../../kit/registry.ts';
import { showStatus } from '../../../kit/status/status.ts';
import { type ObliqueStack, obliqueStack, type PixelMemory, uprightSagittal } from '../../../volumes/obliqueStack.ts';
import { reslice } from '../../../volumes/reslice.ts';
import { runsBackwards, volumeGeometry } from '../../../volumes/volumeGeometry.ts';
import { seriesVolume, seriesVolumeForPlanes } from '../pixels/seriesVolume.ts';
import type { Viewport } from '../viewport.ts';
import { nativeStack } from './nativeStack.ts';
import { backgroundSlab } from './obliqueSlab.ts';

/** How a viewport shows its series. */
export interface Reformat {
  orientation: Orientation;
  slab: SlabSetting;
}

export interface BuiltStack {
  stack: SliceStack;
  /** Where the new stack begins, when neither the middle nor the place before will do. */
  index?: number;
}

/** A slab of more slices is projected in the background, so that scrolling doesn't stall. */
const AT_ONCE = 32;

/** Planes along a curve are built by the curved reformat. */
type CurvedStacks = (
  viewport: Viewport,
  wanted: Reformat,
  volume: () => Promise<Volume | null>,
) => Promise<BuiltStack | null>;
declare module '../../../kit/registry.ts' {
  interface PageModules {
    curvedStacks: CurvedStacks;
  }
}

/** The slab as a reslicer is asked for it; null for thin slices. */
function slabRequest(slab: SlabSetting, { count, step = 1 }: SliceStack): SlabRequest | null {
  if (slab.mode === 'none') return null;
  const half = Number.isFinite(slab.mm) ? Math.max(0, Math.floor(slab.mm / 2 / step + 0.5)) : count;
  return { mode: slab.mode, half };
}

function projected<S extends SliceStack>(stack: S, request: SlabRequest): S {
  return { ...stack, get: (i: number) => stack.get(i, request) };
}

/** The stack with every field kept, whose slices are projections while a slab is on. */
export function withSlab<S extends SliceStack>(stack: S, slab: SlabSetting): S {
  const request = slabRequest(slab, stack);
  return request ? projected(stack, request) : stack;
}

export function obliqueStackFor(
  viewport: Viewport,
  volume: Volume,
  slab: SlabSetting,
  memory?: PixelMemory,
): SliceStack {
  const { u, v, n } = viewport.obl!;
  return withSampledSlab(viewport, obliqueStack(volume, u, v, n, memory), slab);
}

function withSampledSlab(viewport: Viewport, stack: ObliqueStack, slab: SlabSetting): SliceStack {
  const request = slabRequest(slab, stack);
  if (!request) return stack;
  const slices = Math.min(stack.count, 2 * request.half + 1);
  return slices <= AT_ONCE ? projected(stack, request) : backgroundSlab(viewport, stack, request);
}

/** The status line tells of the wait, and of a failure. */
async function reportedVolume(
  series: SeriesRecord,
  stillWanted: () => boolean,
  build = seriesVolume,
): Promise<Volume | null> {
  if (!volumeGeometry(series)) return null;
  if (series.volume) return series.volume;
  showStatus('Построение реконструкции…');
  try {
    const volume = await build(series, stillWanted);
    showStatus('');
    return volume;
  } catch (error) {
    console.warn(error);
    showStatus('Не удалось построить реконструкцию');
    return null;
  }
}

/** The viewport itself stays as it is: until the stack is there it shows the old one, and must not call it the new. */
export async function buildStack(
  viewport: Viewport,
  wanted: Reformat,
  stillWanted: () => boolean,
): Promise<BuiltStack | null> {
  const { series } = viewport;
  const { orientation, slab } = wanted;
  if (!series) return null;
  if (orientation === 'native' && slab.mode === 'none') return { stack: nativeStack(series) };
  const volume = () => reportedVolume(series, stillWanted);
  if (orientation === 'curved' || orientation === 'section') {
    return (await use('curvedStacks')?.(viewport, wanted, volume)) ?? null;
  }
  const isThinPlane = orientation !== 'oblique' && slab.mode === 'none';
  const built = await (isThinPlane ? reportedVolume(series, stillWanted, seriesVolumeForPlanes) : volume());
  if (!built || !stillWanted()) return null;
  if (orientation === 'oblique') return { stack: obliqueStackFor(viewport, built, slab) };
  if (orientation === 'sagittal' && built.lean)
    return { stack: withSampledSlab(viewport, uprightSagittal(built), slab) };
  // A slab of the series' own images keeps their order and numbers.
  const isNative = orientation === 'native';
  const stack = reslice(built, isNative ? built.plane : orientation, isNative && runsBackwards(series));
  return stack && { stack: withSlab(stack, slab) };
}
