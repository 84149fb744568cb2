/** Computed series that were saved with a study follow its correction. Runs in the threads of `studyFiles.ts`. */
import { readFileSync, writeFileSync } from 'node:fs';
import { basename, dirname, join } from 'node:path';
import { openDataSet } from '../../../dicom/file/dataSet.ts';
import { retold } from '../../../dicom/main/writing/retold.ts';
import { putInPlace, type Written } from '../../../shell/main/files/lastingFiles.ts';
import { isToldAlike } from '../index/entries.ts';
import { readFileHeader } from './fileHeader.ts';

/** Gives those that were written anew, with the patient and study of `source`. */
export async function correctMaps(files: string[], source: string): Promise<string[]> {
  const corrected = await readFileHeader(source);
  if (!corrected) return [];
  const set = await openDataSet(readFileSync(source), 'header');
  const written: Written[] = [];
  for (const file of files) {
    const header = await readFileHeader(file);
    const content = header && !isToldAlike(header, corrected) && retold(readFileSync(file), set);
    if (!content) continue;
    const temporary = join(dirname(file), `.${basename(file)}`);
    writeFileSync(temporary, content);
    written.push({ temporary, file });
  }
  await putInPlace(written);
  return written.map(({ file }) => file);
}
