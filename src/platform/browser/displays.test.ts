/*
 * Feeds two displays side by side through a page that answers at once, then checks the geometry
 * against numbers worked out by hand. Each work area is 40 lower than its display.
 */
import { expect, test } from 'vitest';
import type { Devtools } from './devtools.ts';
import { Displays } from './displays.ts';

/** As the browser tells it: the second display shows everything at 150 %. */
const screenInfos = [
  [1, 0, 0, 1920, 1080, 1],
  [2, 1920, -100, 1707, 960, 1.5],
].map(([id, left, top, width, height, devicePixelRatio]) => ({
  ...{ id: String(id), left, top, width, height, devicePixelRatio, isPrimary: id === 1 },
  ...{ availLeft: left, availTop: top, availWidth: width, availHeight: height! - 40 },
}));

test('a window on the second display is found there, and known as maximised with its hidden frame', async () => {
  const page = { send: async () => ({ screenInfos }) } as unknown as Devtools;
  const displays = new Displays({ added() {}, removed() {} }, () => page);
  await displays.learn();
  expect(displays.of({ x: 1912, y: -108, width: 1723, height: 936 })).toMatchObject({ id: 2, scale: 1.5 });

  // Over the edge, and on a display that is gone.
  const [near, far] = [
    { x: 1900, y: -90, width: 700, height: 600 },
    { x: 5000, y: 0, width: 900, height: 1200 },
  ];
  expect(displays.inSight(near)).toEqual({ ...near, x: 1920 });
  // No display holds any of it, so it goes to the primary one: x is (1920 - 900) / 2 = 510, and
  // from y 32 the work area leaves 1040 - 32 = 1008.
  expect(displays.inSight(far)).toEqual({ x: 510, y: 32, width: 900, height: 1008 });

  expect(displays.filledBy({ x: 1920, y: -100, width: 1707, height: 920 })).toBe(true);
  // The frame reaches 8 beyond each edge, within the 16 allowed.
  expect(displays.filledBy({ x: 1912, y: -108, width: 1723, height: 936 })).toBe(true);
  // Starting 19 lower passes as a title, up to 48; the 90 below does not.
  expect(displays.filledBy({ x: 0, y: 19, width: 1920, height: 1021 })).toBe(true);
  expect(displays.filledBy({ x: 0, y: 90, width: 1920, height: 950 })).toBe(false);
  expect(displays.filledBy({ x: 1920, y: -100, width: 1700, height: 920 })).toBe(false);
  // Covering both displays fills neither.
  expect(displays.filledBy({ x: 0, y: 0, width: 3627, height: 1040 })).toBe(false);
});
