/** The elements that several parts of the view share. */
import { T } from '../../../i18n/language.ts';
import { byId, el } from '../../../kit/dom.ts';

export const panel = byId('view3d');

/** The picture and all that lies over it. */
export const stage = el('div', { className: 'v3d-stage' });

export const canvas = el('canvas', {
  className: 'v3d-picture',
  title: T(
    'Левая кнопка — как выбрано в «Левая кнопка» (сначала поворот) · правая — яркость, или поворот, если левая занята · колесо — масштаб · зажатое колесо — яркость и контраст · Shift + левая — сдвиг',
  ),
});

/** Gives a canvas that lies over the picture its size, and a cleared context that draws in CSS pixels. */
export function clearedLayer(layer: HTMLCanvasElement): CanvasRenderingContext2D {
  const width = Math.round(canvas.clientWidth * devicePixelRatio);
  const height = Math.round(canvas.clientHeight * devicePixelRatio);
  if (layer.width !== width || layer.height !== height) Object.assign(layer, { width, height });
  const context = layer.getContext('2d')!;
  context.reset();
  context.scale(devicePixelRatio, devicePixelRatio);
  return context;
}

export function pathThrough(points: readonly (readonly [number, number])[], closed = false): Path2D {
  const path = new Path2D();
  for (const [x, y] of points) path.lineTo(x, y);
  if (closed) path.closePath();
  return path;
}

/** Follows the mouse through the whole window, so that a release outside the picture ends the drag too. */
export function followDrag(move: (event: MouseEvent) => void, release: () => void): void {
  const drag = new AbortController();
  const end = () => {
    drag.abort();
    release();
  };
  addEventListener('mousemove', (event) => (event.buttons ? move(event) : end()), { signal: drag.signal });
  addEventListener('mouseup', end, { signal: drag.signal });
}
