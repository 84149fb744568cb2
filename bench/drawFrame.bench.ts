import { join } from 'node:path';
import { grain, sphere } from '../test/studies/phantoms.ts';
import { writeStudy } from '../test/studies/study.ts';
import type { Measurement } from './measurement.ts';
import { startProgram, workFolder } from './runningProgram.ts';

const FRAME_MS = 16;

/** Each frame shows another slice, so that it is painted anew. */
const DRAW = `(async () => {
  const [one] = app.viewports;
  one.el.style.cssText = 'position: fixed; inset: 0 auto auto 0; width: 1000px; height: 1024px';
  const times = [];
  for (let i = 0; i < 200; i++) {
    one.index = i % one.stack.count;
    const start = performance.now();
    one.draw();
    // Reading one point back waits until the frame is really drawn.
    one.ctx.getImageData(0, 0, 1, 1);
    times.push(performance.now() - start);
    await new Promise((resolve) => setTimeout(resolve));
  }
  return times.sort((a, b) => a - b)[Math.floor(times.length * 0.95)];
})()`;

export default {
  name: 'One frame of 512 × 512 in a window of 1000 × 1000 with its texts, 95th percentile / a frame of 16 ms',
  aim: 0.5,
  rounds: 3,
  async prepare() {
    const folder = await workFolder();
    const phantom = grain(sphere([0, 0, 0], 90, { value: 900, background: 150 }), 100);
    const { files } = await writeStudy(join(folder.path, 'study'), {
      series: [{ slices: 20, rows: 512, cols: 512, spacing: 0.45, phantom }],
    });
    const program = await startProgram(join(folder.path, 'user'));
    await program.evaluateInViewer(`loadPaths(${JSON.stringify(files)})`, files);
    return {
      program: async () => Number(await program.evaluateInViewer(DRAW)),
      plain: async () => FRAME_MS,
      end: async () => {
        await program.end();
        await folder.remove();
      },
    };
  },
} satisfies Measurement;
