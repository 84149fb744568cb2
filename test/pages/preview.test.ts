/*
 * Runs the preview of the study list against five small generated slices whose brightness tells
 * their number. openPreview serves the list and series as canned answers and replaces the page's
 * file reading with a table that tests can alter. A test then selects a study, moves through it by
 * mouse or keys, and calls shown, which waits for the caption and reads the slice back from the
 * canvas. Pages are closed after each test, so altered tables do not leak into the next one.
 */
import type { Page } from 'puppeteer-core';
import { afterAll, afterEach, beforeAll, expect, test } from 'vitest';
import { openStage, type Stage } from '../../scripts/pageStage.mjs';
import type { Preview as PreviewOfStudy } from '../../src/database/preview/preview.ts';
import { makeStudy } from '../studies/study.ts';
import { listing, study } from './databaseList.ts';

let stage: Stage;
beforeAll(async () => {
  stage = await openStage();
});
afterEach(() => stage.closePages());
afterAll(() => stage.close());

/** The files that the page reads, by their paths; a test takes one away or holds one back. */
declare const files: Record<string, Promise<Uint8Array> | undefined>;
declare const Preview: PreviewOfStudy;
declare global {
  var kept: Promise<Uint8Array> | undefined;
  var release: () => void;
}

const SLICES = 5;
const names = Array.from({ length: SLICES }, (_, i) => `/${i}`);

/**
 * Two studies; the first has a series of five slices, each 50 grey levels brighter than the one before it, and a
 * single image.
 */
async function openPreview(answers = {}): Promise<Page> {
  // Slice values run 0, 50, 100, 150, 200 and stay below 255, so they remain distinct greys within
  // the window.
  const made = await makeStudy({
    series: [{ slices: SLICES, rows: 8, cols: 8, phantom: ({ slice }) => slice * 50, tags: WINDOW }],
  });
  const page = await stage.page('database.html', {
    answers: {
      ...listing([study('a', { date: '2' }), study('b', { date: '1' })]),
      'db.series': [
        { uid: 's1', number: 1, desc: 'T2', files: names },
        { uid: 's2', number: 2, desc: '', files: ['/0'] },
      ],
      'db.open': { files: ['/0'], missing: 0, cutOff: false, refused: 0 },
      ...answers,
    },
  });
  // Arguments of evaluate travel to the page in serialised form, so the bytes go as base64 text
  // and are turned back into arrays there.
  await page.evaluate(
    (texts) => {
      const bytes = texts.map((text) => Uint8Array.from(atob(text), (sign) => sign.charCodeAt(0)));
      const files = Object.fromEntries(bytes.map((one, i) => [`/${i}`, Promise.resolve(one)]));
      const { api } = globalThis;
      // The table is looked up at each read, so a test can change it later. A path set to
      // undefined, or not in the table, rejects like a file that has gone.
      const readFile = async (path: string) => (await files[path]) ?? Promise.reject(new Error('gone'));
      // Only readFile is replaced; other names are passed on to the page's own api.
      Object.assign(globalThis, {
        files,
        api: new Proxy(api, { get: (_, name) => (name === 'readFile' ? readFile : Reflect.get(api, name)) }),
      });
    },
    made.map(({ bytes }) => Buffer.from(bytes).toString('base64')),
  );
  return page;
}
/**
 * Declared below the function that uses it, which works because openPreview first runs inside a
 * test, after the whole module has been evaluated. The window spans 0 to 255, so a stored value
 * comes out as about the same grey.
 */
const WINDOW = { WindowCenter: 127.5, WindowWidth: 255 };

const select = (page: Page, uid: string) => page.click(`#db-table tr[data-uid="${uid}"]`);
const selected = (page: Page) => page.$eval('#db-table tr[aria-selected="true"]', (row) => row.dataset.uid);

/** Waits for the caption, and gives the slice that the picture shows. */
async function shown(page: Page, caption: string): Promise<number> {
  // The caption must match exactly before the canvas is read; read sooner, the pixel could still
  // belong to the previous slice.
  await page.waitForFunction((text) => document.querySelector('#preview p')!.textContent === text, {}, caption);
  return page.$eval('#preview canvas', (canvas) => {
    const { width, height } = canvas as HTMLCanvasElement;
    // The middle pixel is enough, as each slice has one value throughout: a grey of 150 gives 150
    // / 50 = 3, the slice index counted from zero.
    const [grey] = (canvas as HTMLCanvasElement).getContext('2d')!.getImageData(width / 2, height / 2, 1, 1).data;
    return grey! / 50;
  });
}

