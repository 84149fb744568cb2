/*
 * Times the import of 2000 image files into the database against a plain copy of the same folder
 * that is flushed to disc. The files are written and walked once in `prepare`; each round then
 * empties its own target and starts the clock only after that.
 */
import { rm } from 'node:fs/promises';
import { join } from 'node:path';
import { importStudies } from '../src/database/main/copying/importStudies.ts';
import { openMainProcess, writeManyImages } from './manyImages.ts';
import { copyAndFlush, type Measurement, timed } from './measurement.ts';
import { workFolder } from './runningProgram.ts';

const FILES = 2000;

export default {
  name: `Copying ${FILES} files of 0.5 MB into the database / with cp and sync`,
  aim: 3,
  rounds: 5,
  async prepare() {
    const folder = await workFolder();
    const [disc, base, copy] = ['disc', 'base', 'copy'].map((name) => join(folder.path, name));
    await writeManyImages(disc!, FILES);
    const program = await openMainProcess(folder.path, base!);
    const files = await program.intake.walk(disc!);
    return {
      async program() {
        await rm(base!, { recursive: true, force: true });
        return timed(async () => {
          const { copied } = await importStudies(program, files);
          // A round that skips files would look fast, so it has to fail.
          if (copied !== FILES) throw new Error(`Only ${copied} files were copied`);
        });
      },
      async plain() {
        // If the target still existed, `cp -r` would copy into a subfolder of it.
        await rm(copy!, { recursive: true, force: true });
        return timed(() => copyAndFlush(disc!, copy!));
      },
      end: () => folder.remove(),
    };
  },
} satisfies Measurement;
