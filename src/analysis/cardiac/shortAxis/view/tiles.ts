/** All slices of the open phase side by side. */
import { latestOnly } from '../../../../base/latestOnly.ts';
import { el } from '../../../../kit/dom.ts';
import { withPinned } from '../../../../viewer/display/pixels/pixelCache.ts';
import { canvasPoint } from '../../shared/pictureTools.ts';
import { fitView, type Size, sizeInMm, viewAround } from '../../shared/view.ts';
import { shifted } from '../core/gridSpace.ts';
import { allSlices, heartCentre } from '../core/labels.ts';
import { counted, imageAt, leftOut, linesAt, upTo, viewOn } from '../state/analysis.ts';
import { goTo, toggleTiles } from '../state/frames.ts';
import type { Session, ShownFrame } from '../state/session.ts';
import {
  type Context,
  displayedSize,
  drawPicture,
  fillGround,
  font,
  phasePicture,
  placing,
  strokeContour,
  watchSize,
} from './painting.ts';

/** Millimetres around the heart in a tile. */
const FIELD = 136;
/**
 * Free strip between tiles in CSS pixels: the grid steps by the full side, while each tile is
 * drawn GAP * devicePixelRatio smaller.
 */
const GAP = 2;

/** The number of columns that makes the tiles largest, with the block of tiles in the middle. */
function tileGrid({ width, height }: Size, count: number) {
  // Tries 1 to `count` columns and keeps the largest square. For 10 slices on 1200 × 800, 3
  // columns need 4 rows and give 200, 4 need 3 rows and give 266, 5 need 2 rows and give 240. So 4
  // columns win, with left = (1200 - 1064) / 2 = 68 and top = 1.
  const layouts = upTo(count).map((i) => {
    const [cols, rows] = [i + 1, Math.ceil(count / (i + 1))];
    const side = Math.floor(Math.min(width / cols, height / rows));
    return { cols, side, left: (width - cols * side) >> 1, top: (height - rows * side) >> 1 };
  });
  // The sort is stable, so of layouts with equal sides the one with fewer columns wins. `count`
  // must be at least 1, or there is no first layout.
  return layouts.sort((a, b) => b.side - a.side)[0]!;
}

/** At the context's origin. */
function drawTile(context: Context, s: Session, { t, range }: ShownFrame, z: number, side: number): void {
  const { a } = s;
  const px = devicePixelRatio;
  const image = imageAt(a, t, z);
  if (!image?.pixels) return;
  const tile = { width: side, height: side };
  // The centre comes from all slices of the phase, so every tile shows the same place at the same
  // scale: a side of 272 gives 2 canvas pixels a millimetre. Without labels, or without a centre
  // in them, the whole image is fitted in.
  const centre = a.labels[t] && heartCentre(allSlices(a.labels[t]));
  const view = centre ? viewAround(tile, shifted(centre, a.crop), side / FIELD) : fitView(tile, sizeInMm(image));
  context.beginPath();
  context.rect(0, 0, side, side);
  // Keeps the magnified picture and its contours out of the neighbouring tiles. The caller's
  // restore() ends the clip.
  context.clip();
  drawPicture(context, phasePicture(image, image.pixels, range, s.wl), image, viewOn(a, image, view));
  for (const line of linesAt(a, t, z)) strokeContour(context, line, placing(view, a.crop), 1.3 * px);
  // The open slice gets a white frame. The clip cuts off the outer half of this stroke, so half of
  // its width is seen.
  if (z === s.z) {
    Object.assign(context, { strokeStyle: '#fff', lineWidth: 2 * px });
    context.strokeRect(0, 0, side, side);
  }
  // A phase without labels gets the bare slice number. Otherwise a slice that does not count has
  // its reason added, so z = 4 may read "5 · не считается".
  const reason = a.labels[t] && !counted(a, t, z) && (leftOut(a, t, z) ? 'не считается' : 'ЛЖ не считается');
  Object.assign(context, { font: font(12 * px, 500), textBaseline: 'top', strokeStyle: '#000', lineWidth: 3 * px });
  context.fillStyle = reason ? 'rgb(217 196 161)' : '#fff';
  const caption = reason ? `${z + 1} · ${reason}` : String(z + 1);
  // The black outline goes first, so that the fill covers its inner half and the letters keep
  // their full weight.
  context.strokeText(caption, 6 * px, 5 * px);
  context.fillText(caption, 6 * px, 5 * px);
}

export function createTiles(s: Session): HTMLCanvasElement {
  const canvas = el('canvas', { className: 'cd-tiles', title: 'Щелчок по срезу открывает его', hidden: true });
  const drawings = latestOnly();

  function drawAll(shown: ShownFrame): void {
    // Comes before tileGrid, which reads the new size from the canvas. Setting a canvas's size
    // also clears it and resets its context, so everything is painted again from the ground up.
    Object.assign(canvas, displayedSize(canvas));
    const context = canvas.getContext('2d')!;
    const { cols, side, left, top } = tileGrid(canvas, s.a.nz);
    fillGround(context, 'rgb(11 13 16)');
    for (const z of upTo(s.a.nz)) {
      context.save();
      context.translate(left + (z % cols) * side, top + Math.floor(z / cols) * side);
      drawTile(context, s, shown, z, side - GAP * devicePixelRatio);
      context.restore();
    }
  }

  function update(): void {
    const { shown } = s;
    // Begun on every update, even when the tiles are closed, so that an earlier drawing still
    // waiting for its images is dropped and cannot paint over a newer state.
    const isLatest = drawings.begin();
    if (canvas.hidden === s.tiles) canvas.hidden = !s.tiles;
    if (s.tiles && shown) void withPinned(s.a.stacks[shown.t]!.images, () => isLatest() && drawAll(shown));
  }

  canvas.addEventListener('click', (event) => {
    const { cols, side, left, top } = tileGrid(canvas, s.a.nz);
    const [x, y] = canvasPoint(event, canvas);
    // Uses the same grid as drawAll. The margins give columns or rows outside the grid, and these
    // must be refused: with 4 columns, a click right of the first row would be column 4 and open z
    // = 4, the first tile of the second row. A click below the last slice gives z >= nz.
    const [column, row] = [Math.floor((x - left) / side), Math.floor((y - top) / side)];
    const z = row * cols + column;
    if (column < 0 || column >= cols || row < 0 || z >= s.a.nz) return;
    toggleTiles(s);
    void goTo(s, { z });
  });
  for (const name of ['frame', 'results', 'controls'] as const) s.events.on(name, update);
  watchSize(canvas, s.signal, update);
  return canvas;
}
