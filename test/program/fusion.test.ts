import { expect, test } from 'vitest';
import { type Phantom, sphere } from '../studies/phantoms.ts';
import type { SeriesDescription } from '../studies/study.ts';
import { colourIn, copiedBy } from './copiedPicture.ts';
import { startViewer, type ViewerPage } from './viewerPage.ts';

const ball = (x: number): Phantom => sphere([x, 0, 0], 9, { value: 800, background: 0 });
const volume = { slices: 21, rows: 64, cols: 64, spacing: 1, thickness: 1 } satisfies SeriesDescription;

const colourAt = async (viewer: ViewerPage, point: [number, number]) =>
  viewer.run(
    ({ app }, [x, y]) => {
      const { ctx, canvas } = app.viewports[0]!;
      const { left, top } = canvas.getBoundingClientRect();
      return [...ctx.getImageData(x - left, y - top, 1, 1).data.slice(0, 3)];
    },
    await viewer.pointAt(0, point),
  );

/** Lays one series over another by the viewport's menu. */
async function fuse(viewer: ViewerPage, base: string, overlay: string): Promise<void> {
  await viewer.run(({ app, allSeries, setLayout }, name) => {
    setLayout('1x1');
    app.viewports[0]!.setSeries(allSeries().find(({ desc }) => desc === name)!);
  }, base);
  await viewer.settled();
  await viewer.run(({ app, allSeries, viewportMenu, onViewportMenu }, name) => {
    viewportMenu(app.viewports[0]!, null, [0, 0]);
    onViewportMenu(app.viewports[0]!, `fusion:${allSeries().find(({ desc }) => desc === name)!.uid}`, null);
  }, overlay);
  await viewer.until(({ app }) => app.viewports[0]!.fusion?.win);
}

test('an earlier study is aligned by itself, and the change map shows what a hand shift spoils', async () => {
  const patient = { name: 'Иванов^Иван', id: '7' };
  const viewer = await startViewer(
    { patient, date: '20240301', series: [{ ...volume, description: 'now', phantom: ball(0) }] },
    { patient, date: '20230301', series: [{ ...volume, description: 'before', phantom: ball(6) }] },
  );
  await fuse(viewer, 'now', 'before');
  await viewer.shows('#status', 'Совмещено: сдвиг -6.0, 0.0 мм, срез +0 · ');
  await viewer.shows('.fusion-bar', 'Предыдущее01.03.2023 · before');
  await viewer.shows('.vh-tags', '+ before');
  const isRed = async () => {
    const [red, green] = await colourAt(viewer, [25, 32]);
    return red! - green! > 100;
  };
  expect(await isRed()).toBe(false);

  await viewer.page.keyboard.down('Alt');
  await viewer.drag(0, [
    [20, 32],
    [30, 32],
  ]);
  await viewer.page.keyboard.up('Alt');
  await expect.poll(isRed).toBe(true);
  const copy = await copiedBy(viewer.program, () =>
    viewer.run(({ commandOf }) => void commandOf('copySnapshot')!.run()),
  );
  const [x, y] = await viewer.pointAt(0, [25, 32]);
  const box = (await (await viewer.page.$('#grid canvas'))!.boundingBox())!;
  const [red, green] = await colourIn(viewer.page, copy, [(x - box.x) / box.width, (y - box.y) / box.height]);
  expect(red! - green!).toBeGreaterThan(100);

  await viewer.page.click('#modebar .mode-exit');
  await viewer.until(({ app }) => !app.viewports[0]!.fusion && !document.querySelector('.fusion-bar'));
  expect(await isRed()).toBe(false);
});

test('a series of another plane is resliced, takes the brightness drag, and a failed alignment says so', async () => {
  const viewer = await startViewer({
    series: [
      { ...volume, description: 'flat', phantom: 0 },
      { ...volume, description: 'coronal', plane: 'coronal', phantom: ball(-15) },
    ],
  });
  await fuse(viewer, 'flat', 'coronal');
  expect(await colourAt(viewer, [17, 32])).not.toEqual(await colourAt(viewer, [47, 32]));

  const widths = () => viewer.run(({ app: { active } }) => [active!.view.ww, active!.fusion!.win!.ww] as const);
  const [base, overlay] = await widths();
  await viewer.run(({ app }) => {
    app.tools.left = 'wl';
  });
  await viewer.page.keyboard.press('Backquote');
  await viewer.drag(0, [
    [10, 50],
    [25, 50],
  ]);
  await expect.poll(async () => (await widths())[1]).toBeGreaterThan(overlay);
  expect((await widths())[0]).toBe(base);

  await viewer.page.click('.fb-align');
  await viewer.shows('#status', 'совместить снимки не удалось');
});
