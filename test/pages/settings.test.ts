/*
 * Opens the settings dialog of the viewer at a chosen section and checks that its controls match
 * the stored values, take effect at once and survive slow answers or changes from elsewhere.
 * openAt lays down answers and storage, opens the dialog and presses the section's name; button
 * and press find things by visible text, and the remaining helpers read the state back. Each test
 * has a page of its own, which is closed afterwards.
 */
import type { Page } from 'puppeteer-core';
import { afterAll, afterEach, beforeAll, expect, test } from 'vitest';
import { openStage, type Stage, type StageOptions } from '../../scripts/pageStage.mjs';
import { WAIT_MS } from '../limits.ts';

let stage: Stage;
beforeAll(async () => {
  stage = await openStage();
});
afterEach(() => stage.closePages());
afterAll(() => stage.close());

const INFO = { version: '0.1.0', net: { enabled: true, aeTitle: 'Q', port: 11113 }, inbox: '/in', uiZoom: 1.25 };

async function openAt(section: string, { answers, storage, ...options }: StageOptions = {}): Promise<Page> {
  // What a test passes comes last in both spreads, so it wins over the defaults. The stored
  // osr_view_1 is present in each of these pages unless a test overrides it.
  const page = await stage.page('viewer.html', {
    ...options,
    answers: { 'settings.info': INFO, ...answers },
    storage: { osr_view_1: 'full', ...storage },
  });
  await page.click('#btn-settings');
  await press(page, section);
  return page;
}
/**
 * Waits for the text to appear, so callers need not know whether a section is drawn at once or
 * after an answer.
 */
const button = (page: Page, text: string) => page.waitForSelector(`dialog ::-p-text(${text})`, { timeout: WAIT_MS });
const press = async (page: Page, text: string) => {
  const found = await button(page, text);
  // A click made by script does not move the focus as a real one does. Without this line, the test
  // of where the focus stays would check nothing.
  await found?.focus();
  await found?.evaluate((element) => (element as HTMLElement).click());
};
const stored = (page: Page, key: string) => page.evaluate((key) => localStorage.getItem(key), key);
const chosen = (page: Page) =>
  page.$$eval('.st-seg [aria-pressed="true"]', (buttons) => buttons.map(({ textContent }) => textContent));
const keyOf = (page: Page, id: string) => page.$eval(`[data-a="key:${id}"]`, ({ textContent }) => textContent);
const note = (page: Page) => page.$eval('.st-note', ({ textContent }) => textContent);

test('a key goes from one action to the other, and every other press leaves the button waiting', async () => {
  const page = await openAt('Горячие клавиши');
  await page.click('[data-a="key:pan"]');
  // None of these keys may be assigned. The button must still be waiting after the last of them,
  // which is why pressing W right after needs no new click.
  for (const key of ['Tab', 'ArrowDown', 'Enter', 'F1', 'Shift'] as const) await page.keyboard.press(key);
  expect([await keyOf(page, 'pan'), await note(page)]).toEqual([
    'Нажмите клавишу…',
    'Эта клавиша занята программой — выберите другую.',
  ]);
  await page.keyboard.press('KeyW');
  // W belonged to wl, and a key serves one action at a time, so wl is left with none.
  expect([await keyOf(page, 'pan'), await keyOf(page, 'wl')]).toEqual(['W', 'нет']);
  expect(await note(page)).toBe('W была у «Яркость и контраст» — там теперь пусто.');

  await page.click('[data-a="key:zoom"]');
  // The first Escape ends the wait for a key and keeps Z. The dialog stays open; the later Escape,
  // with nothing waiting, closes it and returns the focus to the button that opened it.
  await page.keyboard.press('Escape');
  expect(await keyOf(page, 'zoom')).toBe('Z');
  await page.click('[data-a="keys-reset"]');
  expect([await keyOf(page, 'pan'), await note(page)]).toEqual(['P', '']);
  expect(await page.$('[data-a="keys-reset"]:disabled')).not.toBeNull();
  await page.keyboard.press('Escape');
  expect(await page.$('dialog')).toBeNull();
  expect(await page.evaluate(() => document.activeElement?.id)).toBe('btn-settings');
});

