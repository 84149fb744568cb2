/*
 * Drives the chart panel of a running viewer, from a shape drawn with the mouse to the text that
 * the panel, the status line or the detached window then shows. `draw` picks a tool and drags it
 * over the image, and the tests then wait for the expected text. Steps build on one another: a
 * label such as ROI 2 depends on what was drawn before it in the same viewer.
 */
import { expect, test, vi } from 'vitest';
import { dynamic } from '../studies/dynamic.ts';
import { bolusSeries, IN_BRAIN } from '../studies/perfusion.ts';
import { newViewer } from './sharedViewer.ts';
import type { ViewerPage } from './viewerPage.ts';

/**
 * The shape runs 16 to the right and 10 down in the first viewport: `left` 8 gives (8, 20) to (24,
 * 30). Starts such as 8, 30 and 40 keep the shapes of one test from overlapping.
 */
async function draw(viewer: ViewerPage, tool: string, left: number, top = 20): Promise<void> {
  await viewer.run(({ app }, id) => Object.assign(app.tools, { left: id }), tool);
  await viewer.settled();
  await viewer.drag(0, [
    [left, top],
    [left + 16, top + 10],
  ]);
}

/**
 * One entry for each listed measurement of the active viewport, with `false` for one that has no
 * `color` field, so that it still holds its place.
 */
const colours = (viewer: ViewerPage) =>
  viewer.run(({ app, measureList }) => measureList(app.active!).map((one) => 'color' in one && one.color));

test('a region gets its curve, histogram and type; the curve steps the phases and leaves the saved colours alone', async () => {
  const viewer = await newViewer({ series: [dynamic('Breast DCE'), dynamic('Prostate DCE')] });
  const { page } = viewer;
  await viewer.run(({ app, setLayout }) => {
    setLayout('1x1');
    app.active!.setSeries(app.studies[0]!.series[0]!);
  });
  await draw(viewer, 'oval', 8);
  // Read before the panel opens, so that the comparison further down would catch a chart that
  // writes its own colours into the measurements.
  const saved = await colours(viewer);
  await page.keyboard.press('KeyG');
  await viewer.shows(
    '#chart-info',
    'тип III (вымывание) · раннее усиление 100% · пик 100% (60 с) · отсроченная фаза -25% к раннему пику',
  );

  // This leaves the slice of the region. The wait below asks for one measurement in view again, so
  // dragging along the curve has to bring back the slice as well as set the phase.
  await viewer.run(({ app }) => app.active!.step(-1));
  const plot = (await (await page.$('#chart canvas'))!.boundingBox())!;
  await page.mouse.move(plot.x + 60, plot.y + 100);
  await page.mouse.down();
  await page.mouse.move(plot.x + plot.width - 20, plot.y + 100, { steps: 4 });
  await page.mouse.up();
  await viewer.until(
    ({ app: { active }, measuresHere }) => active!.series!.phaseIndex === 4 && measuresHere(active!).length === 1,
  );
  await page.click('[data-unit="ms"]');
  await viewer.shows('#chart-info', 'пик 100% (60000 мс)');
  await page.click('[data-unit="s"]');
  await page.click('[data-mode="hist"]');
  // Enhancement of 100% doubles the starting value, and a fall of 25% from there leaves 1.5 times
  // it: a mean of 150 fits a start of 100 and a peak of 200.
  await viewer.shows('#chart-info', 'среднее 150 ± 0 · медиана 150');
  await draw(viewer, 'length', 30, 3);
  await page.click('[data-mode="profile"]');
  await viewer.shows('#chart-info', 'значения от 150 до 160');
  await page.click('#chart-close');
  // The line drawn meanwhile added a second entry, so just the first is compared.
  expect((await colours(viewer)).slice(0, 1)).toEqual(saved);

  await viewer.run(({ app, chartOfRegion }) => {
    app.measures.clear();
    app.active!.setSeries(app.studies[0]!.series.find(({ desc }) => desc.includes('Prostate'))!);
    chartOfRegion('tic');
  });
  // A line gives no curve, so the panel stays hidden until the oval comes. The line still takes a
  // number, which makes the oval ROI 2.
  await draw(viewer, 'length', 40, 3);
  expect(await page.$eval('#chart', (panel) => panel.checkVisibility())).toBe(false);
  await draw(viewer, 'oval', 8);
  await viewer.shows('#chart-info', 'PI-RADS');
  await expect
    .poll(() => page.$eval('.chart-row', (row) => row.textContent))
    .toBe('ROI 2 · Срез 2: пик 100% (60 с) · последняя фаза -25% к пику');
});

