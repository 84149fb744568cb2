/*
 * Takes the pictures numbered 05, 06 and 07 from one viewer, so each step starts from what the
 * last one left. Menus and dialogs are closed in between, and the single viewport comes back
 * before the full view.
 */
import { test } from 'vitest';
import { startViewer } from '../../test/program/viewerPage.ts';
import { picture, standardSize } from './picture.ts';
import { brainMri } from './studies.ts';

test('the viewer window, its layouts and the mouse', async () => {
  const viewer = await startViewer(brainMri());
  const { page } = viewer;
  // Looks just in the menu that is not hidden; the locator waits until the entry can be clicked.
  const choose = (id: string) => page.locator(`.menu:not([hidden]) [data-id="${id}"]`).click();
  await standardSize(page);
  await viewer.settled();
  await picture(page, '05-window');

  await viewer.click(0, [20, 20], { button: 'right' });
  // Hovering opens the submenu, and its flip entry is the sign that it is there.
  await page.locator('.ctx-panel [data-id="rot"]').hover();
  await page.waitForSelector('[data-id="flip:h"]');
  await picture(page, '07-menu', [190, 130, 660, 670]);
  await page.keyboard.press('Escape');

  await page.click('#btn-layout');
  await picture(page, '06-menu', [0, 0, 740, 480]);
  await choose('2x2');
  // The new layout must be in force before the menu is opened again, as the next choice saves the
  // current one.
  await viewer.until(({ app }) => app.layout === '2x2');
  await viewer.settled();
  await page.click('#btn-layout');
  await choose('hang:save');
  await picture(page, '06-save', 'dialog[open]');
  await page.keyboard.press('Enter');
  await viewer.shows('#hang-bar', 'Отменить');
  await picture(page, '06-applied', [190, 420, 1090, 380]);

  await viewer.run(({ mouseCard }) => {
    localStorage.setItem('osr_mouse_ask', '1');
    mouseCard();
  });
  await picture(page, '07-schemes', '#mouse-card');
  await page.keyboard.press('Escape');

  await viewer.run(({ setLayout }) => setLayout('1x1'));
  await page.click('#btn-more');
  await choose('view');
  // The choice is awaited in the program's own state before the side panel is clicked.
  await viewer.until(({ app }) => app.view === 'full');
  await page.locator('#rpanel .panel-strip').click();
  await viewer.settled();
  await picture(page, '05-full');
});