test('wheel, keys and drags go through the series, and the list keeps its selection', async () => {
  const page = await openPreview();
  await select(page, 'a');
  // A series opens at its middle: the third of five, index 2.
  expect(await shown(page, 'T2 · 3 / 5')).toBe(2);

  const { x, y } = (await (await page.$('#preview'))!.boundingBox())!;
  await page.mouse.move(x + 90, y + 90);
  await page.mouse.wheel({ deltaY: 120 });
  expect(await shown(page, 'T2 · 4 / 5')).toBe(3);
  // Eight small turns add up to 80 and go back two slices, from 4 to 2, so small deltas are
  // gathered and do not count as a slice each.
  for (let i = 0; i < 8; i++) await page.mouse.wheel({ deltaY: -10 });
  expect(await shown(page, 'T2 · 2 / 5')).toBe(1);
  await page.keyboard.press('ArrowDown');
  expect(await shown(page, 'T2 · 3 / 5')).toBe(2);
  expect(await selected(page)).toBe('a');
  await page.mouse.down();
  // With the button held, 8 pixels down lead one slice on. The next move goes far up and out of
  // the preview, and stops at the first slice.
  await page.mouse.move(x + 90, y + 98);
  expect(await shown(page, 'T2 · 4 / 5')).toBe(3);
  await page.mouse.move(x - 90, y - 90);
  expect(await shown(page, 'T2 · 1 / 5')).toBe(0);
  await page.mouse.up();

  // The pointer has left the preview, so the same key that moved the slices above now moves the
  // selection of the list.
  await page.keyboard.press('ArrowDown');
  expect(await selected(page)).toBe('b');
});

test('a series is picked by a click and opened from there', async () => {
  const page = await openPreview();
  await select(page, 'a');
  await shown(page, 'T2 · 3 / 5');
  await page.click('.series-tile:last-child');
  await shown(page, '1 / 1');
  expect(await page.$eval('#preview input', (slider) => slider.hidden)).toBe(true);
  await page.keyboard.press('Enter');
  await page.waitForFunction(() => globalThis.stage.calls.some(([name]) => name === 'viewer.open'));
  // The entry holds the name of the call followed by its arguments, so index 2 is the second
  // argument.
  const opened = await page.evaluate(() => globalThis.stage.calls.find(([name]) => name === 'viewer.open')![2]);
  expect(opened).toMatchObject({ focusStudy: 'a', seriesUid: 's2' });
});

test('a slice that cannot be read says so and is tried again', async () => {
  const page = await openPreview();
  await page.evaluate(() => {
    globalThis.kept = files['/3'];
    files['/3'] = undefined;
  });
  await select(page, 'a');
  await shown(page, 'T2 · 3 / 5');
  await page.hover('#preview');
  await page.keyboard.press('ArrowDown');
  // The caption already names slice 4, but the picture is still index 2, the last slice that could
  // be read.
  expect(await shown(page, 'T2 · 4 / 5 · не удалось прочитать снимок')).toBe(2);
  await page.evaluate(() => {
    files['/3'] = globalThis.kept;
  });
  // Goes on to slice 5 and back, because the return to slice 4 is what asks for its file again.
  await page.keyboard.press('ArrowDown');
  await page.keyboard.press('ArrowUp');
  expect(await shown(page, 'T2 · 4 / 5')).toBe(3);
});

test('what comes for an earlier study is dropped', async () => {
  const page = await openPreview();
  await page.evaluate(() => {
    // Slice /2 is the middle one, which the preview shows first, so holding it back leaves the
    // first picture of the study pending.
    const late = files['/2'];
    files['/2'] = new Promise((resolve) => {
      globalThis.release = () => resolve(late!);
    });
  });
  await select(page, 'a');
  await page.waitForSelector('.series-tile');
  await page.evaluate(async () => {
    // The preview is emptied before the bytes arrive. Waiting for the same image and then for a
    // frame gives the late picture its chance to be drawn, so the empty caption and black pixel
    // below mean that it was dropped.
    Preview.show();
    globalThis.release();
    await Preview.image('/2');
    await new Promise(requestAnimationFrame);
  });
  expect(await shown(page, '')).toBe(0);
  expect(await page.$eval('#thumbs', (strip) => strip.textContent)).toContain('Выберите исследование');
});

test('says when the series cannot be told', async () => {
  const page = await openPreview({ 'db.series': { fails: 'disc' } });
  await select(page, 'a');
  await page.waitForFunction(() => document.querySelector('#thumbs')!.textContent!.startsWith('Не удалось'));
});
