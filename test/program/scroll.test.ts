/*
 * Builds two CT series that overlap around one ball of air and checks what the viewer makes of
 * their joint scroll. The first test grows a region from either series and compares the volume
 * with the known one, then runs the lung analysis and the orthogonal planes, which ask for one
 * series first. `showScroll` brings the joint scroll back after each analysis, because the next
 * round starts from it. The second test leaves for another patient while that question is still
 * open.
 */
import { expect, test } from 'vitest';
import { sphere } from '../studies/phantoms.ts';
import type { SeriesDescription } from '../studies/study.ts';
import { newViewer } from './sharedViewer.ts';
import type { ViewerPage } from './viewerPage.ts';

const CHEST: SeriesDescription = {
  modality: 'CT',
  description: 'Body',
  slices: 100,
  rows: 128,
  spacing: 2,
  thickness: 3,
  centre: [0, 0, 90],
  // 697 cm³ of air where both series show the same 120 mm.
  phantom: sphere([0, 0, 0], 55, { value: -800, background: 40 }),
};
/**
 * At 2.5 mm a slice this series covers z from -190 to 60, and the chest at 3 mm covers -60 to 240.
 * The ball reaches from -55 to 55, so it lies whole in both, and counting the shared part twice
 * would about double its volume.
 */
const ABDOMEN: SeriesDescription = { ...CHEST, spacing: 1.8, thickness: 2.5, centre: [5, -4, -65] };

/** Grows a region from the middle of the ball on one slice of the scroll. */
async function grownVolume(viewer: ViewerPage, slice: number): Promise<number> {
  // Old measurements go first, so that the region found later is the one from this click. `step`
  // takes a difference, not an index. The ball's centre is at x = 0 and y = 0, so the negated
  // position of the image divided by the pixel spacing gives its column and row.
  const middle = await viewer.run(({ app }, index): [number, number] => {
    app.measures.clear();
    app.tools.left = 'grow3d';
    app.active!.step(index - app.active!.index);
    const { position, colSpacing, rowSpacing } = app.active!.image!;
    return [-position![0] / colSpacing, -position![1] / rowSpacing];
  }, slice);
  await viewer.settled();
  await viewer.click(0, middle);
  // The region may exist before its result does; until then the callback yields nothing usable and
  // the wait goes on.
  const mm3 = await viewer.until(({ app }) => {
    const region = [...app.measures.values()].flat().find((one) => one.type === 'grow3d');
    return region?.type === 'grow3d' && region.res?.mm3;
  });
  return (mm3 as number) / 1000;
}

test('in a scroll of overlapping series each place is measured once, and volumes are built from the chosen one', async () => {
  const viewer = await newViewer({ series: [CHEST, ABDOMEN] });
  const showScroll = () =>
    viewer.run(({ app, allSeries, setLayout }) => {
      setLayout('1x1');
      app.active!.setSeries(allSeries()[0]!);
    });
  await showScroll();
  // For each block, finds the first image below z = 2, which passes close to the middle of the
  // ball as long as the images run from high z to low. A slice far from it would put the click
  // outside the air.
  const slices = await viewer.run(({ app }) => {
    const { images, blocks } = app.active!.series!;
    return blocks!.map((block) => images.findIndex((one) => one.position![2] < 2 && block.images.includes(one)));
  });
  for (const slice of slices) expect(Math.abs((await grownVolume(viewer, slice)) / 697 - 1)).toBeLessThan(0.02);

  const choose = async (place: number) => {
    await viewer.page.waitForSelector('.ask-block');
    await viewer.page.click(`.ask-block p ~ button:nth-of-type(${place})`);
  };
  for (const place of [1, 2]) {
    await viewer.run(({ runAnalysis }) => runAnalysis('ct-lungs'));
    await choose(place);
    await viewer.shows('#status', 'объём 0,');
    await expect
      .poll(() => viewer.run(() => document.querySelector('#ct-auto-card:not([hidden])')?.textContent))
      .toMatch(/лёгких0,(69|70) л/);
    // The buttons count from 1, as the series numbers do, so the chosen place must equal the
    // number of the series now shown.
    expect(await viewer.run(({ app }) => app.active!.series!.number)).toBe(place);
    await viewer.page.click('[data-ca="close"]');
    await showScroll();
  }

  await viewer.page.click('#btn-3d');
  await viewer.page.click('#menu [data-id="ortho"]');
  await choose(2);
  await viewer.shows('#status', 'MPR: тяните линию');
  // One series has 100 images and the joint scroll 200, so 100 in each plane's viewport shows that
  // the volume came from the chosen series. Leaving the mode must bring the 200 back.
  await expect
    .poll(() => viewer.run(({ app }) => app.viewports.map(({ series }) => series!.images.length)))
    .toEqual([100, 100, 100]);
  await viewer.page.click('#modebar .mode-exit');
  expect(await viewer.run(({ app }) => app.active!.series!.images.length)).toBe(200);
});

test('the question for one of the series goes with its study', async () => {
  const patient = { name: 'Next', id: '2' };
  const viewer = await newViewer(
    { series: [CHEST, ABDOMEN].map((series) => ({ ...series, slices: 60 })) },
    { patient, series: [{ description: 'Next', slices: 4 }] },
  );
  const { page } = viewer;
  // With 60 slices the series still share z from 0 to 10 and form a scroll. It is found by its
  // `blocks`, since the other patient's series is in the list too.
  await viewer.run(({ app, allSeries }) => app.active!.setSeries(allSeries().find(({ blocks }) => blocks)!));
  await page.click('#btn-3d');
  await page.click('#menu [data-id="ortho"]');
  await page.waitForSelector('.ask-block');
  await viewer.run(({ commandOf }) => commandOf('nextPatient')!.run());
  await page.waitForSelector('.ask-block', { hidden: true });
  await viewer.settled();
  expect(await viewer.run(({ app }) => [app.active!.series!.desc, !!app.ortho])).toEqual(['Next', false]);
});
