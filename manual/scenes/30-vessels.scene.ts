/*
 * Follows one vessel of a chest phantom from a click on the axial view to measurements on the
 * straightened one. The vessel program finds the line and the outline itself, and the test waits
 * for both before it measures.
 */
import { test } from 'vitest';
import type { Vessels as VesselMode } from '../../src/analysis/vessels/vessels.ts';
import { startViewer } from '../../test/program/viewerPage.ts';
import { clickAt, showLevel } from './marking.ts';
import { picture, standardSize } from './picture.ts';
import { chestCt } from './studies.ts';

/**
 * Places of the two viewports in the layout of the vessel program.
 */
const [STRAIGHTENED, AXIAL] = [0, 3];

test('a vessel from its line to a measurement', async () => {
  const viewer = await startViewer(chestCt({}, 256, 1.5));
  const { page } = viewer;
  await standardSize(page);
  await viewer.run(({ app, startProgram }) => startProgram({ mode: 'vessels' }, app.studies[0]!, undefined));
  await viewer.shows('#status', 'Сосуды: нажмите');
  await showLevel(viewer, -60, AXIAL);
  await page.keyboard.down('Shift');
  // The key steps through the annotation modes. The mode is read before each press, so this works
  // from any starting mode and stops as soon as "graphic" is reached.
  while (await viewer.run(({ app }) => app.annotations !== 'graphic')) await page.keyboard.press('KeyA');
  await page.keyboard.up('Shift');
  await picture(page, '30-start');
  await clickAt(viewer, [20, 44], AXIAL);
  await viewer.shows('#status', 'Кривая проведена по сосуду');
  // The line is reported before the vessel is outlined, so the end of outlining and a non-empty Q
  // are awaited too.
  await viewer.until(({ Vessels }) => {
    const { outlining, state } = Vessels as typeof VesselMode;
    return !outlining && state.vessels[0]!.Q.length;
  });
  await picture(page, '30-line');
  await page.keyboard.press('Digit5');
  // Clicks on the middle line at 30 and 70 percent of its length. In an image 100 wide and 400
  // high these are (50, 120) and (50, 280). The size is read again for the second click in case
  // the image has changed.
  for (const part of [0.3, 0.7]) {
    const size = await viewer.run(({ Cpr }) => [Cpr.vp!.image!.cols, Cpr.vp!.image!.rows] as const);
    await viewer.click(STRAIGHTENED, [size[0] / 2, size[1] * part]);
  }
  await viewer.shows('#vpanel .vp-measures', 'Аневризма');
  await page.$eval('.vp-measures', (list) => list.scrollIntoView({ block: 'center' }));
  await picture(page, '30-measure');
});
