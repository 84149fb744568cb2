/*
 * Opens the preferences and then the problem report by messages to the window, and pictures them.
 * The viewer holds a study with one default series, since no picture here shows the images alone.
 */
import { test } from 'vitest';
import { startViewer } from '../../test/program/viewerPage.ts';
import { picture, standardSize } from './picture.ts';

test('the preferences and the problem report', async () => {
  const viewer = await startViewer({ series: [{}] });
  const { page } = viewer;
  await standardSize(page);
  viewer.program.bridge.send(viewer.window, 'settings.onOpen');
  const sections = { Оформление: '40-look', Просмотр: '40-view', 'Горячие клавиши': '41-keys' };
  for (const [section, name] of Object.entries(sections)) {
    await page.locator(`.st-nav button::-p-text(${section})`).click();
    await picture(page, name, 'dialog[open]');
  }
  // Leaves the preferences first, because the last picture again looks for dialog[open].
  await page.keyboard.press('Escape');

  viewer.program.bridge.send(viewer.window, 'support.onOpen');
  await page.locator('.support-dialog textarea').fill('Как вывести четыре серии на второй монитор?');
  await page.locator('.support-dialog button[value="question"]').click();
  await picture(page, '42-report', 'dialog[open]');
});
