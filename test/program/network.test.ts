import { mkdirSync, readdirSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Page } from 'puppeteer-core';
import { expect, test, vi } from 'vitest';
import { STUDY_HAS_MARKS } from '../../src/base/records/network.ts';
import type { Program } from '../../src/shell/main/program.ts';
import { WAIT_MS } from '../limits.ts';
import { scu, startStorescp } from '../network/dcmtk.ts';
import { freePort } from '../network/freePort.ts';
import { studyPacs } from '../network/scriptedPacs.ts';
import { testFolder } from '../programRig.ts';
import { makeStudy, writeStudy } from '../studies/study.ts';
import { runProgram } from './runProgram.ts';
import { pageOf, startViewer, type ViewerPage, viewerPage } from './viewerPage.ts';

const WAIT = { timeout: WAIT_MS, interval: 30 };

async function startDatabase(): Promise<{ program: Program; page: Page }> {
  const { program } = await runProgram();
  await vi.waitFor(() => expect(program.receiver.inbox).toBeTruthy(), WAIT);
  return { program, page: await pageOf(program, program.windows.database!) };
}

const shows = (page: Page, selector: string, text: string) =>
  vi.waitFor(async () => expect(await page.$eval(selector, (element) => element.textContent)).toContain(text), WAIT);

async function fill(page: Page, selector: string, text: string): Promise<void> {
  await page.click(selector, { count: 3 });
  await page.keyboard.type(text);
}

const openedViewer = async (program: Program) =>
  viewerPage(program, await vi.waitUntil(() => program.windows.viewerTarget(), WAIT));

async function measure(viewer: ViewerPage): Promise<void> {
  await viewer.settled();
  await viewer.run(({ app }) => {
    app.tools.left = 'length';
  });
  await viewer.drag(0, [
    [2, 2],
    [12, 12],
  ]);
  await viewer.until(({ app }) => app.measures.size);
}

test('the receiver is switched on in its dialog; a study arrives, opens, and takes no image after a measurement', async () => {
  const { program, page } = await startDatabase();
  const port = await freePort();
  const study = { patient: { name: 'Иванов^Иван' }, description: 'Голова', series: [{ slices: 4 }] };
  const { files } = await writeStudy(testFolder(), study);
  await page.click('#b-net');
  await shows(page, '#net-state', 'Приём выключен');
  await fill(page, '#net-port', `${port}`);
  await page.click('#net-enabled');
  await shows(page, '#net-state', 'Приём работает · принято за сеанс: 0');
  await page.waitForSelector('#b-net.on');

  await fill(page, '#net-ae', 'TYPING');
  expect((await scu('storescu', port, [], files.slice(0, 3))).ok).toBe(true);
  await shows(page, '#net-inbox', 'Иванов Иван · Голова');
  await shows(page, '#net-state', 'принято за сеанс: 3');
  expect(await page.$eval('input#net-ae', ({ value }) => value)).toBe('TYPING');
  await page.keyboard.press('Escape');
  await shows(page, '#toast', 'Принято исследованиеИванов Иван · Голова · 3 изобр.');
  await shows(page, '#db-table tbody', 'Готово');
  expect(await page.$$('#db-table tr[data-uid]')).toHaveLength(1);

  await page.click('#toast .primary');
  const viewer = await openedViewer(program);
  await viewer.until(() => document.querySelector('#btn-net.on') !== null);
  await measure(viewer);
  expect(await viewer.run(({ Notes }) => Notes.flush())).toBe(true);
  await viewer.run(() => api.showBrowser('net'));
  await shows(page, '#net-state', 'Приём работает');
  expect((await scu('storescu', port, ['-d'], files.slice(3))).output).toContain('0x0110');
  await shows(page, '#net-state', STUDY_HAS_MARKS);
});

