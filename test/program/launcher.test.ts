/*
 * Drives viewer windows through the analysis programs, the mirror mode and the side panels with
 * real clicks and drags. startViewer gives the reading window; programWindow waits for the second
 * window that a program opens and wraps it in the same way, so the helpers work on both. A drag
 * aims at places on the screen, so the tests let the window settle before it.
 */
import { expect, test, vi } from 'vitest';
import { dynamic } from '../studies/dynamic.ts';
import { startViewer, type ViewerPage, viewerPage } from './viewerPage.ts';

const SMALL = { slices: 5, rows: 64, cols: 64, spacing: 1 };

async function programWindow({ program, window }: ViewerPage): Promise<ViewerPage> {
  // Takes the first viewer other than the given window, so no third viewer may be open.
  const opened = await vi.waitUntil(() => [...program.windows.viewers].find((one) => one !== window));
  const viewer = await viewerPage(program, opened);
  // Between its two columns the default window leaves the image no room.
  await viewer.page.setViewport({ width: 1280, height: 800 });
  return viewer;
}

/**
 * An empty viewport gives null, others the first word of the description and the slice index
 * counted from 0, as in 'ADC 4'.
 */
const shown = (viewer: ViewerPage) =>
  viewer.run(({ app }) => app.viewports.map(({ series, index }) => series && `${series.desc.split(' ')[0]} ${index}`));

const corners = (viewer: ViewerPage) =>
  viewer.run(({ app, measureList }) =>
    measureList(app.active!).map(({ pts }) => pts.map((p) => p.map(Math.round)).join(' ')),
  );

async function fullView(viewer: ViewerPage): Promise<void> {
  // The value is stored first, because SettingsApply is given just the key.
  await viewer.run(({ SettingsApply }) => {
    localStorage.setItem('osr_view_1', 'full');
    SettingsApply('osr_view_1');
  });
  await viewer.settled();
}

test('the analysis card opens the curve workstation; the mirror and the right panel work in the reading window', async () => {
  const viewer = await startViewer({
    series: [dynamic('DCE'), { ...SMALL, description: 'T2 tra' }, { ...SMALL, description: 'ADC' }],
  });
  const { page } = viewer;
  await fullView(viewer);
  await viewer.run(({ app, setLayout, mirrorMode }) => {
    setLayout('2x2', { keepEmpty: true });
    const [adc, t2] = app.studies[0]!.series.toReversed();
    app.viewports[0]!.setSeries(adc!, 4);
    app.viewports[2]!.setSeries(t2!, 0);
    for (const i of [1, 3]) app.viewports[i]!.clear();
    mirrorMode(app.viewports[2]!);
  });
  // The mirror replaces the whole 2x2 grid and shows T2 at its middle slice, 2 of 0 to 4, though
  // it was at 0. Leaving it must bring back the grid with its gaps and slices, and viewport 2 as
  // the active one.
  expect(await shown(viewer)).toEqual(['T2 2']);
  await page.click('#modebar .mode-exit');
  expect(await shown(viewer)).toEqual(['ADC 4', null, 'T2 0', null]);
  expect(await viewer.run(({ app }) => app.viewports.indexOf(app.active!))).toBe(2);

  await viewer.run(({ app }) => {
    app.measures.clear();
    app.tools.left = 'length';
  });
  // The map's mode bar goes when the press makes the other viewport active: not while the line is being drawn.
  await viewer.run(({ app, setActive }) => setActive(app.viewports[0]!));
  await viewer.settled();
  await viewer.drag(2, [
    [10, 20],
    [40, 20],
  ]);
  expect(await corners(viewer)).toEqual(['10,20 40,20']);
  await viewer.until(() => document.getElementById('modebar')!.hidden);
  // Moves from index 0, where the line lies, to 3, so that the panel's button has something to
  // return to. The panel counts from 1 and calls that same slice 1.
  await viewer.run(({ app }) => app.active!.step(3));
  await page.click('#rpanel .panel-strip');
  await page.click('[data-tab="measures"]');
  await viewer.shows('.rp-measure', 'Длинасрез 1');
  await page.click('.rp-measure-show');
  await viewer.until(({ app }) => app.active!.index === 0);
  await page.click('.rp-measure [title="Удалить"]');
  await viewer.shows('#rpanel', 'пока нет измерений');

  await page.click('#btn-analysis');
  await page.click('[data-program="tic"]');
  const workstation = await programWindow(viewer);
  await workstation.shows('#chart-info', 'Нарисуйте ROI');
  await expect.poll(() => shown(workstation)).toEqual(['DCE 1', null, 'T2 2', 'ADC 2']);
  await workstation.settled();
  await workstation.drag(0, [
    [8, 20],
    [24, 40],
  ]);
  // Another viewport becomes active, and the result for the region in the first one has to stay in
  // sight.
  await workstation.run(({ app, setActive }) => setActive(app.viewports[2]!));
  await workstation.settled();
  await workstation.shows('#chart-info', 'пик 100% (60 с)');
});

