/*
 * Checks the menus that the shell puts over a page: how they are walked, which item runs, and what
 * the page notices of it. The menu bar is set once for all tests, and its items report their
 * labels to one shared mock that is cleared before each test. Each test shows its own page, opens
 * a menu or presses menu keys, then compares the calls of the mock, the accessibility tree and the
 * events that the page has heard.
 */
import type { Page } from 'puppeteer-core';
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import type { MenuItem } from '../../src/platform/types.ts';
import { openShellStage } from './shellStage.ts';

let stage: Awaited<ReturnType<typeof openShellStage>>;
const ran = vi.fn();
beforeAll(async () => {
  stage = await openShellStage();
  const item = (label: string, key?: string): MenuItem => ({ label, key, run: () => ran(label) });
  // The windows of the stage have the role viewer, so the key of База must do nothing in them. The
  // full screen item has no run of its own; its effect shows in window.fullScreen.
  stage.menus.setMenu([
    {
      label: 'Файл',
      items: [item('Открыть', 'Mod+O'), { type: 'separator' }, item('Новое окно', 'Mod+N'), item('Без клавиши')],
    },
    {
      label: 'Вид',
      items: [
        { label: 'Во весь экран', system: 'fullScreen' },
        { ...item('База', 'Mod+B'), keyNotIn: 'viewer' },
      ],
    },
    { label: 'Справка', items: [item('Руководство', 'F1')] },
  ]);
});
afterAll(() => stage.close());
beforeEach(() => ran.mockClear());

/** A row of titles as the pages draw it, a field, and a record of what the page hears. */
const PAGE = `
<div>${['Файл', 'Вид', 'Справка'].map((title) => `<button aria-haspopup="menu">${title}</button>`).join('')}</div>
<input id="field"><button id="far" style="position: absolute; left: 500px; top: 400px">Far</button>
<script>
  heard = [];
  document.addEventListener('keydown', () => heard.push('key'), true);
  document.addEventListener('click', () => heard.push('click'));
</script>`;

async function openFirst(page: Page, window: Parameters<typeof stage.menus.openMenu>[0]) {
  const box = (await (await page.$('button'))!.boundingBox())!;
  // The menu hangs from the lower left corner of the first title. The test goes on only when a
  // title is marked as expanded.
  stage.menus.openMenu(window, 0, { x: box.x, y: box.y + box.height });
  await page.waitForSelector('[aria-expanded="true"]');
}

/** The open menu as a screen reader has it. */
async function menuShown(page: Page) {
  // The menu lies in a closed shadow root that selectors do not reach, but the accessibility tree
  // includes it. Without an open menu the result is null.
  const tree = await page.accessibility.snapshot({ interestingOnly: true });
  const find = (node: typeof tree): typeof tree =>
    node?.role === 'menu' ? node : (node?.children?.map(find).find(Boolean) ?? null);
  const menu = find(tree);
  return (
    menu && {
      name: menu.name,
      items: menu.children?.map((child) => child.name),
      focused: menu.children?.find((child) => child.focused)?.name,
    }
  );
}

test('the keyboard walks through the menus, and the focus returns', async () => {
  const { page, window } = await stage.show(PAGE);
  await page.focus('#field');
  await openFirst(page, window);
  expect((await menuShown(page))?.name).toBe('Файл');
  // Going up in a freshly opened menu wraps round to its last item.
  await page.keyboard.press('ArrowUp');
  expect((await menuShown(page))?.focused).toContain('Без клавиши');
  // Left from the first menu wraps round to the last one, whose only item takes the focus.
  await page.keyboard.press('ArrowLeft');
  expect((await menuShown(page))?.focused).toContain('Руководство');
  // One more step left reaches Вид with its first item in focus, so Enter switches to full screen.
  await page.keyboard.press('ArrowLeft');
  await page.keyboard.press('Enter');
  await vi.waitFor(() => expect(window.fullScreen).toBe(true));
  // The page's capturing listener would have noted any key that got through; none of the presses
  // above may reach it.
  expect(await page.evaluate('[document.activeElement.id, heard.length]')).toEqual(['field', 0]);
  await page.close();
});

