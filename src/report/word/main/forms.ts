import { existsSync } from 'node:fs';
import { mkdir, readFile, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { writeWhole } from '../../../shell/main/files/wholeFile.ts';
import { COMMON_FORM } from '../../templates/limits.ts';

export const isDocx = (file: string): boolean => /\.docx$/i.test(file);

async function keptIn(file: string): Promise<string[] | null> {
  const [{ readPackage }, { checkForm }] = await Promise.all([import('./wordPackage.ts'), import('./keptValues.ts')]);
  return checkForm(await readPackage(file));
}

/** The Word documents that reports are written into: one for a template, and the clinic's common one. */
export function openForms(userData: string) {
  const folder = join(userData, 'report-forms');
  const fileOf = (id: string) => join(folder, `${id.replace(/[^\w-]/g, '_').slice(0, 80)}.docx`);
  const own = (id: string) => [fileOf(id)].find(existsSync);

  return {
    own,
    inForce: (id: string) => own(id) ?? own(COMMON_FORM),
    clear: (id: string) => rm(fileOf(id), { force: true }),
    /** False for a document without a line for the description. Fails when the source is no sound Word document. */
    async set(id: string, source: string): Promise<boolean> {
      if (!(await keptIn(source))) return false;
      await mkdir(folder, { recursive: true });
      await writeWhole(fileOf(id), await readFile(source));
      return true;
    },
    /** The filled-in values that stay in each report. */
    async keptValues(id: string): Promise<string[]> {
      const file = own(id);
      return (file && (await keptIn(file))) || [];
    },
  };
}