test('a study that a PACS delivers short is said to be so, completed from the viewer, and sent on', async () => {
  const { program, page } = await startDatabase();
  const { node, delivered } = await studyPacs(10, [10, 6, 10]);
  await page.click('#b-pacs');
  await page.waitForSelector('#pn-name:focus');
  for (const [field, text] of [
    ['name', 'Архив'],
    ['ae', 'pacs'],
    ['host', node.host],
    ['port', `${node.port}`],
  ])
    await fill(page, `#pn-${field}`, text!);
  await page.click('#pn-method [value="C-Get"]');
  await page.click('#pn-save');
  await shows(page, '#pacs-node-list', `PACS · 127.0.0.1:${node.port}`);
  await page.click('#pacs-tabs [value="find"]');
  await page.type('#pq-name', 'Иванов\n');
  await shows(page, '#pq-status', 'Найдено исследований: 1');
  await page.click('#pq-results .link');
  await shows(page, '#pq-patient', 'Архив · Возможные совпадения · Иванов Иван · ID 77');
  await page.click('#pq-strip .button');
  await page.waitForSelector('#pq-results .link:focus');

  await page.click('#pq-results .button');
  const viewer = await openedViewer(program);
  await shows(page, '#db-table tbody', 'Неполное 26 / 30');
  await viewer.run(() => api.showBrowser('pacs'));
  await shows(page, '#pq-results', 'Загружено: 26 из 30 изобр. · не пришло: 4 · не пришли серии: T2 AX');

  delivered[1] = 10;
  await viewer.until(() => document.querySelector('.sc-pacs:not([hidden])') !== null);
  await viewer.run(() => document.querySelector<HTMLElement>('.sc-pacs')!.click());
  await viewer.shows('#status', 'Добавлено снимков: 4');
  await vi.waitFor(async () => expect(await page.$('#db-table .warning')).toBeNull(), WAIT);

  const target = await startStorescp();
  await viewer.run(
    async (_, other) => {
      await api.pacs.saveNode(other);
      dispatchEvent(new Event('focus'));
    },
    { ...node, id: 'other', name: 'Клиника', port: target.port },
  );
  await viewer.until(({ app, viewportMenu }) =>
    JSON.stringify(viewportMenu(app.active!, null, [0, 0] as never)).includes('Клиника'),
  );
  await viewer.run(({ app, onViewportMenu }) => onViewportMenu(app.active!, 'send:series:other', null));
  await viewer.shows('#status', 'Отправка в Клиника: серия: 10 изобр.');
  expect(readdirSync(target.folder)).toHaveLength(10);
});

test('a study whose marks can not be saved stays open; once closed, it is found again in the viewer itself', async () => {
  const series = [{ description: 'T1' }, { description: 'T2' }];
  const viewer = await startViewer({ uid: '1.2', patient: { name: 'Ёлкина^Анна' }, series });
  const { page, program } = viewer;
  // An image has come that the viewer doesn't show, so its marks are refused.
  const received = join(await vi.waitUntil(() => program.receiver.inbox, WAIT), '1.2', '1.2.9');
  const [image] = await makeStudy({ uid: '1.2', series: [{ uid: '1.2.9' }] });
  mkdirSync(received, { recursive: true });
  writeFileSync(join(received, '1.2.9.1.dcm'), image!.bytes);
  await measure(viewer);
  for (const close of [() => page.click('.sc-close-study'), () => viewer.window.close()]) {
    await close();
    await viewer.shows('.qz-confirm', 'не удалось сохранить');
    await page.click('.qz-confirm .cancel');
    expect(await viewer.run(({ app }) => [app.studies.length, app.measures.size])).toEqual([1, 1]);
  }
  rmSync(received, { recursive: true });
  await page.click('.sc-close-study');
  await viewer.shows('#recent-studies', 'Ёлкина Анна');
  // The database window has taken its place.
  await vi.waitUntil(() => !viewer.window.visible, WAIT);
  viewer.window.show();

  const showDatabase = vi.spyOn(program.windows.database!, 'show');
  await page.keyboard.down('Control');
  await page.keyboard.press('KeyB');
  await page.keyboard.up('Control');
  await viewer.shows('#sd-count', 'Исследований: 1 · пациентов: 1');
  await page.keyboard.type('анна нет');
  await viewer.shows('#sd-count', 'Исследований: 0 из 1');
  for (const _ of 'нет') await page.keyboard.press('Backspace');
  await page.keyboard.press('ArrowDown');
  await viewer.shows('#sd-facts', 'измерений: 1');
  await page.click('#sd-series > :last-child');
  await page.keyboard.press('Enter');
  await viewer.until(
    ({ app }) => app.active?.series?.desc === 'T2' && app.measures.size === 1 && !document.querySelector('dialog'),
  );
  // The application menu has the same key, for going to the database window.
  expect(showDatabase).not.toHaveBeenCalled();
});
