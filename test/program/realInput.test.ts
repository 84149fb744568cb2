import { expect, test } from 'vitest';
import { startViewer } from './viewerPage.ts';

test('a length drawn with the real mouse is measured, and the Delete key removes it', async () => {
  const viewer = await startViewer({ series: [{ slices: 3, rows: 64, cols: 64, spacing: 1 }] });
  await viewer.run(({ app }) => {
    app.tools.left = 'length';
  });
  await viewer.drag(0, [
    [10, 20],
    [40, 20],
  ]);
  const { pts } = await viewer.until(({ app, measureList }) =>
    measureList(app.active!).find((one) => one.type === 'length'),
  );
  expect(pts[1]![0] - pts[0]![0]).toBeCloseTo(30, 0);
  await viewer.page.keyboard.press('Delete');
  await viewer.until(({ app, measureList }) => measureList(app.active!).length === 0);
});
