import { existsSync } from 'node:fs';
import { mkdir, readFile, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { writeWhole } from '../../../shell/main/files/wholeFile.ts';
import { COMMON_FORM } from '../../templates/limits.ts';
import { parseXml } from './xml.ts';

export const isDocx = (file: string): boolean => /\.docx$/i.test(file);

/** The Word documents that reports are written into: one for a template, and the clinic's common one. */
export function openForms(userData: string) {
  const folder = join(userData, 'report-forms');
  const fileOf = (id: string) => join(folder, `${id.replace(/[^\w-]/g, '_').slice(0, 80)}.docx`);
  const own = (id: string) => [fileOf(id)].find(existsSync);

  return {
    own,
    inForce: (id: string) => own(id) ?? own(COMMON_FORM),
    clear: (id: string) => rm(fileOf(id), { force: true }),
    /** Fails, and leaves the old form, when the source is no sound Word document. */
    async set(id: string, source: string): Promise<void> {
      const { readDocument } = await import('./wordPackage.ts');
      parseXml(await readDocument(source));
      await mkdir(folder, { recursive: true });
      await writeWhole(fileOf(id), await readFile(source));
    },
  };
}
