/*
 * Compares two ways of reading the same 1000 files inside one viewer page: the program's
 * `api.readFile` and the browser's own `File.arrayBuffer()`. Both loops wait for each file before
 * the next and check its length, so a short read fails the round.
 */
import { writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { makeStudy } from '../test/studies/study.ts';
import type { Measurement } from './measurement.ts';
import { giveFiles, startProgram, workFolder } from './runningProgram.ts';

const FILES = 1000;

export default {
  name: `Reading ${FILES} files of 0.5 MB, one after the other: through the program / with File.arrayBuffer(), both in a viewer page`,
  aim: 1,
  rounds: 5,
  async prepare() {
    const folder = await workFolder();
    const [image] = await makeStudy({ series: [{ rows: 512 }] });
    const files = Array.from({ length: FILES }, (_, i) => join(folder.path, `${i}.dcm`));
    // The files have equal bytes, so one expected length serves for all.
    for (const file of files) await writeFile(file, image!.bytes);

    const userData = join(folder.path, 'user');
    const program = await startProgram(userData);
    // Allows the paths to the program, which the first script needs.
    await program.evaluateInViewer('true', files);
    // The second script takes its `File` objects from the element `given`, so the files have to be
    // given before any round runs.
    await giveFiles(userData, files);
    const read = `(async () => {
      const start = performance.now();
      for (const file of ${JSON.stringify(files)}) {
        const bytes = await api.readFile(file);
        if (bytes.length !== ${image!.bytes.length}) throw new Error('A file came short');
      }
      return performance.now() - start;
    })()`;
    // Handing over the files is not timed, only the reading of their contents.
    const readInBrowser = `(async () => {
      const start = performance.now();
      for (const file of document.getElementById('given').files) {
        const bytes = await file.arrayBuffer();
        if (bytes.byteLength !== ${image!.bytes.length}) throw new Error('A file came short');
      }
      return performance.now() - start;
    })()`;
    return {
      program: async () => Number(await program.evaluateInViewer(read)),
      plain: async () => Number(await program.evaluateInViewer(readInBrowser)),
      end: async () => {
        await program.end();
        await folder.remove();
      },
    };
  },
} satisfies Measurement;
