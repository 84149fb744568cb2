/** Word files, one by one or in a tree of folders, read into templates. */
import { readdir, stat } from 'node:fs/promises';
import { basename, join } from 'node:path';
import type { ImportFailure, ImportItem, TemplateImport } from '../../../base/records/report.ts';
import { patientOf } from '../../word/main/fillForm.ts';
import { isDocx } from '../../word/main/forms.ts';
import { DOCUMENT, readDocument, readPackage } from '../../word/main/wordPackage.ts';
import { LONGEST_GROUP, LONGEST_NAME, OWN_GROUP } from '../limits.ts';
import { countRepeats, type GivenMarks, readSections } from './readSections.ts';
import { templateParagraphs } from './templateParagraphs.ts';
import { withoutFindings } from './withoutFindings.ts';
import { withoutConclusion, withoutNames } from './withoutPatient.ts';

/** No further folder is entered once this many files are found. */
const ENOUGH_FILES = 400;
/** What the doctor is shown for marking by hand. */
const SHOWN = { paragraphs: 400, characters: 160 };
/** Leaves room for the number of a repeated name. */
const NAME_LENGTH = LONGEST_NAME - ' (999)'.length;

/** A file that had only the patient's name. */
const NAMELESS = /* no-i18n */ 'Мой шаблон';

interface Found {
  file: string;
  group: string;
}

const paragraphs = async (file: string) => templateParagraphs(await readDocument(file));

async function withoutPatient(file: string) {
  const source = await readPackage(file, (name) => name.endsWith('.xml'));
  const texts = templateParagraphs(String(source.get(DOCUMENT)));
  const patient = patientOf(source);
  return { texts: texts.map((text) => withoutNames(text, patient)), patient };
}

/** The first level of folders names the groups. */
async function docxIn(folder: string, group: string, found: Found[]): Promise<void> {
  const entries = (await readdir(folder, { withFileTypes: true }))
    .map((entry) => ({ entry, name: entry.name.normalize('NFC') }))
    .sort((a, b) => a.name.localeCompare(b.name, 'ru'));
  for (const { entry, name } of entries) {
    const path = join(folder, entry.name);
    if (entry.isDirectory()) {
      if (found.length < ENOUGH_FILES) await docxIn(path, group || name.slice(0, LONGEST_GROUP), found);
      // Word keeps a lock file that begins with "~$" beside an open document.
    } else if (isDocx(name) && !/^(~\$|\.)/.test(name)) found.push({ file: path, group });
  }
}

export async function readTemplate(
  file: string,
  group: string,
  marks?: GivenMarks,
): Promise<ImportItem | ImportFailure> {
  const name = basename(file)
    .replace(/\.docx$/i, '')
    .normalize('NFC')
    .slice(0, NAME_LENGTH);
  const read = await withoutPatient(file).catch(() => null);
  if (!read) return { name, file, failed: 'unreadable' };
  const sections = readSections(read.texts, marks);
  if (!sections) return { name, file, failed: 'no-sections' };
  if (!read.patient.isNamed) return { name, group, file, sections };
  return {
    name: withoutNames(name, read.patient).trim() || NAMELESS,
    group,
    file,
    sections: withoutFindings(withoutConclusion(sections)),
    ofPatient: true,
  };
}

export async function importTemplates(chosen: string[]): Promise<TemplateImport> {
  const found: Found[] = [];
  for (const path of chosen) {
    if ((await stat(path)).isDirectory()) await docxIn(path, '', found);
    else found.push({ file: path, group: '' });
  }
  const result: TemplateImport = { items: [], failed: [] };
  // Group and name identify a template, and deeper folders share a group: one file would replace the other.
  const distinct = countRepeats();
  for (const { file, group } of found) {
    const read = await readTemplate(file, group);
    if ('failed' in read) result.failed.push(read);
    else result.items.push({ ...read, name: distinct(read.name, group || OWN_GROUP) });
  }
  return result;
}

/** Null for a file that can't be read. */
export async function paragraphsToMark(file: string): Promise<string[] | null> {
  const texts = await paragraphs(file).catch(() => null);
  return texts?.slice(0, SHOWN.paragraphs).map((text) => text.slice(0, SHOWN.characters)) ?? null;
}
