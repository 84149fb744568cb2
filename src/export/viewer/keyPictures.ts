/** The study's key images as pictures: one viewport visits each, and returns to what it showed. */
import type { KeyImage } from '../../base/records/notes.ts';
import { studyOf } from '../../viewer/display/openStudies.ts';
import { ensurePixels } from '../../viewer/display/pixels/pixelCache.ts';
import { drawAll, refreshUi } from '../../viewer/display/redraw.ts';
import type { Viewport } from '../../viewer/display/viewport.ts';
import { jump } from '../../viewer/notes/jump.ts';
import { keysOf } from '../../viewer/notes/studyNotes.ts';
import { isWithheld, type RenderOptions, renderSlice } from '../pictures/renderSlice.ts';
import { snapshot } from '../pictures/snapshot.ts';

export function keyImagesOf(viewport: Viewport | null): readonly KeyImage[] {
  const study = studyOf(viewport?.series);
  return study ? keysOf(study.uid) : [];
}

/** In their stored order, without those that can't be shown. One that may name the patient comes without its picture. */
export async function* keyPictures(
  viewport: Viewport,
  keys: readonly KeyImage[],
  options: RenderOptions,
): AsyncGenerator<[KeyImage, HTMLCanvasElement | undefined]> {
  const home = snapshot(viewport);
  const { obl } = viewport;
  const { curve } = home.stack;
  /** Showing a series anew forgets the brightness and the turn that the doctor gave it. */
  const restoreView = () =>
    Object.assign(viewport, { view: { ...home.view }, preset: home.preset, pendingPreset: null });
  try {
    for (const key of keys) {
      if (!(await jump(key, viewport))) continue;
      const { stack, index } = viewport;
      await ensurePixels(viewport.image);
      // The doctor gave the viewport something else meanwhile.
      if (viewport.stack !== stack || viewport.index !== index) continue;
      const { series, orientation, slab } = viewport;
      if (series === home.series && orientation === home.orientation && slab.mode === home.slab.mode) restoreView();
      else if (viewport.pendingPreset) viewport.applyPreset(viewport.pendingPreset);
      const picture = await renderSlice(snapshot(viewport, index), index, options);
      if (picture || (viewport.image && isWithheld(viewport.image, options))) yield [key, picture];
    }
  } finally {
    const back = { ...home, seriesUid: home.series.uid, ...(obl && { obl }), ...(curve && { curve }) };
    if (await jump(back, viewport)) restoreView();
    viewport.obl = obl;
    drawAll();
    refreshUi();
  }
}
