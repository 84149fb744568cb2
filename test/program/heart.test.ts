/*
 * Works through the short-axis heart window as a user would, over a made heart with stored
 * contours of round volumes: 100 ml at the end of diastole, 40 ml at the end of systole. openHeart
 * stores the contours before it opens the window, then hands back the page and helpers for
 * buttons, strokes and the stored record. Tests change contours with tools, automatic runs or a
 * transfer from the cine, and compare the volumes shown with those expected. Where saving matters,
 * they count cells in the file on disk.
 */
import { mkdirSync, readdirSync, readFileSync, rmdirSync } from 'node:fs';
import { join } from 'node:path';
import { inflateSync } from 'node:zlib';
import type { KeyInput, MouseButton } from 'puppeteer-core';
import { expect, test, vi } from 'vitest';
import { WAIT_MS } from '../limits.ts';
import { heartCine, heartStudy, lateEnhancement } from '../studies/heart.ts';
import type { SeriesDescription } from '../studies/study.ts';
import { storeHeart } from './storeHeart.ts';
import { startViewer } from './viewerPage.ts';

type Point = [number, number];
const LIMIT = { timeout: WAIT_MS };

/** The short-axis window over the made heart and its saved contours, showing the whole image. */
async function openHeart(...more: SeriesDescription[]) {
  const viewer = await startViewer(heartStudy(heartCine(), ...more));
  const { page } = viewer;
  // Wide enough for all controls.
  await page.setViewport({ width: 1600, height: 700 });
  // The contours have to be stored before the window opens, which then restores them.
  await storeHeart(viewer);

  const press = (text: string) => page.click(`#vurare button::-p-text(${text})`);
  async function open(): Promise<void> {
    await viewer.run(({ Vurare }) => Vurare.open(null));
    await press('Весь снимок');
  }
  async function drag(points: Point[], button: MouseButton = 'left'): Promise<void> {
    // Points are in pixels of the 112 × 112 image, shown centred and as large as the shorter side
    // allows. On a 560-pixel side the scale is 5, so [80, 38] lies 120 pixels right of the middle
    // and 90 above it. A single point makes a plain click.
    const { x, y, width, height } = (await (await page.$('.cd-slice'))!.boundingBox())!;
    const scale = Math.min(width, height) / 112;
    for (const [i, [across, down]] of points.entries()) {
      await page.mouse.move(x + width / 2 + (across - 56) * scale, y + height / 2 + (down - 56) * scale);
      if (i === 0) await page.mouse.down({ button });
    }
    await page.mouse.up({ button });
  }
  const results = join(viewer.program.platform.paths.userData, 'vurare-results');
  // The name is looked up on each call, and the ending keeps the temporary file out.
  const storedFile = () => join(results, readdirSync(results).find((name) => name.endsWith('.json'))!);
  /** The cells of a label in the first phase, as they lie on disk. */
  function storedCells(label: number): number {
    // Each phase is a compressed block in base64 with one byte per cell, so counting equal bytes
    // gives the size of a label.
    const record = JSON.parse(readFileSync(storedFile(), 'utf8'));
    return inflateSync(Buffer.from(record.labels[0], 'base64')).filter((cell) => cell === label).length;
  }
  await open();
  return { viewer, page, press, open, drag, storedFile, storedCells };
}

test('saved contours give the report its lines, and no stroke is lost to a failed run or a closed window', async () => {
  const { viewer, page, press, drag, storedFile, storedCells } = await openHeart();
  await viewer.shows('.cd-note', 'Контуры восстановлены');
  await viewer.shows('.cd-lv', 'КДО100 мл50 мл/м²47–107');
  await press('В описание');
  await viewer.shows('.cd-note', 'Результаты добавлены');
  // The figures follow from each other: 100 − 40 = 60 ml, which is 60 % of 100, and 4.2 l/min at
  // 60 ml a beat is 70 beats a minute. 100 ml at 50 ml/m² means a body surface of 2 m².
  await expect
    .poll(() => viewer.run(({ Report }) => Report.text()))
    .toContain(
      'ЛЖ: КДО 100 мл (50 мл/м²), КСО 40 мл (20 мл/м²), УО 60 мл (30 мл/м²), ФВ 60%, МО 4,2 л/мин (2,1 л/мин/м²), масса миокарда 71 г (36 г/м²).',
    );

  const viewersSlice = () => viewer.run(({ app }) => app.active!.index);
  const before = await viewersSlice();
  // The window takes these keys for itself; the slice of the viewer behind it must not move.
  await page.keyboard.press('PageDown');
  await page.keyboard.press('ArrowDown');
  await viewer.shows('.cd-position', 'Срез 6 из 8 · фаза 1 из 25 · КД ЛЖ');
  expect(await viewersSlice()).toBe(before);

  await press('Кисть');
  await page.click('.cd-brush button::-p-text(ПЖ)');
  await drag([[10.5, 20.5]]);
  // One click of the brush adds 29 cells. The 10,000 cells stand for 100.0 ml, so each is 0.01 ml,
  // and the spot makes 0.29 ml, shown as 100.3.
  await vi.waitFor(() => expect(storedCells(1)).toBe(10_000 + 29), LIMIT);

  // With a folder in the place of the store's temporary file, the run fails at its very end, when it saves.
  mkdirSync(`${storedFile()}.tmp`);
  await page.click('.cd-run .drop-btn');
  await page.click('#menu [data-id="phase"]');
  await viewer.shows('.cd-note', 'Новые контуры не сохранены. Предыдущая разметка восстановлена.');
  // The old contours come back together with the brush stroke made just before the run.
  await viewer.shows('.cd-lv', 'КДО100 мл');
  await viewer.shows('.cd-rv-volume', '100,3 мл');

  // The folder has to go before the next change, or the save at closing would fail as well.
  rmdirSync(`${storedFile()}.tmp`);
  await viewer.shows('.cd-rv', 'Убрать №2');
  await press('Убрать №1');
  // The window closes right after the press, with no wait for a save. The count returning to
  // 10,000 proves that the removal of the 29-cell spot still reached the disk.
  viewer.window.close();
  await vi.waitFor(() => expect(storedCells(1)).toBe(10_000), LIMIT);
});

