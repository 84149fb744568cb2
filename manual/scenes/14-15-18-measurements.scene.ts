/*
 * Draws measurements with the keyboard and mouse on phantom studies and takes a picture after each
 * kind. The chest test makes a length and a region, then writes a note and names a finding in the
 * notes panel. The brain test measures one lesion in three ways, and empties the measure list
 * between them so that the ways don't mix.
 */
import { test } from 'vitest';
import { startViewer } from '../../test/program/viewerPage.ts';
import { clickAt, dragThrough, showLevel } from './marking.ts';
import { picture, standardSize } from './picture.ts';
import { brainMri, chestCt } from './studies.ts';

test('lines, regions and the notes panel', async () => {
  const viewer = await startViewer(chestCt());
  const { page } = viewer;
  await standardSize(page);
  await showLevel(viewer, 58);
  await page.click('#btn-roi');
  await picture(page, '14-menu');
  await page.keyboard.press('Escape');
  await page.keyboard.press('KeyL');
  await dragThrough(viewer, [-88, 22], [-76, 22]);
  await picture(page, '14-length');
  await page.keyboard.press('KeyE');
  await dragThrough(viewer, [16, 35], [27, 46]);
  await picture(page, '14-region');

  await page.keyboard.press('KeyK');
  await page.keyboard.press('KeyN');
  // Typing has to wait for the focus. Until the text field has it, the letters would go to the
  // page, where keys such as L and E pick tools.
  await viewer.until(() => document.activeElement instanceof HTMLTextAreaElement);
  await page.keyboard.type('Солидный очаг в правом лёгком. Сравнить с прошлым исследованием.');
  await viewer.shows('body', 'Сохранено');
  await viewer.settled();
  await picture(page, '18-panel');
  await page.locator('button::-p-text(Имя…)').click();
  await page.keyboard.type('Очаг справа');
  await picture(page, '18-name', 'aside:has(#notes-close)');
});

test('volumes', async () => {
  const viewer = await startViewer(brainMri({ series: brainMri().series.slice(1, 2) }));
  const { page } = viewer;
  // Waits for the list to be empty, not just for the key press. Otherwise the later wait for a
  // non-empty list could be met by the old measurement.
  const clear = async () => {
    await page.keyboard.press('Delete');
    await viewer.until(({ app, measureList }) => !measureList(app.active!).length);
  };
  await standardSize(page);
  await showLevel(viewer, 22);
  await page.keyboard.press('KeyY');
  // The first two points are the ends of one axis, 26 long, with its middle at (33, 8). The third
  // lies 9 to the side of that middle. The single click and the dragged box below are centred on
  // the same point.
  for (const at of [
    [33, -5],
    [33, 21],
    [42, 8],
  ] as const)
    await clickAt(viewer, at);
  await picture(page, '15-axes');
  await clear();
  await page.keyboard.press('Digit9');
  await clickAt(viewer, [33, 8]);
  await viewer.until(({ app, measureList }) => measureList(app.active!).length);
  await picture(page, '15-contour');
  await clear();
  await page.keyboard.press('Digit8');
  await dragThrough(viewer, [23, -6], [43, 22]);
  await viewer.settled();
  await picture(page, '15-ellipsoid');
});
