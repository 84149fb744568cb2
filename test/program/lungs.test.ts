/*
 * Measures the lungs of a synthetic CT, checks their blue highlight on screen and on a copied
 * picture, and follows the result card through a change of series and the closing of the study.
 */
import { expect, test } from 'vitest';
import { block } from '../studies/phantoms.ts';
import { colourIn, copiedBy } from './copiedPicture.ts';
import { startViewer } from './viewerPage.ts';

test('the lungs of a CT are measured and highlighted, and their card goes with the series and the study', async () => {
  // The block is 20 × 20 pixels of 5 mm, thus 100 × 100 mm, and ten slices of 10 mm add another
  // 100 mm: one litre. The second series has no such block.
  const phantom = block([10, 10], [29, 29], { value: -800, background: 40 });
  const series = { modality: 'CT', slices: 10, rows: 40, cols: 40, spacing: 5, thickness: 10, phantom } as const;
  const viewer = await startViewer({ series: [series, { ...series, phantom: 0 }] });
  await viewer.run(({ setLayout }) => setLayout('1x1'));
  // Samples the middle of the canvas, which lies inside the block. Plain grey has equal red and
  // blue, so a surplus of blue comes from the highlight.
  const isBlue = () =>
    viewer.run(({ app }) => {
      const { ctx, canvas } = app.active!;
      const [red, , blue] = ctx.getImageData(canvas.width / 2, canvas.height / 2, 1, 1).data;
      return blue! > red! + 10;
    });
  await viewer.run(({ runAnalysis }) => runAnalysis('ct-lungs'));
  await viewer.shows('#ct-auto-card', 'Объём лёгких1,00 л');
  await expect.poll(() => isBlue()).toBe(true);
  const copy = await copiedBy(viewer.program, () =>
    viewer.run(({ commandOf }) => void commandOf('copySnapshot')!.run()),
  );
  const [red, , blue] = await colourIn(viewer.page, copy, [0.5, 0.5]);
  expect(blue! - red!, 'on a copied picture, too').toBeGreaterThan(10);
  await viewer.page.click('[data-ca="show"]');
  expect(await isBlue()).toBe(false);
  // Gives false for a hidden card and its text for a visible one.
  const card = () => viewer.page.$eval('#ct-auto-card', (one) => one.checkVisibility() && one.textContent);
  await viewer.run(({ commandOf }) => commandOf('nextSeries')!.run());
  expect(await card()).toBe(false);
  await viewer.run(({ commandOf }) => commandOf('prevSeries')!.run());
  expect(await card()).toContain('1,00 л');

  await viewer.run(({ runAnalysis }) => runAnalysis('ct-dose'));
  await viewer.shows('#status', 'нет CTDIvol');
  await viewer.run(({ clearStudy }) => clearStudy(''));
  expect(await viewer.run(() => document.getElementById('ct-auto-card')!.hidden)).toBe(true);
});
