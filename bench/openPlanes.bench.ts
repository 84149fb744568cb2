import { join } from 'node:path';
import { gradient } from '../test/studies/phantoms.ts';
import { writeStudy } from '../test/studies/study.ts';
import type { Measurement } from './measurement.ts';
import { startProgram, workFolder } from './runningProgram.ts';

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
    const folder = await workFolder();
    const phantom = gradient('col', -256, 1);
    const { files } = await writeStudy(join(folder.path, 'study'), {
      series: [{ modality: 'CT', slices: 300, rows: 512, cols: 512, spacing: 0.7, thickness: 1, phantom }],
    });
    const program = await startProgram(join(folder.path, 'user'));
    await program.evaluateInViewer(`loadPaths(${JSON.stringify(files)})`, files);
    await program.evaluateInViewer(OPEN);
    return {
      program: async () => Number(await program.evaluateInViewer(OPEN)),
      plain: async () => Number(await program.evaluateInViewer(COPY)),
      end: async () => {
        await program.end();
        await folder.remove();
      },
    };
  },
} satisfies Measurement;
