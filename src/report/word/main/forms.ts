import { existsSync } from 'node:fs';
import { mkdir, readFile, rm } from 'node:fs/promises';
import { join } from 'node:path';
import type { Platform } from '../../../platform/types.ts';
import { writeWhole } from '../../../shell/main/files/wholeFile.ts';
import { inWordThread } from '../../main/wordThread.ts';
import { COMMON_FORM } from '../../templates/limits.ts';

export const isDocx = (file: string): boolean => /\.docx$/i.test(file);

/** The Word documents that reports are written into: one for a template, and the clinic's common one. */
export function openForms(platform: Platform) {
  const folder = join(platform.paths.userData, 'report-forms');
  const fileOf = (id: string) => join(folder, `${id.replace(/[^\w-]/g, '_').slice(0, 80)}.docx`);
  const own = (id: string) => [fileOf(id)].find(existsSync);

  return {
    own,
    inForce: (id: string) => own(id) ?? own(COMMON_FORM),
    clear: (id: string) => rm(fileOf(id), { force: true }),
    /** False for a document without a line for the description. Fails when the source is no sound Word document. */
    async set(id: string, source: string): Promise<boolean> {
      if (!(await inWordThread(platform, 'checkForm', source))) return false;
      await mkdir(folder, { recursive: true });
      await writeWhole(fileOf(id), await readFile(source));
      return true;
    },
    /** The filled-in values that stay in each report. */
    async keptValues(id: string): Promise<string[]> {
      const file = own(id);
      return (file && (await inWordThread(platform, 'checkForm', file))) || [];
    },
  };
}
