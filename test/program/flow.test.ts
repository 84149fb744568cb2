/*
 * Drives the flow measurement pane with real clicks and keys over made series whose volumes are
 * known. Tests open the pane through Flow.open or in a window of its own, click a vessel on the
 * stage canvas and then poll the results table, since outlines and figures appear after the click
 * has returned. The helpers press and volumes take the viewer page as an argument, so they serve a
 * second window as well. Outlines are kept on disk under a key for each series, which is how they
 * come back on reopening and how two windows can collide.
 */
import { expect, test } from 'vitest';
import { WAIT_MS } from '../limits.ts';
import { flowSeries } from '../studies/flow.ts';
import { type Phantom, type Spot, valueAt } from '../studies/phantoms.ts';
import { startViewer, type ViewerPage, viewerPage } from './viewerPage.ts';

const SOON = { timeout: WAIT_MS };

const press = (viewer: ViewerPage, text: string) => viewer.page.locator(`#vurare ::-p-text(${text})`).click();

/** The first rows of the table: forward, back, net and the regurgitation fraction. */
const volumes = (viewer: ViewerPage) =>
  viewer.run(() =>
    [...document.querySelectorAll('.flow-results tr')]
      .slice(1, 5)
      .map((row) => [...row.querySelectorAll('td')].map((cell) => cell.textContent).join(' ')),
  );

// The table can be checked by hand: 41.2 − 3.6 = 37.6 net and 3.6 / 41.2 = 8.7 %. With the
// background corrected it is 40.0 − 4.0 = 36.0 and 4.0 / 40.0 = 10.0 %.
test('a click gives the volumes of a vessel, and each plane of a series gets its own outlines back', async () => {
  const viewer = await startViewer({ series: flowSeries(2) });
  await viewer.run(({ Flow }) => Flow.open(null));
  await viewer.page.click('.flow-stage > canvas');
  await expect.poll(() => volumes(viewer), SOON).toEqual(['41,2', '3,6', '37,6', '8,7']);
  await press(viewer, 'Коррекция фона по');
  await expect.poll(() => volumes(viewer), SOON).toEqual(['40,0', '4,0', '36,0', '10,0']);

  await viewer.page.click('.cd-series > button:last-of-type');
  await press(viewer, 'Лёгочная артерия');
  await viewer.page.click('.flow-stage > canvas');
  // The ratio of 0.50 needs the correction in both planes: the uncorrected nets, seen after
  // reopening, would give 19.6 / 37.6 = 0.52.
  await viewer.shows('.flow-ratio', 'Qp/Qs 0,50');
  await viewer.page.click('.cd-to-report');
  // The callback returns false until the ratio is in the report and the whole text after that, so
  // the wait itself delivers the report.
  const report = await viewer.until(({ Report }) => Report.text().includes('Qp/Qs 0,50.') && Report.text());
  expect(report).toContain(
    'Аорта: объём вперёд 40,0 мл, назад 4,0 мл, чистый 36,0 мл, фракция регургитации 10,0 %, минутный объём 2,70 л/мин',
  );

  await viewer.page.focus('.cd-copy');
  await viewer.page.keyboard.press('Escape');
  await viewer.until(() => !document.getElementById('vurare'));
  // Outlines come from the disk once their saves are through.
  await viewer.until(async ({ Flow }) => {
    // Opening is part of the polled step, so a try that came before the saves were through is
    // repeated as a whole.
    await Flow.open(null);
    return document.querySelector('.cd-note')!.textContent.startsWith('Контуры восстановлены');
  });
  // Each row now has one cell per vessel. The aorta is back at 41.2 and not 40.0: outlines are
  // restored, the background correction is not.
  await expect.poll(() => volumes(viewer), SOON).toEqual(['41,2 21,2', '3,6 1,6', '37,6 19,6', '8,7 7,5']);
  // A look at the outlines takes no correction out of the report.
  await viewer.shows('.cd-note', 'В описании стоит другой результат');
  expect(await viewer.run(({ Report }) => Report.text())).toBe(report);
});

