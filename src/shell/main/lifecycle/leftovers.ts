import { readdir, rm, stat } from 'node:fs/promises';
import { join } from 'node:path';

/** Archives are unpacked into these folders on their way into the database. */
const OWN = /^quillora-(archive|demo)-/;
/** Another copy of the program may be at work on younger ones. */
const OLD_MS = 24 * 3_600_000;

/** Removes what a program that crashed left in the system's folder for temporary files: patients' images among it. */
export async function removeLeftovers(temp: string): Promise<void> {
  for (const name of (await readdir(temp).catch(() => [])).filter((name) => OWN.test(name))) {
    const path = join(temp, name);
    const age = await stat(path).then(
      ({ mtimeMs }) => Date.now() - mtimeMs,
      () => 0,
    );
    if (age > OLD_MS) await rm(path, { recursive: true, force: true }).catch(() => {});
  }
}
