/*
 * Tests two windows of the viewer that show what a file records: the table of tags and the
 * protocol card. openTags opens the table on the second file of a list and waits until it is no
 * longer busy; rowsOf and search then read the first cell of each row. In the page, steps collects
 * the images the window moves to and pageKeys counts the key presses that get past it. Some tests
 * replace the answer for dicomTags to control when it comes or to count how often it is asked.
 */
import type { Page } from 'puppeteer-core';
import { afterAll, afterEach, beforeAll, expect, test } from 'vitest';
import { openStage, type Stage } from '../../scripts/pageStage.mjs';
import type { ProtocolRow, TagEntry } from '../../src/base/records/headers.ts';
import type { TagWindow } from '../../src/dicom/tags/tagWindow.ts';

declare const Tags: TagWindow;
declare const showProtocol: (viewport: object) => Promise<void>;

let stage: Stage;
beforeAll(async () => {
  stage = await openStage();
});
afterEach(() => stage.closePages());
afterAll(() => stage.close());

const entry = (tag: string, name: string, ru: string, rest: Partial<TagEntry>): TagEntry => ({
  tag,
  name,
  ru,
  vr: 'DS',
  len: 2,
  ...rest,
});
const ELEMENTS: TagEntry[] = [
  entry('0008,0020', 'StudyDate', 'Дата исследования', { value: '05.03.2024  (20240305)' }),
  entry('0008,1140', 'ReferencedImageSequence', '', {
    items: [
      [entry('0008,1150', 'CodeMeaning', '', { value: 'Localizer' })],
      [entry('0008,1155', '', '', { value: '7' })],
    ],
  }),
  entry('0018,0081', 'EchoTime', 'TE (время эха)', { value: '90 <b>' }),
  entry('0020,000D', 'StudyInstanceUID', 'UID исследования', { value: '1.2' }),
  entry('0020,000E', 'SeriesInstanceUID', 'UID серии', { value: '1.3' }),
];

async function openTags(dicomTags: unknown, files = ['/a', '/b', '/c']): Promise<Page> {
  const page = await stage.page('viewer.html', { answers: { dicomTags } });
  await page.evaluate((files) => {
    const steps: number[] = [];
    Object.assign(globalThis, { steps, pageKeys: 0 });
    // Listens on the window, the last stop of a bubbling key press, so the count rises only for
    // keys that the dialog lets through.
    addEventListener('keydown', () => (globalThis as unknown as { pageKeys: number }).pageKeys++);
    Tags.show({ files, index: 1, label: 'FLAIR (4)', onStep: (index) => steps.push(index) });
  }, files);
  // Rows are filled in after an answer, so reading them before the table stops being busy could
  // give an empty list.
  await page.waitForSelector('.tag-window tbody[aria-busy="false"]');
  return page;
}

const rowsOf = (page: Page) =>
  page.$$eval('.tag-window tbody tr', (rows) => rows.map((row) => row.firstElementChild!.textContent!.trim()));

async function search(page: Page, text: string): Promise<string[]> {
  // Setting the value from script sends no input event, so the table does not notice the clearing
  // by itself. The typing that follows does that.
  await page.$eval('.tag-window input', (field) => {
    field.value = '';
  });
  // Typing an empty string would send no event at all. A space does, and is expected to list
  // everything.
  await page.type('.tag-window input', text || ' ');
  return rowsOf(page);
}

test('the search finds tags, beginnings of names and longer values, also inside sequences', async () => {
  const page = await openTags(ELEMENTS);
  const all = ['0008,0020', '▸ 0008,1140', '0018,0081', '0020,000D', '0020,000E'];
  expect(await rowsOf(page)).toEqual(all);
  // Matches the beginning of TE (время эха). StudyDate also contains te, but not at the beginning
  // of a word, and must not be found.
  expect(await search(page, 'te')).toEqual(['0018,0081']);
  expect(await search(page, 'echo time')).toEqual(['0018,0081']);
  expect(await search(page, '0020,000')).toEqual(['0020,000D', '0020,000E']);
  expect(await search(page, '00180081')).toEqual(['0018,0081']);
  // The value 90 <b> does begin with this, yet two characters are too few to search values; with
  // the longer 90 < the same element is found.
  expect(await search(page, '90')).toEqual(['Ничего не найдено']);
  expect(await search(page, '90 <')).toEqual(['0018,0081']);
  // A hit inside a sequence opens it and shows the way down to the hit. The second item has none,
  // so just its heading is listed.
  expect(await search(page, 'locali')).toEqual(['▾ 0008,1140', 'Элемент 1', '0008,1150', 'Элемент 2']);
  expect(await search(page, '')).toEqual(all);

  await page.click('.tag-window .sequence');
  // Five top rows, two item headings and one element in each item make 9.
  expect((await rowsOf(page)).length).toBe(9);
  await page.click('.tag-window header .button');
  const copied = await page.evaluate(() => globalThis.stage.calls.find(([name]) => name === 'net.copy')?.[1]);
  expect(copied).toContain(
    '(0008,1140) ReferencedImageSequence SQ\n  — элемент 1\n    (0008,1150) CodeMeaning DS = Localizer\n',
  );
});

