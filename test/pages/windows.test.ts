/*
 * Drives the database, viewer and start pages in a browser and checks them from both sides: what
 * they show, and what they ask of the program. One stage is opened for all tests, and its pages
 * are closed after each of them, so a test opens the pages it needs. A page gets its answers and
 * stored settings when it is opened; then send delivers events to it, and clicks, keys or drop act
 * as the user. The checks read the visible text or the calls that the stage has recorded inside
 * the page.
 */
import type { Page } from 'puppeteer-core';
import { afterAll, afterEach, beforeAll, describe, expect, test } from 'vitest';
import { openStage, type Stage } from '../../scripts/pageStage.mjs';
import { WAIT_MS } from '../limits.ts';

let stage: Stage;
beforeAll(async () => {
  stage = await openStage();
});
afterEach(() => stage.closePages());
afterAll(() => stage.close());

/** What the doctor can read there; hidden parts do not count. */
const textOf = (page: Page, selector: string) =>
  // biome-ignore lint/performance/useDomNodeTextContent: textContent would give hidden texts too.
  page.$eval(selector, (element) => (element as HTMLElement).innerText);
/**
 * The name and values are handed to evaluate as arguments because the function runs inside the
 * page and cannot see variables of the test. They must therefore survive being serialised.
 */
const send = (page: Page, name: string, ...values: unknown[]) =>
  page.evaluate((name, values) => globalThis.stage.send(name, ...values), name, values);
/** The requests of one kind that the page has made. */
const requests = (page: Page, name: string) =>
  page.evaluate(
    (name) => globalThis.stage.calls.filter(([called]) => called === name).map(([, ...args]) => args),
    name,
  );
/**
 * Unlike textOf this reads textContent, so text in a hidden part ends the wait too. A missing
 * element gives undefined and the wait goes on until WAIT_MS has passed.
 */
const waitForText = (page: Page, selector: string, text: string) =>
  page.waitForFunction(
    (selector, text) => document.querySelector(selector)?.textContent?.includes(text),
    { timeout: WAIT_MS },
    selector,
    text,
  );

/**
 * Only the names cross into the page: File and DataTransfer objects must be made there, so the
 * drop is put together inside evaluate. The event is sent to the body and bubbles, which lets
 * listeners on the document or window hear it as well.
 */
async function drop(page: Page, names: string[], altKey = false): Promise<void> {
  await page.evaluate(
    (names, altKey) => {
      const dataTransfer = new DataTransfer();
      for (const name of names) dataTransfer.items.add(new File([], name));
      document.body.dispatchEvent(new DragEvent('drop', { dataTransfer, altKey, bubbles: true, cancelable: true }));
    },
    names,
    altKey,
  );
}

