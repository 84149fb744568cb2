import { randomUUID } from 'node:crypto';
import { rm, writeFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { putInPlace } from './lastingFiles.ts';

type Content = Parameters<typeof writeFile>[1];

/** For files where the doctor wants them: the one that stands there is lost only when the new one is whole. */
export async function replaceFile(target: string, content: Content): Promise<void> {
  const temporary = join(dirname(target), `.quillora-${randomUUID()}.tmp`);
  try {
    await writeFile(temporary, content, { flag: 'wx' });
    await putInPlace([{ temporary, file: target }]);
  } finally {
    await rm(temporary, { force: true }).catch(console.warn);
  }
}
