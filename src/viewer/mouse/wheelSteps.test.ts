/*
 * Feeds rows of wheel distances with made-up times through a new counter and compares the answer
 * to every single event, so the tests need neither a browser event nor a real clock.
 */
import { expect, test } from 'vitest';
import { create } from './wheelSteps.ts';

const LINES = 1;

/** The steps for a row of distances that come every 100 ms. */
function steps(speed: string, distances: number[], more: { deltaMode?: number; every?: number } = {}) {
  const wheel = create();
  const { deltaMode = 0, every = 100 } = more;
  return distances.map((deltaY, i) => wheel.feed({ deltaX: 0, deltaY, deltaMode, timeStamp: i * every }, speed));
}

// In the first row the threshold is 12: the sum goes 5, 10, 15, which gives a step and leaves 3,
// then 8, then 13, which gives the second step.
test.each([
  ['sums small events', 'normal', [5, 5, 5, 5, 5], {}, [0, 0, 1, 0, 1]],
  ['keeps half a slice of a long swipe at most', 'slowest', [100, 19, 1], {}, [1, 0, 1]],
  ['never spends the other direction', 'normal', [10, -10, -2, 10], {}, [0, 0, -1, 0]],
  ['forgets over a pause', 'normal', [10, 10, 10], { every: 501 }, [0, 0, 0]],
  ['moves a slice for each click', 'slowest', [40, 40, -40, 0], {}, [1, 1, -1, 0]],
  ['takes lines as clicks', 'slowest', [3, -3], { deltaMode: LINES }, [1, -1]],
  ['moves with every event when fast', 'fast', [1, 1, -1], {}, [1, 1, -1]],
])('%s', (_, speed, distances, more, expected) => {
  expect(steps(speed, distances, more)).toEqual(expected);
});

test('a swipe to the side scrolls too', () => {
  expect(create().feed({ deltaX: -12, deltaY: 0, deltaMode: 0, timeStamp: 0 }, 'normal')).toBe(-1);
});
