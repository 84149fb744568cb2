/*
 * Shows what parsing headers adds to reading files in a viewer page. Both sides run the same loop
 * over the same 2000 files, one after the other; only the program's side also parses what it read.
 * The files are written once, before the program starts.
 */
import { writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { makeStudy } from '../test/studies/study.ts';
import type { Measurement } from './measurement.ts';
import { startProgram, workFolder } from './runningProgram.ts';

const FILES = 2000;

export default {
  name: `Headers of ${FILES} files of 0.5 MB in a viewer page: read and parsed / only read`,
  aim: 1.5,
  rounds: 5,
  async prepare() {
    const folder = await workFolder();
    // As many elements as a scanner writes.
    const own = Array.from({ length: 120 }, (_, i) => [`0019${(0x1010 + i).toString(16)}`, { vr: 'DS', value: i }]);
    // The added elements run from 00191010 to 00191087, each with a number as its value.
    const [image] = await makeStudy({ series: [{ rows: 512, tags: Object.fromEntries(own) }] });
    const files = Array.from({ length: FILES }, (_, i) => join(folder.path, `${i}.dcm`));
    for (const file of files) await writeFile(file, image!.bytes);

    const program = await startProgram(join(folder.path, 'user'));
    // The expression does nothing; the call is there to hand over the files, which allows the page
    // to read them.
    await program.evaluateInViewer('true', files);
    const read = (use: string) => `(async () => {
      const start = performance.now();
      for (const file of ${JSON.stringify(files)}) {
        const bytes = await api.readFile(file);
        ${use}
      }
      return performance.now() - start;
    })()`;
    // The pixels are left out. The check on the rows makes a failed parse stop the benchmark
    // instead of counting as a fast one.
    const parse = `
      const image = await parseDicom(bytes, file, api.decodeFrame, { pixels: false });
      if (image?.rows !== 512) throw new Error('A file was not read');`;
    return {
      program: async () => Number(await program.evaluateInViewer(read(parse))),
      plain: async () => Number(await program.evaluateInViewer(read(''))),
      end: async () => {
        await program.end();
        await folder.remove();
      },
    };
  },
} satisfies Measurement;
