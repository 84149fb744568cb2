/** The sizes of rows and columns, and the edges between them that the doctor drags. */
import { T } from '../../../i18n/language.ts';
import { byId, el } from '../../../kit/dom.ts';
import { app } from '../app.ts';
import { redrawOthers } from '../redraw.ts';

/** No viewport gets narrower than this part of the grid, or a quarter of the pair that is dragged. */
const LEAST_SHARE = 0.12;
/**
 * Pixels taken off an edge's position, so that it begins before the boundary of its two tracks.
 */
const HALF_WIDTH = 4;

type Direction = 'v' | 'h';

const sum = (sizes: number[]) => sizes.reduce((total, size) => total + size, 0);
/**
 * Returns the array held in `app` itself, so a drag or double click that writes into it changes
 * the layout's sizes.
 */
const sizesOf = (direction: Direction) => (direction === 'v' ? app.colFr : app.rowFr) ?? [1];

/**
 * Old edges go first because this runs again after every layout, drag and reset. Edge `k` lies
 * between tracks `k - 1` and `k`, so a single track gets none.
 */
export function applyGridSizes(): void {
  const grid = byId('grid');
  for (const old of grid.querySelectorAll('.gsplit')) old.remove();
  sizeTracks(grid);
  for (const direction of ['v', 'h'] as const)
    for (let k = 1; k < sizesOf(direction).length; k++) grid.append(splitter(grid, direction, k));
}

function sizeTracks(grid: HTMLElement): void {
  // The minimum of 0 lets a track shrink below the size of its content; a bare `fr` would not.
  const tracks = (sizes: number[]) => sizes.map((size) => `minmax(0, ${size}fr)`).join(' ');
  grid.style.gridTemplateColumns = tracks(sizesOf('v'));
  grid.style.gridTemplateRows = tracks(sizesOf('h'));
}

function place(edge: HTMLElement, direction: Direction, k: number): void {
  const sizes = sizesOf(direction);
  // Sizes 1, 1, 2 with `k` = 2 give 2 / 4, an edge at 50% less the half width.
  const at = `calc(${(sum(sizes.slice(0, k)) / sum(sizes)) * 100}% - ${HALF_WIDTH}px)`;
  edge.style[direction === 'v' ? 'left' : 'top'] = at;
}

function splitter(grid: HTMLElement, direction: Direction, k: number): HTMLElement {
  const title = T('Тяните — размер окон · двойной щелчок — поровну');
  const edge = el('div', { className: `gsplit ${direction}`, title });
  place(edge, direction, k);
  edge.addEventListener('pointerdown', (event) => {
    event.preventDefault();
    edge.setPointerCapture(event.pointerId);
    const move = (moved: PointerEvent) => drag(grid, edge, direction, k, moved);
    edge.addEventListener('pointermove', move);
    // Capture is lost on release and on cancellation alike, so the drag ends either way. The edge
    // itself is then replaced by a new one.
    const end = () => {
      edge.removeEventListener('pointermove', move);
      applyGridSizes();
      redrawOthers(null);
    };
    edge.addEventListener('lostpointercapture', end, { once: true });
  });
  edge.addEventListener('dblclick', () => {
    sizesOf(direction).fill(1);
    applyGridSizes();
    redrawOthers(null);
  });
  return edge;
}

function drag(grid: HTMLElement, edge: HTMLElement, direction: Direction, k: number, event: PointerEvent): void {
  const sizes = sizesOf(direction);
  const box = grid.getBoundingClientRect();
  const share = direction === 'v' ? (event.clientX - box.left) / box.width : (event.clientY - box.top) / box.height;
  const total = sum(sizes);
  const pair = sizes[k - 1]! + sizes[k]!;
  const least = Math.min(LEAST_SHARE * total, pair / 4);
  // The pointer's place in `fr` units, less the tracks before the pair.
  const first = share * total - sum(sizes.slice(0, k - 1));
  // The pair's sum stays the same, so other tracks don't move. With sizes 1 and 1 the least is
  // 0.24; a pointer at 95% asks for 1.9 and gets 1.76, leaving 0.24.
  sizes[k - 1] = Math.min(pair - least, Math.max(least, first));
  sizes[k] = pair - sizes[k - 1]!;
  sizeTracks(grid);
  place(edge, direction, k);
  redrawOthers(null);
}
