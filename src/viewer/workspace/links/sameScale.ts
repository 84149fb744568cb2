/** A centimetre as long on the screen in every viewport, whatever the plane. */

import { T } from '../../../i18n/language.ts';
import { showStatus } from '../../../kit/status/status.ts';
import { app } from '../../display/app.ts';
import { clampZoom, mmPerPixel } from '../../display/viewport/viewportView.ts';
import type { Viewport } from '../../display/viewport.ts';

/** Brings the other viewports to the source's scale and gives these viewports, not drawn yet. */
export function matchScale(source: Viewport): Viewport[] {
  const wanted = mmPerPixel(source);
  if (!wanted) return [];
  const others = app.viewports.filter((viewport) => viewport !== source && mmPerPixel(viewport));
  for (const viewport of others) {
    const present = mmPerPixel(viewport)!;
    viewport.view.zoom = clampZoom((viewport.view.zoom * present) / wanted);
  }
  return others;
}

/** Once, for all viewports; they are centred too, since equal scales rarely leave the same part in view. */
export function sameScaleNow(): void {
  const changed = app.active ? matchScale(app.active) : [];
  for (const viewport of changed) {
    Object.assign(viewport.view, { panX: 0, panY: 0 });
    viewport.draw();
  }
  showStatus(
    changed.length
      ? T(`Одинаковый масштаб в ${changed.length + 1} окнах: 1 см везде одной длины`)
      : T('Нужно хотя бы два окна со снимками'),
  );
}
