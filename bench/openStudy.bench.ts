/*
 * Times the loading of a CT of 2000 slices in the viewer page against reading just the first 32
 * KiB of each file in Node.js. The slices come from one made image whose bytes are patched and
 * written out again under each name. The same page serves all rounds, so it is cleared before each
 * load.
 */
import { open, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { makeStudy } from '../test/studies/study.ts';
import { type Measurement, timed } from './measurement.ts';
import { startProgram, workFolder } from './runningProgram.ts';

const SLICES = 2000;
const BEGINNING = 32 * 1024;

export default {
  name: `Opening a CT of ${SLICES} slices of 0.5 MB / reading the beginning of each file in Node.js`,
  aim: 2,
  rounds: 5,
  async prepare() {
    const folder = await workFolder();
    // As many elements as a scanner writes.
    const own = Array.from({ length: 120 }, (_, i) => [`0019${(0x1010 + i).toString(16)}`, { vr: 'DS', value: i }]);
    const [image] = await makeStudy({
      uid: '1.2.3',
      series: [{ modality: 'CT', rows: 512, tags: Object.fromEntries(own) }],
    });
    const bytes = Buffer.from(image!.bytes);
    // Every file is an image of its own: the last digits of its UID differ.
    const uid = bytes.lastIndexOf('1.2.3.1.1\0');
    const files = Array.from({ length: SLICES }, (_, i) => join(folder.path, `${i}.dcm`));
    for (const [i, file] of files.entries()) {
      // The new UID has ten characters, as many as the old one with its closing null, so no length
      // in the file changes. That holds for up to 9000 slices, while 1000 + i has four digits.
      bytes.write(`1.2.3.${1000 + i}`, uid, 'latin1');
      await writeFile(file, bytes);
    }

    const program = await startProgram(join(folder.path, 'user'));
    // Only hands over the files, so that the page may read them.
    await program.evaluateInViewer('true', files);
    // Clearing the last study is not timed. The count at the end fails a load that dropped or
    // merged slices.
    const load = `(async () => {
      clearStudy('');
      const start = performance.now();
      await loadPaths(${JSON.stringify(files)});
      if (app.images.length !== ${SLICES}) throw new Error('Some images are missing');
      return performance.now() - start;
    })()`;
    return {
      program: async () => Number(await program.evaluateInViewer(load)),
      // One file after the other, opening and closing included: 62.5 MiB in all.
      plain: () =>
        timed(async () => {
          for (const path of files) {
            const file = await open(path);
            await file.read(new Uint8Array(BEGINNING));
            await file.close();
          }
        }),
      end: async () => {
        await program.end();
        await folder.remove();
      },
    };
  },
} satisfies Measurement;
