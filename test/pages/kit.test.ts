/*
 * Tries the parts that the pages share: progress display, questions, status messages, cards in the
 * corner, movable lines and highlights. Each test opens a real page on one common stage, where
 * needed with markup of its own, and works it with mouse and keyboard or by calling the page's
 * global functions. Results are mostly read as boxes, texts and focus, since they depend on
 * layout. Much of it moves or is placed with a later frame, so the tests wait for a state or slow
 * the clock instead of trusting the speed of the computer.
 */
import type { Page } from 'puppeteer-core';
import { afterAll, afterEach, beforeAll, expect, test } from 'vitest';
import { openStage, type Stage } from '../../scripts/pageStage.mjs';
import type { PageModules } from '../../src/kit/registry.ts';
import { WAIT_MS } from '../limits.ts';

let stage: Stage;
beforeAll(async () => {
  stage = await openStage();
});
afterEach(() => stage.closePages());
afterAll(() => stage.close());

/**
 * Functions given to `evaluate` are checked here but run in the page, where these globals exist.
 * The declarations create nothing; `noted` has to be set in the page before it is used.
 */
declare global {
  var Progress: PageModules['Progress'];
  var QuilloraConfirm: PageModules['QuilloraConfirm'];
  var glidePick: PageModules['glidePick'];
  /** What a test notes in its page. */
  var noted: unknown[];
}

/**
 * Gives the polls the same patience as the other waits.
 */
const SOON = { timeout: WAIT_MS };
const add = (page: Page, markup: string) =>
  page.evaluate((markup) => document.body.insertAdjacentHTML('beforeend', markup), markup);
/**
 * An element that is missing or not displayed has no box, and the test then stops with an error
 * here or at its first use.
 */
const boxOf = async (page: Page, selector: string) => (await (await page.$(selector))!.boundingBox())!;
// biome-ignore lint/performance/useDomNodeTextContent: textContent would give hidden texts too.
const textOf = (page: Page, selector: string) => page.$eval(selector, (found) => (found as HTMLElement).innerText);

/**
 * Drags an element sideways by its middle; a negative distance goes left. The mouse moves in three
 * steps, so the page sees a movement and not just its end.
 */
async function pull(page: Page, selector: string, distance: number): Promise<void> {
  const { x, y, width, height } = await boxOf(page, selector);
  const [left, top] = [x + width / 2, y + height / 2];
  await page.mouse.move(left, top);
  await page.mouse.down();
  await page.mouse.move(left + distance, top, { steps: 3 });
  await page.mouse.up();
}

test('work ends as what it came to: every kind of failure, and one failure among several', async () => {
  const page = await stage.page('database.html');
  const ends = await page.evaluate(async () => {
    // Only quick work leaves no result, and on a busy computer nothing is quick.
    const now = Date.now();
    // With the clock standing still, all work takes 0 ms, however slow the computer is.
    Date.now = () => now;
    // Four ways to fail: false, null, an answer that is not ok, and a rejection. All must end in
    // the same words.
    const outcomes: (() => unknown)[] = [
      () => false,
      () => null,
      () => ({ ok: false }),
      () => Promise.reject(new Error('x')),
    ];
    const texts = [];
    for (const work of outcomes) {
      // The `catch` keeps the work that rejects from breaking off the loop before its title is
      // read.
      await Progress.run('a', 'Работа', work).catch(() => {});
      texts.push(document.getElementById('progress')!.title);
      // Without this the next round could read the title that the last one left.
      Progress.drop('a');
    }
    // Returning undefined is no failure. Quick work that went well leaves nothing to see, so the
    // display is hidden.
    await Progress.run('a', 'Работа', () => {});
    texts.push(document.getElementById('progress')!.hidden);
    // Two pieces of work share the key 'b'. The one that fails is over at once, the good one 50 ms
    // later, and that late success must not cover the failure.
    const slow = new Promise((resolve) => setTimeout(resolve, 50));
    await Promise.allSettled([
      Progress.track('b', 'Отправка', slow),
      Progress.track('b', 'Отправка', Promise.resolve({ ok: false })),
    ]);
    await Progress.painted();
    return [...texts, document.getElementById('progress')!.title];
  });
  expect(ends).toEqual([...Array(4).fill('Работа · не получилось'), true, 'Отправка · не получилось']);
});

