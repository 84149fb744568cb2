/*
 * Runs the lung and dose analyses on a chest phantom one after the other and takes pictures of the
 * card, which both of them fill.
 */
import { test } from 'vitest';
import { startViewer } from '../../test/program/viewerPage.ts';
import { picture, standardSize } from './picture.ts';
import { chestCt } from './studies.ts';

test('the cards of lungs and dose', async () => {
  const chest = chestCt();
  // Adds a dose value to copies of the series and keeps their other tags. DLP is worked out from
  // CTDIvol and the scanned length, so the dose card needs it.
  const series = chest.series.map((one) => ({ ...one, tags: { ...one.tags, CTDIvol: 8.4 } }));
  const viewer = await startViewer({ ...chest, series });
  await standardSize(viewer.page);
  await viewer.run(({ runAnalysis }) => runAnalysis('ct-lungs'));
  await viewer.shows('#ct-auto-card', 'Объём лёгких');
  await picture(viewer.page, '29-lungs', '#grid');
  await picture(viewer.page, '29-card', '#ct-auto-card');
  await viewer.run(({ runAnalysis }) => runAnalysis('ct-dose'));
  await viewer.shows('#ct-auto-card', 'DLP');
  await picture(viewer.page, '29-dose', '#ct-auto-card');
});
