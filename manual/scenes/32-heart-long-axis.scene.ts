/*
 * Marks the annulus and the cavities by hand on two long-axis views, at phase 0 and in systole,
 * and takes pictures of the resulting volumes. Clicks are given in millimetres and follow the
 * annulus as it moves with the phase.
 */
import { test } from 'vitest';
import { startViewer } from '../../test/program/viewerPage.ts';
import { annulusLevel, clickImage, FIELD, heartPicture, heartStudy, longAxes, press } from './heart.ts';
import { standardSize } from './picture.ts';

test('the annulus, the cavities and the volumes', async () => {
  const viewer = await startViewer(heartStudy(...longAxes));
  const { page } = viewer;
  await standardSize(page);
  await viewer.run(({ VurareLax }) => VurareLax.open(null));
  /** In millimetres from the middle of the image. */
  const click = (across: number, down: number) =>
    clickImage(page, '.lax-edit', FIELD.cols / 2 + across / FIELD.spacing, FIELD.rows / 2 + down / FIELD.spacing);
  async function markAnnulus(phase: number): Promise<void> {
    for (const across of [-20, 20]) await click(across, annulusLevel(phase));
  }
  async function markCavities(phase: number): Promise<void> {
    // One click 20 mm below the annulus and one 15 mm above it, which puts a point in the cavity
    // on either side.
    for (const depth of [20, -15]) await click(0, annulusLevel(phase) + depth);
  }

  for (const view of ['4ch', '2ch']) {
    await markAnnulus(0);
    if (view === '4ch') await heartPicture(page, '32-annulus', '.lax-stage > figure');
    await markCavities(0);
    if (view === '4ch') await heartPicture(page, '32-cavities', '.lax-stage > figure');
    await press(page, 'Систола');
    await markAnnulus(7);
    await markCavities(7);
    // Goes on to the second view once both phases of the first are marked.
    if (view === '4ch') await page.click('.cd-series > button:last-of-type');
  }
  await heartPicture(page, '32-both', '.cd-main');
  await heartPicture(page, '32-results', '.cd-right');
});
