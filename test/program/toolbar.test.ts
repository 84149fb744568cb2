/*
 * Drives a viewer page through clicks, keys and menus, and checks the state, texts and layout that
 * follow. In nearly every test `run` takes a script as text, which works on names it finds in the
 * page, such as `app`, `viewports()` and `commit`, and returns plain values to compare. Script
 * fragments kept in constants, such as `PRESS`, are pasted into these scripts. The last test takes
 * a viewer from `newViewer` instead, passes functions rather than text, and uses the mouse and
 * keyboard of the page.
 */
import { expect, test } from 'vitest';
import type { SeriesDescription } from '../studies/study.ts';
import { openViewer } from './openViewer.ts';
import { newViewer } from './sharedViewer.ts';

const small: SeriesDescription = { slices: 3, rows: 16, cols: 16 };
/**
 * Forty slices of 1 mm leave room for the 12 mm slab that the slab test asks for.
 */
const volume: SeriesDescription = { slices: 40, rows: 32, cols: 32, spacing: 1, thickness: 1 };

/** Presses a mouse button on the button of a tool. */
const PRESS = `const press = (selector, type, button) => document.querySelector(selector)
  .dispatchEvent(new MouseEvent(type, { button, bubbles: true, cancelable: true }));`;

test('a tool goes on the mouse button that pressed it, and a measurement never on the wheel', async () => {
  const run = await openViewer({ series: [small] });
  // Ends the script it is pasted into, because it returns. The spread of `app.tools` supplies left
  // and right, and `line` is the hint on screen, which has to name the same three tools as the
  // state.
  const state = `return { ...app.tools, middle: app.middle, line: document.getElementById('mouse-info').innerText }`;
  // Browsers report the main button as click, the right one as contextmenu and the wheel as
  // auxclick, so the event type has to fit the button number. The measuring button is pressed
  // last, with the wheel as well: a middle tool that is still `pan` shows that the press was
  // refused and replaced nothing.
  expect(
    await run(`${PRESS}
      press('[data-tool=scroll]', 'click', 0);
      press('[data-tool=wl]', 'contextmenu', 2);
      press('[data-tool=pan]', 'auxclick', 1);
      press('#btn-roi', 'auxclick', 1);
      ${state}`),
  ).toEqual({ left: 'scroll', right: 'wl', middle: 'pan', line: 'Л Листать П Яркость К Сдвиг' });
  expect(await run(`return document.getElementById('status').innerText`)).toContain('Измерение на колесо не ставится');
  // The scheme takes both buttons, and the wheel where it says so.
  expect(await run(`localStorage.osr_mouse = 'scroll'; SettingsApply('osr_mouse'); ${state}`)).toEqual({
    left: 'scroll',
    right: 'zoom',
    middle: 'wl',
    line: 'Л Листать П Масштаб К Яркость',
  });
});

test('a grid picked with the keyboard shows every series once and leaves the rest empty', async () => {
  // Five series are fewer than the nine cells of the grid picked below, so four cells have to stay
  // empty. The descriptions tell the series apart.
  const run = await openViewer({ series: Array.from({ length: 5 }, (_, i) => ({ ...small, description: `S${i}` })) });
  // Ctrl+End jumps to the largest grid, and ArrowRight from there must not go beyond it. Ctrl+Home
  // returns to 1 × 1, from where two steps down and two to the right make 3 × 3. Arrow keys go to
  // whatever has the focus, hence the wait until the focus is inside the grid.
  const picked = await run(`
    await setLayout('1x1');
    const key = (key, ctrlKey = false) => document.activeElement
      .dispatchEvent(new KeyboardEvent('keydown', { key, ctrlKey, bubbles: true, cancelable: true }));
    document.getElementById('btn-layout').click();
    document.querySelector('#menu [data-id=custom]').click();
    await until(() => document.activeElement.closest('#custom-grid'));
    key('End', true);
    key('ArrowRight');
    const most = document.getElementById('custom-grid-size').textContent;
    key('Home', true);
    for (const arrow of ['ArrowDown', 'ArrowDown', 'ArrowRight', 'ArrowRight']) key(arrow);
    key('Enter');
    const shown = viewports().map(({ series }) => series?.uid).filter(Boolean);
    return [most, app.layout, shown.length, new Set(shown).size, document.activeElement.id];
  `);
  // Viewports without a series are filtered out, so the first 5 counts filled cells and the second
  // counts distinct series: equal numbers mean that none is shown twice. The last entry says that
  // the focus goes back to the button that opened the menu.
  expect(picked).toEqual(['8 × 8', '3x3', 5, 5, 'btn-layout']);
});

