/*
 * Pictures the ways to take images out of the program: the export dialog with two pairs of
 * choices, and the dialog for a patient medium, opened from a filled database.
 */
import { test } from 'vitest';
import { startViewer } from '../../test/program/viewerPage.ts';
import { filledDatabase, waitForText } from './database.ts';
import { picture, standardSize } from './picture.ts';
import { brainMri } from './studies.ts';

test('the export dialog', async () => {
  const { page, program, window } = await startViewer(brainMri());
  await standardSize(page);
  // Sends the menu message straight to the window, so no native menu has to be clicked.
  program.bridge.send(window, 'onMenu', 'export');
  await page.locator('[name=exp-what][value=series]').click();
  await page.click('[name=exp-format][value=dicom]');
  await picture(page, '39-dicom', '#export-dialog');
  await page.click('[name=exp-what][value=range]');
  await page.click('[name=exp-format][value=png]');
  await picture(page, '39-pictures', '#export-dialog');
});

test('a medium for the patient', async () => {
  const { page } = await filledDatabase();
  await page.click('#b-burn');
  await waitForText(page, '#burn-source', 'Образцова');
  await picture(page, '39-medium', '#burn-dialog');
});
