/*
 * Plays through the traffic of studies between a running program and other DICOM nodes: receiving,
 * finding and fetching in a PACS, and sending. The database window holds the dialogs and a viewer
 * shows what has arrived, so the tests go back and forth between the two. The other side is played
 * by DCMTK's tools, by an association opened directly, or by a scripted PACS that can deliver too
 * little or hold back an answer. One question runs through the tests: what becomes of images and
 * marks when something comes late, twice or incomplete, or when a window is closed too early.
 */
import { existsSync, readdirSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Page } from 'puppeteer-core';
import { expect, onTestFinished, test, vi } from 'vitest';
import { STUDY_HAS_MARKS } from '../../src/base/records/network.ts';
import { COMMAND } from '../../src/network/main/dimse/command.ts';
import { withAssociation } from '../../src/network/main/dimse/connect.ts';
import type { Program } from '../../src/shell/main/program.ts';
import { WAIT_MS } from '../limits.ts';
import { dataSetOf, scu, startStorescp } from '../network/dcmtk.ts';
import { freePort } from '../network/freePort.ts';
import { MR_IMAGE } from '../network/networkRig.ts';
import { scriptedPacs, studyPacs } from '../network/scriptedPacs.ts';
import { testFolder } from '../programRig.ts';
import { SYNTAXES } from '../studies/file.ts';
import { writeStudy } from '../studies/study.ts';
import { runProgram } from './runProgram.ts';
import { pageOf, startViewer, type ViewerPage, viewerPage } from './viewerPage.ts';

const WAIT = { timeout: WAIT_MS, interval: 30 };

async function startDatabase(): Promise<{ program: Program; page: Page }> {
  const { program } = await runProgram();
  // Waits for the receiver's inbox, so that no test switches on receiving or sends anything before
  // it is there.
  await vi.waitFor(() => expect(program.receiver.inbox).toBeTruthy(), WAIT);
  return { program, page: await pageOf(program, program.windows.database!) };
}

/**
 * An element that doesn't exist yet makes $eval throw; waitFor treats that like a failed
 * comparison and tries again.
 */
const shows = (page: Page, selector: string, text: string) =>
  vi.waitFor(async () => expect(await page.$eval(selector, (element) => element.textContent)).toContain(text), WAIT);

async function fill(page: Page, selector: string, text: string): Promise<void> {
  // Three clicks select what the field holds, so that the typing replaces it.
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
  // A toolbar that grows moves the images: what lies away from their edge stays beneath the mouse.
  await viewer.drag(0, [
    [2, 5],
    [7, 5],
  ]);
  // The end of the drag alone doesn't say that the length was taken, so this waits until the app
  // holds a measurement.
  await viewer.until(({ app }) => app.measures.size);
}

test('the receiver is switched on in its dialog; a study arrives, opens, and once measured takes no image later', async () => {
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

  // Typed but not confirmed. The dialog shows new numbers while images arrive, and the text must
  // still be in the field after three of them.
  await fill(page, '#net-ae', 'TYPING');
  // Three of the four files; the last one is kept for the end, when the study has marks.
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
  // The marks have to be saved before the fourth image comes, because they are the reason for
  // which it is turned away.
  expect(await viewer.run(({ Notes }) => Notes.flush())).toBe(true);
  await viewer.run(() => api.showBrowser('net'));
  await shows(page, '#net-state', 'Приём работает');
  // The real function is kept aside first: calling Date.now inside the mock would call the mock
  // again without end.
  const now = Date.now;
  // An hour later (3,600,000 ms) the study no longer counts as arriving. While it does, images are
  // taken in spite of marks, as the next test shows.
  const clock = vi.spyOn(Date, 'now').mockImplementation(() => now() + 3_600_000);
  onTestFinished(() => void clock.mockRestore());
  // With -d, storescu prints the details of the exchange, and the status in the answer can be
  // looked up there.
  expect((await scu('storescu', port, ['-d'], files.slice(3))).output).toContain('0x0110');
  await shows(page, '#net-state', STUDY_HAS_MARKS);
});

