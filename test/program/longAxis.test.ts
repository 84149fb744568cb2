/*
 * Measures a synthetic beating heart in the long-axis window, once by mouse and once from landmark
 * models, and compares the volumes with known ones. The phantom heart feeds two cine series in
 * different planes; openWindow shows them and opens the tool. The helpers turn image columns and
 * rows into screen points, since the tests draw with a real mouse. The results are read back from
 * the table on the page, also after closing and reopening, which shows what was stored.
 */
import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { testFolder } from '../programRig.ts';
import type { Spot } from '../studies/phantoms.ts';
import type { SeriesDescription } from '../studies/study.ts';
import { newViewer } from './sharedViewer.ts';
import type { ViewerPage } from './viewerPage.ts';

const SIZE = 160;

/** Under an annulus at row 60 a ventricle of 40 × 70 mm that is 30 × 55 in the ninth frame; an atrium above. */
function heart({ col, row, phase }: Spot): number {
  // Runs from 0 in frame 0 to 1 in frame 8, then back down to 1/12 in frame 19, so the loop closes
  // without a jump. In frame 4 it is 0.5: the ventricle is then 70 − 7.5 = 62.5 mm long and 35 mm
  // wide.
  const squeeze = phase <= 8 ? phase / 8 : (20 - phase) / 12;
  const across = Math.abs(col + 0.5 - 80);
  const inVentricle = row >= 60 && row < 130 - 15 * squeeze && across < 20 - 5 * squeeze;
  const inAtrium = row < 60 && row >= 35 - 10 * squeeze && across < 18;
  return inVentricle || inAtrium ? 900 : 100;
}

const cine = (description: string, plane: 'axial' | 'sagittal'): SeriesDescription => ({
  ...{ description, plane, rows: SIZE, cols: SIZE, spacing: 1, slices: 1, phases: 20, phaseSeconds: 0 },
  phantom: heart,
  // Twenty frames 40 ms apart fill the heartbeat of 800 ms exactly.
  tags: ({ phase }) => ({ TriggerTime: phase * 40, NominalInterval: 800 }),
});

async function openWindow(): Promise<ViewerPage> {
  const viewer = await newViewer({ series: [cine('cine 4ch', 'axial'), cine('cine 2ch', 'sagittal')] });
  // Clicks fall on whole screen pixels, and an image pixel must be several of them.
  await viewer.page.setViewport({ width: 1400, height: 900 });
  await viewer.run(({ VurareLax }) => VurareLax.open(null));
  // The bars take their rows in the next frame, and move the images.
  await viewer.settled();
  return viewer;
}

const press = (viewer: ViewerPage, text: string) => viewer.page.locator(`#vurare button::-p-text(${text})`).click();

/**
 * The width serves for both directions, which is right because the phantom image is square. The
 * box is measured anew for each point, so a layout that has moved in the meantime does no harm.
 */
async function screenPoint({ page }: ViewerPage, col: number, row: number): Promise<[number, number]> {
  const { x, y, width } = (await (await page.$('.lax-edit'))!.boundingBox())!;
  return [Math.round(x + (col / SIZE) * width), Math.round(y + (row / SIZE) * width)];
}

async function click(viewer: ViewerPage, ...points: [number, number][]): Promise<void> {
  for (const point of points) await viewer.page.mouse.click(...(await screenPoint(viewer, ...point)));
}

/**
 * The moves in between matter for a drawn line: they give the page a path to follow and not just
 * its two ends.
 */
async function stroke(viewer: ViewerPage, from: [number, number], to: [number, number]): Promise<void> {
  const { mouse } = viewer.page;
  await mouse.move(...(await screenPoint(viewer, ...from)));
  await mouse.down();
  await mouse.move(...(await screenPoint(viewer, ...to)), { steps: 3 });
  await mouse.up();
}

/** End-diastolic, end-systolic and stroke volume, and the ejection fraction. */
const ventricle = (viewer: ViewerPage) =>
  viewer.run(() =>
    [...document.querySelectorAll('.lax-results tr')]
      .slice(1, 5)
      .map((row) => Number(row.querySelector('b')!.textContent)),
  );

/**
 * Matchers that accept a deviation of 1, for use inside toEqual, which also checks the number of
 * values.
 */
const near = (...values: number[]) => values.map((value) => expect.toSatisfy((v: number) => Math.abs(v - value) <= 1));

// The order of clicks carries the meaning: two ends of the annulus, then a point inside the
// ventricle. The fourth click in systole, at row 100, is on the ventricle's side of the annulus
// and is refused as an atrium; the volumes stand. 92 − 41 = 51 ml, and 51 / 92 is about 55 %,
// within the tolerance of 56.
test('the annulus and a click give the volumes; a correction reaches the report and is there on reopening', async () => {
  const viewer = await openWindow();
  await click(viewer, [58, 60], [102, 60], [80, 90]);
  await press(viewer, 'Систола');
  await viewer.shows('.lax-phases output', 'Фаза 9 из 20 · систола');
  await click(viewer, [58, 60], [102, 60], [80, 90], [80, 100]);
  await viewer.shows('.cd-note', 'Предсердие должно лежать по другую сторону');
  await expect.poll(() => ventricle(viewer)).toEqual(near(92, 41, 51, 56));

  await press(viewer, 'Правка');
  // Cuts across the systolic ventricle, which reaches from row 60 to 115, at row 105. That takes
  // off the tip and brings the volume clearly below 41.
  await stroke(viewer, [45, 105], [115, 105]);
  const corrected = await ventricle(viewer);
  expect(corrected[1]).toBeLessThan(38);
  await viewer.page.click('.cd-to-report');
  await viewer.until(({ Report }) => Report.text().includes('ЛЖ: КДО 92 мл (одна плоскость), КСО '));

  await press(viewer, 'Закрыть');
  await viewer.run(({ VurareLax }) => VurareLax.open(null));
  expect(await ventricle(viewer)).toEqual(corrected);
});

