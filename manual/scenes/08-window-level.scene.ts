/*
 * Pictures the window presets on a chest CT: the open menu, the image after F5, and the dialog
 * that saves a preset.
 */
import { test } from 'vitest';
import { startViewer } from '../../test/program/viewerPage.ts';
import { picture, standardSize } from './picture.ts';
import { chestCt } from './studies.ts';

test('window presets on a chest CT', async () => {
  const viewer = await startViewer(chestCt({}, 384, 15));
  const { page } = viewer;
  await standardSize(page);
  await viewer.settled();
  await page.click('.wl-more');
  await picture(page, '08-presets');
  await page.keyboard.press('Escape');

  await page.keyboard.press('F5');
  await picture(page, '08-lung');

  // Escape has closed the menu, so it is opened again to reach the entry for saving.
  await page.click('.wl-more');
  await page.locator('#menu [data-id="p:save"]').click();
  await picture(page, '08-own', 'dialog[open]');
});