describe('database window', () => {
  test('opens what was chosen, by button and by menu, and nothing after a cancelled dialog', async () => {
    const page = await stage.page('database.html', { answers: { openFolder: ['/ct/1'], openFiles: [] } });
    // The cancelled dialog comes first. Had it opened anything, the list below would hold a third
    // request. In that list each request is an array of arguments, and the one argument is itself
    // an array of paths.
    await send(page, 'onMenu', 'open-files');
    await page.click('#b-openfolder');
    await send(page, 'onMenu', 'open-folder');
    expect(await requests(page, 'viewer.open')).toEqual([[['/ct/1']], [['/ct/1']]]);
  });

  // Each row holds the title, the answer to expandPaths, the expected viewer.open requests and the
  // expected status. An answer of the form { fails } leads to the failure text.
  test.each([
    ['opens dropped files', ['/study/1'], [[['/study/1']]], ''],
    ['says that nothing was found', [], [], 'Снимки DICOM не найдены'],
    ['says that the work failed', { fails: 'disk' }, [], 'Не удалось обработать файлы'],
  ])('%s', async (_, expandPaths, opened, status) => {
    const page = await stage.page('database.html', { answers: { expandPaths }, storage: { osr_db_drop: 'open' } });
    await drop(page, ['a.zip']);
    await waitForText(page, '#status', status);
    // The dropped File has only the name a.zip, while the request must carry a full path, here
    // with /dropped/ before the name. It must be made exactly once, whatever the answer.
    expect(await requests(page, 'expandPaths')).toEqual([[['/dropped/a.zip']]]);
    expect(await requests(page, 'viewer.open')).toEqual(opened);
  });

  test('keeps a failed unpacking in sight and drops a quick success', async () => {
    const page = await stage.page('database.html');
    // In one go: on a busy computer two calls from here may lie further apart than a quick success takes, or than a
    // failure is shown.
    const [during, isHidden, failure] = await page.evaluate(() => {
      const progress = document.getElementById('progress')!;
      globalThis.stage.send('onZipProgress', { name: 'a.zip', done: 50 });
      // Read at once as a string, since the same element is used again for the following messages.
      const during = progress.textContent;
      // The unpacking began a moment ago in the same run of script, so it counts as quick. No
      // timer can fire before hidden is read in the next step, so the progress must vanish during
      // this very call.
      globalThis.stage.send('onZipProgress', { name: 'a.zip', done: 61, finished: true });
      const isHidden = progress.hidden;
      globalThis.stage.send('onZipProgress', { name: 'b.rar', done: 0 });
      globalThis.stage.send('onZipProgress', { name: 'b.rar', error: 'нужен пароль' });
      // A new unpacking is what could push the error of b.rar out of sight, so the text is read
      // only after c.zip has begun.
      globalThis.stage.send('onZipProgress', { name: 'c.zip', done: 0 });
      // biome-ignore lint/performance/useDomNodeTextContent: textContent would give hidden texts too.
      return [during, isHidden, progress.innerText];
    });
    expect(during).toContain('a.zip · 50 файлов');
    expect(isHidden).toBe(true);
    expect(failure).toContain('b.rar: нужен пароль');
  });

  test('follows the theme that another window chose', async () => {
    const page = await stage.page('database.html', { storage: { osr_theme: 'light' } });
    const theme = () => page.evaluate(() => document.documentElement.dataset.theme);
    expect(await theme()).toBe('light');
    await page.evaluate(() => {
      localStorage.setItem('osr_theme', '');
      // A browser does not fire the storage event in the window that made the change, so it is
      // sent by hand. It names only the key and carries no new value.
      dispatchEvent(new StorageEvent('storage', { key: 'osr_theme' }));
    });
    expect(await theme()).toBe('dark');
  });
});

test('the caption opens submenus under their titles and is walked with the arrow keys', async () => {
  const page = await stage.page('viewer.html', { answers: { 'windowFrame.menu': ['Файл', 'Вид', 'Окно'] } });
  await page.click('.qz-window-menu button');
  // The click leaves the focus on title 0 of three. Going left from there wraps round to title 2,
  // whose menu the down arrow then asks for.
  await page.keyboard.press('ArrowLeft');
  await page.keyboard.press('ArrowDown');
  const [first, last] = await requests(page, 'windowFrame.openMenu');
  // The expected arguments are the index of the last title and the lower left corner of its
  // button, which is where its menu has to hang.
  const below = await page.$eval('.qz-window-menu button:last-child', (button) => {
    const { left, bottom } = button.getBoundingClientRect();
    return [2, left, bottom];
  });
  expect(first?.[0]).toBe(0);
  expect(last).toEqual(below);
});

test('the media card opens the volume, goes with it alone, and never comes when switched off', async () => {
  const show = async (storage = {}) => {
    const page = await stage.page('database.html', { answers: { 'media.files': ['/disc/1'] }, storage });
    await send(page, 'media.onFound', { id: 4, name: 'DISC' });
    return page;
  };
  const page = await show();
  // The card on show belongs to id 4, so the departure of id 3 must leave it alone; otherwise the
  // next click would find no button.
  await send(page, 'media.onGone', { id: 3 });
  await page.click('.media-choices button:last-child');
  // The click returns before the page need be done with it. Waiting for the card to go keeps the
  // requests from being read too early.
  await page.waitForFunction(() => !document.querySelector('.media-offer'));
  expect(await requests(page, 'viewer.open')).toEqual([[['/disc/1']]]);
  await send(page, 'media.onFound', { id: 5, name: 'DISC' });
  // This time the ids agree, so the card must go without any click.
  await send(page, 'media.onGone', { id: 5 });
  expect(await page.$('.media-offer')).toBeNull();
  expect(await (await show({ osr_media_offer: '0' })).$('.media-offer')).toBeNull();
});

