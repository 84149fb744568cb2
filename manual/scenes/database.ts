/** The database window with a few made patients in it. */
import { join } from 'node:path';
import type { Page } from 'puppeteer-core';
import { vi } from 'vitest';
import { runProgram } from '../../test/program/runProgram.ts';
import { pageOf } from '../../test/program/viewerPage.ts';
import { testFolder } from '../../test/programRig.ts';
import { type StudyDescription, writeStudy } from '../../test/studies/study.ts';
import { standardSize } from './picture.ts';
import { brainMri, chestCt, headSeries } from './studies.ts';

/**
 * The UID is the one that sixStudies gives to the brain MRI; change both together.
 */
export const BRAIN_ROW = '#db-table tr[data-uid="1.2.1"]';

/** A study that is only ever seen as a row of the list. */
export const listedStudy = (name: string, id: string, birth: string, date: string): StudyDescription => ({
  patient: { name, id, birth, sex: name.split('^')[0]!.endsWith('а') ? 'F' : 'M' },
  description: 'МРТ головного мозга',
  date,
  series: [headSeries('T2 TSE tra', ({ t2 }) => t2, { rows: 32 })],
});

/**
 * Writes the studies one after another into study0, study1 and so on, and returns the folder that
 * holds them all.
 */
async function writeStudies(...studies: StudyDescription[]): Promise<string> {
  const folder = testFolder();
  for (const [i, study] of studies.entries()) await writeStudy(join(folder, `study${i}`), study);
  return folder;
}

/**
 * Six studies of five patients: the first listed study repeats the name, id and birth date of the
 * brain MRI. The chest is drawn coarsely, with 5 mm slices, so it has 60 of them instead of the
 * default 120.
 */
export const sixStudies = () =>
  writeStudies(
    brainMri({ uid: '1.2.1', date: '20250414' }),
    chestCt({ date: '20250411' }, 128, 5),
    listedStudy('Образцова^Анна^Сергеевна', 'MR-0412', '19640318', '20241002'),
    listedStudy('Учебный^Павел^Андреевич', 'MR-0398', '19770725', '20250409'),
    listedStudy('Testova^Mariya', 'MR-0371', '19900112', '20250327'),
    listedStudy('Макетова^Ирина^Львовна', 'MR-0355', '19520930', '20250318'),
  );

export async function emptyDatabase() {
  const { program } = await runProgram();
  // The page is taken only once the receiver has its inbox, so scenes don't start on a
  // half-started program.
  await vi.waitUntil(() => program.receiver.inbox);
  const page = await pageOf(program, program.windows.database!);
  await standardSize(page);
  return { program, page };
}

/**
 * A missing element gives undefined, which counts as not yet, so the wait also covers elements
 * that appear later. Any part of the text is enough.
 */
export const waitForText = (page: Page, selector: string, text: string) =>
  page.waitForFunction((css, part) => document.querySelector(css)?.textContent?.includes(part), {}, selector, text);

/** Selects a study and waits for the picture of its first series. */
export async function selectRow(page: Page, row: string): Promise<void> {
  await page.locator(`${row} td:nth-child(2)`).click();
  await waitForText(page, '#preview p', 'T2 TSE tra');
}

export async function filledDatabase() {
  const { program, page } = await emptyDatabase();
  // The studies are written to disk before evaluate runs, and evaluate waits for the import, so
  // the row exists when it is selected.
  await page.evaluate((folder) => api.db.importDrop([folder]), await sixStudies());
  await selectRow(page, BRAIN_ROW);
  return { program, page };
}
