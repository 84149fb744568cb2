/*
 * Writes a made CT study into a new work folder, starts the program with its user data beside it
 * and loads the files in the viewer page. The caller owns the result and has to call `end`.
 */
import { join } from 'node:path';
import { gradient } from '../test/studies/phantoms.ts';
import { writeStudy } from '../test/studies/study.ts';
import { type RunningProgram, startProgram, workFolder } from './runningProgram.ts';

/** The program with a CT of 512 × 512 × 300 open. `end` removes both. */
export async function openCt(): Promise<{ program: RunningProgram; end(): Promise<void> }> {
  const folder = await workFolder();
  const phantom = gradient('col', -256, 1);
  const { files } = await writeStudy(join(folder.path, 'study'), {
    series: [{ modality: 'CT', slices: 300, rows: 512, cols: 512, spacing: 0.7, thickness: 1, phantom }],
  });
  const program = await startProgram(join(folder.path, 'user'));
  await program.evaluateInViewer(`loadPaths(${JSON.stringify(files)})`, files);
  return {
    program,
    // The program stops before the folder that holds its user data goes.
    async end() {
      await program.end();
      await folder.remove();
    },
  };
}