test('buttons and viewports follow what is drawn, marked, closed and laid out', async () => {
  const run = await openViewer({ series: [small] });
  // `draw` commits a length on the first viewport, and `marked` records after each change whether
  // delete can be pressed. The paths are read before `clearStudy`, since the same images are
  // loaded again afterwards. `frame` waits for two animation frames, so a redraw asked for by the
  // key mark has happened before the stars are read.
  const seen = await run(`
    const frame = () => new Promise((resolve) => requestAnimationFrame(() => requestAnimationFrame(resolve)));
    const usable = (id) => !document.getElementById(id).disabled;
    const draw = () => commit(viewports()[0], { type: 'length', slice: viewports()[0].index, pts: [[2, 2], [9, 9]] });
    const marked = [usable('btn-del')];
    draw();
    marked.push(usable('btn-del'));
    // Closing a study takes the selection away without drawing a viewport.
    const paths = app.images.map(({ filePath }) => filePath);
    clearStudy('');
    marked.push(usable('btn-del'));
    await loadPaths(paths);
    await settled();
    draw();
    marked.push(usable('btn-del'));

    setLayout('1x2');
    viewports().forEach((one) => one.setSeries(app.studies[0].series[0]));
    Notes.toggleKey(viewports()[0]);
    await frame();
    const stars = viewports().map(({ ov }) => ov.bl.innerText.includes('★'));

    for (const one of viewports()) closeViewport(one);
    const closed = usable('btn-reset');
    document.getElementById('btn-layout').click();
    document.querySelector('#menu [data-id="2x2"]').click();
    await until(() => app.layout === '2x2');
    return { marked, stars, reset: [closed, usable('btn-reset')] };
  `);
  // Delete is off at first, on after drawing, off once the study is closed and on after drawing
  // again. Both viewports show the same series, so a key mark set through the first puts a star on
  // the second too. Reset is off with every viewport closed and on again when 2x2 is chosen.
  expect(seen).toEqual({ marked: [false, true, false, true], stars: [true, true], reset: [false, true] });
});

test('brightness offers what suits the image', async () => {
  const run = await openViewer({ series: [small, { ...small, modality: 'CT' }] });
  // The same button is clicked before and after reading the rows. The doubled backslash leaves
  // `\n` in the script that reaches the page, where it splits a row into its label and its
  // shortcut.
  const menu = `
    document.querySelector('.wl-more').click();
    const rows = [...document.querySelectorAll('#menu [data-id^="p:ct"]')].map((row) => row.innerText.split('\\n'));
    document.querySelector('.wl-more').click();`;
  expect(await run(`${menu} return rows`)).toEqual([]);
  // The second series is the CT one, so the CT presets appear once its viewport is active; with
  // the first viewport active the list was empty.
  expect(await run(`setActive(viewports()[1]); ${menu} return rows[3]`)).toEqual(['Лёгкие -600/1500', 'F5']);
});

test('a slab goes to the viewport it was set for, with the last thickness asked for', async () => {
  const run = await openViewer({ series: [volume, { ...volume, plane: 'sagittal' }] });
  // The three input events come one after another without a wait, and the active viewport changes
  // before any result is awaited. A late update that looked up the active viewport only when it
  // ran would land on the second one.
  const slabs = await run(`
    const slider = document.getElementById('slab-mm');
    for (const mm of [5, 9, 12]) {
      slider.value = mm;
      slider.dispatchEvent(new Event('input'));
    }
    setActive(viewports()[1]);
    await until(() => viewports()[0].slab.mm === 12);
    return viewports().map(({ slab }) => slab);
  `);
  // The first viewport ends with 12, the last of 5, 9 and 12, and the slider alone has put it into
  // `mip`. The second keeps a slab that is off.
  expect(slabs).toEqual([
    { mode: 'mip', mm: 12 },
    { mode: 'none', mm: 20 },
  ]);
});

