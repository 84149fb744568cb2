/** How the mouse and the keys go through the slices of the preview. */

/** What is gone through. */
export interface Slices {
  /** Nothing while no series is shown. */
  index(): number | undefined;
  /** Goes as near as the series reaches. */
  go(index: number): void;
}

const LINES = 1;
const PAGES = 2;
const LINE_PX = 40;
const PAGE_PX = 400;
/** From here on it is one notch of a wheel, however far the system says it went. */
const NOTCH_PX = 50;
const SLICE_PX = 40;
const DRAG_PX = 8;
const STEPS: Readonly<Record<string, number>> = {
  ArrowUp: -1,
  ArrowLeft: -1,
  ArrowDown: 1,
  ArrowRight: 1,
  PageUp: -5,
  PageDown: 5,
};
/** Keys belong to what is typed into and to open dialogs. The slider's own arrows would run the other way. */
const HAS_KEYS = 'input:not([type="range"]), textarea, select, [contenteditable], dialog';

function distanceOf({ deltaX, deltaY, deltaMode }: WheelEvent): number {
  if (deltaMode === LINES) return deltaY * LINE_PX;
  if (deltaMode === PAGES) return deltaY * PAGE_PX;
  return deltaY || deltaX;
}

export function scrollByWheel(area: HTMLElement, { index, go }: Slices): void {
  /** Of a touchpad's small movements, what is no whole slice yet. */
  let sum = 0;

  function stepsOf(distance: number): number {
    if (Math.abs(distance) >= NOTCH_PX) {
      sum = 0;
      return Math.sign(distance);
    }
    sum += distance;
    const steps = Math.trunc(sum / SLICE_PX);
    sum -= steps * SLICE_PX;
    return steps;
  }

  area.addEventListener(
    'wheel',
    (event) => {
      event.preventDefault();
      const at = index();
      if (at === undefined) return;
      const steps = stepsOf(distanceOf(event));
      if (steps) go(at + steps);
    },
    { passive: false },
  );
}

/** Down goes to later slices. The drag goes on outside the picture. */
export function scrollByDragging(picture: HTMLElement, { index, go }: Slices): void {
  let from: { y: number; index: number } | undefined;
  picture.addEventListener('pointerdown', (event) => {
    const at = index();
    if (event.button !== 0 || at === undefined) return;
    from = { y: event.clientY, index: at };
    picture.setPointerCapture(event.pointerId);
  });
  picture.addEventListener('pointermove', ({ clientY }) => {
    if (from && index() !== undefined) go(from.index + Math.round((clientY - from.y) / DRAG_PX));
  });
  picture.addEventListener('lostpointercapture', () => {
    from = undefined;
  });
}

/**
 * Works while the pointer is over the area. It listens below the window, so that the list, which listens there,
 * finds the key used.
 */
export function scrollByKeys(area: HTMLElement, { index, go }: Slices): void {
  document.body.addEventListener('keydown', (event) => {
    const by = STEPS[event.key];
    const at = index();
    if (!by || at === undefined || event.defaultPrevented || event.ctrlKey || event.metaKey || event.altKey) return;
    const target = event.target as Element;
    if (target.closest(HAS_KEYS) || !(area.matches(':hover') || area.contains(target))) return;
    event.preventDefault();
    go(at + by);
  });
}
