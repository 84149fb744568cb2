import { expect, test } from 'vitest';
import type { StudyDescription } from '../studies/study.ts';
import { type InViewer, startViewer, type ViewerPage } from './viewerPage.ts';

const slices = { slices: 20, rows: 24, cols: 24, spacing: 1, thickness: 1 };
const study = (uid: string): StudyDescription => ({
  uid,
  patient: { name: `P${uid}`, id: uid },
  series: [
    { description: `${uid} A`, ...slices },
    { description: `${uid} B`, ...slices },
  ],
});

const seen = (viewer: ViewerPage) =>
  viewer.run(({ app, Fusion }) =>
    JSON.stringify([
      app.layout,
      app.colFr,
      app.hang?.name,
      app.viewports.map((viewport) => [
        viewport.series?.desc,
        viewport.orientation,
        viewport.slab.mode,
        viewport.index,
        viewport.view.zoom,
        viewport.view.ww,
        viewport.fusion?.series.desc,
        Fusion.settings(viewport),
      ]),
    ]),
  );

/** Reads the first study in an arrangement of its own, then turns to the second. */
async function interrupted(): Promise<{ viewer: ViewerPage; left: string }> {
  const viewer = await startViewer(study('1.7.1'), study('1.7.2'));
  await viewer.run(async ({ app, setLayout, allSeries, setActive, Fusion }) => {
    setLayout('1x2', { keepEmpty: true });
    const [one, two] = app.viewports as [(typeof app.viewports)[0], (typeof app.viewports)[0]];
    const [a, b] = allSeries().filter(({ desc }) => desc.startsWith('1.7.1'));
    one.setSeries(b!, 3);
    two.setSeries(a!);
    await two.setOrientation('coronal');
    await two.setSlab('mip', 4);
    two.step(5);
    Object.assign(one.view, { zoom: 2, ww: 77 });
    one.preset = 'custom';
    app.colFr = [2, 1];
    setActive(two);
    await Fusion.start(one, a!);
    Object.assign(one.fusion!, { mode: 'swipe', swipe: 0.25, dx: 3 });
    app.hang = { study: app.studies.find(({ uid }) => uid === '1.7.1')!, name: 'Моя', prev: '1x1' };
  });
  await viewer.until(({ app }) => app.viewports[0]?.fusion?.win);
  // The pixels give a viewport its brightness.
  await viewer.settled();
  const left = await seen(viewer);
  await viewer.run(({ commandOf }) => commandOf('nextPatient')!.run());
  await viewer.until(({ app }) => app.active?.series?.desc.startsWith('1.7.2'));
  await viewer.run(({ saveSession }) => saveSession());
  expect(await seen(viewer)).not.toBe(left);
  return { viewer, left };
}

const WAYS: Record<string, (viewer: InViewer) => unknown> = {
  'stepping back': ({ commandOf }) => commandOf('prevPatient')!.run(),
  'closing the second study': () => document.querySelector<HTMLElement>('#series .sc-close-study')!.click(),
  'opening it from the list': ({ app, loadPaths }) =>
    loadPaths(app.images.filter(({ studyUid }) => studyUid === '1.7.1').map(({ filePath }) => filePath)),
  'its notes': () =>
    [...document.querySelectorAll<HTMLElement>('#series .sc-study')]
      .find((entry) => entry.textContent?.includes('P1.7.1'))!
      .querySelector<HTMLElement>('.sc-notes')!
      .click(),
};

test.each(Object.entries(WAYS))('%s brings an interrupted study back as it was left', async (_way, goBack) => {
  const { viewer, left } = await interrupted();
  await viewer.run(goBack);
  await expect.poll(() => seen(viewer)).toBe(left);
  await viewer.shows('#hang-bar:not([hidden])', 'Моя');
});

test('leaving a reformatting mode, also for another study, brings back what was read before it', async () => {
  const { viewer, left } = await interrupted();
  await viewer.run(({ commandOf }) => commandOf('prevPatient')!.run());
  await expect.poll(() => seen(viewer)).toBe(left);
  const reformat = async () => {
    await viewer.run(({ orthoMpr }) => orthoMpr());
    await viewer.run(({ saveSession }) => saveSession());
  };
  await reformat();
  await viewer.run(({ backTo2D }) => backTo2D());
  await expect.poll(() => seen(viewer)).toBe(left);
  await reformat();
  await viewer.run(({ commandOf }) => commandOf('nextPatient')!.run());
  await viewer.run(({ commandOf }) => commandOf('prevPatient')!.run());
  await viewer.until(({ app }) => app.ortho);
  await viewer.run(({ backTo2D }) => backTo2D());
  await expect.poll(() => seen(viewer)).toBe(left);
});

