import type { Page } from 'puppeteer-core';
import { afterAll, afterEach, beforeAll, expect, test } from 'vitest';
import { openStage, type Stage } from '../../scripts/pageStage.mjs';
import { study } from './databaseList.ts';

let stage: Stage;
beforeAll(async () => {
  stage = await openStage();
});
afterEach(() => stage.closePages());
afterAll(() => stage.close());

const IVANOV = { patientName: 'Иванов^Иван', patientId: '7', birth: '19500101' };
const LIST = [
  study('old', { ...IVANOV, date: '20200101', added: 5 }),
  study('new', { ...IVANOV, date: '20240101' }),
  study('other', {
    patientName: 'Ёлкина^Анна',
    patientId: '8',
    date: '20220101',
    added: 9,
    source: 'recent',
    count: 3,
  }),
  study('anon1', { patientName: 'ANONYMOUS', patientId: 'ANON', date: '20190101' }),
  study('anon2', { patientName: 'ANONYMOUS', patientId: 'ANON', date: '20180101' }),
];

const open = (answers = {}) =>
  stage.page('database.html', { answers: { 'db.list': LIST, 'db.open': ['/1.dcm'], ...answers } });
const uids = (page: Page) =>
  page.$$eval('#db-table tr[data-uid]', (rows) => rows.map((row) => (row as HTMLElement).dataset.uid).join(' '));
const requests = (page: Page, name: string) =>
  page.evaluate(
    (name) => globalThis.stage.calls.filter(([called]) => called === name).map(([, ...args]) => args),
    name,
  );
const row = (uid: string) => `tr[data-uid="${uid}"]`;

test('one row a patient, unfolded under it, in the order of any column', async () => {
  const page = await open();
  expect(await uids(page)).toBe('new other anon1 anon2');
  await page.click(`${row('new')} .fold`);
  expect(await uids(page)).toBe('new old other anon1 anon2');
  await page.click('th[data-sort="patientName"]');
  expect(await uids(page)).toBe('other new old anon1 anon2');
  // Without a time of addition, a study comes last in both directions.
  for (const order of ['other old', 'old']) {
    await page.click('th[data-sort="added"]');
    expect((await uids(page)).slice(0, order.length)).toBe(order);
  }
  expect(await page.$eval('#db-count', (count) => count.textContent)).toBe('Все исследования: 5 иссл. · пациентов: 3');
});

test('a double click opens the study out of its row', async () => {
  const page = await open();
  await page.click(`${row('other')} td:nth-child(3)`, { count: 2 });
  await page.waitForFunction(() => globalThis.stage.calls.some(([name]) => name === 'viewer.open'));
  const [[files, { from, ...options }]] = (await requests(page, 'viewer.open')) as [[string[], { from: DOMRect }]];
  const place = await page.$eval(row('other'), (element) => element.getBoundingClientRect().top);
  expect([files, options]).toEqual([['/1.dcm'], { focusStudy: 'other', newWindow: false }]);
  expect(from.y).toBeCloseTo(place + (await page.evaluate(() => screenY + outerHeight - innerHeight)));
  expect(await page.$eval('#status', (status) => status.textContent)).toBe('Часть файлов недоступна · 1 / 3');
});