test('each tool moves its own line, and undo takes it back', async () => {
  const { viewer, page, press, drag } = await openHeart();
  const volumes = () =>
    viewer.run(() => {
      // The cavity is read from the table, but the wall from the text of the remarks.
      const wall = /КД (\d+) мл/.exec(document.querySelector('.cd-remarks')!.textContent)![1];
      return [document.querySelector('.cd-lv td b')!.textContent, wall].map(Number);
    });
  const clicks = async (...points: Point[]) => {
    for (const point of points) await drag([point]);
  };
  // The key of the tool, the gesture, and which way cavity and wall go.
  // biome-ignore format: one tool a line
  const gestures: [KeyInput, () => Promise<unknown>, number[]][] = [
    ['KeyR', () => drag([[80, 38], [84, 38], [84, 72]]), [1, -1]],
    ['KeyP', () => drag([[90, 35], [100, 40], [100, 70], [90, 75]]), [0, 1]],
    ['KeyC', () => clicks([85, 35], [72, 45], [72, 65], [85, 75]), [-1, 1]],
    ['KeyT', () => drag([[90, 55], [102, 55]]), [0, 1]],
    // No wall is left here, so the slice takes that of its neighbours.
    ['KeyH', () => drag([[70, 50], [190, 111]]), [1, 0]],
  ];
  const lit = () =>
    page.$$eval('#vurare [data-tool][aria-pressed="true"]', (lit) => lit.map((tool) => tool.getAttribute('title')));
  for (const [key, gesture, ways] of gestures) {
    await page.keyboard.press(key);
    // The viewer's own tools are marked anew.
    await viewer.run(({ commandOf }) => commandOf('pan')!.run());
    // Exactly one tool may be lit, and its title ends in the key's letter: KeyR looks for (R).
    expect(await lit(), 'the tool in hand').toEqual([expect.stringContaining(`(${key.at(-1)})`)]);
    await gesture();
    const [cavity, wall] = await volumes();
    // Only the direction of the change counts, against 100 ml of cavity and 68 ml of wall. For
    // KeyR, [1, -1] means that the cavity grew at the cost of the wall.
    expect([Math.sign(cavity! - 100), Math.sign(wall! - 68)], key).toEqual(ways);
    await press('Отменить');
    expect(await volumes(), key).toEqual([100, 68]);
  }

  // A click on the first row takes its slice out of the sum, which drops by 12 ml, from 100 to 88.
  await page.click('.cd-row');
  await viewer.shows('.cd-position', 'Срез 1 из 8 · фаза 1 из 25 · КД ЛЖ · КД ПЖ · срез не считается');
  await viewer.shows('.cd-lv', 'КДО88 мл');
});

test('an automatic run over contours that were drawn by hand can be undone, and so can what was drawn before it', async () => {
  const { viewer, page, press, drag } = await openHeart();
  await press('Кисть');
  await page.click('.cd-brush button::-p-text(ПЖ)');
  await drag([[10.5, 20.5]]);
  await viewer.shows('.cd-rv-volume', '100,3 мл');
  await page.click('.cd-run .drop-btn');
  await page.click('#menu [data-id="phase"]');
  await viewer.shows('.cd-run-line', 'Готово');
  // Waits for the run's own volume to show. Otherwise the check after the first undo could pass on
  // the old figure.
  await viewer.until(() => !document.querySelector('.cd-rv-volume')!.textContent.includes('100,3 мл'));
  await press('Отменить');
  await viewer.shows('.cd-rv-volume', '100,3 мл');
  // The second undo goes back past the run and takes the brush stroke away too: 100.3 becomes
  // 100.0.
  await press('Отменить');
  await viewer.shows('.cd-rv-volume', '100,0 мл');
});

test('late enhancement is outlined as a draft, takes the contours of the cine and measures by a typed threshold', async () => {
  const { viewer, page, press } = await openHeart(lateEnhancement());
  await press('Контраст');
  await viewer.shows('.cd-results', 'эндокард и эпикард появятся');
  await page.keyboard.press('KeyA');
  await viewer.shows('.cd-run-line', 'Готово');
  await page.waitForSelector('.cd-draft', { visible: true });
  await page.click('.cd-from-cine');
  // Contours already exist from the automatic run, so replacing them has to be confirmed.
  await page.locator('.qz-confirm .primary').click();
  await viewer.shows('.cd-note', 'Контуры перенесены с кино: фаза 1 (разница по времени от R 10 мс)');
  await page.select('[name="method"]', 'manual');
  await page.locator('[name="signal"]').fill('300');
  await page.keyboard.press('Enter');
  await viewer.shows('.cd-results', 'вручную, сигнал от 300');
  // Both shares agree: 7.1 of 71 g and 6.8 of 68 ml are 10.0 %.
  await viewer.shows('.cd-results', 'Миокард ЛЖ71 г68 млЗона позднего усиления7,1 г6,8 млДоля от миокарда10,0 %');
  await page.waitForSelector('.cd-results .calc-note');
  await page.waitForSelector('.cd-draft', { hidden: true });
  // Undo brings the automatic outline back, and with it the mark that it is a draft.
  await press('Отменить');
  await page.waitForSelector('.cd-draft', { visible: true });
});