test('a program with steps: regions in the column, the main button, and its own window closes alone', async () => {
  const viewer = await startViewer({ series: [SMALL] });
  await viewer.run(({ app: { studies, active, images } }) =>
    api.viewer.open(
      images.map(({ filePath }) => filePath),
      { focusStudy: studies[0]!.uid, seriesUid: active!.series!.uid, newWindow: true, mode: 'tic' },
    ),
  );
  const tool = await programWindow(viewer);
  await tool.shows('.step-body', 'Нарисуйте эллипс на снимке');
  // Three ellipses, each 7 high: they span 4 to 11, 16 to 23 and 28 to 35 and so do not overlap.
  for (const top of [4, 16, 28]) {
    await tool.settled();
    await tool.drag(0, [
      [20, top],
      [40, top + 7],
    ]);
  }
  await tool.shows('.step-body', 'ROI 3');
  await tool.until(() => document.querySelector('.step.done') && document.querySelector('.step-main.step-next'));
  // Removing the middle region shows that the button belongs to its own row: the first and third
  // keep their corners.
  await tool.page.click('.step-region:nth-child(2) button');
  expect(await corners(tool)).toEqual(['20,4 40,11', '20,28 40,35']);
  await tool.run(({ app, closeViewport }) => closeViewport(app.active!));
  // The active viewport was just closed, so the step has to bring a series back, which the next
  // wait checks.
  await tool.page.click('.step-main');
  await tool.until(({ app }) => app.active!.series && document.querySelector('.step.on[data-step="tic"]'));
  // The click is put off by a timer so that this call can return before the window it runs in
  // closes.
  await tool.run(() => void setTimeout(() => document.querySelector<HTMLElement>('.step-close')!.click()));
  await vi.waitUntil(() => tool.window.destroyed);

  // A study without a fitting series stays open for reading.
  await viewer.run(({ app, startProgram }) => startProgram({ mode: 'tic' }, app.studies[0]!, undefined));
  await viewer.shows('#status', '«График накопления»: подходящей серии в исследовании не нашлось');
});

test('in a small window the tools keep one row, and the images their room beside every panel', async () => {
  const viewer = await startViewer({ series: [{ slices: 3 }] });
  const { page } = viewer;
  await page.setViewport({ width: 1024, height: 640 });
  await viewer.until(() => document.querySelector('#toolbar .spared'));
  expect(await page.$eval('#toolbar', ({ clientHeight }) => clientHeight)).toBeLessThan(56);
  await page.click('#btn-more');
  await viewer.shows('#menu', 'Выбрать окно для снимка');
  await page.keyboard.press('Escape');

  await page.setViewport({ width: 1280, height: 800 });
  const open = (panel: string) => viewer.run(({ commandOf }, command) => commandOf(command)!.run(), panel);
  // The panels give way to the images in the frame after one was opened.
  const side = (selector: string, name: 'width' | 'right') =>
    expect.poll(() => page.$eval(selector, (one, of) => one.getBoundingClientRect()[of], name));
  // The report is opened while the chart is still up. The chart must then fold, and the images
  // keep more than 490 pixels.
  await open('chart');
  await open('report');
  await viewer.until(() => document.querySelector('#chart.collapsed'));
  await side('#grid', 'width').toBeGreaterThan(490);
  await open('notes');
  await page.waitForSelector('#notes-close', { visible: true });
  await side('#grid', 'width').toBeGreaterThan(390);
  await side('#notes-close', 'right').toBeLessThanOrEqual(1280);
  // Opened while the doctor writes a note, the report leaves the note to be written.
  await open('report');
  // The command switches over: the report opened further up closes here, so the next run can open
  // it while the note field has the focus.
  await page.waitForSelector('#report', { hidden: true });
  await page.type('#note-text', 'a');
  await open('report');
  await page.waitForSelector('#report', { visible: true });
  // These keys go to whatever has the focus, while page.type focuses its field itself. The text
  // 'abcd' therefore proves that the report did not take the focus away.
  await page.keyboard.type('bcd');
  expect(await page.$eval('#note-text', (field) => (field as HTMLTextAreaElement).value)).toBe('abcd');

  // With larger texts the fourth panel leaves nothing for the images.
  await page.setViewport({ width: 1024, height: 640 });
  await fullView(viewer);
  // Opening the right panel has to hide the notes, and its fold button must still lie within the
  // window's 1024 pixels.
  await page.click('#rpanel .panel-strip');
  await viewer.until(() => document.getElementById('notes')!.hidden);
  await side('#grid', 'width').toBeGreaterThan(340);
  await side('#rpanel .rp-fold', 'right').toBeLessThanOrEqual(1024);
});