test('the pill of the database window stays above a dialog that opens later', async () => {
  const page = await stage.page('database.html');
  await page.evaluate(async () => {
    Progress.set('a', 'Копирование', 3, 10);
    document.body.insertAdjacentHTML('beforeend', '<dialog style="inset:0;width:100%;height:100%"></dialog>');
    // A modal dialog lies in the browser's top layer, above every z-index. The pill has to be
    // lifted there again after it.
    document.querySelector('dialog')!.showModal();
    await Progress.painted();
  });
  const clip = await boxOf(page, '#progress');
  // Pictures of the same spot are compared, because the document does not tell what covers what.
  // Were the pill behind the dialog, taking it away would change nothing in the picture.
  const covered = async () => (await page.screenshot({ clip, encoding: 'base64' })).toString();
  const withPill = await covered();
  await page.evaluate(() => Progress.drop('a'));
  expect(await covered()).not.toBe(withPill);
});

test('the card of a viewer window moves out of the hidden footer and back', async () => {
  const page = await stage.page('viewer.html');
  const visible = (mark: string) =>
    page.evaluate(async (mark) => {
      // Stands in for a mode of the window: the class goes to the body, and any mark at all hides
      // the footer.
      document.body.className = `window ${mark}`;
      document.getElementById('statusbar')!.style.display = mark ? 'none' : '';
      await Progress.painted();
      const card = document.getElementById('progress')!;
      // `checkVisibility` also says no when an element around the card is hidden, as it would be
      // if the card stayed in the footer. The parent shows where it is now.
      return [card.checkVisibility(), card.parentElement!.tagName, card.title];
    }, mark);
  await page.evaluate(() => Progress.set('a', 'Расчёт', 1, 4));
  const title = 'Расчёт · 1 из 4';
  expect(await visible('vurare-mode')).toEqual([true, 'BODY', title]);
  expect(await visible('')).toEqual([true, 'DIV', title]);
  // The third state starts from the footer again, so the way out is walked twice. The title shows
  // that the work survives each move.
  expect(await visible('clean')).toEqual([true, 'BODY', title]);
});

test('a question is answered by its action alone and keeps its keys to itself', async () => {
  const page = await stage.page('viewer.html');
  await page.evaluate(() => {
    globalThis.noted = [];
    // Listens on the window in the capture phase, ahead of the elements below. Each key that the
    // question lets through is noted and would turn up in the answers expected below.
    addEventListener('keydown', ({ key }) => noted.push(key), true);
    document.getElementById('btn-base')!.focus();
  });
  const ask = async (...keys: ('Enter' | 'Tab' | 'Escape')[]) => {
    await page.evaluate(() => {
      // The promise is not returned, or `evaluate` would wait for an answer before any key could
      // be pressed.
      void QuilloraConfirm('Удалить всё?\n\nВернуть нельзя.', 'Удалить').then((answer) => noted.push(answer));
    });
    for (const key of keys) await page.keyboard.press(key);
    await page.waitForFunction(() => !document.querySelector('.qz-confirm'));
    // `splice(0)` hands over the notes and empties them for the next question. The focused element
    // comes last: the focus has to return to where it was.
    return page.evaluate(() => [...noted.splice(0), document.activeElement?.id]);
  };
  // Enter alone declines, so the action does not have the focus at first. One Tab reaches it, and
  // a second leads back to declining, so the focus goes round inside the question.
  expect(await ask('Enter')).toEqual([false, 'btn-base']);
  expect(await ask('Tab', 'Enter')).toEqual([true, 'btn-base']);
  expect(await ask('Tab', 'Tab', 'Enter')).toEqual([false, 'btn-base']);
  expect(await ask('Escape')).toEqual([false, 'btn-base']);
  await page.evaluate(() => {
    void QuilloraConfirm('Удалить всё?', 'Удалить').then((answer) => noted.push(answer));
  });
  // The second of two clicks, whose first has brought the question under the mouse.
  await (await page.$('.qz-confirm .primary'))!.hover();
  // A click count of 2 makes the browser report the second half of a double click. It was meant
  // for what lay there before and must not confirm anything.
  for (const press of ['down', 'up'] as const) await page.mouse[press]({ clickCount: 2 });
  expect(await page.evaluate(() => noted.splice(0))).toEqual([]);
  await page.click('.qz-confirm .primary');
  expect(await page.evaluate(() => noted.splice(0))).toEqual([true]);
  // Only the second answer is returned and waited for. It is false at once, as the first question
  // is still open and keeps its place.
  const second = await page.evaluate(() => {
    void QuilloraConfirm('Первый?', 'Да');
    return QuilloraConfirm('Второй?', 'Да');
  });
  expect([second, await textOf(page, '.qz-confirm p')]).toEqual([false, 'Первый?']);
});