describe('start window', () => {
  // The gate.status answer is set before the page loads, so the page starts in the given state and
  // needs no event to get there.
  const open = (state: object) => stage.page('start.html', { answers: { 'gate.status': state } });

  test('asks for the language first, without documents or the small language row', async () => {
    const page = await open({ state: 'lang' });
    expect(await textOf(page, 'main')).not.toContain('GE');
    expect(await textOf(page, '#documents')).toBe('');
    // A choice has two effects, both checked below: the program is told, and the page keeps the
    // language in its own storage.
    await page.click('[lang="ka"]');
    expect(await requests(page, 'lang')).toEqual([['ka']]);
    expect(await page.evaluate(() => localStorage.getItem('osr_lang'))).toBe('ka');
  });

  test('shows the texts of a switch-off as text and keeps the documents', async () => {
    const page = await open({ state: 'blocked', text: '<b id="x">Стоп</b>', installId: 'a1b2c3d4' });
    // If the text had been put in as HTML, its tag would have become an element with the id x.
    // Finding none shows that the markup stayed plain characters.
    expect(await page.$('#x')).toBeNull();
    expect(await textOf(page, '#state')).toContain('Номер установки: a1b2c3d4');
    // The first status came as the answer to gate.status; this one comes as an event and must
    // replace the texts already on the page.
    await send(page, 'gate.onStatus', { state: 'blocked', text: '', installId: '' });
    expect(await textOf(page, '#state')).toContain('Доступ к программе закрыт.');
    expect(await textOf(page, '#state')).not.toContain('Номер');
    await page.click('#documents button');
    expect(await requests(page, 'gate.open')).toEqual([['legal:license']]);
  });

  // Each row holds a status, a piece of the text it must show, and the request that the button
  // makes, or null where no button is pressed. A download without a known share reads 0%. With
  // manual set, ready leads to update.start instead of update.install, and an error is worded by
  // its stage when it has one.
  test.each([
    [{ state: 'downloading', version: '2.0' }, 'Загрузка 2.0… 0%', null],
    [{ state: 'ready', manual: true }, 'Перетащите Quillora в «Программы»', 'update.start'],
    [{ state: 'ready' }, 'Перезапустить и обновить', 'update.install'],
    [{ state: 'error', stage: 'open' }, 'Не удалось открыть образ обновления', null],
    [{ state: 'error' }, 'Проверьте интернет и попробуйте ещё раз', null],
  ])('update strip in %o', async (state, text, request) => {
    const page = await open({ state: 'update', text: 'Старая', version: '1.0', min: '2.0' });
    await send(page, 'update.onStatus', state);
    expect(await textOf(page, '#update-bar')).toContain(text);
    if (request) {
      await page.click('#update-bar button');
      expect(await requests(page, request)).toHaveLength(1);
    }
    // Whatever the strip showed before, the state none must hide it again.
    await send(page, 'update.onStatus', { state: 'none' });
    expect(await page.$eval('#update-bar', (element) => (element as HTMLElement).hidden)).toBe(true);
  });
});

test('the sign keeps to its size: fewer loops and no needles when small, each place filled once', async () => {
  const page = await stage.page('start.html');
  const shapes = await page.evaluate(() => {
    const { QzLogo } = globalThis as unknown as { QzLogo: import('../../src/kit/brandSign.ts').BrandSign };
    // Mounting must fill only empty places: however often it runs, one svg per place may remain,
    // which the count of signs checks.
    QzLogo.mountAll();
    const count = (px: number, selector: string) => QzLogo.mark(px).querySelectorAll(selector).length;
    return {
      signs: document.querySelectorAll('.qz-mark svg').length,
      running: [16, 30, 52, 120].map((px) => count(px, '[stroke-dasharray]') / 3),
      needles: [16, 30, 52, 120].map((px) => count(px, '[fill$="-needle)"]')),
    };
  });
  expect(shapes).toEqual({ signs: 1, running: [2, 4, 4, 6], needles: [0, 0, 2, 4] });
});

test.each(['database.html', 'viewer.html', 'start.html'])(
  '%s fits its window at every interface size',
  async (name) => {
    const page = await stage.page(name, { width: name === 'start.html' ? 520 : 1100, height: 690 });
    await send(
      page,
      'onOpenPaths',
      Array.from({ length: 200 }, (_, i) => `/ct/${i}`),
      {},
    );
    for (const zoom of [0.7, 1, 1.6]) {
      // The zoom is set again at each poll, then the page is measured. The body must fill the
      // window's height to within one pixel, which leaves room for rounding at broken zoom steps,
      // and wide is the number of pixels that stick out sideways.
      const fit = () =>
        page.evaluate((zoom) => {
          document.documentElement.style.zoom = String(zoom);
          const { body } = document;
          const filled = Math.abs(innerHeight - body.getBoundingClientRect().height) <= 1;
          return { zoom, filled, wide: body.scrollWidth - body.clientWidth };
        }, zoom);
      // The toolbars fit themselves in once the new size is known.
      await expect.poll(fit, { timeout: WAIT_MS }).toEqual({ zoom, filled: true, wide: 0 });
    }
  },
);
