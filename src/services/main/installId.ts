import { randomUUID } from 'node:crypto';
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { memoizeLast } from '../../base/memoizeLast.ts';
import { writeWhole } from '../../shell/main/files/wholeFile.ts';
import type { Program } from '../../shell/main/program.ts';

/** The random id by which the maker's services know this installation, made at its first use. */
export const installId = memoizeLast(async ({ platform, log }: Program): Promise<string> => {
  const file = join(platform.paths.userData, 'install-id');
  const kept = (await readFile(file, 'utf8').catch(() => '')).trim();
  if (kept) return kept;
  const id = randomUUID();
  await writeWhole(file, id).catch((error) => log.record('services', `the installation id was not saved: ${error}`));
  return id;
});
