/** Panels that float over the page and that the user drags to another place. */

const MARGIN = 4;

/** Puts the panel there, or as near as it stays whole inside the window. */
export function placeInWindow(panel: HTMLElement, x: number, y: number): void {
  const within = (at: number, size: number, page: number) => Math.max(MARGIN, Math.min(at, page - size - MARGIN));
  panel.style.left = `${within(x, panel.offsetWidth, innerWidth)}px`;
  panel.style.top = `${within(y, panel.offsetHeight, innerHeight)}px`;
}

/** Lets the panel follow the pointer from a press until it is released or lost. */
export function dragPanel(panel: HTMLElement, press: PointerEvent, dropped?: () => void): void {
  if (press.button !== 0 || (press.target as Element).closest('button, input')) return;
  const box = panel.getBoundingClientRect();
  const move = (event: PointerEvent) =>
    placeInWindow(panel, event.clientX - press.clientX + box.left, event.clientY - press.clientY + box.top);
  panel.setPointerCapture(press.pointerId);
  panel.addEventListener('pointermove', move);
  panel.addEventListener(
    'lostpointercapture',
    () => {
      panel.removeEventListener('pointermove', move);
      dropped?.();
    },
    { once: true },
  );
}