test('a long status message travels once, waits under the mouse and opens whole', async () => {
  // The window is narrow so that the message of the failed folder does not fit. The empty answer
  // for files gives the short message that comes later.
  const page = await stage.page('viewer.html', {
    width: 300,
    answers: { openFolder: { fails: 'disk' }, openFiles: [] },
  });
  const command = (word: string) => page.evaluate((word) => globalThis.stage.send('onMenu', word), word);
  await command('open-folder');
  // The words would be at their end before a busy computer has moved the mouse.
  await page.waitForFunction(() => {
    // The animation may not exist yet, so this is asked again until it does. At a rate of 0.001
    // one second of it takes 1000, and it is still running when the mouse arrives.
    const [scroll] = document.querySelector('#status.st-long .st-text')?.getAnimations() ?? [];
    if (scroll) scroll.playbackRate = 0.001;
    return scroll !== undefined;
  });
  const travel = () =>
    page.$eval('.st-text', (words) => {
      const [scroll] = words.getAnimations();
      const clip = words.parentElement!;
      // The right padding is taken off because the words have to stop before it.
      const inner = clip.clientWidth - Number.parseFloat(getComputedStyle(clip).paddingRight);
      const distance = (words as HTMLElement).offsetWidth - inner;
      // 4 seconds of rest plus the way at 31 px a second. Words that stick out by 62 px take 4000
      // + 2000 = 6000 ms. The lowered rate does not change the duration that is read below.
      const expected = 4000 + (distance / 31) * 1000;
      const lasts = Number(scroll?.effect?.getComputedTiming().duration);
      return [scroll?.playState, Math.abs(lasts - expected) < 1];
    });
  expect(await travel()).toEqual(['running', true]);
  await page.hover('#status');
  expect(await travel()).toEqual(['paused', true]);
  // The click opens the whole message. The next command then brings a new one while the old is
  // still being read.
  await page.click('#status');
  await command('open-files');
  await page.waitForFunction(() => document.getElementById('status')!.textContent === 'В папке нет файлов');
  // The opened text stays and is now headed as the previous message; only the line itself has
  // moved on.
  expect(await textOf(page, '#status-read')).toBe('Предыдущее сообщение\nНе удалось обработать файлы\nСвернуть');
  await page.keyboard.press('Escape');
  // Closing gives the focus back to the line, so Enter opens it again, this time with the new
  // message.
  expect(await page.evaluate(() => document.activeElement?.id)).toBe('status');
  await page.keyboard.press('Enter');
  expect(await textOf(page, '.st-full')).toBe('В папке нет файлов');
});

test('cards in the corner stand on one another, and fall back when one goes', async () => {
  const page = await stage.page('viewer.html');
  await page.evaluate(() => Progress.set('a', 'Расчёт', 1, 4));
  const bottom = async () => {
    // The cards are placed with one frame, and again with the next when their sizes are known.
    await page.evaluate('new Promise((done) => requestAnimationFrame(() => requestAnimationFrame(done)))');
    const { y, height } = await boxOf(page, '#progress');
    return y + height;
  };
  const alone = await bottom();
  await add(
    page,
    '<div class="app-toast" style="position:fixed;right:12px;bottom:40px;width:200px;height:90px"></div>',
  );
  const toast = await boxOf(page, '.app-toast');
  // The card stands 8 px above the toast. A precision of -0.1 allows about 0.63 px (half of 10 to
  // the power of 0.1), enough for rounding.
  expect(await bottom()).toBeCloseTo(toast.y - 8, -0.1);
  await page.$eval('.app-toast', (card) => card.remove());
  expect(await bottom()).toBe(alone);
  // In the middle of a wide window the update bar is in nobody's way.
  await add(page, '<div id="update-bar" style="position:fixed;left:500px;width:400px;bottom:0;height:90px"></div>');
  expect(await bottom()).toBe(alone);
  // The bar spans 500 to 900 px, which leaves only 100 px beside it in this window. The card has
  // to rise, so its lower edge gets a smaller number.
  await page.setViewport({ width: 1000, height: 880 });
  await expect.poll(bottom, SOON).toBeLessThan(alone);
});

