/** A thread that reads Word files and fills in forms: a long one would hold up the windows. */
import type { FormFields, ReportParts } from '../../base/records/report.ts';
import { serveTasks } from '../../dicom/main/serveTasks.ts';
import type { Tasks } from '../../dicom/main/workerPool.ts';
import { importTemplates, paragraphsToMark, readTemplate } from '../templates/main/importFiles.ts';
import { appendPictures } from '../word/main/appendPictures.ts';
import { fillPages, openForm } from '../word/main/fillForm.ts';
import { checkForm, traceOfFormer } from '../word/main/keptValues.ts';
import type { Picture } from '../word/main/pictures.ts';
import { packageBytes, readPackage } from '../word/main/wordPackage.ts';

const tasks = {
  importTemplates,
  paragraphsToMark,
  readTemplate,
  checkForm: async (file: string) => checkForm(await readPackage(file)),
  /** Null for a form without the description's label; `former` is what it would still tell of its earlier patient. */
  async fillForm(file: string, parts: ReportParts, fields: FormFields, pictures: Picture[]) {
    const source = await readPackage(file);
    const form = openForm(source, parts);
    if (!form) return null;
    const former = traceOfFormer(source);
    if (former) return { former };
    const document = fillPages(form, fields);
    // Buffers arrive as plain bytes.
    appendPictures(
      document,
      pictures.map((picture) => ({ ...picture, jpeg: Buffer.from(picture.jpeg) })),
    );
    return { bytes: await packageBytes(document) };
  },
} satisfies Tasks;
export type WordTasks = typeof tasks;

serveTasks(tasks);
