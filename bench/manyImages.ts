/** What the benchmarks of the main process start from. */
import { mkdir, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { createProgram } from '../src/main/createProgram.ts';
import type { Program } from '../src/shell/main/program.ts';
import { FakePlatform } from '../test/fakePlatform.ts';
import { makeStudy } from '../test/studies/study.ts';

/** One series of images of 0.5 MB in the study 1.2.3. */
export async function writeManyImages(folder: string, count: number): Promise<void> {
  await mkdir(folder);
  const [image] = await makeStudy({ uid: '1.2.3', series: [{ rows: 512 }] });
  const bytes = Buffer.from(image!.bytes);
  // Every file is an image of its own: the last digits of its UID differ.
  const uid = Buffer.from('1.2.3.1.1\0');
  const places = [bytes.indexOf(uid), bytes.lastIndexOf(uid)];
  for (let i = 0; i < count; i++) {
    for (const place of places) bytes.write(`1.2.3.${1000 + i}`, place, 'latin1');
    await writeFile(join(folder, `${i}.dcm`), bytes);
  }
}

/** The main process without windows, with its database open. */
export async function openMainProcess(root: string, base: string): Promise<Program> {
  const platform = new FakePlatform({ root });
  Object.assign(platform.paths, { resources: fileURLToPath(new URL('..', import.meta.url)) });
  await mkdir(platform.paths.userData, { recursive: true });
  const program = createProgram(platform);
  await program.studies.init(platform.paths.userData, base);
  return program;
}