// The stored size is kept where the window has room for it. At 260 px even size 1 is brought down
// to 0.85.
test.each([
  ['1.3', 1900, '1.300'],
  ['0.9', 1400, '0.900'],
  ['1', 260, '0.850'],
])('toolbar buttons of size %s in a window of %i px get the factor %s', async (size, width, zoom) => {
  const page = await stage.page('viewer.html', { width, storage: { kvt_tb_scale: size } });
  expect(await page.$eval('#toolbar', (bar) => (bar as HTMLElement).style.getPropertyValue('--tb-zoom'))).toBe(zoom);
});

/**
 * The long name makes the first column wide by nature, which tells its own width from one that was
 * stored or pulled.
 */
const TABLE = `<div style="width:600px"><table id="db-table">
  <thead><tr><th>Пациент</th><th>ID</th><th>Дата</th></tr></thead>
  <tbody><tr><td>Константинопольский Константин Константинович</td><td>1</td><td>2</td></tr></tbody></table></div>`;

test('columns are pulled without sorting, fit their text, and are ignored once the table has changed', async () => {
  // Two stored widths for a table of three columns: they belong to another layout and must not be
  // used. The first column is therefore wider than 250 px, not 100.
  const page = await stage.page('viewer.html', { storage: { osr_lines_db: '[100,100]' } });
  await add(page, TABLE);
  await page.waitForSelector('.column-line');
  const widths = () =>
    page.$$eval('th', (cells) => cells.map((cell) => Math.round(cell.getBoundingClientRect().width)));
  const natural = await widths();
  expect(natural[0]).toBeGreaterThan(250);
  await page.evaluate(() => {
    globalThis.noted = [];
    // A click on the head is what would sort. Pulling a line also ends with a released button
    // there, and must not arrive as such a click.
    document.querySelector('thead')!.addEventListener('click', () => noted.push('sorted'));
  });
  // From a natural width of 350 this pulls by -250, which leaves 100.
  await pull(page, '.column-line', 100 - natural[0]!);
  const [first, , last] = await widths();
  expect(Math.abs(first! - 100)).toBeLessThanOrEqual(1);
  // The table keeps its width, and the last column takes up the room that the first one gave.
  expect(last).toBeGreaterThan(300);
  await pull(page, '.column-line', -500);
  // Pulling by -500 would go far below zero; a column stops at 32 px and can still be grasped.
  expect((await widths())[0]).toBe(32);
  const line = await boxOf(page, '.column-line');
  // The 4 px lead from the corner of the line's box into it. The double click fits the column to
  // its text, near the natural width but not exactly on it.
  await page.mouse.click(line.x + 4, line.y + 4, { count: 2 });
  expect(Math.abs((await widths())[0]! - natural[0]!)).toBeLessThan(15);
  // No click has reached the head, and the two old widths have given way to three, one for each
  // column.
  expect(await page.evaluate(() => [noted, JSON.parse(localStorage.osr_lines_db).length])).toEqual([[], 3]);
});

test('a panel is pulled up to half the window, remembered, and given back its own width', async () => {
  const page = await stage.page('database.html', { storage: { osr_lines_albums: '300' } });
  const width = async () => (await boxOf(page, '#albums')).width;
  expect(await width()).toBe(300);
  // 300 + 900 would be 1200, but the panel stops at half the window, 700, and this is also what
  // gets stored.
  await pull(page, '.panel-line', 900);
  expect([await width(), await page.evaluate(() => localStorage.osr_lines_albums)]).toEqual([700, '700']);
  const line = await boxOf(page, '.panel-line');
  await page.mouse.click(line.x + 4, line.y + 40, { count: 2 });
  // The stored width is removed, not overwritten with 196, so the panel follows its own style from
  // now on.
  expect([await width(), await page.evaluate(() => localStorage.osr_lines_albums)]).toEqual([196, undefined]);
  // The line is an element apart from its panel and has to go when the panel does.
  await page.$eval('#albums', (panel) => panel.remove());
  await page.waitForFunction(() => !document.querySelector('.panel-line'));
});