test('choices show what is in force and obey at once; the focus stays with the chosen one', async () => {
  const page = await openAt('Оформление', {
    storage: { kvt_rpanel: '{"tab":"notes"}' },
    answers: { 'settings.zoom': 1.1 },
  });
  await button(page, 'Правая панель');
  // The stored panel has a tab but no start, which counts as collapsed, and 125% comes from the
  // uiZoom of INFO.
  expect(await chosen(page)).toEqual(['Обычные', '125%', 'Русский', 'Тёмная', 'Зимой', 'Полный', 'Свёрнута']);
  for (const text of ['Светло-серая', 'Открыта', '110%']) await press(page, text);
  await page.waitForSelector('[data-a="ui-zoom=1.1"][aria-pressed="true"]:focus');
  expect(await page.evaluate(() => document.documentElement.dataset.theme)).toBe('light');
  // The new start value is merged into the stored object; the tab that was there must not be lost.
  expect(JSON.parse((await stored(page, 'kvt_rpanel'))!)).toEqual({ tab: 'notes', start: 'open' });

  // Another window does this.
  await page.evaluate(() => {
    // A browser sends the storage event to other windows and not to the one that made the change,
    // so the event is sent by hand here.
    localStorage.setItem('osr_theme', 'system');
    dispatchEvent(new StorageEvent('storage', { key: 'osr_theme' }));
  });
  await page.waitForSelector('[data-a="osr_theme=system"][aria-pressed="true"]');
});

test('the reset puts the preferences back and keeps the work of the doctor', async () => {
  // These three entries must outlast the reset.
  const kept = { kvt_work_1: '{}', osr_mpr3d_nodes_1: '[]', qz_winter: 'off' };
  const page = await openAt('О программе', {
    storage: {
      ...kept,
      osr_theme: 'light',
      osr_layouts: '[]',
      osr_keys: '{"wl":"KeyB"}',
      osr_wl_ct: '[{"n":1,"name":"Мозг","wc":40,"ww":80}]',
    },
    answers: { 'settings.zoom': 1 },
  });
  await press(page, 'Сбросить настройки');
  // Leaving the confirmation by Escape must change nothing, so the light theme is still stored and
  // the reset is pressed a second time.
  await page.keyboard.press('Escape');
  expect(await stored(page, 'osr_theme')).toBe('light');
  await press(page, 'Сбросить настройки');
  await page.click('.qz-confirm .primary');
  await page.waitForFunction(() => document.documentElement.dataset.theme === 'dark');
  // Compares the complete set of keys, so osr_view_1, which openAt adds, must be gone as well.
  expect(await page.evaluate(() => Object.keys(localStorage).sort())).toEqual(Object.keys(kept).sort());
  // The stored preset with n 1 appears in the list as c:1, and has to leave the open page too, not
  // just the storage.
  expect(await page.$('#preset option[value="c:1"]')).toBeNull();
  await press(page, 'Горячие клавиши');
  await page.waitForSelector('[data-a="key:wl"]');
  expect(await keyOf(page, 'wl')).toBe('W');
});

// The stored step counts from zero: 3 is shown as step 4 of 14. A running tutorial at step 0
// counts as not begun, while done wins over the same step 0.
test.each([
  [{ osr_tutor_state: 'run', osr_tutor_step: '0' }, 'Обучение ещё не начато.', 'Начать обучение'],
  [{ osr_tutor_state: 'run', osr_tutor_step: '3' }, 'Вы остановились на шаге 4 из 14.', 'Продолжить с шага 4'],
  [{ osr_tutor_state: 'done', osr_tutor_step: '0' }, 'Обучение пройдено.', 'Пройти заново'],
])('the tutorial goes on where it was left: %o', async (storage, status, offer) => {
  const page = await openAt('Обучение', { storage });
  await button(page, status);
  await button(page, offer);
});

test('a slow answer never lands in the section opened since', async () => {
  const page = await openAt('Оформление');
  await page.evaluate(() => {
    const { status } = api.update;
    const held = new Promise((release) => Object.assign(globalThis, { release }));
    const slow = () => held.then(status);
    // The real status is asked for only after release is called, so the answer for the updates
    // section is still pending when the next section opens.
    globalThis.api = new Proxy(api, {
      get: (all, part) => (part === 'update' ? { status: slow } : Reflect.get(all, part)),
    });
  });
  await press(page, 'Обновления');
  await press(page, 'Мышь');
  // The comma makes the frame promise the result, and evaluate waits for it. The late answer has
  // thus had time to arrive before the buttons are counted.
  await page.evaluate('release(), new Promise(requestAnimationFrame)');
  // Four pressed choices belong to the mouse section; had the late answer replaced it, the count
  // would differ.
  expect(await chosen(page)).toHaveLength(4);
});
