/*
 * Drives the perfusion tool in its own window on made-up bolus series: the full course from
 * arteries to mirrored regions, a head that moves, and a series without a bolus. `openProgram`
 * starts the analysis from a viewer and returns the new window's page, on which the small helpers
 * press, drag and wait. Results are mostly awaited as text or as the names of the maps in the
 * viewports. Within a test the steps build on each other, so regions and arteries from earlier
 * steps count in later ones.
 */
import { expect, test, vi } from 'vitest';
import { bolusSeries, bolusSignal, IN_BRAIN } from '../studies/perfusion.ts';
import { newViewer } from './sharedViewer.ts';
import { type ViewerPage, viewerPage } from './viewerPage.ts';

async function openProgram(viewer: ViewerPage): Promise<ViewerPage> {
  const { program, window } = viewer;
  await viewer.run(({ runAnalysis }) => runAnalysis('perf'));
  // The tool is recognised as the window that is not the viewer's own, so the program should have
  // no third one open.
  const opened = await vi.waitUntil(() => [...program.windows.viewers].find((one) => one !== window));
  const tool = await viewerPage(program, opened);
  await tool.page.setViewport({ width: 1600, height: 1000 });
  return tool;
}

/**
 * A locator waits until the button is there and can be clicked, while `page.click` in `step` fails
 * at once if the element is missing.
 */
const press = (tool: ViewerPage, text: string) => tool.page.locator(`button::-p-text(${text})`).click();
const step = (tool: ViewerPage, id: string) => tool.page.click(`.step[data-step="${id}"]`);

/**
 * The first viewport is left out, and of each series only the first word of its description
 * counts. An empty viewport adds an empty word, so this holds only when all the maps are in place
 * and in order.
 */
const showsMaps = (tool: ViewerPage, names: string) =>
  tool.until(
    ({ app }, all) =>
      app.viewports
        .slice(1)
        .map(({ series }) => series?.desc.split(' ')[0])
        .join(' ') === all,
    names,
  );

const drawAround = (tool: ViewerPage, [x, y]: readonly [number, number]) =>
  tool.drag(1, [
    [x - 7, y - 7],
    [x + 7, y + 7],
  ]);

test('arteries, maps, the table of regions and their mirror pair', async () => {
  const viewer = await newViewer({ series: [bolusSeries()] });
  // This is stored before the tool opens, which then reports that it runs without motion
  // correction.
  await viewer.run(() => localStorage.setItem('osr_perf_motion', '0'));
  const tool = await openProgram(viewer);
  const { page } = tool;
  await tool.shows('.perf-summary', 'Артерий: 5 (найдены автоматически)Без коррекции движения');
  await showsMaps(tool, 'CBV CBF MTT Tmax TTP');
  expect(await tool.run(({ app }) => app.tools.left), 'a drag on the maps draws nothing yet').toBe('wl');

  await step(tool, 'roi');
  await tool.settled();
  await drawAround(tool, IN_BRAIN.a);
  await tool.shows('.perf-table', 'ROI 1');
  await tool.settled();
  await drawAround(tool, IN_BRAIN.b);
  await tool.shows('.perf-table', 'ROI 2');
  await tool.shows('#chart-info', 'ROI 2: исходный 1000 · минимум -20 % на 24 с (фаза 17)');
  // The panel has the regions' values, so no rows cover the maps.
  await tool.settled();
  expect(await page.$$('.mrow')).toEqual([]);
  const copied = vi.spyOn(viewer.program.platform.clipboard, 'writeText').mockResolvedValue();
  await press(tool, 'Копировать');
  await vi.waitFor(() => expect(copied).toHaveBeenCalled());
  // The rows agree with each other and with the chart: 9,66 / 125 × 60 is about 4,64 s, the MTT of
  // ROI 1 but for rounding, and the minimum of -20 % in ROI 2 is its PBP of 80,0.
  expect(copied.mock.lastCall![0].split('\n').slice(0, 6)).toEqual([
    '\tROI 1\tROI 2',
    'CBV, мл/100 г\t9,66\t20,0',
    'CBF, мл/100 г/мин\t125\t265',
    'MTT, с\t4,63\t4,54',
    'TTP, с\t24,0\t24,0',
    'PBP, %\t90,0\t80,0',
  ]);

  // An artery's row takes all viewports to its slice for as long as the pointer is in the panel.
  await step(tool, 'aif');
  await page.locator('.perf-arteries > :nth-child(5)').hover();
  await tool.until(({ app }) => app.viewports.every(({ index }) => index === 4));
  await page.hover('.step-main');
  await tool.until(({ app }) => app.viewports.every(({ index }) => index === 2));

  // Without an artery the values are relative: the names get an r, PBP takes the place of Tmax,
  // and the first region stands at 100.
  await press(tool, 'Без артерии');
  await showsMaps(tool, 'rCBV rCBF rMTT TTP PBP');
  await tool.shows('.perf-table', 'rCBV, отн.100');
  await expect
    .poll(() => tool.run(({ allSeries }) => allSeries().filter(({ perfSource }) => perfSource).length))
    .toBe(5);
  await press(tool, 'Указать');
  await tool.settled();
  // The viewports are back at index 2, which the artery's row counts from one as slice 3.
  await tool.click(0, [73, 53]);
  await tool.shows('.perf-arteries', 'A1 · срез 3 · пик 21 с');
  await showsMaps(tool, 'CBV CBF MTT Tmax TTP');
  // The artery that the doctor chose outlasts a new search.
  await press(tool, 'Найти заново');
  await tool.shows('.perf-arteries', 'A5');
  await press(tool, 'Отменить');
  // The number of rows is awaited first, because the list of five has an A1 as well.
  await tool.until(() => document.querySelectorAll('.perf-arteries > *').length === 1);
  await tool.shows('.perf-arteries', 'A1 · срез 3 · пик 21 с');
  await showsMaps(tool, 'CBV CBF MTT Tmax TTP');

  await page.click('.perf-aif .perf-check');
  await press(tool, 'Настройки изменены');
  await tool.shows('#status', 'по артерии (оценка) · с поправкой на утечку');

  await step(tool, 'mirror');
  for (const label of ['Зафиксировать ось', 'Отразить на всех картах']) await press(tool, label);
  await showsMaps(tool, 'CBV CBF MTT Tmax TTP');
  await tool.shows('.perf-table', 'ROI 4 ↔');
});

