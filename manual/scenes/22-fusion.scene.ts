/*
 * Lays an earlier head study over a later one and takes pictures of three ways to show the two.
 * Both studies come from the same phantom and differ in the infarct, which the earlier one lacks.
 */
import { test } from 'vitest';
import { headAt } from '../../src/help/demo/main/head.ts';
import { startViewer } from '../../test/program/viewerPage.ts';
import { picture, standardSize } from './picture.ts';
import { brainMri, headSeries } from './studies.ts';

test('an earlier study over the present one', async () => {
  const flair = { brightest: 950 };
  // Tissue at mirrored points of the head. The earlier series swaps one for the other by identity,
  // so this relies on headAt giving the same object for the same tissue.
  const healthy = headAt(-33, 8, 22);
  const infarct = headAt(33, 8, 22);
  const viewer = await startViewer(
    brainMri({ date: '20250314', series: [headSeries('T2 FLAIR tra', (tissue) => tissue.flair, flair)] }),
    brainMri({
      date: '20240220',
      series: [headSeries('T2 FLAIR tra', (tissue) => (tissue === infarct ? healthy : tissue).flair, flair)],
    }),
  );
  await standardSize(viewer.page);
  await viewer.run(({ app, setLayout, Fusion }) => {
    // Dates written as YYYYMMDD sort as text in order of time, so the prior study comes first
    // whatever the order of loading.
    const [prior, current] = app.studies.toSorted((a, b) => a.date.localeCompare(b.date));
    setLayout('1x1');
    app.viewports[0]!.setSeries(current!.series[0]!);
    return Fusion.start(app.viewports[0]!, prior!.series[0]!);
  });
  await viewer.shows('#status', 'Совмещено');
  // Hides the passing message by style, so it can't cover the grid in any of the three pictures.
  await viewer.page.addStyleTag({ content: '#toast { display: none !important }' });
  await picture(viewer.page, '22-changes', '#grid');
  for (const [mode, name] of [
    ['Цветом', '22-blend'],
    ['Шторка', '22-curtain'],
  ] as const) {
    await viewer.page.click(`.fb-seg ::-p-text(${mode})`);
    await picture(viewer.page, name, '#grid');
  }
});
