import { expect, test } from 'vitest';
import { block } from '../studies/phantoms.ts';
import { startViewer } from './viewerPage.ts';

test('the lungs of a CT are measured and highlighted, and their card leaves with the study', async () => {
  const phantom = block([10, 10], [29, 29], { value: -800, background: 40 });
  const viewer = await startViewer({
    series: [{ modality: 'CT', slices: 10, rows: 40, cols: 40, spacing: 5, thickness: 10, phantom }],
  });
  const isBlue = () =>
    viewer.run(({ app }) => {
      const { ctx, canvas } = app.active!;
      const [red, , blue] = ctx.getImageData(canvas.width / 2, canvas.height / 2, 1, 1).data;
      return blue! > red! + 10;
    });
  await viewer.run(({ runAnalysis }) => runAnalysis('ct-lungs'));
  await viewer.shows('#ct-auto-card', 'Объём лёгких1,00 л');
  expect(await isBlue()).toBe(true);
  await viewer.page.click('[data-ca="show"]');
  expect(await isBlue()).toBe(false);

  await viewer.run(({ runAnalysis }) => runAnalysis('ct-dose'));
  await viewer.shows('#status', 'нет CTDIvol');
  await viewer.run(({ clearStudy }) => clearStudy(''));
  expect(await viewer.run(() => document.getElementById('ct-auto-card')!.hidden)).toBe(true);
});
