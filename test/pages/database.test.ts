/*
 * Drives the page of the database window in a browser, with a stage in place of the program behind
 * it. The stage answers the page's calls from a table, records them, and can send the page events.
 * Each test opens its own page through `open`, mostly with the five studies of `LIST`, then clicks
 * and types like a user and reads back the rows, the status line or the recorded calls. One stage
 * serves all tests and its pages are closed after each. What the page does on its own time has to
 * be waited for before it is read.
 */
import type { Page } from 'puppeteer-core';
import { afterAll, afterEach, beforeAll, expect, test } from 'vitest';
import { openStage, type Stage } from '../../scripts/pageStage.mjs';
import { WAIT_MS } from '../limits.ts';
import { listing, study } from './databaseList.ts';

let stage: Stage;
beforeAll(async () => {
  stage = await openStage();
});
afterEach(() => stage.closePages());
afterAll(() => stage.close());

const IVANOV = { patientName: 'Иванов^Иван', patientId: '7', birth: '19500101' };
/**
 * The newest study comes first in the page, whatever the order here. 'old' and 'new' agree in
 * name, ID and birth and so fold into one row. The two anonymous ones agree in name and ID as
 * well, yet keep a row each.
 */
const LIST = [
  study('old', {
    ...IVANOV,
    date: '20200101',
    added: 5,
    series: { s: { number: 1, desc: 't1', modality: 'MR', count: 1 } },
  }),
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

/**
 * Answers given by a test replace the default ones of the same name. By default a study opens with
 * one file there and two missing.
 */
const open = (answers = {}, storage = {}) =>
  stage.page('database.html', {
    answers: { ...listing(LIST), 'db.open': { files: ['/1.dcm'], missing: 2, cutOff: false, refused: 0 }, ...answers },
    storage,
  });
/**
 * The function runs in the page and sees nothing of this file, so the name and the values are
 * handed over as arguments.
 */
const send = (page: Page, name: string, ...values: unknown[]) =>
  page.evaluate((name, values) => globalThis.stage.send(name, ...values), name, values);
/**
 * The UIDs of the rows in the document, from top to bottom, or '' without rows. Folded studies are
 * absent, and so is most of a very long list.
 */
const uids = (page: Page) =>
  page.$$eval('#db-table tr[data-uid]', (rows) => rows.map((row) => (row as HTMLElement).dataset.uid).join(' '));
/**
 * One entry a call, holding its arguments without the name: two removals read [['new'],
 * ['other']].
 */
const requests = (page: Page, name: string) =>
  page.evaluate(
    (name) => globalThis.stage.calls.filter(([called]) => called === name).map(([, ...args]) => args),
    name,
  );
/**
 * Looks at all calls since the page was opened, so it returns at once when there was an earlier
 * one. It cannot be used to wait for a second call of the same name.
 */
const requested = (page: Page, name: string) =>
  page.waitForFunction(
    (name) => globalThis.stage.calls.some(([called]) => called === name),
    { timeout: WAIT_MS },
    name,
  );
const status = (page: Page) => page.$eval('#status', (line) => line.textContent);
const row = (uid: string) => `tr[data-uid="${uid}"]`;

test('a rush of changes asks for the list once, not for each of them', async () => {
  const page = await open();
  const asked = async () => (await requests(page, 'db.news')).length;
  const before = await asked();
  // The loop runs inside the page, so the fifty events follow each other without a pause. Sent one
  // by one from here, each would take a round trip, and there would be no rush.
  await page.evaluate(() => {
    for (let i = 0; i < 50; i++) globalThis.stage.send('db.onChanged');
  });
  await expect.poll(asked).toBeGreaterThan(before);
  expect(await uids(page)).toBe('new other anon1 anon2');
  // A bound instead of an exact number: up to three requests for fifty events still count as
  // gathered.
  expect((await asked()) - before).toBeLessThan(4);
});

test('one row a patient, unfolded under it, in the order of any column', async () => {
  const page = await open();
  expect(await uids(page)).toBe('new other anon1 anon2');
  await page.click(`${row('new')} .fold`);
  expect(await uids(page)).toBe('new old other anon1 anon2');
  await page.click('th[data-sort="patientName"]');
  // Ё comes before И, and Cyrillic names before Latin ones. The unfolded patient moves as a whole,
  // with 'old' still under 'new'.
  expect(await uids(page)).toBe('other new old anon1 anon2');
  // Without a time of addition, a study comes last in both directions.
  for (const order of ['other old', 'old']) {
    // The first click puts the latest addition on top: 'other' with 9, then 'old' with 5. The
    // second turns this round, and 'old' leads. Only the beginning is compared, as the other
    // studies have no time of addition.
    await page.click('th[data-sort="added"]');
    expect((await uids(page)).slice(0, order.length)).toBe(order);
  }
  // The four rows of the folded list stand for three patients here, so rows and patients are not
  // the same number.
  expect(await page.$eval('#db-count', (count) => count.textContent)).toBe('Все исследования: 5 иссл. · пациентов: 3');
});

test('a double click opens the study out of its row', async () => {
  const page = await open();
  await page.click(`${row('other')} td:nth-child(3)`, { count: 2 });
  await requested(page, 'viewer.open');
  // `from` is taken apart from the other options because its numbers depend on where the window
  // stands.
  const [[files, { from, ...options }]] = (await requests(page, 'viewer.open')) as [[string[], { from: DOMRect }]];
  const place = await page.$eval(row('other'), (element) => element.getBoundingClientRect().top);
  expect([files, options]).toEqual([['/1.dcm'], { focusStudy: 'other', newWindow: false }]);
  // The row's place is measured from the top of the page, `from` from the top of the screen. With
  // the window at 0, an outer height of 900 and an inner one of 820, a row at 200 has to be
  // reported at 280.
  expect(from.y).toBeCloseTo(place + (await page.evaluate(() => screenY + outerHeight - innerHeight)));
  expect(await status(page)).toBe('Часть файлов недоступна · 1 / 3');
});

test('the first Enter in the search line selects the top study, the second opens it', async () => {
  const page = await open();
  // These keys give "елкина" on a Russian keyboard. The study is found under Ёлкина, so the search
  // changes the layout and also takes е for ё.
  await page.type('#db-search', 'tkrbyf');
  await page.keyboard.press('Enter');
  // No call to the viewer yet: this Enter has only applied the search and selected the row.
  expect([await uids(page), (await requests(page, 'viewer.open')).length]).toEqual(['other', 0]);
  expect(await page.$eval('#db-how', (how) => how.textContent)).toBe('Найдено в другой раскладке или латиницей.');
  await page.keyboard.press('Enter');
  await requested(page, 'viewer.open');
  // Escape empties the search, and the whole list is back.
  await page.keyboard.press('Escape');
  expect(await uids(page)).toBe('new other anon1 anon2');
});

test('after a filter was pressed the arrows lead back to the list, and Enter opens the row', async () => {
  const page = await open();
  await page.click('#album-list [value="all"]');
  // The click has left the focus on a filter and no row is selected. The arrow has to reach the
  // list from there, or Enter would press the filter again.
  await page.keyboard.press('ArrowDown');
  await page.keyboard.press('Enter');
  await requested(page, 'viewer.open');
});

test('a very long list holds a few rows and is walked to its end', async () => {
  // Every study has a patient of its own, so nothing folds and the list really has 20,000 rows.
  const list = Array.from({ length: 20_000 }, (_, i) => study(`s${i}`, { patientId: `p${i}`, count: i }));
  const page = await open(listing(list));
  await page.click('th[data-sort="count"]');
  // Only the rows around the visible part may be in the document, which is what keeps such a list
  // quick.
  expect((await uids(page)).split(' ').length).toBeLessThan(80);
  // The browser cuts the distance down to the end of the list. Sorted by count, s19999 is the last
  // row there.
  await page.$eval('#db-table-wrap', (wrap) => wrap.scrollTo(0, 1e9));
  await page.waitForSelector(row('s19999'));
  await page.click(row('s19998'));
  await page.keyboard.press('ArrowDown');
  // The second press has no row to go to, and the selection has to stay on the last one.
  await page.keyboard.press('ArrowDown');
  expect(await page.$eval('#db-table tr.selected', (row) => (row as HTMLElement).dataset.uid)).toBe('s19999');
});

test('far down in the list, what is searched for stands at its top, and a filter leaves no empty room', async () => {
  // Every ninth study is of Орлов: s0, s9, s18 and so on. Only s0 has the sex F, so that filter
  // leaves a single row.
  const list = Array.from({ length: 300 }, (_, i) =>
    study(`s${i}`, { patientId: `p${i}`, patientName: i % 9 ? 'Титов' : 'Орлов', sex: i ? 'M' : 'F' }),
  );
  const page = await open(listing(list));
  const scrolled = () => page.$eval('#db-table-wrap', (wrap) => wrap.scrollTop);
  const goDown = async () => {
    await page.$eval('#db-table-wrap', (wrap) => wrap.scrollTo(0, 5000));
    // s180 is one of Орлов's too (180 = 20 × 9), so the row under the mouse is still among those
    // found. The list has to go to its top all the same.
    await (await page.waitForSelector(row('s180')))!.hover();
    await page.waitForSelector('#db-table-wrap > .glide.shown');
  };
  await goDown();
  await page.type('#db-search', 'орлов');
  await expect.poll(() => uids(page)).toMatch(/^s0 s9 s18 /);
  await expect.poll(scrolled).toBe(0);
  // Brings back all 300 rows. With the few that were found there would be no s180 at this depth to
  // go down to.
  await page.click('#db-reset');
  await goDown();
  await page.click('#db-more');
  await page.click('#adv-sex [value="F"]');
  // One row is left. A scroll position kept from the long list would show nothing but empty room.
  await expect.poll(scrolled).toBe(0);
});

test('every filter can be reached in a narrow window', async () => {
  // Six modalities in one study, so that the row of filters has much to offer and little width for
  // it.
  const series = Object.fromEntries(
    ['MR', 'CT', 'CR', 'MG', 'US', 'PT'].map((modality, number) => [number, { number, desc: '', modality, count: 1 }]),
  );
  const page = await open(listing([study('one', { series })]));
  await page.setViewport({ width: 700, height: 600 });
  // The right edge of the filter that reaches furthest. Beyond 700 it would lie outside the
  // window.
  const widest = () =>
    page.$$eval('#db-filters > *', (all) => Math.max(...all.map((one) => one.getBoundingClientRect().right)));
  await expect.poll(widest).toBeLessThanOrEqual(700);
  // Nothing matches, so the study can only come back if the reset button really gets the click.
  await page.type('#db-search', 'x');
  await expect.poll(() => uids(page)).toBe('');
  await page.click('#db-reset');
  await expect.poll(() => uids(page)).toBe('one');
});

test('saved searches give back the filters from before the first of them', async () => {
  const page = await open();
  const save = async (name: string) => {
    await page.click('#db-save-search');
    await page.type('#saved-search-name', name);
    await page.keyboard.press('Enter');
  };
  await page.type('#db-search', 'Елкина');
  await save('A');
  await page.click('#db-reset');
  // Only 'other' has the source `recent`. Both saved searches therefore find the same study, one
  // by its name and one by its album.
  await page.click('#album-list [value="recent"]');
  await save('B');
  await page.click('#album-list [value="all"]');
  await page.type('#db-search', 'Иванов');
  // The buttons are found by their title, which is the name of the saved search. The click happens
  // in the page, as the name has to be compared there.
  const choose = (name: string) =>
    page.evaluate((name) => {
      const buttons = [...document.querySelectorAll<HTMLElement>('#saved-search-list .album')];
      buttons.find((button) => button.title === name)!.click();
    }, name);
  for (const name of ['A', 'B']) {
    await choose(name);
    expect([name, await uids(page)]).toEqual([name, 'other']);
  }
  // Leaving the saved searches gives back "Иванов", which stood there before A. Had choosing B
  // remembered the filters anew, those of A would return, with "Елкина" in the line.
  await page.click('#album-list [value="all"]');
  expect([await uids(page), await page.$eval('#db-search', (line) => (line as HTMLInputElement).value)]).toEqual([
    'new',
    'Иванов',
  ]);
});

test('a damaged list of saved searches is never overwritten', async () => {
  // This can be parsed, but its entry is not taken for a saved search. Saving must then fail,
  // since writing a new list would destroy what is stored.
  const page = await open({}, { osr_db_saved_searches_v1: '[{"id":""}]' });
  await page.click('#db-save-search');
  await page.type('#saved-search-name', 'A');
  await page.keyboard.press('Enter');
  expect(await page.$eval('#saved-search-error', (error) => error.textContent)).toBe(
    'Не удалось изменить сохранённые поиски',
  );
  // The stored text has to be the very same, not merely a list of equal meaning.
  expect(await page.evaluate(() => localStorage.osr_db_saved_searches_v1)).toBe('[{"id":""}]');
});

test('deletes what was picked, closes it in the viewers and names what failed', async () => {
  const page = await open({ 'db.remove': { ok: true, trashed: true } });
  await page.click(row('new'));
  await page.keyboard.down('Shift');
  // Shift takes the rows from the first click to this one. 'old' is folded under 'new' and is not
  // picked along with it, so the button says 2.
  await page.click(row('other'));
  await page.keyboard.up('Shift');
  expect(await page.$eval('#b-delete', (button) => button.textContent)).toBe('Удалить (2)');
  await page.keyboard.press('Delete');
  await page.click('.qz-confirm .primary');
  // The studies are removed one after another, and the calls are complete only when the status
  // line gives the result.
  await page.waitForFunction(() => document.getElementById('status')?.textContent?.startsWith('Удалено'));
  // Each study gets a request of its own. Both are removed, but only 'new', which was imported, is
  // closed in the viewers; 'other' has the source `recent`.
  expect([await status(page), await requests(page, 'db.remove'), await requests(page, 'viewer.closeStudy')]).toEqual([
    'Удалено: 2 из 2',
    [['new'], ['other']],
    [['new']],
  ]);
});

test('what a search hides is not marked any more', async () => {
  const page = await open();
  await page.click(row('new'));
  await page.keyboard.down('Control');
  await page.click(row('other'));
  await page.keyboard.up('Control');
  expect(await status(page)).toContain('2');
  await page.type('#db-search', 'Елкина');
  // The search takes effect a moment after the typing. Until the row is gone, the old marks would
  // still be read.
  await page.waitForFunction((row) => !document.querySelector(row), {}, row('new'));
  // With 'new' hidden, only one study can still be marked. The line no longer gives a number, and
  // the button has lost its count.
  expect([await status(page), await page.$eval('#b-delete', (button) => button.textContent)]).toEqual(['', 'Убрать']);
});

test('sends what is marked, and says which studies did not arrive', async () => {
  // No file is missing here, unlike in the default answers, so the refused sending is all that can
  // keep a study from arriving.
  const page = await open({
    'db.open': { files: ['/1.dcm'], missing: 0, cutOff: false, refused: 0 },
    'pacs.nodes': [{ id: 'a', name: 'Архив' }],
    'pacs.send': { ok: false, error: 'Нет связи' },
  });
  await page.click(row('new'));
  await page.keyboard.down('Control');
  // 'other' is clicked twice: Control adds it and then takes it out again, which leaves 'new' and
  // 'anon1'.
  for (const uid of ['other', 'anon1', 'other']) await page.click(row(uid));
  await page.keyboard.up('Control');
  const marked = await page.$$eval('#db-table tr.selected', (rows) => rows.map((one) => one.dataset.uid));
  expect(marked).toEqual(['new', 'anon1']);
  await page.click('[data-command=send]');
  await page.click('#menu .menu-item');
  await page.waitForFunction(() => document.querySelector('#status')!.textContent!.includes('Нет связи'));
  // The first failure does not stop the rest; the second study is tried as well.
  expect(await requests(page, 'pacs.send')).toHaveLength(2);
  // Both failed for the same reason, which is told once after the two names. A folded 'old' is not
  // sent with its patient.
  expect(await status(page)).toBe(
    'Отправка в Архив: 0 из 2 · Иванов Иван 01.01.2024, ANONYMOUS 01.01.2019 · Нет связи',
  );
});

test('a study on its way has a row that counts, goes with its end, and comes again with new images', async () => {
  const page = await open();
  // Study x is not in `LIST`, so its row can come from this event alone.
  const arrive = (count: number) =>
    send(page, 'net.onProgress', { studyUid: 'x', patient: 'Новый^Пётр', desc: '', count });
  await arrive(3);
  await page.waitForSelector(row('x'));
  expect((await uids(page)).startsWith('x new')).toBe(true);
  await arrive(40);
  await page.waitForFunction(() => document.querySelector('.running')?.textContent === 'Приём 40');
  expect(await page.$eval(`${row('x')} .count`, (cell) => cell.textContent)).toBe('40');
  // The list that the page is given still lacks x, so nothing takes the place of the row that
  // goes.
  await send(page, 'net.onReceived', { studyUid: 'x', count: 40 });
  await page.waitForFunction((row) => !document.querySelector(row), {}, row('x'));
  await arrive(1);
  await page.waitForSelector(row('x'));
});

test('copying that failed ends as a failure', async () => {
  const page = await open();
  await send(page, 'db.onProgress', { done: 0, total: 60 });
  // All 60 are done, but all 60 failed as well. A full count alone must not pass for success.
  await send(page, 'db.onProgress', { done: 60, total: 60, failed: 60 });
  expect(
    await page.$eval('#progress', (pill) => [pill.classList.contains('failed'), (pill as HTMLElement).title]),
  ).toEqual([true, 'Копирование в базу · не удалось скопировать: 60']);
});

// Each case gives what is picked and the expected pair: first the study to open, then the one
// beside it. Null means that the button stays disabled. 'anon2' is older than 'anon1' and has the
// same name and ID, but that proves nothing about the person once the identity was removed.
test.each([
  ['the last study before it', ['new'], ['new', 'old']],
  ['the other one that was picked, whoever it is of', ['other', 'anon1'], ['other', 'anon1']],
  ['nothing when the identity was removed', ['anon1'], null],
])('compares a study with %s', async (_, picked, pair) => {
  const page = await open();
  await page.keyboard.down('Control');
  for (const uid of picked) await page.click(row(uid));
  await page.keyboard.up('Control');
  expect(await page.$eval('#b-compare', (button) => (button as HTMLButtonElement).disabled)).toBe(!pair);
  if (!pair) return;
  await page.click('#b-compare');
  await requested(page, 'viewer.open');
  // Only the named options are compared; others, such as the place of the row, may come with them.
  expect(await requests(page, 'viewer.open')).toMatchObject([[['/1.dcm'], { focusStudy: pair[0], compare: pair[1] }]]);
});

test('while a study to compare is chosen, opening one hands it over', async () => {
  const page = await open();
  await send(page, 'onBrowserCommand', 'compare-pick:new');
  // A study cannot be compared with itself. The choice goes on after the message, so the next
  // double click still counts for it.
  await page.click(row('new'), { count: 2 });
  await page.waitForFunction(() => document.getElementById('status')?.textContent?.startsWith('Это то же'));
  await page.click(row('other'), { count: 2 });
  await requested(page, 'viewer.open');
  expect(await requests(page, 'viewer.open')).toMatchObject([[['/1.dcm'], { focusStudy: 'new', compare: 'other' }]]);
  // The bar over the list goes with the choice; left standing, it would promise that the next
  // study is compared too.
  expect(await page.$('.list-bar')).toBeNull();
});

test('a study that is closed before another one was chosen to compare it with opens again', async () => {
  const page = await open();
  await send(page, 'onBrowserCommand', 'compare-pick:new');
  // No viewer has a study open any more, so there is nothing left to compare with. If the choice
  // lived on, the double click below would be refused as the same study.
  await send(page, 'viewer.onOpenStudies', []);
  expect(await page.$eval('#status', (status) => status.textContent)).toBe('');
  await page.click(row('new'), { count: 2 });
  await requested(page, 'viewer.open');
  expect(await requests(page, 'viewer.open')).toMatchObject([[['/1.dcm'], { focusStudy: 'new' }]]);
});

test('the studies of one patient stand together for a while, without filters, and the list comes back', async () => {
  const page = await open();
  await page.type('#db-search', 'Иванов');
  // Enter applies the search and selects 'new'. 'old' is folded under it and has no row yet, which
  // is why its row can be waited for below.
  await page.keyboard.press('Enter');
  await page.click(row('new'), { button: 'right' });
  await page.click('#menu .menu-item');
  await page.waitForSelector(row('old'));
  expect([await uids(page), await page.$eval('#db-count', (count) => count.textContent)]).toEqual([
    'new old',
    'Найдено исследований: 2',
  ]);
  // Escape leads back to the search that stood there before, not to the unfiltered list.
  await page.keyboard.press('Escape');
  expect([await uids(page), await page.$eval('#db-search', (line) => (line as HTMLInputElement).value)]).toEqual([
    'new',
    'Иванов',
  ]);
});

test('dropped files are copied and opened when the doctor says so', async () => {
  const copied = { copied: 2, skipped: 1, notDicom: 0, failed: 0, studies: ['other'] };
  // The stored value switches on the filter for today. None of the studies is of today, so the
  // list starts empty and offers to take the filter off.
  const page = await open({ 'db.importDrop': copied }, { osr_db_when: '0' });
  expect(await page.$eval('#db-empty', (text) => text.textContent)).toBe('Ничего не найденоСнять фильтр «Сегодня»');
  // The drop is built in the page, as an object of the browser cannot be passed in from here. It
  // has to bubble, since it is dispatched on the body.
  await page.evaluate(() => {
    const dataTransfer = new DataTransfer();
    dataTransfer.items.add(new File([], 'disc'));
    document.body.dispatchEvent(new DragEvent('drop', { dataTransfer, bubbles: true, cancelable: true }));
  });
  await page.waitForSelector('#db-drop-dialog');
  // The third button both copies and opens; the call to the viewer below depends on this choice.
  await page.click('#db-drop-dialog .button:nth-child(3)');
  await requested(page, 'viewer.open');
  expect([await requests(page, 'db.importDrop'), await requests(page, 'viewer.open'), await status(page)]).toEqual([
    [[['/dropped/disc']]],
    [[['/1.dcm']]],
    'Скопировано: 2, уже было: 1',
  ]);
  // What was copied is listed, though not of today. The next filter counts for it, too.
  expect(await uids(page)).toBe('other');
  // This filter hides 'other' again, so the empty list with its button is back and can be pressed.
  await page.click('#db-when [value="y"]');
  await page.click('#db-empty button');
  expect(await uids(page)).toBe('new other anon1 anon2');
});
