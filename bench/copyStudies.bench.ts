import { execFile } from 'node:child_process';
import { mkdir, rm, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { promisify } from 'node:util';
import { importStudies } from '../src/database/main/copying/importStudies.ts';
import { createProgram } from '../src/main/createProgram.ts';
import { FakePlatform } from '../test/fakePlatform.ts';
import { makeStudy } from '../test/studies/study.ts';
import { type Measurement, timed } from './measurement.ts';
import { workFolder } from './runningProgram.ts';

const FILES = 2000;

export default {
  name: `Copying ${FILES} files of 0.5 MB into the database / with cp`,
  aim: 3,
  rounds: 5,
  async prepare() {
    const folder = await workFolder();
    const [disc, base, copy] = ['disc', 'base', 'copy'].map((name) => join(folder.path, name));
    await mkdir(disc!);
    const [image] = await makeStudy({ uid: '1.2.3', series: [{ rows: 512 }] });
    const bytes = Buffer.from(image!.bytes);
    // Every file is an image of its own: the last digits of its UID differ.
    const uid = Buffer.from('1.2.3.1.1\0');
    const places = [bytes.indexOf(uid), bytes.lastIndexOf(uid)];
    for (let i = 0; i < FILES; i++) {
      for (const place of places) bytes.write(`1.2.3.${1000 + i}`, place, 'latin1');
      await writeFile(join(disc!, `${i}.dcm`), bytes);
    }

    const platform = new FakePlatform({ root: folder.path });
    Object.assign(platform.paths, { resources: fileURLToPath(new URL('..', import.meta.url)) });
    await mkdir(platform.paths.userData, { recursive: true });
    const program = createProgram(platform);
    await program.studies.init(platform.paths.userData, base!);
    return {
      async program() {
        await rm(base!, { recursive: true, force: true });
        return timed(async () => {
          const { copied } = await importStudies(program, [disc!]);
          if (copied !== FILES) throw new Error(`Only ${copied} files were copied`);
        });
      },
      async plain() {
        await rm(copy!, { recursive: true, force: true });
        return timed(() => promisify(execFile)('cp', ['-r', disc!, copy!]));
      },
      end: () => folder.remove(),
    };
  },
} satisfies Measurement;
