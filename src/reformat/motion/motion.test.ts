/*
 * Checks the motion correction end to end on made-up pictures, with no files involved. A synthetic
 * head is drawn with a known shift, turn and brightness, and `Motion.correct` has to find those
 * same numbers again. The last test skips the search and gives `Motion.apply` moves by hand, on an
 * image small enough to work out on paper.
 */
import { expect, test } from 'vitest';
import type { ImageRecord } from '../../base/records/images.ts';
import { viewerEvents } from '../../viewer/display/events.ts';
import { Motion, type MovableImage } from './motion.ts';

const SIZE = 64;
const MIDDLE = (SIZE - 1) / 2;

/** An oval head with two spots, turned about the middle and then shifted. */
function head(tx = 0, ty = 0, th = 0, brightness = 1): MovableImage {
  const pixels = Int16Array.from({ length: SIZE * SIZE }, (_, i) => {
    // Runs backwards from a picture pixel to the head's own coordinates: first the shift is taken
    // off, then the turn. `Motion` samples in the opposite direction, so a head drawn with tx = 2
    // is put right by a move with tx = 2, not -2.
    const [dx, dy] = [(i % SIZE) - MIDDLE - tx, Math.floor(i / SIZE) - MIDDLE - ty];
    const [x, y] = [Math.cos(th) * dx + Math.sin(th) * dy, Math.cos(th) * dy - Math.sin(th) * dx];
    const spot = (sx: number, sy: number) => Math.exp(-((x - sx) ** 2 + (y - sy) ** 2) / 20);
    const skull = 1 / (1 + Math.exp((Math.hypot(x / 18, y / 24) - 1) * 15));
    return Math.round(brightness * (800 * skull + 500 * spot(8, -10) - 400 * spot(-6, 9)));
  });
  return { cols: SIZE, rows: SIZE, pixels };
}

test('finds shifts and turns, also of a phase that the bolus darkened, and moves them back', async () => {
  const row = [head(), head(), head(2, 1), head(-1.5, 0.5, 0.05, 0.7)];
  const steps: number[][] = [];
  const moves = await Motion.correct([row], [0, 1], (...step) => steps.push(step));
  const near = (tx: number, ty: number, th: number) => ({
    tx: expect.closeTo(tx, 1),
    ty: expect.closeTo(ty, 1),
    th: expect.closeTo(th, 2),
  });
  expect(moves).toEqual([near(0, 0, 0), near(0, 0, 0), near(2, 1, 0), near(-1.5, 0.5, 0.05)]);
  // Two passes over four phases make 8 steps, and the last one reports 8 of 8.
  expect([steps.length, steps.at(-1)]).toEqual([8, [8, 8]]);
  Motion.apply([row], moves);
  const still = head().pixels!;
  // The third phase has full brightness, so its pixels can be held against the still head; the
  // darkened fourth could not.
  expect(Math.max(...row[2]!.pixels!.map((value, i) => Math.abs(value - still[i]!)))).toBeLessThan(20);
});

test('an empty series stays where it is', async () => {
  const blank = () => head(0, 0, 0, 0);
  expect(await Motion.correct([[blank(), blank()]], [0, 0])).toEqual(Array(2).fill({ tx: 0, ty: 0, th: 0 }));
});

test('moves never pile up, come back after a new read, and leave the file’s pixels behind', () => {
  const file = Int16Array.of(10, 21, 30, 10, 21, 30);
  const image: MovableImage = { cols: 3, rows: 2, pixels: file };
  // Half a pixel to the right in 10, 21, 30 gives 15.5 and 25.5, rounded to 16 and 26; the third
  // falls outside and is 0. Had the moves piled up, the row would begin with 26.
  const moved = Int16Array.of(16, 26, 0, 16, 26, 0);
  Motion.apply([[image]], [{ tx: 1, ty: 0, th: 0 }]);
  Motion.apply([[image]], [{ tx: 0.5, ty: 0, th: 0 }]);
  expect(image.pixels).toEqual(moved);
  // Stands for a new read: fresh pixels and no `rawPixels`, while `motion` is still on the image.
  Object.assign(image, { pixels: file, rawPixels: undefined });
  viewerEvents.emit('pixelsRead', image as ImageRecord);
  expect(image.pixels).toEqual(moved);
  Motion.apply([[image]], null);
  // `toEqual` passes over keys that are undefined, so the cleared `rawPixels` need not be listed.
  // The pixels are written out anew because comparing with `file` would not show if it had been
  // overwritten.
  expect(image).toEqual({ cols: 3, rows: 2, pixels: Int16Array.of(10, 21, 30, 10, 21, 30), motion: null });
});