test('arrows step through the series outside the search field, and no key reaches the page', async () => {
  const page = await openTags(ELEMENTS);
  // The keys before the focus moves to a button leave the image alone, as the recorded steps below
  // confirm.
  await page.keyboard.press('ArrowLeft');
  await page.focus('.tag-window nav button:last-child');
  // Starts at index 1 of three files: right goes to 2, down finds no next image and records
  // nothing, up returns to 1. Hence the steps 2 and 1, and the heading with image 2 of 3.
  for (const key of ['ArrowRight', 'ArrowDown', 'ArrowUp'] as const) await page.keyboard.press(key);
  const source = () => page.$eval('.tag-window .source', (line) => line.textContent);
  expect(await source()).toBe('FLAIR (4) · снимок 2 из 3');
  await page.keyboard.press('Escape');
  expect(await page.$('.tag-window[open]')).toBeNull();
  expect(await page.evaluate('[steps, pageKeys]')).toEqual([[2, 1], 0]);
  // Once the window is closed, the same listener counts a key, which proves that the zero before
  // was not due to a dead listener.
  await page.keyboard.press('a');
  expect(await page.evaluate('pageKeys')).toBe(1);
});

test('a late answer does not put the elements of one image under the heading of another', async () => {
  const page = await openTags([]);
  await page.evaluate((elements) => {
    const held = new Promise((release) => Object.assign(globalThis, { release }));
    const dicomTags = async (file: string) => {
      // Only /a is held back. The first button goes to it and the last one returns to /b, whose
      // answer comes at once, so the answer for /a arrives last.
      if (file === '/a') await held;
      return [{ ...elements[0], value: `of ${file}` }];
    };
    Object.assign(globalThis, {
      api: new Proxy(api, { get: (all, name) => (name === 'dicomTags' ? dicomTags : all[name as never]) }),
    });
  }, ELEMENTS);
  await page.click('.tag-window nav button:first-child');
  await page.click('.tag-window nav button:last-child');
  await page.evaluate('release(), new Promise(requestAnimationFrame)');
  // Each value names the file it was read for, so a table overwritten by the late answer would
  // show of /a instead.
  expect(await page.$eval('.tag-window tbody', (rows) => rows.textContent)).toContain('of /b');
});

test('the frames of one long file scroll on to its last element, which is read once', async () => {
  const many = Array.from({ length: 700 }, (_, i) => entry(`0009,${1000 + i}`, '', '', { value: '1' }));
  // The first two images are frames of one file. Stepping from the second to the first must change
  // the heading without reading the file again.
  const page = await openTags(many, ['/a', '/a', '/b']);
  await page.click('.tag-window nav button:first-child');
  expect(await page.$eval('.tag-window .source', (line) => line.textContent)).toBe('FLAIR (4) · снимок 1 из 3');
  // Rows are added while scrolling: the first trip to the bottom must lead to 600 rows and the
  // second to the full 700. The wait between them is needed because scrollHeight grows with the
  // rows.
  for (const count of [600, 700]) {
    await page.$eval('.tag-window .table', (table) => table.scrollTo(0, table.scrollHeight));
    await page.waitForFunction(
      (count) => document.querySelectorAll('.tag-window tbody tr').length === count,
      {},
      count,
    );
  }
  const calls = await page.evaluate(() => globalThis.stage.calls);
  expect(calls.filter(([name]) => name === 'dicomTags')).toEqual([['dicomTags', '/a']]);
});

test('a file that can not be read says why', async () => {
  const page = await openTags({ error: 'ENOENT' }, ['/a']);
  expect(await rowsOf(page)).toEqual(['Не удалось прочитать файл: ENOENT']);
});

const PROTOCOL: ProtocolRow[] = [
  { section: 'Аппарат', label: 'Модель', value: 'SIGNA', recorded: true },
  { section: 'Аппарат', label: 'Поле', value: '3 Тл' },
  { section: 'Геометрия', label: 'FOV', value: '24 × 24 см' },
];

test('the protocol card asks about the shown image, copies as text and closes by its own keys', async () => {
  const page = await stage.page('viewer.html', { answers: { dicomProtocol: PROTOCOL } });
  const show = () =>
    page.evaluate(() => {
      // The b-values 1000, 0, 0 and undefined must reach the call as 0 and 1000: sorted, without
      // the repeat and without the gap. The slice count stays 4, the number of images.
      const images = [1000, 0, 0, undefined].map((bValue, i) => ({ filePath: `/${i}`, bValue }));
      const series = { desc: 'DWI', number: 7, images };
      return showProtocol({ series, image: images[0], orientation: 'native' });
    });
  await show();
  await page.click('.protocol-card footer button');
  const calls = await page.evaluate(() => globalThis.stage.calls);
  expect(calls.filter(([name]) => name === 'dicomProtocol')).toEqual([
    ['dicomProtocol', '/0', { slices: 4, bValues: [0, 1000] }],
  ]);
  // In the copied text a section name is written once above its rows, and a blank line parts the
  // sections.
  expect(calls.find(([name]) => name === 'net.copy')?.[1]).toBe(
    'DWI (серия 7)\n\nАппарат\nМодель: SIGNA\nПоле: 3 Тл\n\nГеометрия\nFOV: 24 × 24 см',
  );
  await page.keyboard.press('Escape');
  expect(await page.$('.protocol-card')).toBeNull();
  await show();
  // After Escape has closed the first card, a second one is opened and closed by a click beside
  // it.
  await page.mouse.click(5, 300);
  expect(await page.$('.protocol-card')).toBeNull();
});
