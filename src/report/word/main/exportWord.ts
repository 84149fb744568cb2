/** The finished report as a Word file, which opens at once. */
// no-i18n-file
import { mkdir, rm, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { FormFields, ReportParts } from '../../../base/records/report.ts';
import { writeWhole } from '../../../shell/main/files/wholeFile.ts';
import { describe } from '../../../shell/main/log/supportLog.ts';
import type { Program } from '../../../shell/main/program.ts';
import { cleanParts, cut, fieldsOf } from '../../main/cleanParts.ts';
import { inWordThread } from '../../main/wordThread.ts';
import { plainParas, TITLES } from '../../plainReport.ts';
import { appendPictures } from './appendPictures.ts';
import { openForms } from './forms.ts';
import { type Picture, readPictures } from './pictures.ts';
import { plainDocument } from './plainDocument.ts';
import { packageBytes } from './wordPackage.ts';

/**
 * Writes the report as a .docx into the documents folder and opens it. The name, parts, fields and
 * template id arrive as unknown and are cut or cleaned before use. With a form in force the
 * filling runs in the Word thread, which also gets the pictures. Without one, or when the filling
 * fails, a plain document is built here. A form that still tells of a former patient ends the
 * export before anything is written, with an empty file path in the answer.
 */
const FOLDER = 'Quillora описания';
const LONGEST_NAME = 80;
const LONGEST_FIELD = 200;

function fileName(wanted: unknown): string {
  // A whole run of forbidden characters and blanks becomes one space, so "МРТ: колено/правое"
  // turns into "МРТ колено правое".
  const name = cut(wanted, 1000).replace(/[\\/:*?"<>|\p{Cc}\s]+/gu, ' ');
  // The second trim is for a cut that falls right after a space. A name with nothing left gets the
  // title of the description.
  return name.trim().slice(0, LONGEST_NAME).trim() || TITLES.description;
}

function cleanFields(fields: unknown): FormFields {
  // Every field is picked by name, so anything else in the given object is dropped.
  const field = (name: keyof FormFields) => cut(fieldsOf(fields)[name], LONGEST_FIELD);
  return {
    name: field('name'),
    age: field('age'),
    sex: field('sex'),
    number: field('number'),
    birth: field('birth'),
    studied: field('studied'),
    date: field('date'),
  };
}

/** Never over an earlier document: the doctor may have gone on writing in it. */
async function writeNew(folder: string, name: string, bytes: Uint8Array): Promise<string> {
  // On a protected disk the first only says that the folder is missing.
  await mkdir(folder, { recursive: true }).catch(() => mkdir(folder));
  // Ends only with a written file or an error other than a taken name. The second document of a
  // name gets " (2)".
  for (let count = 1; ; count++) {
    const file = join(folder, count > 1 ? `${name} (${count}).docx` : `${name}.docx`);
    try {
      // The flag makes creation fail if the file exists, so no other program can slip one in
      // between a check and the write.
      await writeFile(file, bytes, { flag: 'wx' });
      return file;
    } catch (error) {
      const { code, syscall } = error as NodeJS.ErrnoException;
      if (code === 'EEXIST') continue;
      // If opening failed, there is nothing of ours to remove. A later failure, such as a full
      // disk, leaves a half-written file, which must not pass for a report.
      if (syscall !== 'open') await rm(file, { force: true });
      throw error;
    }
  }
}

function plainBytes(parts: ReportParts, pictures: Picture[]): Promise<Buffer> {
  const document = plainDocument(plainParas(parts));
  appendPictures(document, pictures);
  return packageBytes(document);
}

/** Null, with nothing written, when a picture is refused. */
export async function exportWord(
  { platform, log }: Program,
  name: unknown,
  givenParts: unknown,
  fields: unknown,
  templateId: unknown,
  frames?: unknown,
): Promise<{ file: string; inForm: boolean; former?: string } | null> {
  const parts = cleanParts(givenParts);
  const pictures = await readPictures(frames);
  if (!pictures) return null;

  const form = openForms(platform).inForce(cut(templateId, 120));
  // A failure is logged and becomes null, so the doctor still gets a plain document, and inForm
  // tells the caller that the form was not used.
  const filled = form
    ? await inWordThread(platform, 'fillForm', form, parts, cleanFields(fields), pictures).catch((error) => {
        log.record('main', describe(error));
        return null;
      })
    : null;
  if (filled?.former) return { file: '', inForm: false, former: filled.former };
  const bytes = filled?.bytes ?? (await plainBytes(parts, pictures));

  // A path set in the environment takes the place of the folder, the name and the numbering, and
  // the file is then not opened.
  const fixedTarget = process.env.OSTV_REPORT_EXPORT;
  if (fixedTarget) await writeWhole(fixedTarget, bytes);
  const file = fixedTarget || (await writeNew(join(platform.paths.documents, FOLDER), fileName(name), bytes));
  if (!fixedTarget) platform.openFile(file);
  return { file, inForm: Boolean(filled) };
}
