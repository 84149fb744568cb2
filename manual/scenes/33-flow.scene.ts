/*
 * Marks the aorta and then the pulmonary artery on flow images and takes pictures of the curves
 * and results. The ratio of the two flows needs both vessels, so the last pictures wait for it.
 */
import { test } from 'vitest';
import { startViewer } from '../../test/program/viewerPage.ts';
import { ARTERIES, clickImage, flow, heartPicture, heartStudy, press } from './heart.ts';
import { standardSize } from './picture.ts';

test('two vessels and their flow', async () => {
  const viewer = await startViewer(heartStudy(...flow));
  const { page } = viewer;
  const [aorta, pulmonary] = ARTERIES;
  await standardSize(page);
  await viewer.run(({ Flow }) => Flow.open(null));
  // Moves four phases on before the first vessel is clicked.
  for (let phase = 0; phase < 4; phase++) await page.keyboard.press('ArrowRight');
  await clickImage(page, '.flow-stage > canvas', aorta[0], aorta[1]);
  await heartPicture(page, '33-vessel', '.flow-stage');
  // Goes back to the whole image before the second artery is clicked, as it may lie outside the
  // close view of the first.
  await press(page, 'Весь снимок');
  await press(page, 'Лёгочная артерия');
  await clickImage(page, '.flow-stage > canvas', pulmonary[0], pulmonary[1]);
  await press(page, 'К сосуду');
  await viewer.shows('.flow-ratio', 'Qp/Qs');
  await heartPicture(page, '33-curve', '.cd-main');
  await heartPicture(page, '33-results', '.cd-right');
});