test('series picked at the pointer from the first to the last open side by side', async () => {
  const run = await openViewer({ series: Array.from({ length: 6 }, (_, i) => ({ ...small, description: `S${i}` })) });
  // With Shift held, clicks on entries 4 and 1 mark the four from 1 to 4, whichever end came
  // first. The click on 3 starts a new selection of one, and 5 extends it to three. Enter then
  // opens entries 3, 4 and 5, which are series 4, 5 and 6, beside series 1 that was already shown.
  expect(
    await run(`
      await setLayout('1x1');
      const { left, top } = viewports()[0].canvas.getBoundingClientRect();
      const at = { button: 2, buttons: 2, clientX: left + 20, clientY: top + 20, bubbles: true };
      for (const type of ['mousedown', 'mouseup']) viewports()[0].canvas.dispatchEvent(new MouseEvent(type, at));
      document.querySelector('.ctx-panel [data-id=series]').click();
      const click = (i) => document.querySelectorAll('.ctx-panel [data-id^="series:"]')[i]
        .dispatchEvent(new MouseEvent('click', { shiftKey: true, bubbles: true }));
      const press = (key) => document.activeElement
        .dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true }));
      const open = () => document.querySelector('.open-picked')?.innerText.split('\\n')[0];
      click(4);
      click(1);
      const range = open();
      // A third click begins anew.
      click(3);
      const anew = open();
      click(5);
      press('Enter');
      await settled();
      return [range, anew, viewports().map(({ series }) => series?.number)];
    `),
  ).toEqual(['Открыть выбранные (4)', 'Открыть выбранные (1)', [1, 4, 5, 6]]);
});

test('smaller buttons give their room to the images without stretching them, and keep the highlight on the tool', async () => {
  const run = await openViewer({ series: [small] });
  // The height is taken before the setting is applied, for comparison. The second number is the
  // canvas height in device pixels less the height it is shown at, so anything but 0 means a
  // stretched picture. The third is the gap between the highlight and the left tool. Both may
  // settle late, hence the wait.
  const seen = await run(`
    localStorage.kvt_tb_scale = '0.7';
    const before = viewports()[0].canvas.clientHeight;
    SettingsApply('kvt_tb_scale');
    const { canvas } = viewports()[0];
    const left = (part) => Math.round(document.querySelector(part).getBoundingClientRect().left);
    const now = () => [canvas.clientHeight > before, canvas.height - canvas.clientHeight * devicePixelRatio,
      left('#toolbar > .glide.choice') - left('#toolbar .tool.left')];
    await until(() => now().join() === 'true,0,0');
    return now();
  `);
  expect(seen).toEqual([true, 0, 0]);
});

test('keys go by their place under a Russian layout, the new ones at once', async () => {
  const run = await openViewer({ series: [small] });
  // Each event carries a Cyrillic `key` and the physical `code`, and the code has to decide. A
  // page gets no storage event for its own writes to localStorage, so the script sends one by hand
  // to have the new keys read.
  const seen = await run(`
    const press = (key, code, ctrlKey = false) =>
      document.body.dispatchEvent(new KeyboardEvent('keydown', { key, code, ctrlKey, bubbles: true, cancelable: true }));
    press('я', 'KeyZ');
    const before = app.tools.left;
    localStorage.osr_keys = JSON.stringify({ pan: 'KeyW', wl: '' });
    // As the storage tells of another window's change.
    dispatchEvent(new StorageEvent('storage', { key: 'osr_keys' }));
    press('ц', 'KeyW');
    const hint = document.querySelector('[data-tool=pan]').title;
    press('ш', 'KeyI', true);
    await until(() => document.querySelector('.tag-window[open]'));
    return [before, app.tools.left, hint.endsWith('(W)'), !!document.querySelector('.tag-window[open]')];
  `);
  expect(seen).toEqual(['zoom', 'pan', true, true]);
});

test('a reset leaves the other radiograph of a series where it is', async () => {
  // The two radiographs open side by side as indexes 0 and 1. The click puts the first viewport to
  // use before the reset key, and a reset that also took the second back to its first image would
  // give 0 and 0.
  const viewer = await newViewer({ series: [{ modality: 'DX', slices: 2 }] });
  const shown = () => viewer.run(({ app }) => app.viewports.map(({ index }) => index));
  expect(await shown()).toEqual([0, 1]);
  await viewer.click(0, [30, 30]);
  await viewer.page.keyboard.press('KeyR');
  expect(await shown()).toEqual([0, 1]);
});