test('the mirror offers its steps on any series, and leaves the study as it was read', async () => {
  const { viewer, left } = await interrupted();
  const { page } = viewer;
  await viewer.run(({ commandOf }) => commandOf('prevPatient')!.run());
  await expect.poll(() => seen(viewer)).toBe(left);
  await viewer.run(({ app, mirrorMode }) => mirrorMode(app.viewports[1]!));
  await page.locator('#modebar [data-offer="mirror-lock"]').click();
  await page.locator('#modebar [data-offer="mirror-all"]').click();
  await viewer.shows('#status', 'Нарисуйте ROI (эллипс, полигон), затем отразите её');
  await expect.poll(() => viewer.run(({ app }) => app.tools.left)).toBe('oval');
  await page.click('#modebar .mode-exit');
  await expect.poll(() => seen(viewer)).toBe(left);
});

test('a study that was left in the orthogonal MPR returns to its planes, turned and placed as they were', async () => {
  const viewer = await startViewer(study('1.7.1'));
  const paths = await viewer.run(({ app }) => app.images.map(({ filePath }) => filePath));
  const planes = () =>
    viewer.run(({ app }) =>
      JSON.stringify([
        app.orthoCenter,
        app.viewports.map(({ series, orientation, index, obl, view }) => [
          series?.desc,
          orientation,
          index,
          orientation === 'oblique' && obl,
          view.zoom,
          view.ww,
        ]),
      ]),
    );
  const there = async () => {
    await viewer.run(({ orthoMpr }) => orthoMpr());
    await viewer.run(({ app }) => {
      app.viewports[1]!.step(5);
      Object.assign(app.viewports[2]!.view, { zoom: 3, ww: 88 });
    });
  };
  const leave = async () => {
    const left = await planes();
    await viewer.run(({ saveSession, clearStudy }) => {
      saveSession();
      clearStudy('');
    });
    await viewer.run(({ loadPaths }, files) => loadPaths(files), paths);
    await viewer.until(({ app }) => app.ortho);
    await expect.poll(planes).toBe(left);
  };
  await there();
  await leave();
  await viewer.run(({ app, obliqueBegin, obliqueTurn }) => {
    const turn = obliqueBegin(app.viewports[0]!, [20, 12] as never)!;
    obliqueTurn(app.viewports[0]!, turn, [18, 18] as never);
  });
  await viewer.until(({ app }) => app.viewports[1]!.orientation === 'oblique');
  await leave();
});

test('one series in the only viewport of another study does not replace the arrangement of its own', async () => {
  const { viewer, left } = await interrupted();
  await viewer.run(({ app, setLayout, allSeries, saveSession }) => {
    setLayout('1x1');
    app.viewports[0]!.openDropped(allSeries().find(({ desc }) => desc === '1.7.1 A')!);
    saveSession();
  });
  await viewer.run(WAYS['opening it from the list']!);
  await expect.poll(() => seen(viewer)).toBe(left);
});

test('a comparison leaves the study that was read as it was', async () => {
  const { viewer, left } = await interrupted();
  await viewer.run(({ commandOf }) => commandOf('prevPatient')!.run());
  await expect.poll(() => seen(viewer)).toBe(left);
  const compare = async () => {
    await viewer.run(() => document.querySelector<HTMLElement>('#btn-compare')!.click());
    await viewer.page.waitForSelector('#menu [data-id="compare:1.7.2"]');
    await viewer.page.click('#menu [data-id="compare:1.7.2"]');
    await viewer.until(({ app }) => app.compare);
  };
  await compare();
  await viewer.run(() => document.querySelector<HTMLElement>('#btn-compare')!.click());
  await viewer.page.waitForSelector('#menu [data-id="compare:off"]');
  await viewer.page.click('#menu [data-id="compare:off"]');
  await expect.poll(() => seen(viewer)).toBe(left);
});
