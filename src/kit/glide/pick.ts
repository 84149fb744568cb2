import { provide } from '../registry.ts';
import { takesPill } from './boxes.ts';

declare module '../registry.ts' {
  interface PageModules {
    glidePick: typeof glidePick;
  }
}

/** From the press; the highlight takes about so long. */
const PICK_DELAY_MS = 180;

const reducedMotion = () => matchMedia('(prefers-reduced-motion: reduce)').matches;
const waiting = new WeakSet<Element>();
let pressedAt = Number.NEGATIVE_INFINITY;

export const isStrict = (page = document) => page.documentElement.dataset.look === 'strict';

export function notePress(): void {
  pressedAt = performance.now();
}

/** Menus call it when an entry was clicked; `done` acts once the highlight has come to the entry. */
export function glidePick(box: Element, item: Element, done: () => void): void {
  if (waiting.has(box)) return;
  const left = PICK_DELAY_MS - (performance.now() - pressedAt);
  if (left <= 0 || !isStrict(item.ownerDocument) || reducedMotion() || !takesPill(item)) {
    done();
    return;
  }
  waiting.add(box);
  setTimeout(() => {
    waiting.delete(box);
    if (item.isConnected) done();
  }, left);
}

provide('glidePick', glidePick);