test('the detached panel follows the viewer, and docks when its window is closed', async () => {
  const viewer = await newViewer({ series: [dynamic('Breast DCE')] });
  const { page } = viewer;
  await page.click('#modebar [data-offer="tic"]');
  await draw(viewer, 'oval', 8);
  await viewer.shows('#chart-info', 'тип III');
  await page.click('#chart-detach');
  await viewer.until(({ Charts }) => Charts.detached && !document.getElementById('chart'));
  await draw(viewer, 'oval', 40, 3);
  // An empty address gives the window that is open under this name.
  const inWindow = () => viewer.run(() => window.open('', 'osr-charts')!.document.body.textContent);
  await vi.waitFor(async () => expect(await inWindow()).toContain('ROI 2 · Срез 2: тип I (нарастающий)'));
  await viewer.run(() => window.open('', 'osr-charts')!.close());
  await viewer.until(({ Charts }) => !Charts.detached && document.getElementById('chart')?.checkVisibility());
  // Two regions gave two rows, and the docked panel must drop the row of the one that is deleted.
  await page.keyboard.press('Delete');
  await viewer.until(() => document.querySelectorAll('.chart-row').length === 1);
});

test('a graph with nothing to show hands over its tool and says what to draw; an old problem leaves with the next command', async () => {
  const viewer = await newViewer({ series: [{ modality: 'CT', slices: 3 }, { phantom: [10, 20, 30] }] });
  const { page } = viewer;
  const left = () => viewer.run(({ app }) => app.tools.left);
  const status = () => page.$eval('#status', ({ textContent }) => textContent);
  await viewer.run(({ commandOf }) => commandOf('chartProfile')!.run());
  await viewer.shows('#status', 'Проведите линию на снимке');
  await expect.poll(() => left()).toBe('length');
  await page.click('#chart [data-mode="hist"]');
  await viewer.shows('#status', 'Нарисуйте эллипс на снимке');
  await expect.poll(() => left()).toBe('oval');
  await viewer.run(({ app, allSeries }) => app.active!.setSeries(allSeries()[1]!));
  await viewer.shows('#chart', 'У цветного снимка нет значений');
  await page.click('#chart-close');
  await vi.waitFor(async () => expect(await status()).toBe(''));

  await viewer.run(({ app, startProgram }) => startProgram({ mode: 'tic' }, app.studies[0]!, undefined));
  await viewer.shows('#status', 'подходящей серии в исследовании не нашлось');
  // Scrolling must not take the message away, whereas picking a tool below does.
  await page.keyboard.press('ArrowDown');
  expect(await status()).not.toBe('');
  await page.click('[data-tool="wl"]');
  await vi.waitFor(async () => expect(await status()).toBe(''));
});

test('the curve of a perfusion is drawn from the first region, for which the doctor gets the tool', async () => {
  const viewer = await newViewer({ series: [bolusSeries({ slices: 2 })] });
  await viewer.page.locator('#series ::-p-text(График накопления)').click();
  await viewer.shows('#status', 'Нарисуйте эллипс на снимке');
  await viewer.settled();
  await viewer.drag(0, [IN_BRAIN.a, [IN_BRAIN.a[0] + 8, IN_BRAIN.a[1] + 8]]);
  await viewer.until(({ Charts }) => Charts.showsCurves);
});
