import { join } from 'node:path';
import { grain, sphere } from '../test/studies/phantoms.ts';
import { writeStudy } from '../test/studies/study.ts';
import type { Measurement } from './measurement.ts';
import { startProgram, workFolder } from './runningProgram.ts';

const SLICES = 300;

/** Waits at each slice until it is on the screen. */
const SCROLL = `(async () => {
  const [one] = app.viewports;
  for (const image of app.images) { image.pixels = undefined; }
  pixelCache.lru.clear();
  pixelCache.bytes = 0;
  one.index = 0;
  const start = performance.now();
  for (let i = 0; i < one.stack.count; i++) {
    if (i) one.step(1);
    else one.draw();
    while (one.el.classList.contains('waiting')) await new Promise((resolve) => { const { port1, port2 } = new MessageChannel(); port1.onmessage = resolve; port2.postMessage(0); });
  }
  return performance.now() - start;
})()`;

export default {
  name: `Scrolling through ${SLICES} slices that are not in memory / only reading their files`,
  aim: 1.5,
  rounds: 5,
  async prepare() {
    const folder = await workFolder();
    const phantom = grain(sphere([0, 0, 0], 90, { value: 900, background: 150 }), 100);
    const { files } = await writeStudy(join(folder.path, 'study'), {
      series: [{ slices: SLICES, rows: 512, cols: 512, spacing: 0.45, phantom }],
    });
    const program = await startProgram(join(folder.path, 'user'));
    await program.evaluateInViewer(`loadPaths(${JSON.stringify(files)})`, files);
    const read = `(async () => {
      const start = performance.now();
      for (const file of ${JSON.stringify(files)}) await api.readFile(file);
      return performance.now() - start;
    })()`;
    return {
      program: async () => Number(await program.evaluateInViewer(SCROLL)),
      plain: async () => Number(await program.evaluateInViewer(read)),
      end: async () => {
        await program.end();
        await folder.remove();
      },
    };
  },
} satisfies Measurement;
