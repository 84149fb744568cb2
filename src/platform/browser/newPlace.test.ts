/*
 * Checks where new windows are put on a second screen that begins at x 1600, so that a mix-up of
 * screen and desktop coordinates would show.
 */
import { expect, test } from 'vitest';
import { newPlace } from './newPlace.ts';

const screen = { x: 1600, y: 0, width: 1920, height: 1080 };
const size = { width: 1400, height: 880 };

test.each([
  ['in the middle when alone', size, null, [1860, 116, 1400, 880]],
  ['a step beside the one in front', size, { x: 1700, y: 100, ...size }, [1728, 128, 1400, 880]],
  ['still on the screen', size, { x: 2110, y: 190, ...size }, [2120, 200, 1400, 880]],
  ['in the middle over a small one', size, { x: 2300, y: 196, width: 520, height: 720 }, [1860, 116, 1400, 880]],
  ['no larger than the screen', { width: 2000, height: 1200 }, null, [1600, 32, 1920, 1048]],
])('a new window stands %s', (_where, wanted, front, place) => {
  // The order of the values counts: x, y, width, height. In the third case 2138 and 218 are held
  // back to 2120 and 200.
  expect(Object.values(newPlace(wanted, screen, front))).toEqual(place);
});
