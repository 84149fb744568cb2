/*
 * Pictures the database window and then the viewer, both in one run of the program. Two studies
 * are written to a test folder and imported from there, and the one selected in the table is
 * opened with Enter.
 */
import { join } from 'node:path';
import { test, vi } from 'vitest';
import { runProgram } from '../../test/program/runProgram.ts';
import { pageOf, viewerPage } from '../../test/program/viewerPage.ts';
import { testFolder } from '../../test/programRig.ts';
import { writeStudy } from '../../test/studies/study.ts';
import { picture, standardSize } from './picture.ts';
import { brainMri, chestCt } from './studies.ts';

test('the database window and a viewer', async () => {
  const folder = testFolder();
  await writeStudy(join(folder, 'brain'), brainMri({ date: '20240212' }));
  await writeStudy(join(folder, 'chest'), chestCt({}, 128, 10));
  const { program } = await runProgram();
  // The window exists before its page has loaded, so both are waited for before the page is taken
  // hold of.
  const window = await vi.waitUntil(() => program.windows.database);
  await vi.waitUntil(() => !window.loading);
  const database = await pageOf(program, window);
  await standardSize(database);
  await window.evaluate(`api.db.importDrop(${JSON.stringify([folder])})`);
  await database.locator('#db-table td::-p-text(MR-0412)').click();
  // Four thumbnails and a quiet network show that the selected study has arrived in the picture.
  await database.waitForFunction(() => document.querySelectorAll('#thumbs canvas').length >= 4);
  await database.waitForNetworkIdle();
  await picture(database, '01-database');

  await database.keyboard.press('Enter');
  // The key press does not wait for the viewer, so its target is asked for until it is there.
  const viewer = await viewerPage(program, await vi.waitUntil(() => program.windows.viewerTarget()));
  await standardSize(viewer.page);
  await viewer.settled();
  await picture(viewer.page, '01-viewer');
});
