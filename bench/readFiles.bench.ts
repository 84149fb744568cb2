import { readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { makeStudy } from '../test/studies/study.ts';
import { type Measurement, timed } from './measurement.ts';
import { startProgram, workFolder } from './runningProgram.ts';

const FILES = 1000;

export default {
  name: `Reading ${FILES} files of 0.5 MB, one after the other: a viewer page / Node.js`,
  aim: 3,
  rounds: 5,
  async prepare() {
    const folder = await workFolder();
    const [image] = await makeStudy({ series: [{ rows: 512 }] });
    const files = Array.from({ length: FILES }, (_, i) => join(folder.path, `${i}.dcm`));
    for (const file of files) await writeFile(file, image!.bytes);

    const program = await startProgram(join(folder.path, 'user'));
    await program.evaluateInViewer('true', files);
    const read = `(async () => {
      const start = performance.now();
      for (const file of ${JSON.stringify(files)}) {
        const bytes = await api.readFile(file);
        if (bytes.length !== ${image!.bytes.length}) throw new Error('A file came short');
      }
      return performance.now() - start;
    })()`;
    return {
      program: async () => Number(await program.evaluateInViewer(read)),
      plain: () =>
        timed(async () => {
          for (const file of files) await readFile(file);
        }),
      end: async () => {
        await program.end();
        await folder.remove();
      },
    };
  },
} satisfies Measurement;
