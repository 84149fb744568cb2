import { join } from 'node:path';
import { grain, sphere } from '../test/studies/phantoms.ts';
import { type SeriesDescription, writeStudy } from '../test/studies/study.ts';
import { type RunningProgram, startProgram, workFolder } from './runningProgram.ts';

/** Waits at each slice until it is on the screen, and gives the time for all. No slice is in memory at first. */
export const SCROLL = `(async () => {
  const [one] = app.viewports;
  for (const image of app.images) { image.pixels = undefined; }
  pixelCache.lru.clear();
  pixelCache.bytes = 0;
  one.index = 0;
  const isShown = () => !one.el.classList.contains('waiting');
  const shown = () => new Promise((resolve) => {
    const changes = new MutationObserver(() => {
      if (!isShown()) return;
      changes.disconnect();
      resolve();
    });
    changes.observe(one.el, { attributes: true, attributeFilter: ['class'] });
  });
  const start = performance.now();
  for (let i = 0; i < one.stack.count; i++) {
    if (i) one.step(1);
    else one.draw();
    if (!isShown()) await shown();
  }
  return performance.now() - start;
})()`;

/** The program with a series of slices of 0.5 MB open. `end` removes both. */
export async function openSlices(
  slices: number,
  syntax?: SeriesDescription['syntax'],
): Promise<{ program: RunningProgram; files: string[]; end(): Promise<void> }> {
  const folder = await workFolder();
  const phantom = grain(sphere([0, 0, 0], 90, { value: 900, background: 150 }), 100);
  const { files } = await writeStudy(join(folder.path, 'study'), {
    series: [{ slices, rows: 512, cols: 512, spacing: 0.45, phantom, syntax }],
  });
  const program = await startProgram(join(folder.path, 'user'));
  await program.evaluateInViewer(`loadPaths(${JSON.stringify(files)})`, files);
  return {
    program,
    files,
    async end() {
      await program.end();
      await folder.remove();
    },
  };
}
