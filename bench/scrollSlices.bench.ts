/*
 * Compares the scroll time in the viewer with the time to read the same files there, both taken by
 * the page's own clock.
 */
import type { Measurement } from './measurement.ts';
import { openSlices, SCROLL } from './scrolling.ts';

const SLICES = 300;

export default {
  name: `Scrolling through ${SLICES} slices that are not in memory / only reading their files`,
  aim: 1.3,
  rounds: 5,
  async prepare() {
    const { program, files, end } = await openSlices(SLICES);
    // Each read is awaited before the next, as scrolling also waits for one slice at a time.
    const read = `(async () => {
      const start = performance.now();
      for (const file of ${JSON.stringify(files)}) await api.readFile(file);
      return performance.now() - start;
    })()`;
    return {
      program: async () => Number(await program.evaluateInViewer(SCROLL)),
      plain: async () => Number(await program.evaluateInViewer(read)),
      end,
    };
  },
} satisfies Measurement;
