/*
 * Clicks the first fold button of a filled list for one picture, then opens the brain study's menu
 * of programs for another.
 */
import { test } from 'vitest';
import { BRAIN_ROW, filledDatabase } from './database.ts';
import { picture } from './picture.ts';

test('the list, and the programs of a study', async () => {
  const { page } = await filledDatabase();
  await page.click('#db-table button.fold');
  await picture(page, '03-list');
  await page.click(`${BRAIN_ROW} .open-in`);
  await page.waitForSelector('#menu', { visible: true });
  await picture(page, '03-programs');
});
