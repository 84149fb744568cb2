/** Viewports on no screen. Pictures are drawn from them, and the doctor's own stay as they are. */
import type { KeyImage } from '../../base/records/notes.ts';
import { resolveSavedSeries } from '../../dicom/recognising/savedSeries.ts';
import { use } from '../../kit/registry.ts';
import { app } from '../../viewer/display/app.ts';
import { allSeries } from '../../viewer/display/openStudies.ts';
import type { OverlaySettings } from '../../viewer/display/overlay.ts';
import { ensurePixels } from '../../viewer/display/pixels/pixelCache.ts';
import { buildStack } from '../../viewer/display/viewport/buildStack.ts';
import type { BackgroundStack } from '../../viewer/display/viewport/obliqueSlab.ts';
import { Viewport } from '../../viewer/display/viewport.ts';
import { placeOf } from '../../viewer/notes/keyImages.ts';
import { keyId } from '../../viewer/notes/placeKeys.ts';
import { knownView } from '../../viewer/studies/session/sessionRecord.ts';

type Size = [width: number, height: number];
/** Of a key image from an earlier version, which didn't keep its size. */
const USUAL_SIZE: Size = [800, 800];

function offScreen(size: Size, shown: Partial<Viewport>): Viewport {
  const viewport = new Viewport();
  return Object.assign(viewport, { draw() {}, frameSize: size, ...shown });
}

function layOver(viewport: Viewport, uid: string, settings: OverlaySettings | undefined): Promise<void> | undefined {
  const series = allSeries().find((one) => one.uid === uid);
  return series && use('Fusion')?.layOver(viewport, series, settings ?? {});
}

export interface ShownCopy {
  copy: Viewport;
  /** The series that lies over it is there. */
  ready?: Promise<void>;
}

/** What a viewport shows now. */
export function copyOffScreen(from: Viewport): ShownCopy {
  const { series, orientation, obl, stack, index, preset, image, fusion } = from;
  const view = { ...from.view };
  const copy = offScreen(from.size, { series, orientation, obl, slab: { ...from.slab }, stack, index, preset, view });
  // Planes side by side share one scale, which the copy by itself wouldn't have.
  if (image) view.zoom *= from.transform(image).fit / copy.transform(image).fit || 1;
  return { copy, ready: fusion ? layOver(copy, fusion.series.uid, use('Fusion')?.settings(from)) : undefined };
}

/** Curves are shown only while they are open. */
const onCurve = ({ orientation }: KeyImage) => orientation === 'curved' || orientation === 'section';

/** As the key image was marked; nothing when its series, plane or curve can't be shown. */
export async function keyOffScreen(key: KeyImage): Promise<Viewport | undefined> {
  const byUid = new Map(allSeries().map((series) => [series.uid, series]));
  const found = resolveSavedSeries(byUid, key.seriesUid, key.index);
  const { orientation, obl = null, look } = key;
  const slab = { ...key.slab, mm: key.slab.mm ?? Number.POSITIVE_INFINITY };
  const isOwn = orientation === 'native' && slab.mode === 'none';
  if (!found || found.index < 0 || (found.legacyNativeOnly && !isOwn)) return undefined;
  const { series, index } = found;
  const size = look?.size?.every((side) => side > 0) ? look.size : USUAL_SIZE;
  const viewport = offScreen(size, { series, orientation, obl, slab, index });
  const open = app.viewports.find((one) => keyId({ ...placeOf(one), index: key.index }) === key.id);
  const stack = onCurve(key) ? open?.stack : (await buildStack(viewport, { orientation, slab }, () => true))?.stack;
  if (!stack || index >= stack.count) return undefined;
  viewport.stack = stack;
  // Its brightness may follow from the pixels.
  await ('ready' in stack ? (stack as BackgroundStack).ready(index) : ensurePixels(stack.get(index)));
  viewport.reset();
  if (look)
    Object.assign(viewport, {
      view: { ...viewport.view, ...knownView(viewport.view, look.view) },
      preset: look.preset,
    });
  if (look?.overlay) await layOver(viewport, look.overlay.series, look.overlay.settings);
  return viewport;
}
