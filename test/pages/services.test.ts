/*
 * Checks the notices and dialogs that the pages show in answer to the main program: updates, a
 * message, problem reports, the usage question and the compulsory update. Each test opens a page
 * with canned answers, pushes later states into it with send, reads the visible lines with seen
 * and inspects what the page asked for with calls. Pages last for one test, so a dismissed notice
 * or a recorded call does not carry over.
 */
import type { Page } from 'puppeteer-core';
import { afterAll, afterEach, beforeAll, expect, test } from 'vitest';
import { openStage, type Stage } from '../../scripts/pageStage.mjs';

let stage: Stage;
beforeAll(async () => {
  stage = await openStage();
});
afterEach(() => stage.closePages());
afterAll(() => stage.close());

/**
 * The script is passed as text, so the value is written into it as JSON. Without a value the text
 * undefined is inserted, which is still valid script.
 */
const send = (page: Page, name: string, value?: unknown) =>
  page.evaluate(`stage.send('${name}', ${JSON.stringify(value)})`);
const calls = (page: Page, name: string) => page.evaluate(`stage.calls.filter(([name]) => name === '${name}')`);
/** The lines that an element shows. */
const seen = (page: Page, selector: string) =>
  // biome-ignore lint/performance/useDomNodeTextContent: the lines as they are laid out are wanted.
  page.$eval(selector, (one) => (one.checkVisibility() ? (one as HTMLElement).innerText.split(/\n+/) : []));

test('the update bar follows the update, and "Позже" puts off the offer only', async () => {
  const offer = { state: 'available', version: '2.0.0', label: '<b>Version 2</b>' };
  const page = await stage.page('database.html', { answers: { 'update.status': offer } });
  // The tags in the label come out as visible characters, which shows that the label is set as
  // text and not as markup.
  expect((await seen(page, '#update-bar'))[0]).toBe('Доступна новая версия Quillora <b>Version 2</b>');
  await page.click('#update-bar ::-p-text(Позже)');
  // The order matters: the same offer comes first and must stay hidden after Позже, while the
  // download, the error and the finished update that follow must bring the bar back.
  for (const [state, lines] of [
    [offer, []],
    [{ state: 'downloading', version: '2.0.0', percent: 40 }, ['Загрузка Quillora 2.0.0…', '40%']],
    [{ state: 'error', stage: 'check' }, ['Не удалось проверить обновления', 'Попробовать снова', 'Закрыть']],
    [
      { state: 'ready', version: '2.0.0' },
      ['Новая версия 2.0.0 загружена', expect.any(String), 'Перезапустить и обновить'],
    ],
  ]) {
    await send(page, 'update.onStatus', state);
    expect(await seen(page, '#update-bar')).toEqual(lines);
  }
  // A click takes the first match, and the bar is in its ready state from the last round, so this
  // is the button that restarts and installs.
  await page.click('#update-bar button');
  expect(await calls(page, 'update.install')).toHaveLength(1);
});

test("the maker's message shows as text until it is acknowledged", async () => {
  const status = { state: 'ok', message: 'a < b & <i>c</i>', messageId: '1' };
  const page = await stage.page('viewer.html', { answers: { 'control.status': status } });
  expect(await seen(page, '#control-msg')).toEqual(['Сообщение от разработчика', status.message, 'Понятно']);
  await page.click('#control-msg button');
  // The same messageId stays hidden once acknowledged, though the text is sent again. A new id
  // with the same text is shown, so the id decides and not the wording.
  await send(page, 'control.onStatus', status);
  expect(await seen(page, '#control-msg')).toEqual([]);
  await send(page, 'control.onStatus', { ...status, messageId: '2' });
  expect(await seen(page, '#control-msg')).toContain(status.message);
});

test('two quick openings give one problem dialog, and a refusal keeps its text', async () => {
  const answers = {
    'support.info': { contact: 'Анна', autoErrors: false },
    'support.send': { error: 'Сервер ответил 500' },
  };
  const page = await stage.page('viewer.html', { answers });
  // Both calls run in one evaluation, so the second comes before the dialog could settle. The
  // single textarea found further down proves that one dialog was made.
  await page.evaluate('Support.open(); Support.open()');
  await page.waitForSelector('.support-dialog textarea:focus');
  await page.keyboard.type('grey window');
  await page.click('.support-dialog ::-p-text(Вопрос)');
  await page.click('.support-dialog .primary');
  // Waiting for the refusal first makes the check of the text meaningful: it was typed before
  // sending and must outlast the failed answer.
  await page.waitForSelector('.support-result.failed ::-p-text(500)');
  expect(await page.$$eval('.support-dialog textarea', (all) => all.map(({ value }) => value))).toEqual([
    'grey window',
  ]);
  expect(await calls(page, 'support.send')).toEqual([
    [
      'support.send',
      {
        kind: 'question',
        text: 'grey window',
        contact: 'Анна',
        attachLog: true,
        autoErrors: false,
        window: 'просмотр',
      },
    ],
  ]);
  await page.keyboard.press('Escape');
  expect(await page.$('.support-dialog')).toBeNull();
});

test('the usage question waits until the card that greets a newcomer is closed', async () => {
  const answers = {
    'usage.info': { share: false, ask: true },
    'usage.claim': true,
    whatsNew: { version: '1', list: [] },
  };
  const page = await stage.page('database.html', { answers });
  await page.waitForSelector('#wn-dialog[open]');
  // Two looks of the question pass.
  await page.waitForFunction("stage.calls.filter(([name]) => name === 'usage.info').length > 1");
  expect(await page.$('.usage-card')).toBeNull();
  await page.click('#wn-ok');
  await page.waitForSelector('.usage-card[open]');
});

test('a compulsory update without network says so, and can be tried again', async () => {
  const gate = { state: 'update', text: 'Обновите', version: '1.0.0', min: '2.0.0' };
  const failed = { state: 'error', stage: 'check', offline: true };
  const page = await stage.page('start.html', { answers: { 'gate.status': gate, 'update.status': failed } });
  await page.click('#state .primary');
  // The failure is pushed after the click, as the answer to that attempt. The button must be
  // enabled again before the second click, otherwise the click would have no effect.
  await send(page, 'update.onStatus', failed);
  await page.waitForSelector('#state .primary:enabled ::-p-text(Попробовать снова)');
  expect(await seen(page, '#update-bar')).toEqual(['Нет связи с сервером. Проверьте интернет и попробуйте ещё раз']);
  await page.click('#state .primary');
  // One call for each of the two clicks.
  expect(await calls(page, 'control.update')).toHaveLength(2);
});