test('corrections by hand outlast a click, also on another vessel, and every change can be undone', async () => {
  const [magnitude, velocity] = flowSeries();
  const lies = (from: number, to: number, at: number) => at >= from && at < to;
  // A bright square of 8 × 8 pixels, columns and rows 8 to 15, away from the vessel in the middle.
  // It gives the later click at 12 something else to outline.
  const beside = ({ col, row }: Spot) => lies(8, 16, col) && lies(8, 16, row);
  const signal = (spot: Spot) => valueAt(magnitude!.phantom as Phantom, spot);
  const phantom = (spot: Spot) => (beside(spot) ? 900 : signal(spot));
  // Only the magnitude series gets the square; the velocity series stays as made.
  const viewer = await startViewer({ series: [{ ...magnitude!, phantom }, velocity!] });
  const { page } = viewer;
  await viewer.run(({ Flow }) => Flow.open(null));
  // The bars take their rows in the next frame, and move the images.
  await viewer.settled();
  const area = () => viewer.run(() => document.querySelector('.flow-results tr:last-of-type td')?.textContent);
  /** In pixels of the image, all of which is shown. */
  async function drag(from: number, to = from): Promise<void> {
    // The canvas is measured anew for each gesture because the bars can move it. One number serves
    // for both axes, so a drag runs along the diagonal: 32 is the middle, 32 / 64 of the width.
    const { x, y, width } = (await (await page.$('.flow-stage > canvas'))!.boundingBox())!;
    await page.mouse.move(x + (from / 64) * width, y + (from / 64) * width);
    await page.mouse.down();
    await page.mouse.move(x + (to / 64) * width, y + (to / 64) * width, { steps: 4 });
    await page.mouse.up();
  }
  await drag(32);
  await press(viewer, 'Весь снимок');
  await press(viewer, 'Правка');
  await drag(32, 40);
  await viewer.shows('.flow-results', 'Контур поправлен вручную: Аорта — фаза 1');
  const corrected = await area();
  // Shows that the drag really changed the area. Otherwise the later comparisons with this value
  // would also hold for an edit that did nothing.
  expect(corrected).not.toBe('1,0–1,0');

  await press(viewer, 'По порогу');
  // Still inside the same vessel, so the new outline is made without a question and the phase
  // corrected by hand is left alone.
  await drag(33);
  await viewer.shows('.cd-note', 'Поправленные вручную фазы остались прежними: 1.');
  // A click on the other structure would replace the corrected outline, so the program asks first.
  // Cancelling must leave the area as it was.
  await drag(12);
  await page.locator('.qz-confirm .cancel').click();
  expect(await area()).toBe(corrected);
  await drag(12);
  await page.locator('.qz-confirm .primary').click();
  // The outline is now the square, 64 pixels in all. A single undo must bring back the corrected
  // outline, not the one from before the correction.
  await expect.poll(area, SOON).toBe('0,6–0,6');
  await page.keyboard.down('Control');
  await page.keyboard.press('KeyZ');
  await page.keyboard.up('Control');
  await expect.poll(area, SOON).toBe(corrected);
});

test('a plane has one window, and nothing is saved over what another window has saved since', async () => {
  const viewer = await startViewer({ series: flowSeries() });
  const { program } = viewer;
  const order = () =>
    viewer.run(({ app }) =>
      api.viewer.open(
        app.images.map(({ filePath }) => filePath),
        { mode: 'flow', newWindow: true, focusStudy: app.studies[0]!.uid },
      ),
    );
  await order();
  // The window opened last stands at the end of the collection.
  const window = [...program.windows.viewers].at(-1)!;
  const flow = await viewerPage(program, window);
  await flow.page.setViewport({ width: 1920, height: 1000 });
  await flow.page.waitForSelector('.flow-stage > canvas');
  // The same order again must bring the existing window forward. The count stays at two: the first
  // viewer and the flow window.
  await order();
  await expect.poll(() => window.focused, SOON).toBe(true);
  expect(program.windows.viewers.size).toBe(2);
  await viewer.run(({ Flow }) => Flow.open(null));
  await viewer.shows('#status', 'Эта серия уже открыта в другом окне');

  await flow.page.click('.flow-stage > canvas');
  await expect.poll(() => volumes(flow), SOON).toEqual(['41,2', '3,6', '37,6', '8,7']);
  // Rebuilds the key under which the flow window stores its outlines. It has to match in each part
  // and in their order, or the load below finds nothing and the wait runs out.
  const key = await viewer.run(({ app }) => {
    const { studyUid, seriesUid, seriesNumber } = app.images.find(({ imageType }) => imageType.endsWith('P'))!;
    return ['flow', studyUid, seriesUid, seriesNumber, 20, 64, 64].join('|');
  });
  // Waits for the other window's first save, then writes the same record back from here. The
  // content is unchanged, but this save is now the later one, so the flow window's next save has
  // to be refused.
  await viewer.until(async (_, name) => {
    const stored = await api.vurare.load(name);
    return stored && 'labels' in stored && (await api.vurare.save(name, stored)) === true;
  }, key);
  await press(flow, 'Убрать контур');
  await flow.shows('.cd-note', 'Эту серию позже сохранили в другом окне');
});

test('in a narrow window the tools keep one row, and a card has the controls that found no room', async () => {
  const viewer = await startViewer({ series: flowSeries(1) });
  const { page } = viewer;
  await page.setViewport({ width: 1024, height: 640 });
  await viewer.run(({ Flow }) => Flow.open(null));
  // The threshold control moves from the bar into the card when the width is too small; the last
  // wait checks that it moves out again at 1920.
  await viewer.until(() => !!document.querySelector('.bar-card > .flow-threshold'));
  expect(await page.$eval('.cd-main > .cd-bar', ({ clientHeight }) => clientHeight)).toBeLessThan(50);
  await page.click('.bar-more');
  await page.click('.bar-card ::-p-text(Фон)');
  await page.keyboard.press('Escape');
  // Escape has closed the card, not the program.
  await viewer.shows('.flow-mouse', 'фон');

  await page.setViewport({ width: 1920, height: 1000 });
  await viewer.until(() => !document.querySelector('.bar-card > .flow-threshold'));
});
