/** Studies as different scanners and archives store them. */
import { expect, test } from 'vitest';
import type { SeriesDescription } from '../studies/study.ts';
import { startViewer } from './viewerPage.ts';

const small: SeriesDescription = { slices: 6, rows: 16, cols: 16 };

test('what is no picture takes no viewport from one, and a captured screen has no Hounsfield units', async () => {
  const viewer = await startViewer({
    series: [
      { ...small, description: 'SEG', tags: { Modality: 'SEG', SOPClassUID: '1.2.840.10008.5.1.4.1.1.66.4' } },
      {
        ...small,
        slices: 1,
        modality: 'CT',
        description: 'Capture',
        tags: { SOPClassUID: '1.2.840.10008.5.1.4.1.1.7', RescaleIntercept: undefined, RescaleSlope: undefined },
        pixels: { allocated: 8, intercept: 0 },
        phantom: ({ col }) => 100 + col * 10,
      },
    ],
  });
  // The darkest values count as background.
  const shown = await viewer.run(({ app }) =>
    app.viewports.map(({ series, view }) => [series?.desc, view.wc - view.ww / 2, view.wc + view.ww / 2]),
  );
  expect(shown).toEqual([['Capture', 110, 250]]);
});
