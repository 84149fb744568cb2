/*
 * Pictures several viewports at work: three linked ones with the 3D cursor, and a study beside its
 * prior. Each test starts a viewer of its own.
 */
import { test } from 'vitest';
import { startViewer } from '../../test/program/viewerPage.ts';
import { picture, standardSize } from './picture.ts';
import { brainMri } from './studies.ts';

test('linked viewports and the 3D cursor', async () => {
  const viewer = await startViewer(brainMri());
  const { page } = viewer;
  await standardSize(page);
  await viewer.run(({ setLayout }) => setLayout('1x3'));
  await viewer.settled();
  await page.click('#btn-sync');
  await page.click('#btn-sync .sync-more');
  await picture(page, '09-links', [550, 0, 730, 440]);
  await page.keyboard.press('Escape');

  await page.keyboard.press('KeyX');
  // The key has to come before the click that places the cursor; the other viewports then get time
  // to follow.
  await viewer.click(0, [144, 120]);
  await viewer.settled();
  await picture(page, '09-cursor', '#grid');
});

test('a study beside its prior', async () => {
  const [current, prior] = [brainMri({ date: '20250611' }), brainMri({ date: '20241203' })];
  // The prior is cut to its first three series in a copy, which leaves the description itself as
  // it was.
  const viewer = await startViewer(current, { ...prior, series: prior.series.slice(0, 3) });
  const { page } = viewer;
  await standardSize(page);
  await page.click('#btn-compare');
  // Comparing must have begun before it makes sense to wait for the images.
  await viewer.until(({ app }) => !!app.compare);
  await viewer.settled();
  await picture(page, '10-pair', '#grid');
  await page.click('.viewport:nth-child(2) .vh-compare');
  await picture(page, '10-series', [640, 0, 640, 380]);
});
