/*
 * Runs the programs that compute new series (ADC, angiography and subtraction) from the offer to
 * the saved files. Each test opens a tool window beside the reading window, works through its
 * steps, and checks pixel values that can be worked out from the phantom. Saved series are then
 * looked up in the reading window or on disk, which shows that the values survive being written
 * and read. The encoder of slices is wrapped so that one test can hold a save halfway; for the
 * others it runs without delay.
 */
import { existsSync, readdirSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { imageHeaders } from '../../src/dicom/main/imageHeaders.ts';
import { WAIT_MS } from '../limits.ts';
import { block, course } from '../studies/phantoms.ts';
import type { SeriesDescription } from '../studies/study.ts';
import { startViewer, type ViewerPage, viewerPage } from './viewerPage.ts';

const LIMIT = { timeout: WAIT_MS, interval: 30 };
const STUDY = '1.2.3';
const STATUS = '.status-bar';
const MAIN = '.step-main';

/** Makes a save as long as a test wants it. */
const writing = vi.hoisted(() => ({ held: Promise.resolve() }));
// The mock is moved above the imports, so the promise it waits for has to be hoisted too. It is
// read anew at each slice: a test that replaces it holds the slices encoded from then on, and
// those before are not affected.
vi.mock(import('../../src/export/main/derived/sliceFiles.ts'), async (original) => {
  const real = await original();
  const sliceEncoder: typeof real.sliceEncoder = (studyUid) => {
    const encode = real.sliceEncoder(studyUid);
    return (...args) => writing.held.then(() => encode(...args));
  };
  return { ...real, sliceEncoder };
});

/** Carries out an offer for the first series, and gives the window that opens. */
async function openProgram(viewer: ViewerPage, offer: string): Promise<ViewerPage> {
  const { program } = viewer;
  // The series is set first, because the analysis works on what the active viewport shows.
  await viewer.run(({ app, runAnalysis }, id) => {
    app.active!.setSeries(app.studies[0]!.series[0]!);
    runAnalysis(id);
  }, offer);
  const window = await vi.waitUntil(() => [...program.windows.viewers].find((one) => one !== viewer.window), LIMIT);
  return viewerPage(program, window);
}

const press = (viewer: ViewerPage, text: string, selector = '#toolside button') =>
  viewer.page.locator(`${selector}::-p-text(${text})`).click();

/**
 * For 32 × 32 pixels this is index 16 × 32 + 16 = 528. Odd sizes would give a fraction and no
 * pixel.
 */
const middleValue = (viewer: ViewerPage, viewport: number) =>
  viewer.run(({ app }, i) => {
    const { pixels, rows, cols } = app.viewports[i]!.image!;
    return pixels![(rows / 2) * cols + cols / 2];
  }, viewport);

/**
 * Before the first save the folder does not exist, which counts as no series.
 */
function derivedFolders({ program }: ViewerPage): string[] {
  const folder = program.studies.derivedFolder(STUDY);
  return existsSync(folder) ? readdirSync(folder).map((name) => join(folder, name)) : [];
}

/** Shows a saved series in the reading window once it has arrived there. */
async function showSaved(viewer: ViewerPage, number: number): Promise<void> {
  // Runs again and again until the series is listed. Setting the layout each time is harmless, and
  // the series is put on screen in the same call that finds it.
  await viewer.until(({ app, allSeries, setLayout }, wanted) => {
    const series = allSeries().find((one) => one.number === wanted);
    setLayout('1x1');
    if (series) app.active!.setSeries(series);
    return !!series;
  }, number);
  await viewer.settled();
}

test('ADC is computed, computed anew with another b-value, measured, and saved at the places of its frames', async () => {
  // From b = 0 and 1000, ln(1000 / 368) / 1000 gives 1000 in units of 10⁻⁶ mm²/s. A line through
  // all three points has the slope ln(1000 / 135) / 2000, which gives 1001, so the two results
  // tell which b-values were used. The eADC at b = 2000 is 135 / 1000 = 0.135.
  const signal = { 0: 1000, 1000: 368, 2000: 135 };
  const dwi: SeriesDescription = {
    number: 5,
    description: 'DWI',
    slices: 4,
    layout: 'enhanced',
    bValues: [0, 1000, 2000],
  };
  const viewer = await startViewer({ uid: STUDY, series: [{ ...dwi, phantom: ({ b }) => signal[b as 0] }] });
  const tool = await openProgram(viewer, 'adc-calc');
  await tool.shows(MAIN, 'ROI и гистограмма');
  await tool.shows(STATUS, 'Карта ADC рассчитана: 4 срезов, b=0, 1000');
  await expect.poll(() => middleValue(tool, 1)).toBe(1000);

  await press(tool, 'Параметры расчёта', 'summary');
  // Taking away b=1000 would leave a single value, so the press is refused and the value stays
  // chosen. The next press adds b=2000, and the names of the maps below list all three.
  await press(tool, 'b=1000');
  await tool.shows(STATUS, 'Для ADC нужны хотя бы два b-фактора');
  await press(tool, 'b=2000');
  await tool.shows('.step-body', 'На экране прежняя карта ADC');
  await press(tool, 'Пересчитать ADC');
  await tool.shows(MAIN, 'ROI и гистограмма');
  await expect.poll(() => middleValue(tool, 1)).toBe(1001);
  expect(await tool.run(({ allSeries }) => allSeries().flatMap(({ derived, desc }) => (derived ? desc : [])))).toEqual([
    'ADC (расчёт Quillora) · b=0, 1000, 2000',
    'eADC (расчёт Quillora) · b=2000',
  ]);

  await press(tool, 'Сохранить карты');
  await tool.shows('.map-save', 'Сохранено в исследование ✓');
  // The fourth file of each saved map must lie where the fourth source image lies, which is index
  // 3.
  const saved = await Promise.all(derivedFolders(tool).map((folder) => imageHeaders(join(folder, '0004.dcm'))));
  const position = await tool.run(({ allSeries }) => allSeries()[0]!.images[3]!.position);
  expect(saved.flat()).toMatchObject([
    { seriesNumber: 561, rescaleType: '10-6 mm2/s', adcCalculated: true, position },
    { seriesNumber: 562, isEadc: true, position },
  ]);
  await showSaved(viewer, 562);
  expect(await middleValue(viewer, 0)).toBeCloseTo(0.135, 5);

  await tool.page.bringToFront();
  await press(tool, 'ROI и гистограмма');
  await tool.settled();
  await tool.drag(1, [
    [20, 20],
    [40, 40],
  ]);
  await tool.shows('#chart-info', 'медиана 1001');
});

test('the phases of an angiography are stepped through, compared, and made into maps', async () => {
  const phantom = block([12, 0], [19, 31], { value: course(100, 300, 900, 1000, 600), background: 50 });
  const series = { number: 7, description: 'TWIST', slices: 16, rows: 32, phases: 5, phaseSeconds: 5, phantom };
  const viewer = await startViewer({ uid: STUDY, series: [{ ...series, layout: 'enhanced' }] });
  const tool = await openProgram(viewer, 'angio');
  // A viewport without a maximum projection gives false in place of its phase, so the joined text
  // also checks the projection. Phases count from 0 here and from 1 on screen.
  const showsPhases = (...phases: number[]) =>
    tool.until(
      ({ app }, wanted) =>
        app.viewports.map(({ series, slab }) => slab.mode === 'mip' && series?.phaseIndex).join() === wanted,
      phases.join(),
    );
  await tool.shows(STATUS, 'Фаз: 5. Подсказка: пик артерий — фаза 3');
  // A zoom set before the phases change must still be there after two steps, one by key and one by
  // wheel.
  await tool.run(({ app }) => app.active!.zoomAt(2, 0, 0));
  await tool.page.keyboard.press('ArrowLeft');
  await showsPhases(1);
  await tool.page.mouse.move(...(await tool.pointAt(0, [8, 8])));
  await tool.page.mouse.wheel({ deltaY: -120 });
  await showsPhases(0);
  await tool.shows('.angio-phase[aria-pressed="true"]', '1 · 0 с');
  expect(await tool.run(({ app }) => app.active!.view.zoom)).toBe(2);

  await press(tool, 'Сравнить');
  await showsPhases(2, 4);
  await tool.page.select('[data-keep="right"]', 'Фаза 2 · 5 с');
  await showsPhases(2, 1);
  // Both sides need the same window width, or a difference in brightness would say nothing about
  // the contrast.
  await tool.until(({ app: { viewports } }) => viewports[0]!.view.ww === viewports[1]!.view.ww);

  await press(tool, 'Дальше: карты');
  await tool.until(({ app }) => app.viewports[1]!.series?.angioMap);
  // The middle pixel lies in the vessel, whose highest value over the five phases is 1000.
  await expect.poll(() => middleValue(tool, 0)).toBe(1000);
  await press(tool, 'Сохранить карты');
  await showSaved(viewer, 772);
  // The signal rises from 300 at 5 s to 900 at 10 s and passes 500, half of its peak, at 5 + 200 /
  // 600 × 5 ≈ 6.67 s, in keeping with the 6.7 expected here.
  expect(await middleValue(viewer, 0)).toBeCloseTo(6.7, 5);
});

test('without the times of its phases an angiography tells the phase in which contrast arrives, not seconds', async () => {
  const phantom = block([12, 0], [19, 31], { value: course(100, 300, 900, 1000), background: 50 });
  const series = { number: 7, description: 'TWIST', slices: 16, rows: 32, phases: 4, phantom };
  // Neither a phase interval nor an acquisition time is given, so the arrival can be told as a
  // phase only.
  const viewer = await startViewer({ uid: STUDY, series: [{ ...series, tags: { AcquisitionTime: undefined } }] });
  const tool = await openProgram(viewer, 'angio');
  await tool.shows(STATUS, 'Фаз: 4');
  for (const next of ['3D', 'сравнить фазы', 'карты']) await press(tool, `Дальше: ${next}`);
  await tool.shows(STATUS, 'времени фаз в файлах нет');
  await tool.until(({ app }) => app.viewports[1]!.series?.desc.includes('Фаза прихода контраста'));
});

const t1 = (number: number, description: string, phantom: SeriesDescription['phantom']): SeriesDescription => ({
  number,
  description,
  slices: 24,
  spacing: 1,
  phantom,
});

const SPOT = block([4, 4], [15, 15], { value: 480, background: 500 });
const PRE = t1(4, 't1 pre', 500);
/**
 * The blocks are nested: 600 in the large one, 480 in the small one, and 500 elsewhere. Minus the
 * mask of 500 this leaves 100, −20 and 0, so a loss of signal is covered as well as a gain.
 */
const POST = t1(5, 't1 post', block([20, 20], [44, 44], { value: 600, background: SPOT }));

/**
 * The order is that of the tool: it asks for the mask first, and for the series after contrast
 * once the mask is known.
 */
async function subtractByHand(viewer: ViewerPage): Promise<ViewerPage> {
  const tool = await openProgram(viewer, 'subtract');
  await tool.shows(STATUS, 'Выберите маску до контраста');
  await press(tool, 'Выберите маску');
  await press(tool, 't1 pre', '#menu .menu-item');
  await tool.shows(STATUS, 'Отметьте серию после контраста');
  await press(tool, 'Все');
  await tool.shows('.sub-report', 'Совпало 24 среза из 24.');
  return tool;
}

test('two series are subtracted, measured, and saved with their regions', async () => {
  const viewer = await startViewer({ uid: STUDY, series: [PRE, POST] });
  const tool = await subtractByHand(viewer);
  await tool.run(({ app }) => Object.assign(app.tools, { left: 'oval' }));
  await tool.settled();
  await tool.drag(2, [
    [24, 24],
    [40, 40],
  ]);
  await tool.drag(2, [
    [5, 5],
    [14, 14],
  ]);
  const labels = await tool.run(({ app: { active }, measuresHere, labelText }) =>
    measuresHere(active!).map((region) => String(labelText(active!.image!, region))),
  );
  // The minus may be a hyphen or the true sign; both are accepted.
  expect(labels).toEqual([expect.stringMatching(/ 100\b/), expect.stringMatching(/[-−]20\b/)]);

  await tool.page.click(MAIN);
  await tool.shows(STATUS, 'Сохранено результатов: 1. Снимков: 24');
  await showSaved(viewer, 571);
  expect(await middleValue(viewer, 0)).toBe(100);
  await viewer.shows('#grid', 'Субтракция · После контраста: Серия №5 · t1 post; Маска: Серия №4 · t1 pre');
  // The regions were drawn in the tool window, and both must come along with the saved series.
  await viewer.until(({ app, measuresHere }) => measuresHere(app.active!).length === 2);
});

test('a dynamic gets its recorded mask; a window that is closed during the save leaves nothing', async () => {
  // The first phase is marked as the one before contrast, so no mask is asked for and two of the
  // three phases give a result. For the last phase that is 180 − 100 = 80.
  const tags: SeriesDescription['tags'] = ({ phase }) => ({
    ImageType: ['ORIGINAL', 'PRIMARY', phase ? 'POST' : 'PRE'],
  });
  const viewer = await startViewer({
    uid: STUDY,
    series: [{ ...t1(5, 't1', course(100, 150, 180)), phases: 3, tags }],
  });
  const tool = await openProgram(viewer, 'subtract');
  await tool.shows(STATUS, 'Субтракция посчитана: 2 фазы');
  await tool.page.keyboard.press('ArrowRight');
  await tool.shows('#grid', 'Результат 2 · После контраста: Серия №5 · t1 · фаза 3/3');
  await expect.poll(async () => [await middleValue(tool, 1), await middleValue(tool, 2)]).toEqual([180, 80]);

  let resume = () => {};
  // From here on the encoder waits, and the save stays unfinished until resume is called.
  writing.held = new Promise((resolve) => {
    resume = resolve;
  });
  await tool.page.click(MAIN);
  // The folder in progress shows that the save has begun; closing earlier would test nothing.
  await vi.waitFor(() => expect(derivedFolders(viewer).join()).toContain('.subtract-'), LIMIT);
  tool.window.close();
  // The page must have handled the close before the encoder goes on, so that the rest of the save
  // meets a window that is already closing. The window is destroyed only after that, which is why
  // it can still be asked here.
  await tool.until(({ allSeries }) => !allSeries().some(({ subPreview }) => subPreview));
  resume();
  await vi.waitUntil(() => tool.window.destroyed, LIMIT);
  expect(derivedFolders(viewer)).toEqual([]);
  // Three phases of 24 slices make 72: the study has its source images and no more.
  expect(viewer.program.studies.get(STUDY)!.count).toBe(72);
});
