/*
 * Drives a real page in a browser and compares what it shows with what was put in, to pin down
 * which Russian text becomes English and which stays. One English page is opened before the tests
 * and shared by most of them, so markup, titles and listeners left by one test are still there for
 * the next. The last test opens fresh pages with other stored languages. Changes made after
 * loading are read back only after a timer or a wait, since translation of late content need not
 * be finished when the change returns.
 */
import type { Page } from 'puppeteer-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { openStage, type Stage } from '../../scripts/pageStage.mjs';

let stage: Stage;
let english: Page;
beforeAll(async () => {
  stage = await openStage();
  english = await stage.page('database.html', { storage: { osr_lang: 'en' } });
});
afterAll(() => stage.close());

/** Puts markup into the page and gives what it has become. */
const shown = (page: Page, markup: string) =>
  page.evaluate(async (markup) => {
    const place = document.body.appendChild(document.createElement('div'));
    place.innerHTML = markup;
    // A timer callback runs after pending microtasks, so whatever the page queues in answer to the
    // insertion is done before the markup is read back.
    await new Promise((resolve) => setTimeout(resolve));
    return place.innerHTML;
  }, markup);

test('a page speaks its language from the start, and what comes into it later', async () => {
  const page = english;
  expect(await page.$eval('#b-openfolder', (button) => button.textContent)).toBe('Open folder');
  expect(await page.$eval('#b-settings', (button) => button.getAttribute('title'))).toBe('Program settings (Ctrl+,)');
  expect(await page.title()).toBe('Quillora — Study database');
  expect(await shown(page, '<b>Закрыть окно</b> 5')).toBe('<b>Close window</b> 5');
  // Replaces the text of an element that is already in the page, a different path from the
  // insertion of new markup above.
  await page.$eval('#status', (status) => {
    status.textContent = 'Снимки DICOM не найдены';
  });
  await page.waitForFunction(() => document.getElementById('status')?.textContent === 'No DICOM images found');
});

// Each row holds a name, the markup put in and the markup expected back. In the last row the text
// directly in the pre stays, while the b inside it becomes File.
test.each([
  [
    'recorded data, but not its hint',
    '<p class="no-i18n" title="Файл"><i>Папка</i></p>',
    '<p class="no-i18n" title="File"><i>Папка</i></p>',
  ],
  [
    'what viewports write, also in one that is added later',
    '<div class="viewport"><i title="Файл">Файл</i></div>',
    '<div class="viewport"><i title="Файл">Файл</i></div>',
  ],
  [
    'a hint that repeats recorded data',
    '<p class="no-i18n"><b title="Файл">Файл</b></p>',
    '<p class="no-i18n"><b title="Файл">Файл</b></p>',
  ],
  ['recorded data with its hint', '<p translate="no" title="Файл">Файл</p>', '<p translate="no" title="Файл">Файл</p>'],
  [
    'what the doctor writes',
    '<p contenteditable="true">Файл</p><textarea>Файл</textarea>',
    '<p contenteditable="true">Файл</p><textarea>Файл</textarea>',
  ],
  [
    'typed values, but not captions',
    '<input value="Файл"><input type="button" value="Файл">',
    '<input value="Файл"><input type="button" value="File">',
  ],
  ['code, but not what stands out in it', '<pre>Файл<b>Файл</b></pre>', '<pre>Файл<b>File</b></pre>'],
])('leaves alone %s', async (_, markup, result) => {
  expect(await shown(english, markup)).toBe(result);
});

test('translates canvases, titles and dialogs, and leaves recorded names alone there', async () => {
  const messages: string[] = [];
  // Must be attached before the evaluation below: prompt blocks the page's script, and the
  // evaluation ends only once the dialog is accepted.
  english.on('dialog', (dialog) => {
    messages.push(dialog.message(), dialog.defaultValue());
    void dialog.accept();
  });
  const result = await english.evaluate(async () => {
    const context = document.createElement('canvas').getContext('2d')!;
    const width = (text: string) => context.measureText(text).width;
    prompt('Файл', 'Файл');
    document.title = 'Закрыть окно';
    const translated = document.title;
    // Object() wraps the string in a String object, which is how recorded text is told from a
    // caption here: the title stays Файл, even after the timer.
    document.title = Object('Файл') as string;
    await new Promise((resolve) => setTimeout(resolve));
    return {
      drawn: width('Закрыть окно') === width('Close window'),
      recorded: width(Object('Файл') as string) === width('File'),
      titles: [translated, document.title],
    };
  });
  expect(result).toEqual({ drawn: true, recorded: false, titles: ['Close window', 'Файл'] });
  expect(messages).toEqual(['File', 'Файл']);
});

test('translates the page of a window that it opened', async () => {
  const texts = await english.evaluate(async () => {
    const frame = document.body.appendChild(document.createElement('iframe'));
    const other = frame.contentDocument!;
    other.body.innerHTML = '<p>Файл</p>';
    (globalThis as unknown as { KvtI18nWatch(page: Document): void }).KvtI18nWatch(other);
    // Added after the call to KvtI18nWatch, while the paragraph was there before it, so the
    // expected FileClose window covers both cases.
    other.body.append('Закрыть окно');
    await new Promise((resolve) => setTimeout(resolve));
    return other.body.textContent;
  });
  expect(texts).toBe('FileClose window');
});

test.each(['ru', 'de'])('a page with the stored language "%s" is Russian', async (osr_lang) => {
  const page = await stage.page('database.html', { storage: { osr_lang } });
  expect(await shown(page, 'Файл')).toBe('Файл');
  // T gives its argument back unchanged, and KvtI18nWatch is not even defined. An unknown language
  // such as de ends up the same as ru.
  expect(await page.evaluate(() => [document.documentElement.lang, T!('Файл'), 'KvtI18nWatch' in globalThis])).toEqual([
    'ru',
    'Файл',
    false,
  ]);
});
