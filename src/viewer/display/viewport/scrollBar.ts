/** The strip beside the active image: its slices, its slab and the marks of what was found on it. */
import { recordedStep } from '../../../base/geometry/imagePlane.ts';
import { distance } from '../../../base/geometry/vectors.ts';
import { T } from '../../../i18n/language.ts';
import { el } from '../../../kit/dom.ts';
import { use } from '../../../kit/registry.ts';
import { volumeGeometry } from '../../../volumes/volumeGeometry.ts';
import { app } from '../app.ts';
import { setActive } from '../grid/activeViewport.ts';
import type { Viewport } from '../viewport.ts';

/** Millimetres between neighbouring slices. */
function stepMm({ stack, image }: Viewport): number {
  if (stack?.step) return stack.step;
  const [first, second] = [stack?.positionOf(0), stack?.positionOf(1)];
  // A missing position or two slices at the same place gives 0, which falls through to the step
  // recorded in the image and then to 1, because callers divide by the result.
  const gap = first && second ? distance(first, second) : 0;
  return gap || (image && recordedStep(image)) || 1;
}

/** How many slices the slab covers. */
function slabSlices(viewport: Viewport): number {
  const { slab, slabDragMm, stack } = viewport;
  // A thickness still being dragged takes precedence over the set slab, even when its mode is
  // 'none'. With slices 5 mm apart, 20 mm covers 4; less than one step still counts as one slice.
  if (slabDragMm !== null) return Math.max(1, slabDragMm / stepMm(viewport));
  if (slab.mode === 'none') return 1;
  // A thickness that is not finite stands for the whole stack.
  return Number.isFinite(slab.mm) ? Math.max(1, slab.mm / stepMm(viewport)) : (stack?.count ?? 1);
}

/**
 * Holds what was last drawn for each viewport; the weak keys let a discarded viewport be freed.
 */
const signatures = new WeakMap<Viewport, string>();

export function placeSlabBar(viewport: Viewport): void {
  const { series, stack, index, parts, slab } = viewport;
  const { scroll } = parts;
  const count = stack?.count ?? 0;
  scroll.hidden = viewport !== app.active || count < 2;
  if (scroll.hidden) return;
  const share = Math.min(1, slabSlices(viewport) / count);
  // The half slice puts the centre in the middle of its slice's band. For index 4 of 20 slices it
  // lies at 22.5%, and a slab of 4 slices reaches 10% to either side.
  scroll.style.setProperty('--at', `${((index + 0.5) / count) * 100}%`);
  scroll.style.setProperty('--half', `${(share / 2) * 100}%`);
  scroll.classList.toggle('vol', !!series && !!volumeGeometry(series));
  scroll.classList.toggle('on', slab.mode !== 'none');
  placeMarks(viewport, count);
}

/** A slice that holds something worth going back to. */
export type SliceMark = [slice: number, kind: 'key' | 'meas'];

const MARK_TITLES = { key: 'Ключевое изображение', meas: 'Срез с измерением' };

function placeMarks(viewport: Viewport, count: number): void {
  const found = (app.aids.marks === '1' && use('markedSlices')?.(viewport)) || [];
  const marks = found.filter(([slice]) => slice >= 0 && slice < count);
  // The count belongs in the signature because each mark's height depends on it, even when the
  // marked slices stay the same.
  const signature = `${count}|${marks.join(';')}`;
  if (signatures.get(viewport) === signature) return;
  signatures.set(viewport, signature);
  const { scroll } = viewport.parts;
  for (const old of scroll.querySelectorAll('.vs-mark')) old.remove();
  for (const [slice, kind] of marks) {
    const title = T(`${MARK_TITLES[kind]} · изобр. ${slice + 1} — перейти`);
    const mark = el('div', { className: `vs-mark ${kind}`, title });
    mark.dataset.slice = String(slice);
    mark.style.top = `${((slice + 0.5) / count) * 100}%`;
    scroll.append(mark);
  }
}

export function bindScrollBar(viewport: Viewport): void {
  const { scroll } = viewport.parts;
  scroll.addEventListener('mousedown', (event) => {
    event.preventDefault();
    event.stopPropagation();
    setActive(viewport);
    const zone = event.target as HTMLElement;
    // The slice number is kept as text, so a mark on slice 0 gives '0', which is truthy and still
    // jumps.
    if (zone.dataset.slice) viewport.step(Number(zone.dataset.slice) - viewport.index);
    else if (zone.classList.contains('vs-h')) followPointer(dragHandle(viewport, event));
    else {
      const move = dragThumb(viewport);
      // A press on the free track jumps at once.
      if (!zone.classList.contains('vs-thumb')) move(event);
      followPointer(move);
    }
  });
}

type Move = (event: MouseEvent) => void;

function followPointer(move: Move): void {
  addEventListener('mousemove', move);
  // Both listeners sit on the window, so the drag goes on outside the strip and ends wherever the
  // button is released.
  addEventListener('mouseup', () => removeEventListener('mousemove', move), { once: true });
}

function dragThumb(viewport: Viewport): Move {
  return ({ clientY }) => {
    const count = viewport.stack?.count ?? 1;
    const { top, height } = viewport.parts.scroll.getBoundingClientRect();
    // On a strip 200 pixels high with 20 slices, 45 pixels down gives 4.5 and so slice 4. The
    // bottom edge gives 20, which is clamped to 19.
    const slice = Math.min(count - 1, Math.max(0, Math.floor(((clientY - top) / height) * count)));
    if (slice !== viewport.index) viewport.step(slice - viewport.index);
  };
}

/** Both handles pull the slab away from its middle. */
function dragHandle(viewport: Viewport, press: MouseEvent): Move {
  const sign = (press.target as Element).classList.contains('vs-top') ? -1 : 1;
  const count = viewport.stack?.count ?? 1;
  // Taken once at the press, since slabSlices also reads slabDragMm: each move is measured from
  // the starting thickness and does not add to the one before.
  const covered = slabSlices(viewport);
  const step = stepMm(viewport);
  const { height } = viewport.parts.scroll.getBoundingClientRect();
  return ({ clientY }) => {
    // The travel counts twice because the slab grows on both sides. With 20 slices on 200 pixels,
    // pulling the top handle up by 20 from one slice gives 1 + 4 = 5, or 10 mm at a 2 mm step.
    const slices = Math.min(count, covered + ((2 * sign * (clientY - press.clientY)) / height) * count);
    // Anything under one and a half slices, including a handle pulled past the middle, is passed
    // on as 0.
    void use('sideSlab')?.(viewport, slices < 1.5 ? 0 : Math.round(slices * step));
  };
}