test('a study that is measured while the rest of it arrives gets all its images and keeps its marks', async () => {
  const { program, page } = await startDatabase();
  const port = await freePort();
  await page.evaluate((free) => api.net.setConfig({ enabled: true, port: free }), port);
  const series = ['T1', 'T2'].map((description) => ({ description, slices: 30, rows: 64, phantom: 100 }));
  const { files } = await writeStudy(testFolder(), { uid: '1.2', description: 'Правое колено', series });
  // The slices of the middle come first.
  expect((await scu('storescu', port, [], files.slice(10, 20))).ok).toBe(true);
  await shows(page, '#toast', '10 изобр.');
  await page.click('#toast .primary');
  const viewer = await openedViewer(program);
  await viewer.settled();

  let sent = 0;
  // Started without await, so that the measuring below happens while images come in. It sends all
  // 60 files, the ten known ones among them, and these must not count twice: the viewer has to end
  // with 60 images.
  const rest = withAssociation(
    { host: '127.0.0.1', port, callingAe: 'SCANNER', calledAe: 'QUILLORA' },
    { proposals: [{ abstractSyntax: MR_IMAGE, transferSyntaxes: [SYNTAXES.explicit] }] },
    async (association) => {
      // Each request carries the same instance number in its command, so the receiver has to tell
      // the images apart by their data sets.
      const command = { field: COMMAND.store, sopInstance: '1' };
      for (const file of files) {
        const { status } = await association.request(association.contexts[0]!, command, [dataSetOf(file)]);
        expect(status).toBe(0);
        sent++;
        // Half of them come before the first mark is on the disk, half after it.
        if (sent === 30) await vi.waitUntil(() => existsSync(saved), WAIT);
      }
    },
  );
  // Declared after the callback that reads it. That is no problem, because the callback needs it
  // only at the 30th image, after many answers from the network, when this line has long been
  // executed.
  const saved = join(program.platform.paths.userData, 'annotations', '1.2.json');
  await viewer.shows('#status', 'Исследование ещё приходит');
  await viewer.measure(20, 30);
  // An unfinished shape goes on, too.
  await viewer.run(({ app }) => {
    app.tools.left = 'angle';
  });
  // These points are set while images may still be arriving, the others after the last one; the
  // draft has to outlast the growing of the series.
  for (const point of [
    [10, 40],
    [20, 40],
  ] as const)
    await viewer.click(0, point);
  // Throws if a file was refused, or if the first mark didn't reach the disk in time.
  await rest;
  await viewer.until(({ app }) => app.images.length === 60);
  await viewer.settled();
  // [20, 40] is clicked a second time, and still a single angle has to come out.
  for (const point of [
    [20, 40],
    [20, 50],
  ] as const)
    await viewer.click(0, point);
  // Slice 5 of the ten images that came first is slice 15 of the full thirty: the ten slices that
  // arrive before them must shift the marks and the view along.
  const seen = () =>
    viewer.run(({ app, measureList }) => ({
      marks: measureList(app.active!).map(({ type, slice }) => [type, slice]),
      index: app.active!.index,
    }));
  // The middle one of the ten that came first.
  await expect.poll(seen).toEqual({
    marks: [
      ['length', 15],
      ['angle', 15],
    ],
    index: 15,
  });
  expect(await viewer.run(({ Notes }) => Notes.flush())).toBe(true);

  await viewer.run(() => localStorage.setItem('osr_report_simple', '0'));
  await viewer.run(({ Report }) => Report.toggle(true));
  await viewer.shows('#report-study', 'Правое колено');
  // The side in the report's text follows the study: the right knee here, the left one after the
  // correction below.
  await expect.poll(() => viewer.run(({ Report }) => Report.text())).toContain('МРТ правого коленного сустава');

  // The scanner corrects name and side, and sends all again: whoever reads the study goes on with the new data.
  const corrected = { uid: '1.2', patient: { name: 'Петрова^Анна' }, description: 'Левое колено', series };
  // The uid and the series are the same, the name and the side are new. The images have to replace
  // the old ones, so the count stays at 60, and the two marks are kept.
  expect((await scu('storescu', port, [], (await writeStudy(testFolder(), corrected)).files)).ok).toBe(true);
  await viewer.shows('#status', 'Исследование пришло заново');
  await viewer.shows('#series', 'Петрова Анна');
  await viewer.shows('#report-study', 'Левое колено');
  await expect.poll(() => viewer.run(({ Report }) => Report.text())).toContain('МРТ левого коленного сустава');
  await expect
    .poll(() => viewer.run(({ app, measureList }) => [app.images.length, measureList(app.active!).length]))
    .toEqual([60, 2]);
  await shows(page, '#db-table tbody', 'Левое колено');
});

