/** The shown slice, or all viewports, as one picture for the clipboard or a file. */
import { T } from '../../i18n/language.ts';
import { use } from '../../kit/registry.ts';
import { showStatus } from '../../kit/status/status.ts';
import { app } from '../../viewer/display/app.ts';
import type { Viewport } from '../../viewer/display/viewport.ts';
import { asShown } from '../pictures/asShown.ts';
import { newPicture, pictureAddress } from '../pictures/encode.ts';
import { type RenderOptions, renderSlice, SHOWN_SCALE } from '../pictures/renderSlice.ts';
import { type ExportSnapshot, snapshot } from '../pictures/snapshot.ts';
import { CHECK_SCREEN } from './screens.ts';

/**
 * Limit for the longer side of the joint picture, in picture pixels.
 */
const LAYOUT_SIDE = 4096;
/**
 * Seen only in the gaps, as each viewport's place is first filled with black.
 */
const BETWEEN_VIEWPORTS = '#303237';

/**
 * Each flag is set before the first wait and cleared in `finally`. There are two, so a single shot
 * and a copy of the layout do not block each other.
 */
let shotPending = false;
let layoutCopyPending = false;

export const isShotPending = (): boolean => shotPending;

/**
 * Marks and captured screens are always included, whatever the caller passes, so renderSlice
 * withholds nothing here. No picture then means that the slice has no image or no pixels.
 */
async function render(source: ExportSnapshot, options: Omit<RenderOptions, 'measures' | 'labels' | 'screens'>) {
  const picture = await renderSlice(source, source.index, {
    ...options,
    measures: true,
    labels: true,
    screens: true,
  });
  // Becomes an error so that callers need only one failure path; exportImage translates this text
  // and shows it when saving.
  if (!picture) throw new Error('снимок недоступен');
  return picture;
}

/** The doctor sees what is copied, and is told of what is easily overlooked. */
const warningFor = (viewports: Viewport[]): string =>
  viewports.some(({ image }) => image?.mayShowName) ? `. ${T(CHECK_SCREEN)}` : '';

/** The canvas that is seen in a viewport's place: the 3D view may be docked there. */
export const shownCanvas = (viewport: Viewport): HTMLCanvasElement =>
  use('View3d')?.canvasIn(viewport) ?? viewport.canvas;

/** What the 3D view shows, where it hides the viewport. */
export function picture3d(viewport: Viewport): HTMLCanvasElement | undefined {
  const view = use('View3d');
  // Undefined when the 3D view is neither open nor docked in this viewport; callers then draw the
  // slice.
  return view?.open3d || view?.canvasIn(viewport) ? view.picture() : undefined;
}

/**
 * The snapshot and the colour table are both read before render first waits, so later scrolling
 * cannot mix two states. Passing the index freezes the measurements of this slice alone and sends
 * the viewport along.
 */
const slicePicture = (viewport: Viewport) => render(snapshot(viewport, viewport.index), { clut: app.clut });

async function copy(picture: HTMLCanvasElement): Promise<void> {
  // A refusal arrives as a false answer, not as an exception, so it is turned into one for the
  // callers' `catch`.
  if (!(await api.copyImage(pictureAddress(picture, 'png')))) throw new Error('The clipboard refused the picture');
}

export async function exportImage(viewport: Viewport, how: 'copy' | 'png'): Promise<void> {
  // Read before the wait, so the number in the file name belongs to the drawn slice: index 0 gives
  // 1.
  const { series, stack, index } = viewport;
  const in3d = picture3d(viewport);
  // A second call during a shot is dropped without a word. Without a 3D picture both series and
  // stack must exist, because snapshot takes them for granted.
  if (shotPending || !(in3d || (series && stack))) return;
  shotPending = true;
  // Decided before the wait, while the viewport still shows the image being copied.
  const warning = in3d ? '' : warningFor([viewport]);
  try {
    const picture = in3d ?? (await slicePicture(viewport));
    if (how === 'copy') {
      await copy(picture);
      showStatus(T('Снимок скопирован в буфер обмена') + warning);
    } else {
      const path = await api.saveImage(pictureAddress(picture, 'png'), `${T('Снимок')}-${index + 1}.png`);
      // Without a path nothing was saved, and nothing is reported.
      if (path) showStatus(`${T('Сохранено')}: ${path}${warning}`);
    }
  } catch (error) {
    console.warn(error);
    const why = T((error as Error).message);
    showStatus(
      how === 'copy' ? T('Не удалось скопировать снимок') : `${T('Не удалось сохранить снимок как PNG')}: ${why}`,
    );
  } finally {
    shotPending = false;
  }
}

export function visibleLayoutPanes(): { viewport: Viewport; bounds: DOMRect }[] {
  // Measured on the canvas actually seen, which may be the docked 3D view. One without an area is
  // left out, so it neither counts as a pane nor stretches the layout's edges.
  return app.viewports
    .map((viewport) => ({ viewport, bounds: shownCanvas(viewport).getBoundingClientRect() }))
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
  // Bounds are relative to the window, so the top left corner of the outermost panes becomes the
  // picture's origin.
  const [left, top] = [Math.min(...edges('left')), Math.min(...edges('top'))];
  const [width, height] = [Math.max(...edges('right')) - left, Math.max(...edges('bottom')) - top];
  // A layout 1500 wide and 900 high keeps the factor 2 and gives 3000 × 1800; one 3000 wide gets
  // 4096 / 3000, about 1.37.
  const scale = Math.min(SHOWN_SCALE, LAYOUT_SIDE / Math.max(width, height));
  const { clut } = app;
  const cells = panes.map(({ viewport, bounds }) => {
    const { image, index } = viewport;
    const scaled = (length: number) => Math.round(length * scale);
    const size = { w: scaled(bounds.width), h: scaled(bounds.height) };
    const in3d = picture3d(viewport);
    // A pane with neither a 3D picture nor an image keeps both fields empty and stays black.
    const shown = !in3d && image && { source: snapshot(viewport, index), as: asShown(viewport, image, scale) };
    return { x: scaled(bounds.left - left), y: scaled(bounds.top - top), ...size, shown, in3d };
  });
  const context = newPicture(Math.ceil(width * scale), Math.ceil(height * scale), BETWEEN_VIEWPORTS);
  context.fillStyle = '#000';
  for (const { x, y, w, h, shown, in3d } of cells) {
    context.fillRect(x, y, w, h);
    if (in3d) context.drawImage(in3d, x, y, w, h);
    if (!shown) continue;
    const { source, as } = shown;
    // The slice takes the cell's own rounded size, so it covers the black rectangle exactly.
    const frame = { ...as.frame, w, h };
    context.drawImage(await render(source, { scale, clut, shown: { ...as, frame } }), x, y);
  }
  return context.canvas;
}

export async function copyLayout(): Promise<void> {
  if (layoutCopyPending || !canCopyLayout()) return;
  layoutCopyPending = true;
  // Covers all visible panes, and is gathered before the wait like the pictures themselves.
  const warning = warningFor(visibleLayoutPanes().map(({ viewport }) => viewport));
  try {
    await copy(await layoutPicture());
    showStatus(T('Все окна скопированы одним изображением') + warning);
  } catch (error) {
    console.warn(error);
    showStatus(T('Не удалось скопировать все окна'));
  } finally {
    layoutCopyPending = false;
  }
}
