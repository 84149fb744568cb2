/** A vessel of 70 cm in the running program, for the two figures of vessel mode. */

import { join } from 'node:path';
import { grain } from '../test/studies/phantoms.ts';
import { writeStudy } from '../test/studies/study.ts';
import { within } from '../test/studies/volumes.ts';
import { startProgram, workFolder } from './runningProgram.ts';

const middleX = (z: number) => 20 * Math.sin(z / 70);

/** Each time a little beside the last, so that no contour is kept. Gives the longest gap between two timer ticks. */
export const OUTLINE = `(async () => {
  if (!globalThis.Vessels?.on) {
    startProgram({ mode: 'vessels' }, app.studies[0], undefined);
    while (!globalThis.Vessels?.state.saveKey) await new Promise((resolve) => setTimeout(resolve, 20));
  }
  const y = Cpr.pts[0]?.[1] ? 0 : 0.5;
  Cpr.pts = Array.from({ length: 173 }, (_, i) => [(${middleX})(4 * i - 344), y, 4 * i - 344]);
  let [last, longest] = [performance.now(), 0];
  const rebuilt = cprRebuild();
  do {
    await new Promise((resolve) => setTimeout(resolve));
    longest = Math.max(longest, performance.now() - last);
    last = performance.now();
    await rebuilt;
  } while (Vessels.outlining);
  return longest;
})()`;

/** `script` runs in the viewer and gives milliseconds, which are set against `limit`. */
export async function withLongVessel(script: string, limit: number) {
  const folder = await workFolder();
  const phantom = grain(({ x, y, z }) => Math.round(40 + 360 * within(Math.hypot(x - middleX(z), y), 9 + z / 60)), 20);
  const { files } = await writeStudy(join(folder.path, 'study'), {
    series: [{ modality: 'CT', slices: 700, rows: 256, cols: 256, spacing: 0.7, thickness: 1, phantom }],
  });
  const program = await startProgram(join(folder.path, 'user'));
  await program.evaluateInViewer(`loadPaths(${JSON.stringify(files)})`, files);
  return {
    program: async () => Number(await program.evaluateInViewer(script)),
    plain: async () => limit,
    end: async () => {
      await program.end();
      await folder.remove();
    },
  };
}