test('a study that a PACS delivers short is said to be so, completed from the viewer, and sent on', async () => {
  const { program, page } = await startDatabase();
  // Three series of 10 images, of which the second hands over just 6: 10 + 6 + 10 = 26 of 30.
  // Changing the array later changes what the PACS delivers.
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
  // The line break is typed as Enter, which starts the search.
  await page.type('#pq-name', 'Иванов\n');
  await shows(page, '#pq-status', 'Найдено исследований: 1');
  await page.click('#pq-results .link');
  await shows(page, '#pq-patient', 'Архив · Возможные совпадения · Иванов Иван · ID 77');
  // Going back to the results has to put the focus on a link there, so that the keyboard user
  // isn't sent to the top.
  await page.click('#pq-strip .button');
  await page.waitForSelector('#pq-results .link:focus');

  await page.click('#pq-results .button');
  const viewer = await openedViewer(program);
  await measure(viewer);
  // Saved marks turn away late images in the first test. Here they must not: the viewer itself
  // asks for the missing ones.
  expect(await viewer.run(({ Notes }) => Notes.flush())).toBe(true);
  await shows(page, '#db-table tbody', 'Неполное 26 / 30');
  await viewer.run(() => api.showBrowser('pacs'));
  await shows(page, '#pq-results', 'Загружено: 26 из 30 изобр. · не пришло: 4 · не пришли серии: T2 AX');

  // From now on the second series is complete, so fetching again has to add just the 4 missing
  // images to the 26.
  delivered[1] = 10;
  await viewer.until(() => document.querySelector('.sc-pacs:not([hidden])') !== null);
  await viewer.run(() => document.querySelector<HTMLElement>('.sc-pacs')!.click());
  await viewer.shows('#status', 'Добавлено снимков: 4');
  await vi.waitFor(async () => expect(await page.$('#db-table .warning')).toBeNull(), WAIT);

  const target = await startStorescp();
  // The node is stored without the dialog, and the focus event imitates somebody coming back to
  // the window. The wait that follows ends once the viewer's menu offers the new node.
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
  // The entry names the action, the extent and the id of the node; "series" sends 10 of the 30
  // images.
  await viewer.run(({ app, onViewportMenu }) => onViewportMenu(app.active!, 'send:series:other', null));
  await viewer.shows('#status', 'Отправка в Клиника: серия: 10 изобр.');
  await expect.poll(() => readdirSync(target.folder)).toHaveLength(10);
});

