/*
 * Takes the pictures of the charts and of the analysis card, and of an analysis program that opens
 * in a window of its own. The chest test switches a chart on first and draws the region or line
 * for it afterwards. The curve needs a series with time phases, which is built here and put in
 * front of the ordinary brain series.
 */
import { test, vi } from 'vitest';
import { startViewer, viewerPage } from '../../test/program/viewerPage.ts';
import { strokeDsc } from './mapStudies.ts';
import { dragThrough, fullView, pressShifted, showLevel } from './marking.ts';
import { picture, standardSize } from './picture.ts';
import { brainMri, chestCt, headSeries } from './studies.ts';

/**
 * Acquisition times as HHMMSS, one for each phase: 10:00:00, 10:01:00, 10:01:30 and so on, so the
 * steps are uneven. The list also sets the number of phases, and UPTAKE must have as many entries
 * because both are read by phase.
 */
const STARTS = ['100000', '100100', '100130', '100200', '100300', '100400'];
const UPTAKE = [0, 0.5, 0.9, 1, 0.92, 0.8];
/**
 * Within 11 of (33, 8, 22) the signal rises to 2.1 times t1 at phase 3 and falls back to 1.88 at
 * phase 5. Elsewhere it gains 6 percent at most, so the curve of a region in the lesion has a
 * clear peak.
 */
const enhancing = headSeries(
  'T1 DCE dyn',
  ({ t1 }, { x, y, z, phase }) => t1 * (1 + UPTAKE[phase]! * (Math.hypot(x - 33, y - 8, z - 22) < 11 ? 1.1 : 0.06)),
  {
    rows: 160,
    slices: 7,
    phases: STARTS.length,
    tags: ({ phase }) => ({ AcquisitionTime: STARTS[phase]!, WindowCenter: 550, WindowWidth: 1100 }),
  },
);

test('histogram and profile', async () => {
  const viewer = await startViewer(chestCt());
  const { page } = viewer;
  await standardSize(page);
  await showLevel(viewer, 30);
  await pressShifted(viewer, 'KeyK');
  await page.keyboard.press('KeyE');
  await viewer.settled();
  await dragThrough(viewer, [-25, -45], [30, 5]);
  await viewer.settled();
  await picture(page, '16-histogram');
  await page.keyboard.press('Delete');
  await pressShifted(viewer, 'KeyJ');
  await page.keyboard.press('KeyL');
  await viewer.settled();
  await dragThrough(viewer, [-60, 38], [80, 38]);
  await viewer.settled();
  await picture(page, '16-profile');
});

test('the analysis card and a curve', async () => {
  const viewer = await startViewer(brainMri({ series: [enhancing, ...brainMri().series] }));
  const { page } = viewer;
  await standardSize(page);
  await fullView(viewer);
  // The callback runs in the page and can't see the variables of the test, so the index is passed
  // as an argument. It goes through at(), so -1 means the last series and 0 the first.
  const show = async (index: number) => {
    await viewer.run(({ app, setLayout }, at) => {
      setLayout('1x1');
      app.active!.setSeries(app.studies[0]!.series.at(at)!);
    }, index);
    await viewer.settled();
  };
  await show(-1);
  await page.click('#btn-analysis');
  await picture(page, '23-card');
  await page.keyboard.press('Escape');
  await show(0);
  await page.keyboard.press('KeyG');
  await page.keyboard.press('KeyE');
  await viewer.settled();
  // The box is centred on (33, 8) and its corners are about 8.5 from there. At the level of the
  // lesion's centre it therefore lies wholly inside the enhancing sphere.
  await dragThrough(viewer, [27, 2], [39, 14]);
  await viewer.shows('#chart-info', 'пик');
  await page.click('#chart canvas');
  await viewer.settled();
  await picture(page, '16-curve');
});

test('a program with steps', async () => {
  const viewer = await startViewer(strokeDsc);
  const { page, program, window } = viewer;
  await standardSize(page);
  await fullView(viewer);
  await page.click('#btn-analysis');
  await page.click('[data-program="perf"]');
  // The click opens a second window, and the test has to find it among the program's viewers as
  // the one that is not the starting window. Steps from here on go to tool, not to page.
  const tool = await viewerPage(
    program,
    await vi.waitUntil(() => [...program.windows.viewers].find((one) => one !== window), 60_000),
  );
  await standardSize(tool.page);
  await tool.until(() => document.querySelectorAll('.step.done').length >= 3);
  await tool.settled();
  await picture(tool.page, '23-steps', ':has(> .step-main), aside:has(.step-main)');
});