const MENU = `<div class="menu" style="position:fixed;top:200px;left:300px;width:200px">
  <div class="menu-header">Тема</div><div class="menu-item checked">Тёмная</div><div class="menu-item">Светлая</div></div>`;

test('highlights follow the mouse and the choice, and a menu acts once they have come', async () => {
  const page = await stage.page('database.html');
  await add(page, MENU);
  /** The texts that the two highlights of the menu lie under. */
  const under = () => {
    return page.evaluate(() =>
      ['hover', 'choice'].map((kind) => {
        const pill = document.querySelector(`.menu > .glide.${kind}.shown`);
        const at = pill?.getBoundingClientRect();
        const items = [...document.querySelectorAll('.menu-item')];
        return (
          items.find((item) => Math.abs(item.getBoundingClientRect().top - (at?.top ?? -99)) < 1)?.textContent ?? ''
        );
      }),
    );
  };
  await expect.poll(under, SOON).toEqual(['', 'Тёмная']);
  await page.hover('.menu-item:last-child');
  await expect.poll(under, SOON).toEqual(['Светлая', 'Тёмная']);
  // The header is not an item to choose, so the highlight stays on the last one that was.
  await page.hover('.menu-header');
  await expect.poll(under, SOON).toEqual(['Светлая', 'Тёмная']);
  await page.evaluate(() => {
    globalThis.noted = [];
    // The page has a menu of its own with the id `menu`; this is the one added above.
    const menu = document.querySelector('.menu:not(#menu)')!;
    let pressed = 0;
    menu.addEventListener('pointerdown', () => {
      // Keeps the time of the first press, against which the delay of the action is measured.
      pressed ||= performance.now();
    });
    // Both clicks call `glidePick`, but a single note may come of them, and more than 170 ms after
    // the press, when the highlight has had time to arrive.
    menu.addEventListener('click', ({ target }) =>
      glidePick(menu, target as Element, () => noted.push(performance.now() - pressed > 170)),
    );
  });
  // In one go: on a busy computer the second click of the mouse may come after the highlight.
  await page.$eval('.menu-item:last-child', (item) => {
    item.dispatchEvent(new PointerEvent('pointerdown', { bubbles: true }));
    item.dispatchEvent(new PointerEvent('pointerup', { bubbles: true }));
    for (const _ of [1, 2]) (item as HTMLElement).click();
  });
  await expect.poll(() => page.evaluate(() => noted), SOON).toEqual([true]);
  await page.$$eval('.menu-item', (items) => {
    // With every item checked there is no single choice to lie under, and the highlight has to go.
    for (const item of items) item.className = 'menu-item checked';
  });
  await expect.poll(async () => (await under())[1], SOON).toBe('');
  // Asked once more at the end, when a late second action would have shown itself.
  expect(await page.evaluate(() => noted)).toEqual([true]);
});

test('a disabled tool takes the highlight away', async () => {
  const page = await stage.page('viewer.html');
  await page.$eval('#btn-open', (button) => {
    (button as HTMLButtonElement).disabled = true;
  });
  await page.hover('#btn-base');
  // The highlight has to be there first, or its absence afterwards would prove nothing.
  expect(await page.$('#toolbar > .glide.hover.shown')).not.toBeNull();
  await page.hover('#btn-open');
  await page.waitForFunction(() => !document.querySelector('#toolbar > .glide.hover.shown'));
});

test('a file dialog that the system refuses is told, with the way round', async () => {
  const page = await stage.page('viewer.html');
  // Given as text because `stage` means the page's own object here, not the variable of this file.
  await page.evaluate(`stage.send('onDialogFailed', 'PowerShell')`);
  // The selector also looks for the words that advise dragging the folder in, so a bare error
  // message would not do.
  await page.waitForSelector('.failed-dialog ::-p-text(перетащите его папку)');
  await page.click('.failed-dialog .primary');
  expect(await page.$('.failed-dialog')).toBeNull();
});
