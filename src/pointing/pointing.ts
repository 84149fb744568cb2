/** Gives every image window its mouse. */
import { app } from '../display/app.ts';
import { Viewport } from '../display/viewport.ts';
import { closeContext } from '../kit/menu/contextMenu.ts';
import { enlargeStep, setActive } from '../viewer/grid/grid.ts';
import { claim } from './claimants.ts';
import { contextMenuAt } from './contextMenuAt.ts';
import { hover } from './hover.ts';
import { effectiveButton, endPress, follow, pressAt, RIGHT } from './press.ts';
import { bindWheel } from './wheel.ts';

/**
 * Settles what the last press and an open menu left behind, makes this window the active one, and
 * only then offers the press to the claimants.
 */
function press(viewport: Viewport, event: MouseEvent): void {
  // No selecting of texts, and no scrolling by a pressed wheel.
  event.preventDefault();
  endPress();
  // After that, since a right press that ends opens its menu.
  closeContext();
  // Preventing the default also keeps the browser from moving the focus, so a focused text field
  // has to be left by hand.
  (document.activeElement as HTMLElement | null)?.blur();
  setActive(viewport);
  const { image } = viewport;
  if (!image?.supported) {
    // No claimant is asked without a supported image, so the menu opens at the press itself and
    // not at its release.
    if (effectiveButton(event) === RIGHT) contextMenuAt(viewport, event.clientX, event.clientY, null);
    return;
  }
  const pressed = pressAt(viewport, image, event);
  const claimed = claim(pressed);
  // Only a drag needs following: "done" has already had its effect, and null means that nobody
  // wanted the press.
  if (claimed && claimed !== 'done') follow(pressed, claimed);
}

function bindEvents(viewport: Viewport): void {
  const { canvas } = viewport;
  // Keeps the browser's own menu away; the program's menu comes from the press.
  canvas.addEventListener('contextmenu', (event) => event.preventDefault());
  canvas.addEventListener('mousedown', (event) => press(viewport, event));
  canvas.addEventListener('mousemove', (event) => hover(viewport, event));
  canvas.addEventListener('mouseenter', () => {
    viewport.mouseIn = true;
    if (app.ortho) viewport.draw();
  });
  canvas.addEventListener('mouseleave', () => {
    viewport.mouseIn = false;
    if (app.ortho) viewport.draw();
  });
  canvas.addEventListener('dblclick', () => {
    if (viewport.series) enlargeStep(viewport);
  });
  bindWheel(viewport);
}

export function startPointing(): void {
  // Binds no window itself, only adds to the shared list; a second call would add the same
  // function again.
  Viewport.wiring.push(bindEvents);
}
