/** The texts over the picture: the sides of the patient, the series, window/level and zoom. */

import { orientationLabel } from '../../../base/geometry/planes.ts';
import { add } from '../../../base/geometry/vectors.ts';
import type { Vector } from '../../../base/records/points.ts';
import { T } from '../../../i18n/language.ts';
import { el } from '../../../kit/dom.ts';
import { translatedDesc } from '../../../viewer/studies/seriesNames.ts';
import { type Camera, screenMap } from '../scene/camera.ts';
import { middleOf, widthOf } from '../scene/levels.ts';
import { isCt, type SampledVolume } from '../scene/sampledVolume.ts';
import { view, viewEvents } from '../state.ts';
import { setText } from './controls.ts';

const PLACES = ['top', 'bottom', 'left', 'right', 'series', 'levels'] as const;
type Texts = Record<(typeof PLACES)[number], string>;

/**
 * The window is kept as fractions of the range from `lo` to `hi`, and is scaled back here for
 * display. With lo -1000, hi 3000, a middle of 0.26 and a width of 0.1 it reads WL 40 and WW 400.
 */
function levelLines({ lo, hi }: SampledVolume, zoom: number): string {
  const { mode, win } = view.st;
  const scale = T(`Масштаб: ${Math.round(zoom * 100)}%`);
  // There the preset decides which densities show.
  if (isCt(view.series) && mode === 'vr' && widthOf(win.vr) > 0.99) return scale;
  const [level, width] = [lo + middleOf(win[mode]) * (hi - lo), widthOf(win[mode]) * (hi - lo)];
  return `WL: ${Math.round(level)}  WW: ${Math.round(width)}\n${scale}`;
}

/**
 * A series without a description would leave an empty first line, which `trimStart` takes away.
 */
function textsOf(vol: SampledVolume, camera: Camera): Texts {
  // Only the directions are used here, so a picture size of 1 by 1 will do.
  const { up, right } = screenMap(vol, camera, 1, 1);
  const against = (direction: Vector) => orientationLabel(add([0, 0, 0], direction, -1));
  return {
    top: orientationLabel(up),
    bottom: against(up),
    left: against(right),
    right: orientationLabel(right),
    series: `${translatedDesc(view.series!)}\n${T(`${vol.W}×${vol.H}×${vol.D} вокс.`)}`.trimStart(),
    levels: levelLines(vol, camera.zoom),
  };
}

/**
 * Boxes and `PLACES` share their order, so the index joins a text to its box. The labels come from
 * `shownCam`, the camera of the presented picture, and while that or the volume is absent all
 * boxes are emptied.
 */
export function cornerTexts(): HTMLElement[] {
  const boxes = PLACES.map((place) => el('div', { className: `overlay no-i18n v3d-text v3d-${place}` }));
  viewEvents.on('presented', () => {
    const texts = view.vol && view.shownCam && textsOf(view.vol, view.shownCam);
    for (const [i, place] of PLACES.entries()) setText(boxes[i]!, texts?.[place] ?? '');
  });
  return boxes;
}