test('a moved head is corrected, and without an artery the doctor is asked for one', async () => {
  // An ellipse with half axes of 16 and 22 pixels, which moves 3 columns to the right from phase
  // 30 on.
  const phantom = ({ col, row, phase }: { col: number; row: number; phase: number }) =>
    Math.hypot((col - 32 - (phase >= 30 ? 3 : 0)) / 16, (row - 32) / 22) < 1 ? bolusSignal(...IN_BRAIN.a, phase) : 0;
  const tool = await openProgram(
    await newViewer({ series: [bolusSeries({ slices: 2, rows: 64, cols: 64, phantom })] }),
  );
  // Column 18 of the middle row in phase 35 tells whether the shift was undone. Around column 32
  // it lies inside, as 14 / 16 < 1; around the moved centre 35 it lies outside, as 17 / 16 > 1,
  // and reads 0.
  const leftEdge = () => tool.run(({ app }) => app.toolSeries!.phases![35]!.images[0]!.pixels![32 * 64 + 18]);
  await tool.shows('.step-hint', 'Артерия не нашлась сама');
  await expect.poll(() => leftEdge()).toBeGreaterThan(900);

  await step(tool, 'mask');
  await tool.shows('.perf-fold', 'исправлено: до 3.0 мм');

  // The end of the first pass, dragged far to the left, stops one phase after the peak.
  const { x, y, width } = (await (await tool.page.$('.perf-mask > canvas'))!.boundingBox())!;
  // The canvas has 8 pixels of margin on either side of phases 0 to 39, and the handle is taken at
  // 20. On a canvas 406 wide that is 8 + 20 / 39 × 390 = 208.
  await tool.page.mouse.move(x + 8 + (20 / 39) * (width - 16), y + 40);
  await tool.page.mouse.down();
  await tool.page.mouse.move(x, y + 40, { steps: 3 });
  await tool.page.mouse.up();
  await tool.shows('.perf-mask details', 'Конец первого прохода: фаза18');
  await tool.shows('.perf-calculate', 'Пересчитать карты');

  await tool.page.click('.perf-motion .perf-check');
  await tool.shows('#status', 'Коррекция движения снята');
  await expect.poll(() => leftEdge()).toBe(0);

  await tool.page.click('.perf-mask summary');
  // Replaced on the prototype, this makes each later `setItem` in the page fail as if the storage
  // were full. It is not undone, so it comes last.
  await tool.run(() => {
    Storage.prototype.setItem = () => {
      throw new Error('full');
    };
  });
  await press(tool, 'Запомнить как умолчание');
  await tool.shows('#status', 'Не удалось запомнить');
});

test('a series through which no contrast passes gets no maps, and the doctor is told', async () => {
  // The signal only switches between two levels every four phases: right of column 40 it is 1000
  // in phases 0 to 3, 1040 in phases 4 to 7, and so on. It never falls below its start as a bolus
  // would make it.
  const phantom = ({ col, row, phase }: { col: number; row: number; phase: number }) =>
    Math.hypot((col - 32) / 16, (row - 32) / 22) < 1 ? 1000 + ((phase >> 2) % 2) * (col > 40 ? 40 : 5) : 0;
  const tool = await openProgram(
    await newViewer({ series: [bolusSeries({ description: 'fMRI', slices: 2, rows: 64, cols: 64, phantom })] }),
  );
  await tool.shows('.step-hint', 'прохождения контраста нет');
  await tool.shows('#status', 'прохождения контраста нет');
  expect(await tool.run(({ allSeries }) => allSeries().filter(({ perfSource }) => perfSource).length)).toBe(0);
});
