/*
 * Takes pictures of the 3D view of a chest phantom while parts of it are cut away, restored and
 * selected. A view is opened from the menu, an action is pressed, and the picture waits until the
 * rendering is no longer busy. The full 3D view comes first, and the docked one follows after the
 * volume has been restored.
 */
import { test } from 'vitest';
import { startViewer, type ViewerPage } from '../../test/program/viewerPage.ts';
import { picture, standardSize } from './picture.ts';
import { chestCt } from './studies.ts';

async function choose(viewer: ViewerPage, row: string): Promise<void> {
  await viewer.page.click('#btn-3d');
  await viewer.page.locator(`.menu [data-id="${row}"]`).click();
  await viewer.until(({ View3d }) => View3d.visible);
}

async function sharpPicture(viewer: ViewerPage, name: string, selector: string): Promise<void> {
  // A timeout of 0 turns off the limit of this wait, because rendering may take long. The 600
  // seconds given to the test then bound it.
  await viewer.page.waitForSelector('.v3d-picture[aria-busy="false"]', { timeout: 0 });
  await picture(viewer.page, name, selector);
}

test('cutting, bones and lungs in 3D', { timeout: 600_000 }, async () => {
  const viewer = await startViewer(chestCt());
  const { page } = viewer;
  const press = (action: string) => page.click(`#view3d [data-action="${action}"]`);
  await standardSize(page);
  await choose(viewer, 'vr3d');
  await sharpPicture(viewer, '21-volume', '#view3d');

  await press('scissors');
  const { x, y, width, height } = (await (await page.$('.v3d-picture'))!.boundingBox())!;
  // A point on an upright ellipse around the middle of the picture. Both radii are shares of the
  // height, so the shape doesn't depend on the width. A turn of 0 is the right end, and a quarter
  // turn gives 0.81 of the height, near the bottom.
  const around = (turn: number) =>
    [x + width / 2 + 0.22 * height * Math.cos(turn), y + height * (0.48 + 0.33 * Math.sin(turn))] as const;
  await page.mouse.move(...around(0));
  await page.mouse.down();
  // Draws the outline in 23 moves of 15 degrees, so the button is released at 345 degrees, just
  // short of the start.
  for (let step = 1; step < 24; step++) await page.mouse.move(...around((step * Math.PI) / 12));
  await page.mouse.up();
  await sharpPicture(viewer, '21-scissors', '#view3d');
  await page.keyboard.press('Escape');
  await press('bones');
  await viewer.shows('#status', 'Кости убраны');
  await sharpPicture(viewer, '21-bones', '#view3d');
  await press('whole');
  await viewer.shows('#status', 'Объём восстановлен');
  await press('back');

  await choose(viewer, 'mpr3d');
  await sharpPicture(viewer, '21-docked', '#grid');
  await page.select('#view3d [name="anatomy"]', '3');
  await viewer.shows('#status', 'Лёгкие выделены');
  await sharpPicture(viewer, '21-lungs', '#grid');
});
