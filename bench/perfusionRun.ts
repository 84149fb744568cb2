/** The perfusion program's first pass over 60 phases of 25 slices: motion, arteries and maps. */
import { join } from 'node:path';
import { bolusSeries, bolusSignal } from '../test/studies/perfusion.ts';
import { writeStudy } from '../test/studies/study.ts';
import type { Sides } from './measurement.ts';
import { startProgram, workFolder } from './runningProgram.ts';

export const SERIES_BYTES = 60 * 25 * 128 * 128 * 2;

/** The memory is the page's heap with its array buffers, garbage included, above that of the open study. */
const RUN = `(async () => {
  const idle = performance.memory.usedJSHeapSize;
  const found = { stall: 0, memory: 0 };
  new PerformanceObserver((list) => {
    for (const { duration } of list.getEntries()) found.stall = Math.max(found.stall, duration);
  }).observe({ entryTypes: ['longtask'] });
  startProgram({ mode: 'perf' }, app.studies[0]);
  while (!document.querySelector('.perf-summary')) {
    await new Promise((resolve) => setTimeout(resolve, 50));
    found.memory = Math.max(found.memory, performance.memory.usedJSHeapSize - idle);
  }
  return found;
})()`;

export async function perfusionRun(figure: 'stall' | 'memory', plain: number): Promise<Sides> {
  const folder = await workFolder();
  const series = bolusSeries({
    phases: 60,
    slices: 25,
    // The tissues fill most of the image, and are noisy.
    phantom: ({ col, row, phase }) => bolusSignal(col, 28 + (row >> 1), phase) + Math.random() * 20,
  });
  const { files } = await writeStudy(join(folder.path, 'study'), { series: [series] });
  process.env.QUILLORA_BROWSER_FLAGS = `${process.env.QUILLORA_BROWSER_FLAGS ?? ''} --enable-precise-memory-info`;
  let round = 0;
  return {
    async program() {
      const program = await startProgram(join(folder.path, `user${round++}`));
      try {
        await program.evaluateInViewer(`loadPaths(${JSON.stringify(files)})`, files);
        return ((await program.evaluateInViewer(RUN)) as Record<typeof figure, number>)[figure];
      } finally {
        await program.end();
      }
    },
    plain: async () => plain,
    end: folder.remove,
  };
}
