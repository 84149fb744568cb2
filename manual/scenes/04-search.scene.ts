/*
 * Goes from a typed name to the further conditions and the dialog that saves the search, each
 * picture building on the state before it.
 */
import { test } from 'vitest';
import { BRAIN_ROW, filledDatabase, selectRow } from './database.ts';
import { picture } from './picture.ts';

test('a name typed in Latin letters, the further conditions, and a saved search', async () => {
  const { page } = await filledDatabase();
  await page.type('#db-search', 'obraztsova');
  // Waits until the list has narrowed, or the row would be selected in a list that is still about
  // to change.
  await page.waitForFunction(() => document.querySelectorAll('#db-table tr[data-uid]').length <= 2);
  await selectRow(page, BRAIN_ROW);
  await picture(page, '04-name');
  await page.click('#db-more');
  await page.waitForSelector('#db-adv', { visible: true });
  await picture(page, '04-details');
  await page.click('#db-save-search');
  await page.locator('#saved-search-dialog input').fill('Контроль через полгода');
  await picture(page, '04-save');
});
