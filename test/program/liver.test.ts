/*
 * Drives the liver fat analysis from the reading window to the saved maps, with synthetic echoes
 * whose fat fractions are known beforehand. The first three tests open the analysis in a second
 * window through openLiver, draw ellipses there and read the results as page text. Both windows
 * belong to one program, so maps saved from one turn up in the other. The last test stays in the
 * reading window and gives it workers that never finish.
 */
import { expect, test, vi } from 'vitest';
import { gradientEchoes, SIX_ECHOES } from '../studies/dixon.ts';
import type { SeriesDescription } from '../studies/study.ts';
import { newViewer } from './sharedViewer.ts';
import { type ViewerPage, viewerPage } from './viewerPage.ts';

const RESULTS = '#chart-info';
/**
 * One row for each half of the image, one signal for each of the six echoes. Columns below 32 come
 * out as 20 % fat with an R2* of 50 s⁻¹, which is a T2* of 1000 / 50 = 20 ms; the rest come out as
 * 80 %.
 */
const HALVES = [
  [1566, 1139, 1415, 1509, 1156, 956],
  [1425, 772, 1233, 1323, 786, 467],
];
const MULTI = gradientEchoes(SIX_ECHOES, ({ col, te }) => HALVES[col < 32 ? 0 : 1]![SIX_ECHOES.indexOf(te)]!);
/**
 * The left half gives 300 in opposed phase and 400 in phase: a drop of 100 / 400 = 25 %, half of
 * which, 12.5 %, is the fat fraction. The right half, 495 and 500, is outlined as the spleen.
 */
const DUAL = gradientEchoes([2.3, 4.6], ({ col, te }) => (col < 32 ? [300, 400] : [495, 500])[te < 3 ? 0 : 1]!);

/** On the first of the series. */
async function openLiver(
  series: SeriesDescription | SeriesDescription[],
  offer = 'decay',
): Promise<[reading: ViewerPage, liver: ViewerPage]> {
  const viewer = await newViewer({ series: [series].flat() });
  const { program } = viewer;
  await viewer.run(({ runAnalysis }, id) => runAnalysis(id), offer);
  // The search gives undefined until the second window is listed, and waitUntil asks again for as
  // long as that is so.
  const window = await vi.waitUntil(() => [...program.windows.viewers].find((one) => one !== viewer.window));
  return [viewer, await viewerPage(program, window)];
}

/**
 * An ellipse from x = 6 ends at 20, inside the left half; one from x = 40 ends at 54, inside the
 * right.
 */
async function outline(viewer: ViewerPage, x: number, y: number, viewport = 0): Promise<void> {
  await viewer.settled();
  await viewer.drag(viewport, [
    [x, y],
    [x + 14, y + 12],
  ]);
}

const press = (viewer: ViewerPage, text: string) => viewer.page.locator(`button::-p-text(${text})`).click();

test('six echoes give maps and a grade, and the saved maps measure the same', async () => {
  const [reading, liver] = await openLiver(MULTI);
  await liver.shows(RESULTS, 'Обведите печень эллипсом');
  const fractions = await liver.run(({ app }) => [
    app.viewports.length,
    ...[10, 50].map((i) => app.viewports[3]!.image!.pixels![i]),
  ]);
  expect(fractions).toEqual([6, 20, 80]);
  for (const y of [4, 24, 44]) await outline(liver, 6, y);
  for (const text of ['среднее 3 обл. на 1 срез.', '20,0 %', 'R2* 50,0 с⁻¹ · T2* 20,0 мс', 'S2'])
    await liver.shows('.liver-total', text);

  await press(liver, 'Сохранить карты');
  await reading.until(({ allSeries }) => allSeries().some(({ number }) => number === 573));
  await reading.run(async ({ app, allSeries, loadPaths, setLayout }) => {
    // A series is listed before all that came with it is open, and loads wait for each other.
    await loadPaths([], { appendStudy: '' });
    setLayout('1x1');
    app.active!.setSeries(allSeries().find(({ number }) => number === 573)!, 0);
    app.tools.left = 'oval';
  });
  await outline(reading, 40, 20);
  await reading.run(({ Charts }) => Charts.open('tic'));
  await reading.shows(RESULTS, 'Доля жира (PDFF)80 %');
});

test('the series that was asked for is computed, also a single slice', async () => {
  const [, liver] = await openLiver([{ ...MULTI, number: 3, slices: 1 }, MULTI]);
  await liver.shows(RESULTS, 'Обведите печень эллипсом');
  // On the map where vessels are seen best; it counts on all of them.
  await outline(liver, 6, 24, 1);
  await liver.shows('.liver-total', '20,0 %');
  await liver.shows('.liver-row', 'Печень 1');
  const shown = await liver.run(({ app }) => app.viewports.map(({ series }) => series!.number));
  expect(new Set(shown)).toEqual(new Set([3]));
  expect(await liver.page.$$('.mrow')).toEqual([]);
});

test('a pair chosen by hand: the partner follows, and the spleen normalises the total', async () => {
  const [, liver] = await openLiver(DUAL, 'liver-pair');
  await press(liver, 'Показать рядом');
  await outline(liver, 6, 20);
  await liver.shows(RESULTS, 'Снижение сигнала в противофазе25 %');
  // Steps, reads the partner and steps back within one call, so the slice outlined before is on
  // screen again afterwards.
  const partner = await liver.run(({ app }) => {
    app.active!.step(1);
    const { index, image } = app.viewports[1]!;
    app.active!.step(-1);
    return [index, image!.echoTime];
  });
  expect(partner).toEqual([2, 4.6]);
  await liver.shows('.liver-partner', 'В фазе (IP)');

  await press(liver, 'Выбрать два эха');
  await press(liver, 'Рассчитать по двум эхо');
  await liver.shows('.liver-total', '12,5 %');
  await liver.page.locator('.liver-roles > :last-child').click();
  await outline(liver, 40, 20);
  // The spleen scales both phases: 400 / 500 = 0.8 and 300 / 495 ≈ 0.606, so (0.8 − 0.606) / (2 ×
  // 0.8) ≈ 12.1 %.
  await liver.shows('.liver-total output', '12,1 %');
  await liver.shows('.liver-total', 'с нормировкой на селезёнку; без нормировки: 12,5 %');

  await liver.page.locator('[data-quant-calc] > summary').click();
  // With 400 typed for the spleen's opposed phase the fraction is (500 − 400) / (2 × 500) = 10 %.
  await liver.page.locator('[data-keep=so]').fill('400');
  await liver.page.keyboard.press('Tab');
  await liver.shows('.liver-total', 'В селезёнке доля жира 10,0 %');
});

test('closing the study during the fit ends the workers and adds nothing', async () => {
  const viewer = await newViewer({ series: [MULTI] });
  await viewer.run(({ Charts }) => {
    const running = new Set<unknown>();
    // Workers that never answer hold the fit for as long as the test needs.
    class Silent {
      postMessage = () => running.add(this);
      terminate = () => running.delete(this);
    }
    // Has to be in place before the fit starts, since the constructor is looked up when a worker
    // is made. The set is global as well, so that it can be read from outside the page.
    Object.assign(globalThis, { Worker: Silent, running });
    Charts.open('tic');
  });
  const running = () => viewer.window.evaluate('running.size');
  await press(viewer, 'Рассчитать карты');
  await vi.waitUntil(running);
  await viewer.run(({ clearStudy }) => clearStudy(''));
  await vi.waitFor(async () => expect(await running()).toBe(0));
  expect(await viewer.run(({ allSeries }) => allSeries().length)).toBe(0);
});
