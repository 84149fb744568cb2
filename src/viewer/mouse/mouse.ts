/** Gives every viewport its mouse. */

import './mouse.css';
import { closeContext } from '../../kit/menu/contextMenu.ts';
import { app } from '../display/app.ts';
import { viewerEvents } from '../display/events.ts';
import { setActive } from '../display/grid/activeViewport.ts';
import { Viewport } from '../display/viewport.ts';
import { claim } from './claimants/claimants.ts';
import { contextMenuAt } from './contextMenuAt.ts';
import { crossAt } from './cursor3d.ts';
import { doubleClick } from './doubleClick.ts';
import { holdingLayout } from './heldLayout.ts';
import { startViewHint } from './hint/viewHint.ts';
import { hover, leave } from './hover.ts';
import { effectiveButton, endPress, follow, type Press, pressAt, RIGHT } from './press.ts';
import { dropDraft } from './tools/pointByPoint.ts';
import { bindWheel } from './wheel.ts';

/** The last two presses, and whether each had its whole effect at once. */
let presses: { pressed: Press; done: boolean }[] = [];

/**
 * A double click counts only if neither remembered press became a drag: `follow` sets `moved` on
 * the same press object that `presses` keeps, so the flag is up to date here.
 */
function double(viewport: Viewport, event: MouseEvent): void {
  // The browser counts two quick drags from one place too.
  if (presses.some(({ pressed }) => pressed.moved)) return;
  // True when neither click was "done". If the first click already placed a mark, for instance, it
  // is false.
  doubleClick(viewport, event, !presses.some(({ done }) => done));
}

function press(viewport: Viewport, event: MouseEvent): void {
  // No selecting of texts, and no scrolling by a pressed wheel.
  event.preventDefault();
  // This runs the release of a drag still held, before `pressAt` copies the view and before a new
  // claim is made.
  endPress();
  // After that, since a right press that ends opens its menu.
  closeContext();
  // `preventDefault` also stops the browser from moving the focus, so it is taken away by hand. An
  // open text note is kept through its blur this way, before the new press is claimed.
  (document.activeElement as HTMLElement | null)?.blur();
  setActive(viewport);
  const { image } = viewport;
  if (!image?.supported) {
    // Without a usable image there is nothing to claim, and older presses must not count towards a
    // double click here.
    presses = [];
    if (effectiveButton(event) === RIGHT) contextMenuAt(viewport, event.clientX, event.clientY, null);
    return;
  }
  const pressed = pressAt(viewport, image, event);
  const claimed = claim(pressed);
  // One older press is kept and the new one added, so the list never exceeds two.
  presses = [...presses.slice(-1), { pressed, done: claimed === 'done' }];
  if (claimed && claimed !== 'done') follow(pressed, claimed);
}

function bindEvents(viewport: Viewport): void {
  const { canvas } = viewport;
  canvas.addEventListener('mousedown', (event) => holdingLayout(() => press(viewport, event)));
  canvas.addEventListener('mousemove', (event) => hover(viewport, event));
  canvas.addEventListener('mouseenter', () => {
    viewport.mouseIn = true;
    if (app.ortho) viewport.draw();
  });
  canvas.addEventListener('mouseleave', (event) => leave(viewport, event));
  canvas.addEventListener('dblclick', (event) => double(viewport, event));
  bindWheel(viewport);
}

export function startMouseOnImages(): void {
  Viewport.wiring.push(bindEvents);
  viewerEvents.on('pointLocated', crossAt);
  viewerEvents.on('seriesLeft', (viewport, next) => {
    const { series, orientation, slab } = viewport;
    // False only when the viewport goes on with the same series, in its native orientation and
    // without a slab. A missing `next` gives true.
    dropDraft(viewport, !next || next !== series || orientation !== 'native' || slab.mode !== 'none');
  });
  viewerEvents.on('beforePlane', (viewport) => dropDraft(viewport, true));
  startViewHint();
}
