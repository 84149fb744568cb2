/** The small pictures of the grid: drawn for visible cells only, in the page's idle time. */
import type { PlacedImage } from '../../../../base/geometry/imagePlane.ts';
import { el } from '../../../../kit/dom.ts';
import { ensurePixels, isLoaded } from '../../../../viewer/display/pixels/pixelCache.ts';
import { median } from '../../../../volumes/vessels/values.ts';
import { fitView, sizeInMm, viewAround } from '../../shared/view.ts';
import { shifted } from '../core/gridSpace.ts';
import { G } from '../core/labels.ts';
import type { Range } from '../core/modelInput.ts';
import { type Analysis, counted, imageAt, isOutlined, leftOut, linesAt, sliceAt, viewOn } from '../state/analysis.ts';
import { type Frame, type Session, WL0 } from '../state/session.ts';
import { drawPicture, fillGround, greyPicture, phasePicture, placing, strokeContour } from './painting.ts';

export interface GridCell extends Frame {
  element: HTMLElement;
  unavailable: boolean;
}

const GRID_PX = 88;
/** Pictures that stay drawn, unless more are visible. */
const GRID_CACHE = 192;
const FIELD = 160;
const PER_TURN = 4;
const LEAST_IDLE_MS = 3;
/** A page on which nothing moves may be given no idle time at all. */
const LONGEST_WAIT_MS = 50;

/**
 * One brightness for the whole grid, since its pictures are compared with each other. Scanners store a window for each
 * image, made from its brightest pixel. Without one, the pictures are as bright as the large one.
 */
type GreyRange = [low: number, high: number] | undefined;

function greyRange({ stacks }: Analysis): GreyRange {
  const images = stacks.flatMap((phase) => phase.images);
  const centre = median(images.map(({ windowCenter = 0.5 }) => windowCenter));
  const half = median(images.map(({ windowWidth = 0 }) => windowWidth)) / 2;
  if (!(half > 0)) return undefined;
  return images[0]?.photometric === 'MONOCHROME1' ? [centre + half, centre - half] : [centre - half, centre + half];
}

const phaseRange = ({ range }: Analysis): Range | undefined => range.find(Boolean);

function thumbnail(a: Analysis, image: PlacedImage, range: GreyRange, { t, z }: Frame): HTMLCanvasElement {
  const canvas = el('canvas', { width: GRID_PX, height: GRID_PX, ariaHidden: 'true' });
  const context = canvas.getContext('2d')!;
  const size = sizeInMm(image);
  const k = GRID_PX / Math.min(FIELD, Math.max(size.width, size.height));
  const view = isOutlined(a) ? viewAround(canvas, shifted(a.crop, [G / 2, G / 2]), k) : fitView(canvas, size);
  fillGround(context);
  const picture = range
    ? greyPicture(image, image.pixels!, ...range)
    : phasePicture(image, image.pixels!, phaseRange(a) ?? [0, 1], WL0);
  drawPicture(context, picture, image, viewOn(a, image, view));
  for (const line of linesAt(a, t, z)) strokeContour(context, line, placing(view, a.crop), 1.45);
  return canvas;
}

/** Everything that a picture shows; it is drawn again when any of it differs. */
const contentOf = (a: Analysis, range: GreyRange, { t, z }: Frame): unknown[] => [
  sliceAt(a, t, z),
  counted(a, t, z),
  leftOut(a, t, z),
  isOutlined(a) && a.crop,
  range ?? phaseRange(a),
];

/** Gives the function that has it look for work again. */
export function watchThumbnails(s: Session, grid: HTMLElement, cells: GridCell[], failed: (cell: GridCell) => void) {
  const { a } = s;
  const range = greyRange(a);
  const cellOf = new Map(cells.map((cell) => [cell.element as Element, cell]));
  const visible = new Set<GridCell>();
  /** In the order of their last use. */
  const drawn = new Map<GridCell, unknown[]>();
  let busy = false;

  const isActive = () => s.isOpen() && !s.stopCine && !s.running && !grid.hidden && !grid.classList.contains('compact');
  const isStale = (cell: GridCell) =>
    !cell.unavailable && contentOf(a, range, cell).some((part, i) => part !== drawn.get(cell)?.[i]);
  const isOpen = ({ t, z }: GridCell) => Number(t === s.t && z === s.z);

  function keep(cell: GridCell, content: unknown[]): void {
    drawn.delete(cell);
    drawn.set(cell, content);
    for (const old of drawn.keys()) {
      if (drawn.size <= GRID_CACHE) break;
      if (!visible.has(old) && drawn.delete(old)) old.element.replaceChildren();
    }
  }

  async function drawSome(idle: IdleDeadline): Promise<void> {
    const due = [...visible].filter(isStale).sort((one, other) => isOpen(other) - isOpen(one));
    const turn = due.slice(0, PER_TURN);
    const images = turn.map(({ t, z }) => imageAt(a, t, z));
    // Reading uses up the idle time, so what was read is drawn in the next turn.
    if (images.some((image) => image?.supported && !isLoaded(image))) {
      await Promise.all(images.map(ensurePixels));
      return;
    }
    for (const [i, cell] of isActive() ? turn.entries() : []) {
      const image = images[i];
      cell.unavailable = !image?.pixels;
      if (cell.unavailable) failed(cell);
      else {
        cell.element.replaceChildren(thumbnail(a, image!, range, cell));
        keep(cell, contentOf(a, range, cell));
      }
      if (!idle.didTimeout && idle.timeRemaining() < LEAST_IDLE_MS) return;
    }
  }

  async function takeTurn(idle: IdleDeadline): Promise<void> {
    await drawSome(idle);
    busy = false;
    schedule();
  }

  function schedule(): void {
    if (busy || !isActive() || ![...visible].some(isStale)) return;
    busy = true;
    requestIdleCallback(takeTurn, { timeout: LONGEST_WAIT_MS });
  }

  const observer = new IntersectionObserver(
    (entries) => {
      for (const { target, isIntersecting } of entries) {
        const cell = cellOf.get(target)!;
        visible[isIntersecting ? 'add' : 'delete'](cell);
        if (isIntersecting && drawn.has(cell)) keep(cell, drawn.get(cell)!);
      }
      schedule();
    },
    { root: grid, threshold: 0.01 },
  );
  for (const { element } of cells) observer.observe(element);
  s.signal.addEventListener('abort', () => observer.disconnect());
  s.events.on('results', schedule);
  s.events.on('controls', schedule);
  return schedule;
}
