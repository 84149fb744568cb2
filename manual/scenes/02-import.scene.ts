/*
 * Drops a folder of studies on the empty database, confirms the dialog and pictures the copied
 * result. The drag comes from a DevTools session, as events made by a page's script carry no real
 * paths.
 */
import { test } from 'vitest';
import { BRAIN_ROW, emptyDatabase, selectRow, sixStudies, waitForText } from './database.ts';
import { picture } from './picture.ts';

test('a folder is dropped on the database window', async () => {
  const { page } = await emptyDatabase();
  const data = { items: [], files: [await sixStudies()], dragOperationsMask: 1 };
  const session = await page.createCDPSession();
  // A page gets a drop once it has accepted the drag over it, hence this order.
  for (const type of ['dragEnter', 'dragOver', 'drop'] as const)
    await session.send('Input.dispatchDragEvent', { type, x: 640, y: 300, data });
  await page.waitForSelector('#db-drop-dialog');
  await picture(page, '02-drop');
  await page.click('#db-drop-dialog .primary');
  await waitForText(page, 'body', 'Скопировано:');
  await selectRow(page, BRAIN_ROW);
  await picture(page, '02-copied');
});
