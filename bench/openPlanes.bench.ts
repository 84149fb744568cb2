/*
 * Compares the time until three orthogonal planes are drawn with the time of merely copying all
 * slices into one volume. Each run of `OPEN` ends by undoing the mode, so the next run and `COPY`
 * again find slices with pixels of their own.
 */
import { openCt } from './ctInMemory.ts';
import type { Measurement } from './measurement.ts';

/** Leaves the mode as it was before it was first entered: every slice in memory with pixels of its own, no volume. */
const LEAVE = `
  for (const image of app.images.filter(({ shared }) => shared)) {
    image.pixels = image.pixels.slice();
    image.shared = null;
    pixelCache.lru.add(image);
    pixelCache.bytes += image.pixels.byteLength;
  }
  for (const series of allSeries()) series.volume = null;
  exitTo2D();
`;

/**
 * The time is taken as soon as the planes are drawn. The script then waits for the volume, since
 * `LEAVE` has to run on the finished state.
 */
const OPEN = `(async () => {
  const start = performance.now();
  await orthoMpr();
  // Reading one point back waits until the planes are really drawn.
  for (const { ctx } of app.viewports) ctx.getImageData(0, 0, 1, 1);
  const time = performance.now() - start;
  while (!app.active.series.volume) await new Promise((resolve) => setTimeout(resolve, 10));
  ${LEAVE}
  return time;
})()`;

/**
 * Slice k starts at k × 262,144, so all slices must be as long as the first.
 */
const COPY = `(() => {
  const start = performance.now();
  const { length } = app.images[0].pixels;
  const volume = new Int16Array(length * app.images.length);
  for (const [k, { pixels }] of app.images.entries()) volume.set(pixels, k * length);
  return performance.now() - start;
})()`;

export default {
  name: 'From the button to the three planes of 512 × 512 × 300 in memory / only copying the slices into one volume',
  aim: 0.5,
  rounds: 5,
  async prepare() {
    const { program, end } = await openCt();
    // One run before the rounds keeps the cost of the very first opening out of them.
    await program.evaluateInViewer(OPEN);
    return {
      program: async () => Number(await program.evaluateInViewer(OPEN)),
      plain: async () => Number(await program.evaluateInViewer(COPY)),
      end,
    };
  },
} satisfies Measurement;
