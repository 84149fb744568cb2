/*
 * Times a de-identified DICOM export of 1000 files against a flushed plain copy of the same
 * folder. The export runs in this process on a fake platform, which answers the folder dialog.
 * Both sides write to the same `out` folder, so each removes it before its clock starts.
 */
import { mkdir, rm, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { createExports } from '../src/export/main/exports.ts';
import { createProgram } from '../src/main/createProgram.ts';
import { FakePlatform } from '../test/fakePlatform.ts';
import { makeStudy } from '../test/studies/study.ts';
import { copyAndFlush, type Measurement, timed } from './measurement.ts';
import { workFolder } from './runningProgram.ts';

const FILES = 1000;

export default {
  name: `De-identified export of ${FILES} files of 0.5 MB / with cp and sync`,
  aim: 4,
  rounds: 5,
  async prepare() {
    const folder = await workFolder();
    const [disc, out] = [join(folder.path, 'disc'), join(folder.path, 'out')];
    await mkdir(disc);
    const [image] = await makeStudy({ series: [{ rows: 512 }] });
    const files = Array.from({ length: FILES }, (_, i) => join(disc, `${i}.dcm`));
    // All files hold the same bytes and differ only in name.
    for (const file of files) await writeFile(file, image!.bytes);

    const platform = new FakePlatform({ root: folder.path });
    Object.assign(platform.paths, { resources: fileURLToPath(new URL('..', import.meta.url)) });
    const program = createProgram(platform);
    // The files are allowed to the program up front, as no dialog or drop has brought them in.
    program.files.allow(files);
    const window = program.windows.createDatabase();
    const writer = createExports(program);
    return {
      async program() {
        await rm(out, { recursive: true, force: true });
        // The answer has to wait in the fake before `choose` asks for a folder. Each round chooses
        // again and exports with the token it gets, and neither step is timed.
        platform.answers.openFolder.push(out);
        const target = await writer.choose(window, 'folder', 'export');
        return timed(async () => {
          const result = await writer.dicom(target!.token, files, { anonymize: true });
          // `result` may be empty, and that fails the round just as a short count does.
          if (result?.written !== FILES) throw new Error(`Only ${result?.written} files were written`);
        });
      },
      async plain() {
        // Without this, `cp -r` would put the copy inside the folder left by the export.
        await rm(out, { recursive: true, force: true });
        return timed(() => copyAndFlush(disc, out));
      },
      end: () => folder.remove(),
    };
  },
} satisfies Measurement;
