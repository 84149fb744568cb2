import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { ReportTemplate } from '../../../base/records/report.ts';
import { createQueue, setAside, writeWhole } from '../../../shell/main/files/wholeFile.ts';
import { cleanTemplates } from './cleanTemplates.ts';

export function openTemplateStore(userData: string) {
  const file = join(userData, 'report-templates.json');
  const inTurn = createQueue();

  /** A damaged file is set aside, since the next save would take its place. Fails when the file can't be read now. */
  async function readOwn(): Promise<ReportTemplate[]> {
    try {
      return cleanTemplates(JSON.parse(await readFile(file, 'utf8')));
    } catch (error) {
      if (error instanceof SyntaxError) await setAside(file);
      else if ((error as NodeJS.ErrnoException).code !== 'ENOENT') throw error;
      return [];
    }
  }

  return {
    /** The own ones first, so that one of them wins over a built-in template with its id. */
    async list(): Promise<ReportTemplate[]> {
      const [own, builtIn] = await Promise.all([inTurn(readOwn), import('../templates.json')]);
      return [...own, ...(builtIn.default as ReportTemplate[])];
    },
    saveOwn: (list: unknown) => inTurn(() => writeWhole(file, JSON.stringify(cleanTemplates(list)))),
  };
}
