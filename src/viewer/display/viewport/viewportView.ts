/** Where a viewport shows its image: zoom, pan, turns and mirroring. */
import type { ImageRecord } from '../../../base/records/images.ts';
import type { ViewState, ViewTransform } from '../../../base/records/views.ts';
import type { ReformattedImage } from '../../../base/records/volumes.ts';
import { volumeGeometry } from '../../../volumes/volumeGeometry.ts';
import { app } from '../app.ts';
import type { Viewport } from '../viewport.ts';

const MIN_ZOOM = 0.1;
const MAX_ZOOM = 40;

export const clampZoom = (zoom: number): number => Math.min(MAX_ZOOM, Math.max(MIN_ZOOM, zoom));

export function defaultView(): ViewState {
  return { ww: 1, wc: 0, zoom: 1, panX: 0, panY: 0, invert: false, rot: 0, flipH: false, flipV: false };
}

export type Turn = Pick<ViewState, 'rot' | 'flipH' | 'flipV'>;
type Size = readonly [width: number, height: number];
type Step = readonly [x: number, y: number];

const quarters = ({ rot }: Turn): number => ((rot % 4) + 4) % 4;

/** Where a step in the image leads on the screen. */
export function turnStep([x, y]: Step, turn: Turn): Step {
  let step: Step = [x, y];
  for (let quarter = 0; quarter < quarters(turn); quarter++) step = [-step[1], step[0]];
  return [turn.flipH ? -step[0] : step[0], turn.flipV ? -step[1] : step[1]];
}

/** How much of the patient fills the viewport at zoom 1, so that turning a plane keeps the scale. */
function fittingMm(viewport: Viewport, image: ImageRecord): number | undefined {
  const { fitMm } = image as Partial<ReformattedImage>;
  if (fitMm) return fitMm;
  if (!viewport.series || !app.orthoVps?.includes(viewport)) return undefined;
  const volume = volumeGeometry(viewport.series);
  return volume ? Math.max(...volume.sizes.map((size, axis) => size * volume.spacing[axis]!)) : undefined;
}

/** The same for any canvas: printing and pictures use it too. */
export function viewTransform(image: ImageRecord, view: ViewState, [w, h]: Size, fitMm?: number): ViewTransform {
  const { cols, rows, colSpacing, rowSpacing } = image;
  const aspect = rowSpacing && colSpacing ? rowSpacing / colSpacing : 1;
  const [width, height] = quarters(view) % 2 ? [rows * aspect, cols] : [cols, rows * aspect];
  const fit = fitMm ? Math.min(w, h) / (fitMm / (colSpacing || 1)) : Math.min(w / width, h / height);
  const scale = fit * view.zoom;
  const [a, b] = turnStep([scale, 0], view);
  const [c, d] = turnStep([0, scale * aspect], view);
  const e = w / 2 + view.panX - (cols * a + rows * c) / 2;
  const f = h / 2 + view.panY - (cols * b + rows * d) / 2;
  return { a, b, c, d, e, f, scale, fit };
}

export function transformOf(viewport: Viewport, image: ImageRecord): ViewTransform {
  return viewTransform(image, viewport.view, viewport.size, fittingMm(viewport, image));
}

/** Nothing for an image without a measure, or in a viewport that is hidden while another fills the grid. */
export function mmPerPixel(viewport: Viewport): number | undefined {
  const { image } = viewport;
  const scale = image?.colSpacing ? viewport.transform(image).scale : 0;
  return scale > 0 ? image!.colSpacing / scale : undefined;
}

/** Zooms and keeps the image point under (x, y) where it is. */
export function zoomAt(viewport: Viewport, factor: number, x: number, y: number): void {
  const { view, size } = viewport;
  const zoom = clampZoom(view.zoom * factor);
  const used = zoom / view.zoom;
  const cx = x - size[0] / 2;
  const cy = y - size[1] / 2;
  view.zoom = zoom;
  view.panX = cx - used * (cx - view.panX);
  view.panY = cy - used * (cy - view.panY);
  viewport.draw();
}
