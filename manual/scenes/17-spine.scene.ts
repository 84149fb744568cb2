/*
 * Labels vertebrae on the sagittal view of a chest phantom: the first click asks for a name, and
 * the clicks after it go down the spine.
 */
import { test } from 'vitest';
import { startViewer } from '../../test/program/viewerPage.ts';
import { clickAt, pressShifted } from './marking.ts';
import { picture, standardSize } from './picture.ts';
import { chestCt } from './studies.ts';

test('labelling vertebrae', async () => {
  const viewer = await startViewer(chestCt({}, 256, 1.5));
  const { page } = viewer;
  await standardSize(page);
  await page.keyboard.press('Digit3');
  // The points clicked below belong to the sagittal image, so the change of plane must be complete
  // first.
  await viewer.until(({ app }) => app.active!.orientation === 'sagittal');
  await viewer.settled();
  await pressShifted(viewer, 'KeyV');
  await clickAt(viewer, [58, -91]);
  await page.waitForSelector('#menu [data-id="Th4"]');
  await picture(page, '17-name');
  await page.locator('#menu [data-id="Th4"]').click();
  await viewer.shows('#status', 'Th4');
  // The labels go on from Th4 in steps of 26, from -91 to -65 and down to 39, and no name is
  // picked for them.
  for (const down of [-65, -39, -13, 13, 39]) await clickAt(viewer, [58, down]);
  await picture(page, '17-labels');
});