test('a press runs an item; a press beside the menu only closes it', async () => {
  const { page, window } = await stage.show(PAGE);
  await openFirst(page, window);
  const title = (await (await page.$('button'))!.boundingBox())!;
  // The point lies 15 pixels below the title's lower edge, where the first item of the open menu
  // is.
  await page.mouse.click(title.x + 30, title.y + title.height + 15);
  await vi.waitFor(() => expect(ran).toHaveBeenCalledExactlyOnceWith('Открыть'));

  await openFirst(page, window);
  // The press closes the menu but must not count as a click on the button under it, so heard stays
  // empty.
  await page.click('#far');
  expect(await menuShown(page)).toBeNull();
  expect(await page.evaluate('heard')).toEqual([]);
  await page.close();
});

async function press(page: Page, code: string, key: string) {
  const devtools = await page.createCDPSession();
  // Code and key are given separately, so that KeyO can come with щ, as on a Russian layout. In
  // this protocol modifier 2 is Ctrl; letters get it, F1 and Escape do not.
  const event = { code, key, modifiers: code.startsWith('Key') ? 2 : 0 };
  await devtools.send('Input.dispatchKeyEvent', { type: 'rawKeyDown', ...event });
  await devtools.send('Input.dispatchKeyEvent', { type: 'keyUp', ...event });
}

// Each row holds a title, a script for the page, the key as code and character, and the label that
// must run, or null for none.
test.each([
  ['work under a Russian layout', '', ['KeyO', 'щ'], 'Открыть'],
  [
    'reach past a field that keeps its keys',
    'field.onkeydown = (event) => event.stopPropagation()',
    ['KeyN', 'n'],
    'Новое окно',
  ],
  [
    'come after the page’s own',
    'onkeydown = (event) => { if (event.code === "KeyO") event.preventDefault(); }',
    ['KeyO', 'o'],
    null,
  ],
  ['stay out of windows that use them otherwise', '', ['KeyB', 'b'], null],
] as const)('menu keys %s', async (_, script, [code, key], runs) => {
  const { page } = await stage.show(`${PAGE}<script>${script}</script>`);
  await page.focus('#field');
  await press(page, code, key);
  // F1 marks the end: once Руководство has run, the key pressed before it has had its turn. This
  // is how the rows with null can show that nothing ran.
  await press(page, 'F1', 'F1');
  await vi.waitFor(() => expect(ran).toHaveBeenCalledWith('Руководство'));
  expect(ran.mock.calls.flat()).toEqual([...(runs ? [runs] : []), 'Руководство']);
  await page.close();
});

test('the page itself can run nothing', async () => {
  const { page, window } = await stage.show(PAGE);
  await openFirst(page, window);
  const reached = await page.evaluate(() => {
    // The menu's host is the last child of the html element. Events go to it and to the body while
    // the menu is open, yet events made by script must run no item.
    const ground = document.documentElement.lastElementChild!;
    const options = { bubbles: true, composed: true, ctrlKey: true };
    for (const target of [ground, document.body]) {
      target.dispatchEvent(new KeyboardEvent('keydown', { ...options, key: 'Enter', code: 'Enter' }));
      target.dispatchEvent(new KeyboardEvent('keydown', { ...options, key: 'o', code: 'KeyO' }));
      target.dispatchEvent(new MouseEvent('click', options));
    }
    return [ground.shadowRoot, 'quillora' in window, 'tellQuillora' in window];
  });
  expect(reached).toEqual([null, false, false]);
  // Escape closes the menu, and F1 again serves as the end mark: its item must be the only one
  // that ran.
  await press(page, 'Escape', 'Escape');
  await press(page, 'F1', 'F1');
  await vi.waitFor(() => expect(ran).toHaveBeenCalled());
  expect(ran.mock.calls).toEqual([['Руководство']]);
  await page.close();
});
