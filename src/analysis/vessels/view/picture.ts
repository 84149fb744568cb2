/** One picture of the two straightened views and the cross-section, with all that is drawn on them. */

import { T } from '../../../i18n/language.ts';
import { el } from '../../../kit/dom.ts';
import { showStatus } from '../../../kit/status/status.ts';
import { resultViews } from '../../../reformat/curved/state.ts';
import { finishedVessel } from '../state/outlining.ts';
import { current } from '../state/state.ts';

/**
 * The result is as wide as all canvases together and as high as the highest: 300×200 and 100×400
 * give 400×400.
 */
function sideBySide(canvases: readonly HTMLCanvasElement[]): HTMLCanvasElement {
  const picture = el('canvas', {
    width: canvases.reduce((sum, { width }) => sum + width, 0),
    height: Math.max(...canvases.map(({ height }) => height)),
  });
  const context = picture.getContext('2d')!;
  // Fills with the context's default black, because the area below a lower canvas would otherwise
  // stay transparent in the PNG.
  context.fillRect(0, 0, picture.width, picture.height);
  let left = 0;
  for (const canvas of canvases) {
    context.drawImage(canvas, left, 0);
    left += canvas.width;
  }
  return picture;
}

export async function savePicture(): Promise<void> {
  if (!finishedVessel()) {
    showStatus('Сначала проведите осевую линию');
    return;
  }
  // The picture is copied from the canvases' pixels, so each view is drawn anew before they are
  // read.
  for (const viewport of resultViews()) viewport.draw();
  // Leaves out canvases without width or height, since `drawImage` throws on them.
  const canvases = resultViews().flatMap(({ canvas }) => (canvas.width && canvas.height ? canvas : []));
  if (!canvases.length) return;
  try {
    const path = await api.saveImage(
      sideBySide(canvases).toDataURL('image/png'),
      `${current().name || T('сосуд')}.png`,
    );
    // An empty path gives no message, neither of success nor of failure.
    if (path) showStatus(`Снимок сохранён: ${path}`);
  } catch (error) {
    console.error(error);
    showStatus(`${T('Не удалось сохранить снимок как PNG')}: ${T((error as Error).message)}`);
  }
}
