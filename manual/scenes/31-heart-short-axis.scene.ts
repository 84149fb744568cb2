/*
 * Outlines a heart study automatically, takes pictures of the contours and results, then carries
 * the contours over to the late enhancement images. The second half depends on the first, since
 * the contours it copies are made there.
 */
import { test } from 'vitest';
import { startViewer } from '../../test/program/viewerPage.ts';
import { heartPicture, heartStudy, lateEnhancement, longAxes, press, shortAxis } from './heart.ts';
import { standardSize } from './picture.ts';

test('contours, results and late enhancement', async () => {
  const viewer = await startViewer(heartStudy(shortAxis, ...longAxes, lateEnhancement));
  const { page } = viewer;
  await standardSize(page);
  await viewer.run(({ Vurare }) => Vurare.open(null));
  await press(page, 'Обвести автоматически');
  // Outlining the whole stack is slow, hence a limit of four minutes.
  await page.waitForSelector('.cd-run-line::-p-text(Готово)', { timeout: 240_000 });
  await viewer.until(() => document.querySelectorAll('.cd-cell > canvas').length >= 39);
  await heartPicture(page, '31-contours', '.cd-main');
  await heartPicture(page, '31-results', '.cd-right');
  await press(page, 'Все срезы');
  await heartPicture(page, '31-slices', '.cd-stage');

  await press(page, 'Контраст');
  await press(page, 'Контуры с кино');
  await viewer.shows('.cd-note', 'Контуры перенесены');
  // The count must be exactly 9 here. The grid from before had at least 39 cells, so "at least 9"
  // would be true before the new one is shown.
  await viewer.until(() => document.querySelectorAll('.cd-cell > canvas').length === 9);
  await heartPicture(page, '31-enhancement', '.cd-main');
  await heartPicture(page, '31-scar', '.cd-right');
});
