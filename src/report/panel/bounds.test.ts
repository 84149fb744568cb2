/*
 * Checks the arithmetic of the panel's widths and floating bounds as pure functions of a window
 * size, with no page drawn.
 */
import { expect, test } from 'vitest';
import { dockWidth, floatBounds, usualDockWidth } from './bounds.ts';

// In 900 the images keep 320, so 720 shrinks to 580; in 600 that would leave 280, and 360 wins.
test('a docked panel leaves room for the images, but its least width wins', () => {
  expect([dockWidth(720, 900), dockWidth(720, 600), dockWidth(10, 1600)]).toEqual([580, 360, 360]);
});

test.each([
  ['a large one', 1600, 560, 720],
  ['a small one, where two images need the room', 1280, 440, 600],
  ['a small one at 125 %', 1024, 360, 520],
])('the width in a window that nobody changed: %s', (_name, window, alone, withAssistant) => {
  const widths = [false, true].map((hasAssistant) => dockWidth(usualDockWidth(hasAssistant, window), window));
  expect(widths).toEqual([alone, withAssistant]);
});

// A missing or too small size falls back to 820 by 700, while 3000 is cut to 1600 - 20 = 1580,
// which leaves at most 20 for the left edge.
test.each([
  ['', { left: 756, top: 84, width: 820, height: 700 }],
  ['0,,300,200', { left: 0, top: 84, width: 820, height: 700 }],
  ['900,-50,3000,400', { left: 20, top: 0, width: 1580, height: 400 }],
])('floating bounds from "%s"', (stored, bounds) =>
  expect(floatBounds(stored, { width: 1600, height: 900 })).toEqual(bounds),
);