test.each(['closing the window', 'quitting'])('%s waits until a study has been sent', async (end) => {
  const viewer = await startViewer({ series: [{ slices: 12 }] });
  const { program, window } = viewer;
  // goOn gets its real function inside the Promise constructor, which runs at once, so it is set
  // before anything can call it.
  let [stored, goOn] = [0, () => {}];
  const held = new Promise<void>((resolve) => {
    goOn = resolve;
  });
  // The third image gets no answer until goOn is called, which keeps the sending under way while
  // the window is asked to close.
  const node = await scriptedPacs(async () => {
    if (++stored === 3) await held;
    return undefined;
  });
  await viewer.run(async (_, pacs) => {
    await api.pacs.saveNode(pacs);
    dispatchEvent(new Event('focus'));
  }, node);
  await viewer.until(({ app, viewportMenu }) =>
    JSON.stringify(viewportMenu(app.active!, null, [0, 0] as never)).includes('Архив'),
  );
  await viewer.run(({ app, onViewportMenu }) => onViewportMenu(app.active!, 'send:study:p', null));
  // Closing begins only when the third image hangs; any earlier, and the sending might not have
  // started.
  await vi.waitFor(() => expect(stored).toBe(3), WAIT);
  if (end === 'quitting') program.platform.quit();
  else {
    window.close();
    await viewer.shows('#status', 'Окно закроется, когда снимки будут отправлены');
  }
  // The page still answers and holds its 12 images: the closing is put off, not half carried out.
  expect(await viewer.run(({ app }) => app.images.length)).toBe(12);
  goOn();
  await vi.waitFor(() => expect(window.destroyed).toBe(true), WAIT);
  // Counted after the window is gone, so the nine images behind the held one were sent before it
  // closed.
  expect(stored).toBe(12);
});

test('a study whose marks can not be saved stays open; once closed, it is found again in the viewer itself', async () => {
  const series = [{ description: 'T1' }, { description: 'T2' }];
  const viewer = await startViewer({ uid: '1.2', patient: { name: 'Ёлкина^Анна' }, series });
  const { page, program } = viewer;
  // Nobody can make a folder where a file lies, whoever runs the test.
  const obstacles = ['annotations', 'annotations-unsaved'].map((name) => join(program.platform.paths.userData, name));
  // Both places are blocked, because with one of them free the marks might still be saved there
  // and nothing would be asked.
  for (const obstacle of obstacles) writeFileSync(obstacle, '');
  await measure(viewer);
  // Closing the study and closing the window are two separate ways, and each has to ask. After
  // cancelling, the study and its measurement must still be there, or the second round would have
  // nothing to lose.
  for (const close of [() => page.click('.sc-close-study'), () => viewer.window.close()]) {
    await close();
    await viewer.shows('.qz-confirm', 'не удалось сохранить');
    await page.click('.qz-confirm .cancel');
    expect(await viewer.run(({ app }) => [app.studies.length, app.measures.size])).toEqual([1, 1]);
  }
  // With the obstacles gone the marks can be saved, and the same button now gets through.
  for (const obstacle of obstacles) rmSync(obstacle);
  await page.click('.sc-close-study');
  await viewer.shows('#recent-studies', 'Ёлкина Анна');
  // The database window has taken its place.
  await vi.waitUntil(() => !viewer.window.visible, WAIT);
  // The window was hidden and not destroyed, so it can be shown again for the second half of the
  // test.
  viewer.window.show();

  // Set before the keys are pressed, to catch a call that they cause: Ctrl+B has to open the list
  // inside the viewer.
  const showDatabase = vi.spyOn(program.windows.database!, 'show');
  await page.keyboard.down('Control');
  await page.keyboard.press('KeyB');
  await page.keyboard.up('Control');
  await viewer.shows('#sd-count', 'Исследований: 1 · пациентов: 1');
  // Typed without a click, so the search field must already have the focus. Small letters are
  // enough for the name; the second word fits nothing, which leaves 0 of 1.
  await page.keyboard.type('анна нет');
  await viewer.shows('#sd-count', 'Исследований: 0 из 1');
  // Once for each of the three letters, which leaves the first name and brings the study back.
  for (const _ of 'нет') await page.keyboard.press('Backspace');
  await page.keyboard.press('ArrowDown');
  // The one measurement shows that the marks did reach the disk in the end.
  await viewer.shows('#sd-facts', 'измерений: 1');
  await page.click('#sd-series > :last-child');
  await page.keyboard.press('Enter');
  // The clicked series has to open, not just the first one, with the saved measurement back and
  // the dialog gone.
  await viewer.until(
    ({ app }) => app.active?.series?.desc === 'T2' && app.measures.size === 1 && !document.querySelector('dialog'),
  );
  // The application menu has the same key, for going to the database window.
  expect(showDatabase).not.toHaveBeenCalled();
});
