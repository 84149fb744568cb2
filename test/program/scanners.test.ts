/** Studies as different scanners and archives store them. */
import { expect, test, vi } from 'vitest';
import { gradientEchoes, SIX_ECHOES } from '../studies/dixon.ts';
import type { SeriesDescription } from '../studies/study.ts';
import { newViewer } from './sharedViewer.ts';
import { viewerPage } from './viewerPage.ts';

const small: SeriesDescription = { slices: 6, rows: 16, cols: 16 };

/** A grey ramp that a scanner's console has saved of a CT. */
const captured = (description: string, tags: SeriesDescription['tags']): SeriesDescription => ({
  ...small,
  slices: 1,
  modality: 'CT',
  description,
  tags: { ...tags, RescaleIntercept: undefined, RescaleSlope: undefined },
  pixels: { allocated: 8, intercept: 0 },
  // Sixteen columns give stored values from 100 to 250 in steps of 10, which fit into the 8 bits
  // allocated.
  phantom: ({ col }) => 100 + col * 10,
});

// Three series go in and two viewports are expected, so the SEG must not take one. Centre minus
// and plus half the width gives the ends of the brightness range: 250 is the value of the last
// column, and 110 is the second darkest, as 100 counts as background.
test('what is no picture takes no viewport from one, and a captured screen has no Hounsfield units', async () => {
  const viewer = await newViewer({
    series: [
      { ...small, description: 'SEG', tags: { Modality: 'SEG', SOPClassUID: '1.2.840.10008.5.1.4.1.1.66.4' } },
      captured('Capture', { SOPClassUID: '1.2.840.10008.5.1.4.1.1.7' }),
      captured('Saved as a CT', { ImageType: 'DERIVED\\SECONDARY\\SCREEN SAVE' }),
    ],
  });
  // The darkest values count as background.
  const shown = await viewer.run(({ app }) =>
    app.viewports.map(({ series, view }) => [series?.desc, view.wc - view.ww / 2, view.wc + view.ww / 2]),
  );
  expect(shown).toEqual([
    ['Capture', 110, 250],
    ['Saved as a CT', 110, 250],
  ]);
});

test('echoes that an archive compressed without loss still give the fat fraction', async () => {
  // A fifth and four fifths of fat.
  const halves = [
    [1566, 1139, 1415, 1509, 1156, 956],
    [1425, 772, 1233, 1323, 786, 467],
  ];
  // Each row of `halves` has one value per echo, picked by the place of `te` in `SIX_ECHOES`.
  // Columns below 32 take the first row, the others the second.
  const echoes = gradientEchoes(SIX_ECHOES, ({ col, te }) => halves[col < 32 ? 0 : 1]![SIX_ECHOES.indexOf(te)]!);
  const packed: SeriesDescription = {
    ...echoes,
    syntax: 'RLE',
    tags: { ...echoes.tags, ImageType: 'DERIVED\\SECONDARY' },
  };
  const viewer = await newViewer({ series: [packed] });
  await viewer.run(({ runAnalysis }) => runAnalysis('decay'));
  // The analysis opens a second viewer window, so the wait is for one that differs from the window
  // it was started in.
  const window = await vi.waitUntil(() => [...viewer.program.windows.viewers].find((one) => one !== viewer.window));
  const liver = await viewerPage(viewer.program, window);
  await liver.shows('#chart-info', 'Обведите печень эллипсом');
  await liver.settled();
  // Pixel 10 comes from the part with a fifth of fat and pixel 50 from the part with four fifths,
  // hence 20 and 80 percent.
  const fractions = await liver.run(({ app }) => [10, 50].map((i) => app.viewports[3]!.image!.pixels![i]));
  expect(fractions).toEqual([20, 80]);
});