// One step to the right and D make the second frame the diastole. The marks belonged to the first
// frame, so they go, and undo must restore both the frame and its marks; the reopened window shows
// that the undone state was stored.
test('another diastole takes the marks of the one before, and undo brings them back', async () => {
  const viewer = await openWindow();
  const { keyboard } = viewer.page;
  await click(viewer, [58, 60], [102, 60], [80, 90]);
  const marked = await ventricle(viewer);
  expect(marked.slice(0, 1)).toEqual(near(92));
  await keyboard.press('ArrowRight');
  await keyboard.press('KeyD');
  await viewer.shows('.cd-note', 'Разметка прежней фазы убрана.');
  await keyboard.down('Control');
  await keyboard.press('KeyZ');
  await keyboard.up('Control');
  await viewer.shows('.cd-note', 'Последнее изменение отменено');
  expect(await ventricle(viewer)).toEqual(marked);
  await press(viewer, 'Закрыть');
  await viewer.run(({ VurareLax }) => VurareLax.open(null));
  expect(await ventricle(viewer)).toEqual(marked);
});

/** Answers every frame with the phantom's landmarks. */
const RUNNER = `
exports.Tensor = class {};
const data = new Float32Array(3 * 65536).fill(-9);
[[93, 95], [162, 95], [128, 190]].forEach(([x, y], i) => { data[i * 65536 + x * 256 + y] = 9; });
exports.InferenceSession = { create: async () => ({ run: async () => ({ logits: { data } }), release() {} }) };`;

/**
 * Builds a folder in which the program finds a runner and its models. The runner answers with
 * three planes of 256 × 256, each with a single peak. Scaled by 160 / 256 the peaks lie at about
 * (58, 59), (101, 59) and (80, 119): the ends of the annulus and a point near the tip.
 */
function installStandInModels(): void {
  const folder = testFolder();
  const runner = join(folder, 'node_modules', 'onnxruntime-node');
  mkdirSync(runner, { recursive: true });
  writeFileSync(join(runner, 'index.js'), RUNNER);
  writeFileSync(join(runner, 'package.json'), '{}');
  // Hands its arguments on to the Node that runs the tests. It is a shell script and needs the
  // executable bit, hence no run of this test on Windows.
  writeFileSync(join(folder, 'node'), `#!/bin/sh\nexec "${process.execPath}" "$@"\n`, { mode: 0o755 });
  // Empty files will do, because the runner above ignores what it is asked to load.
  for (const name of ['helper.js', 'vurare-sax.onnx', 'lax_2c.onnx', 'lax_4c.onnx'])
    writeFileSync(join(folder, name), '');
  for (const name of ['OSTV_VURARE_DIR', 'OSTV_LAX_MODELS']) vi.stubEnv(name, folder);
  onTestFinished(() => void vi.unstubAllEnvs());
}

test.skipIf(process.platform === 'win32')(
  'drafts from the landmark models count only once they are saved',
  async () => {
    installStandInModels();
    const viewer = await openWindow();
    await press(viewer, 'Найти на обеих осях');
    await press(viewer, 'Подтвердить точки и обвести');
    await press(viewer, 'Править ЛЖ');
    await stroke(viewer, [80, 120], [80, 150]);
    await press(viewer, 'Отменить правку');
    // No table rows means no volumes: neither the confirmed points nor the cancelled correction
    // may count before saving.
    expect(await ventricle(viewer)).toEqual([]);
    await press(viewer, 'Сохранить проверенные контуры');
    await viewer.shows('.lax-message', 'Контуры двух кадров сохранены.');
    await expect.poll(async () => (await ventricle(viewer)).slice(0, 1)).toEqual(near(92));

    await press(viewer, 'Предложить фазы');
    await viewer.shows('.lax-preview', 'Сохранённой пары фаз на короткой оси нет');
    // The values count frames from 0, so 8 is the ninth frame, where the ventricle is smallest.
    for (const field of await viewer.page.$$('.lax-preview label:last-child > select')) await field.select('8');
    await press(viewer, 'Подтвердить фазы и обвести');
    await press(viewer, 'Сохранить обе фазы');
    await viewer.page.locator('dialog[open] button::-p-text(Сохранить)').click();
    await viewer.shows('.lax-message', 'Диастола и систола сохранены на обеих осях.');
    await expect.poll(() => ventricle(viewer)).toEqual(near(92, 41, 51, 56));
  },
);
