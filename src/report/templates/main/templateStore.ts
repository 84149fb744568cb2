import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { ReportTemplate } from '../../../base/records/report.ts';
import { createQueue, setAside, writeWhole } from '../../../shell/main/files/wholeFile.ts';
import { cleanTemplates } from './cleanTemplates.ts';

export function openTemplateStore(userData: string) {
  const file = join(userData, 'report-templates.json');
  const formerFile = join(userData, 'report-templates-former.json');
  const inTurn = createQueue();

  /** A damaged file is set aside, since the next save would take its place. Fails when the file can't be read now. */
  async function read(file: string): Promise<ReportTemplate[]> {
    try {
      return cleanTemplates(JSON.parse(await readFile(file, 'utf8')));
    } catch (error) {
      if (error instanceof SyntaxError) await setAside(file);
      else if ((error as NodeJS.ErrnoException).code !== 'ENOENT') throw error;
      return [];
    }
  }

  const readOwn = () => read(file);
  const readFormer = () => read(formerFile);

  /** What is deleted or saved anew stays for the reports that were begun with it. */
  async function save(list: ReportTemplate[]): Promise<void> {
    const now = new Set(list.map((one) => JSON.stringify(one)));
    const gone = (await readOwn()).filter((one) => !now.has(JSON.stringify(one)));
    if (gone.length) await writeWhole(formerFile, JSON.stringify(cleanTemplates([...gone, ...(await readFormer())])));
    await writeWhole(file, JSON.stringify(list));
  }

  return {
    /** The latest first. */
    former: () => inTurn(readFormer),
    /** The own ones first, so that one of them wins over a built-in template with its id. */
    async list(): Promise<ReportTemplate[]> {
      const [own, { builtInTemplates }] = await Promise.all([inTurn(readOwn), import('../builtIn.ts')]);
      return [...own, ...builtInTemplates];
    },
    saveOwn: (list: unknown) => inTurn(() => save(cleanTemplates(list))),
  };
}
