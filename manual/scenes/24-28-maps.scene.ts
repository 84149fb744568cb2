/*
 * Runs five analysis programs on phantom studies and takes pictures of their steps and maps.
 * openProgram starts a viewer, launches the program from it and returns the window the program
 * opens, and the tests work in that window. The small helpers press buttons, pick steps, draw
 * regions and take pictures. A test waits for a text or a state that shows a calculation is ready
 * before it takes the result.
 */
import { test, vi } from 'vitest';
import { startViewer, type ViewerPage, viewerPage } from '../../test/program/viewerPage.ts';
import type { StudyDescription } from '../../test/studies/study.ts';
import { breastDynamic, fattyLiver, neckAngiography, strokeDsc, strokeDwi } from './mapStudies.ts';
import { picture, standardSize } from './picture.ts';

const STEPS = '.step-column';

/** The program's own window, started from the study's last series. */
async function openProgram(study: StudyDescription, offer: string): Promise<ViewerPage> {
  const viewer = await startViewer(study);
  const { program, window } = viewer;
  // The series is made active before the analysis starts, since runAnalysis gets just the id of
  // the program and no series.
  await viewer.run(({ app, allSeries, runAnalysis }, id) => {
    app.active!.setSeries(allSeries().at(-1)!);
    runAnalysis(id);
  }, offer);
  // The new window is recognised as the one that differs from the starting window. It is polled
  // for up to 60 seconds, because it appears some time after the request.
  const opened = await vi.waitUntil(() => [...program.windows.viewers].find((one) => one !== window), 60_000);
  const tool = await viewerPage(program, opened);
  await standardSize(tool.page);
  await tool.run(({ app }) => {
    app.annotations = 'basic';
  });
  return tool;
}

const press = (tool: ViewerPage, text: string) => tool.page.locator(`button::-p-text(${text})`).click();
const step = (tool: ViewerPage, id: string) => tool.page.locator(`.step[data-step="${id}"]`).click();

/**
 * Drags a square from its upper left corner, in image pixels. With (73, 54) and a size of 12 it
 * ends at (85, 66). The page settles first, so the drag doesn't meet a view that is still
 * changing.
 */
async function outline(tool: ViewerPage, viewport: number, x: number, y: number, size = 10): Promise<void> {
  await tool.settled();
  await tool.drag(viewport, [
    [x, y],
    [x + size, y + size],
  ]);
}

async function take(tool: ViewerPage, name: string, selector?: string): Promise<void> {
  // Moves the pointer near the top edge first, so that nothing under its last position is shown as
  // hovered in the picture.
  await tool.page.mouse.move(640, 8);
  await tool.settled();
  await picture(tool.page, name, selector);
}

/** Colour maps make large files, so their windows are taken a little smaller. */
async function takeReduced(tool: ViewerPage, name: string): Promise<void> {
  // Just the pixel density changes, so the page keeps its layout: 1000 CSS pixels become 750 in
  // the picture. The usual size is set again afterwards for the steps that follow.
  await tool.page.setViewport({ ...tool.page.viewport()!, deviceScaleFactor: 0.75 });
  await take(tool, name);
  await standardSize(tool.page);
}

test('diffusion', async () => {
  const tool = await openProgram(strokeDwi, 'adc-calc');
  await tool.shows('#status', 'Карта ADC рассчитана');
  await take(tool, '24-map');
  await tool.page.locator('.adc-options > summary').click();
  // The click above unfolds the options; the mask row has to be visible before the column is
  // taken.
  await tool.page.waitForSelector('.adc-mask', { visible: true });
  await take(tool, '24-settings', STEPS);
  await press(tool, 'ROI и гистограмма');
  await outline(tool, 1, 73, 54, 12);
  await tool.shows('#chart-info', 'P10');
  await take(tool, '24-histogram');
});

test('angiography', async () => {
  const tool = await openProgram(neckAngiography, 'angio');
  await tool.shows('#status', 'пик артерий');
  await take(tool, '25-phases');
  await step(tool, 'compare');
  await tool.until(({ app }) => app.link.zoom);
  await take(tool, '25-compare');
  await step(tool, 'maps');
  // The second viewport, its series or its map may not be there yet while the step is being built.
  // The optional chaining turns that into "not yet" instead of an error.
  await tool.until(({ app }) => app.viewports[1]?.series?.angioMap);
  await take(tool, '25-maps');
});

test('perfusion', async () => {
  const tool = await openProgram(strokeDsc, 'perf');
  await tool.shows('.perf-summary', 'Артерий');
  await takeReduced(tool, '26-maps');
  await step(tool, 'mask');
  await take(tool, '26-mask', STEPS);
  await step(tool, 'aif');
  await take(tool, '26-artery', STEPS);
  await step(tool, 'roi');
  await outline(tool, 1, 73, 54, 12);
  await tool.shows('.perf-table', 'ROI 1');
  await step(tool, 'mirror');
  // The axis is fixed first and the region is reflected across it second. The sign awaited below
  // shows that the mirrored region has reached the table.
  for (const label of ['Зафиксировать ось', 'Отразить ROI']) await press(tool, label);
  await tool.shows('.perf-table', '↔');
  await takeReduced(tool, '26-table');
});

test('subtraction', async () => {
  const tool = await openProgram(breastDynamic, 'subtract');
  // Opens the menu of mask phases, and its picture waits for the last of the four. Choosing an
  // entry there is what leads to the subtraction awaited after it.
  await tool.page.locator('[data-keep=mask]').click();
  await tool.shows('#menu', 'фаза 4/4');
  await take(tool, '27-mask');
  await tool.page.locator('#menu [role^=menuitem]').click();
  await tool.shows('#status', 'Субтракция посчитана');
  await take(tool, '27-result');
  await press(tool, 'График накопления');
  await outline(tool, 2, 108, 68, 8);
  await tool.shows('#chart-info', 'ROI');
  await take(tool, '27-curve');
});

test('liver', async () => {
  const tool = await openProgram(fattyLiver, 'decay');
  await tool.shows('#chart-info', 'Обведите печень');
  // Three separate squares, which the total then counts as "3 обл.".
  for (const [x, y] of [
    [58, 27],
    [34, 32],
    [27, 50],
  ] as const)
    await outline(tool, 0, x, y);
  await tool.shows('.liver-total', '3 обл.');
  await takeReduced(tool, '28-maps');
  await press(tool, 'Два эхо');
  await tool.shows('.liver-roles', 'Селезёнка');
  await outline(tool, 0, 28, 50, 14);
  await tool.shows('.liver-total', '1 обл.');
  // The last role is picked before the next square is drawn, so that the square counts for it and
  // not for the liver. The total then reads as normalised.
  await tool.page.locator('.liver-roles > :last-child').click();
  await outline(tool, 0, 103, 65);
  await tool.shows('.liver-total', 'с нормировкой');
  // Drops the selection so that its marks are not in the picture. Each viewport is drawn again by
  // hand, as the pictures have to show the new state.
  await tool.run(({ app }) => {
    app.selected = null;
    for (const viewport of app.viewports) viewport.draw();
  });
  await takeReduced(tool, '28-two-echoes');
  await press(tool, 'Выбрать два эха');
  await take(tool, '28-pair', '.liver-pair');
});
