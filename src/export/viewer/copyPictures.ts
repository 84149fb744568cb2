/** The shown slice, or all viewports, as one picture for the clipboard or a file. */
import { clamp } from '../../base/numbers.ts';
import { T } from '../../i18n/language.ts';
import { showStatus } from '../../kit/status/status.ts';
import { app } from '../../viewer/display/app.ts';
import type { Viewport } from '../../viewer/display/viewport.ts';
import { newPicture, pictureAddress } from '../pictures/encode.ts';
import { type RenderOptions, renderSlice, scaledTransform } from '../pictures/renderSlice.ts';
import { type ExportSnapshot, snapshot } from '../pictures/snapshot.ts';

/** A small image is enlarged towards this side. */
const SLICE_SIDE = 1024;
const LAYOUT_SIDE = 4096;
const BETWEEN_VIEWPORTS = '#303237';

let shotPending = false;
let layoutCopyPending = false;

export const isShotPending = (): boolean => shotPending;

async function render(source: ExportSnapshot, options: Omit<RenderOptions, 'measures' | 'labels'>) {
  const picture = await renderSlice(source, source.index, { ...options, measures: true, labels: true });
  if (!picture) throw new Error('The slice has no pixels');
  return picture;
}

async function copy(picture: HTMLCanvasElement): Promise<void> {
  if (!(await api.copyImage(pictureAddress(picture, 'png')))) throw new Error('The clipboard refused the picture');
}

export async function exportImage(viewport: Viewport, how: 'copy' | 'png'): Promise<void> {
  const { series, stack, image, index } = viewport;
  if (!series || !stack || shotPending) return;
  shotPending = true;
  try {
    const scale = image ? clamp(SLICE_SIDE / Math.max(image.cols, image.rows), 1, 4) : 1;
    const picture = await render(snapshot(viewport, index), { scale, clut: app.clut });
    if (how === 'copy') {
      await copy(picture);
      showStatus(T('Снимок скопирован в буфер обмена'));
    } else {
      const path = await api.saveImage(pictureAddress(picture, 'png'), `${T('Снимок')}-${index + 1}.png`);
      if (path) showStatus(`${T('Сохранено')}: ${path}`);
    }
  } catch (error) {
    console.warn(error);
    showStatus(T(how === 'copy' ? 'Не удалось скопировать снимок' : 'Не удалось сохранить снимок как PNG'));
  } finally {
    shotPending = false;
  }
}

export function visibleLayoutPanes(): { viewport: Viewport; bounds: DOMRect }[] {
  return app.viewports
    .map((viewport) => ({ viewport, bounds: viewport.canvas.getBoundingClientRect() }))
    .filter(({ bounds }) => bounds.width > 0 && bounds.height > 0);
}

export function canCopyLayout(): boolean {
  const panes = visibleLayoutPanes();
  return panes.length > 1 && panes.some(({ viewport }) => viewport.image);
}

/** Everything is frozen before the first wait. */
async function layoutPicture(): Promise<HTMLCanvasElement> {
  const panes = visibleLayoutPanes();
  const edges = (side: 'left' | 'top' | 'right' | 'bottom') => panes.map(({ bounds }) => bounds[side]);
  const [left, top] = [Math.min(...edges('left')), Math.min(...edges('top'))];
  const [width, height] = [Math.max(...edges('right')) - left, Math.max(...edges('bottom')) - top];
  const scale = Math.min(2, LAYOUT_SIDE / Math.max(width, height));
  const { clut } = app;
  const cells = panes.map(({ viewport, bounds }) => {
    const { image, index } = viewport;
    const scaled = (length: number) => Math.round(length * scale);
    const size = { w: scaled(bounds.width), h: scaled(bounds.height) };
    const shown = image && { source: snapshot(viewport, index), t: scaledTransform(viewport.transform(image), scale) };
    return { x: scaled(bounds.left - left), y: scaled(bounds.top - top), ...size, shown };
  });
  const context = newPicture(Math.ceil(width * scale), Math.ceil(height * scale), BETWEEN_VIEWPORTS);
  context.fillStyle = '#000';
  for (const { x, y, w, h, shown } of cells) {
    context.fillRect(x, y, w, h);
    if (shown) context.drawImage(await render(shown.source, { scale, clut, frame: { w, h, t: shown.t } }), x, y);
  }
  return context.canvas;
}

export async function copyLayout(): Promise<void> {
  if (layoutCopyPending || !canCopyLayout()) return;
  layoutCopyPending = true;
  try {
    await copy(await layoutPicture());
    showStatus(T('Все окна скопированы одним изображением'));
  } catch (error) {
    console.warn(error);
    showStatus(T('Не удалось скопировать все окна'));
  } finally {
    layoutCopyPending = false;
  }
}
