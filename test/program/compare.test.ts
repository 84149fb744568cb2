/*
 * Checks how a study is set beside an earlier one: which series are paired, how linked viewports
 * scroll, and what the menus offer. Phantom studies are opened in a viewer, and each `run` sends a
 * script to its page that works the buttons and viewports and returns plain values to compare.
 * State such as `app.compare`, the layout and the slice indexes lives on in the page between the
 * calls of one test, so their order matters.
 */
import { expect, test } from 'vitest';
import { WAIT_MS } from '../limits.ts';
import type { SeriesDescription } from '../studies/study.ts';
import { openViewer } from './openViewer.ts';

const stack = { slices: 13, thickness: 5, rows: 32, cols: 32, spacing: 1 };
const patient = { name: 'Иванов^Иван', id: '17', birth: '19700101' };
const reading = {
  patient,
  date: '20240510',
  series: [
    { ...stack, description: 'T2 TSE TRA' },
    { ...stack, description: 'DCE', phases: 3, phaseSeconds: 20 },
  ],
};
/**
 * The matching T2 series differs from the one in `reading` in its place in the list, its spelling,
 * its slices and its centre. 20 gaps of 3 mm and 12 gaps of 5 mm both span 60 mm, so equal
 * distances mean different numbers of slices.
 */
const prior = {
  patient,
  date: '20230211',
  series: [
    { ...stack, description: 'T1 SE TRA' },
    { ...stack, description: 'T2_TSE_TRA', slices: 21, thickness: 3, centre: [0, 0, 300] as [number, number, number] },
    { ...stack, description: 'T1 SAG', plane: 'sagittal' as const },
  ],
};
/**
 * The newest study, but of another patient: a choice by date alone would take it.
 */
const stranger = {
  patient: { name: 'Петров', id: '99' },
  date: '20250101',
  series: [{ ...stack, description: 'CT' }],
};

/**
 * Source text rather than functions, because it is pasted into the scripts that run in the page.
 */
const SHOWN = 'viewports().map(({ series }) => series.images[0].seriesDesc)';
const AT = 'viewports().map(({ index }) => index)';

test('the matching series come side by side and scroll by the same distance', async () => {
  const run = await openViewer(stranger, reading, prior);
  // `menu` goes on `globalThis` because later scripts call it too. The study being read starts in
  // the right viewport with a zoom of 2 and must end up on the left with that zoom, in place of
  // the other patient's.
  await run(`
    globalThis.menu = () => [...document.querySelectorAll('#menu .mi-name')].map((row) => row.textContent);
    const [read] = app.studies.filter(({ date }) => date === '20240510');
    await setLayout('1x2');
    const reading = viewports()[1];
    reading.setSeries(read.series[0], 4);
    reading.view.zoom = 2;
    viewports()[0].setSeries(app.studies.find(({ date }) => date === '20250101').series[0]);
    setActive(reading);
    document.querySelector('#btn-compare').click();
    while (!app.compare) await settled();
  `);
  // The only other study of the patient is compared at once, with the viewport that is being read.
  expect(await run(`return [app.layout, ${SHOWN}, ${AT}, viewports()[0].view.zoom, document.title]`)).toEqual([
    '1x2',
    ['T2 TSE TRA', 'T2_TSE_TRA'],
    [4, 10],
    2,
    'Иванов Иван · 10.05.2024 — Quillora (Квиллора)',
  ]);
  // Slices are not linked yet, so the right side stays at 10.
  expect(await run(`viewports()[0].step(1); return ${AT}`)).toEqual([5, 10]);
  // Three slices of 5 mm make 15 mm, which is five slices of 3 mm: 10 becomes 15.
  expect(await run(`setLink('slices', true); viewports()[0].step(3); return ${AT}`)).toEqual([8, 15]);
  // While `altDown` is set, a linked viewport moves alone. The next step then keeps the new
  // offset: five slices of 3 mm take the left side three further, from 8 to 11.
  expect(await run(`app.altDown = true; viewports()[1].step(-5); app.altDown = false; return ${AT}`)).toEqual([8, 10]);
  expect(await run(`viewports()[1].step(5); return ${AT}`)).toEqual([11, 15]);

  // The names are read before the click and returned, so one call both checks the offer and
  // chooses from it. The row's position among the names serves as its position among the menu
  // items.
  const choose = (place: number, name: string) =>
    run(`
      viewports()[${place}].comparePicker.click();
      const names = menu();
      document.querySelectorAll('#menu .menu-item')[names.findIndex((one) => one.includes('${name}'))].click();
      return names;
    `);
  // Planes that differ scroll by the same part of the stack.
  expect(await choose(1, 'SAG')).toEqual([
    '№1 · T1 SE TRA · 13 изобр.',
    '№2 · T2_TSE_TRA · 21 изобр.',
    '№3 · T1 SAG · 13 изобр.',
  ]);
  // Six of the 12 gaps are half of the stack, so the sagittal stack, which also has 13 slices,
  // moves by half and reaches 0.
  expect(await run(`viewports()[0].step(-6); return [${SHOWN}, ${AT}]`)).toEqual([
    ['T2 TSE TRA', 'T1 SAG'],
    [5, 0],
  ]);

  // A series of the right study on the left: the studies change places.
  await run(`const [a] = viewports(); a.openDropped(app.compare.studies[1].series[0])`);
  // The T2 series moves to the right with its slice 5, and the list of compared studies follows
  // the new order of sides.
  expect(await run(`return [${SHOWN}, app.compare.studies.map(({ date }) => date), viewports()[1].index]`)).toEqual([
    ['T1 SE TRA', 'T2 TSE TRA'],
    ['20230211', '20240510'],
    5,
  ]);

  // During a comparison the button opens a menu instead of comparing at once, and the menu then
  // also offers to switch the comparison off.
  await run(`document.querySelector('#btn-compare').click()`);
  await expect
    .poll(() => run('return menu()'), { timeout: WAIT_MS })
    .toEqual([
      '10.05.2024 · Phantom',
      '01.01.2025 · Phantom · Петров',
      'Выключить сравнение',
      'Выбрать в базе исследований…',
    ]);
  await run(`setLayout('2x2')`);
  expect(await run('return [app.compare, viewports()[0].comparePicker.hidden]')).toEqual([null, true]);
});

test('an even earlier study that was added beside the two scrolls with them, whichever is scrolled', async () => {
  const run = await openViewer(reading, prior, { ...prior, date: '20200102' });
  // With two earlier studies the button has to ask, so the first row of its menu is taken. A click
  // with Ctrl then adds a series of the last listed study as a third viewport. `at` gives no
  // indexes once `app.compare` is gone, so the result also shows that the comparison outlasts the
  // added study.
  const seen = await run(`
    await setLayout('1x2');
    const [a, b, c] = ['20240510', '20230211', '20200102'].map((one) => app.studies.find(({ date }) => date === one));
    viewports()[0].setSeries(a.series[0], 4);
    viewports()[1].setSeries(b.series[1]);
    setActive(viewports()[0]);
    document.querySelector('#btn-compare').click();
    await until(() => document.querySelector('#menu .menu-item'));
    document.querySelector('#menu .menu-item').click();
    await until(() => app.compare);
    const entry = [...document.querySelectorAll('#series .sc-study')].at(-1).querySelectorAll('.sc-entry')[1];
    entry.dispatchEvent(new MouseEvent('click', { bubbles: true, ctrlKey: true }));
    await until(() => viewports()[2]?.image);
    setLink('slices', true);
    const at = () => app.compare && ${AT}.slice(0, 3);
    const seen = [at()];
    for (const [place, steps] of [[0, 3], [2, -5], [1, 5]]) {
      viewports()[place].step(steps);
      seen.push(at());
    }
    return seen;
  `);
  // Each move covers 15 mm: three slices of the first series or five of the others, whichever
  // viewport starts it.
  expect(seen).toEqual([
    [4, 10, 10],
    [7, 15, 15],
    [4, 10, 10],
    [7, 15, 15],
  ]);
});

test('a radiograph stands beside the earlier one of the same side and direction', async () => {
  const breast = (side: string, view: string): SeriesDescription => ({
    modality: 'MG',
    tags: { ImageLaterality: side, ViewCodeSequence: [{ CodingSchemeDesignator: 'SCT', CodeValue: view }] },
  });
  const [cc, mlo] = ['399162004', '399368009'];
  const views = [breast('R', cc), breast('L', cc), breast('R', mlo), breast('L', mlo)];
  // Both pictures of the chest lie in one series.
  const chest = (...directions: string[]): SeriesDescription => ({
    modality: 'DX',
    slices: 2,
    // The direction belongs to the slice, not to the series, so a match has to be sought image by
    // image.
    tags: ({ slice }) => ({ BodyPartExamined: 'CHEST', ViewPosition: directions[slice] }),
  });
  // The earlier study lists its series in reverse, and its chest pictures come in the other order
  // under other direction names. Pairing by position would therefore fail.
  const run = await openViewer(
    { patient, date: '20240510', series: [...views, chest('PA', 'LL')] },
    { patient, date: '20230211', series: [chest('LAT', 'AP'), ...views.toReversed()] },
  );
  // Each round goes back to a single viewport first, because the button compares directly only
  // when no comparison is on.
  const shown = await run(`
    const study = app.studies.find(({ date }) => date === '20240510');
    const shown = [];
    for (const series of study.series)
      for (const index of series.images.keys()) {
        await setLayout('1x1');
        viewports()[0].setSeries(series, index);
        await settled();
        document.querySelector('#btn-compare').click();
        await until(() => app.compare);
        await settled();
        shown.push(viewports().map(({ image }) => image.radiograph.laterality + image.radiograph.view).join(' '));
      }
    return shown;
  `);
  expect(shown).toEqual(['RCC RCC', 'LCC LCC', 'RMLO RMLO', 'LMLO LMLO', 'PA AP', 'LL LAT']);
});

test('another phase keeps the place, the zoom and the brightness', async () => {
  const run = await openViewer(reading);
  // The wheel turned over the label moves from phase 1 to 2. Slice 3, zoom 2 and window width 50
  // differ on purpose from what a freshly opened series would probably show, so a reset would be
  // noticed.
  const result = await run(`
    await setLayout('1x1');
    const [one] = viewports();
    const { phases } = app.studies[0].series.find((series) => series.phases);
    one.setSeries(phases[0], 3);
    await settled();
    Object.assign(one.view, { zoom: 2, ww: 50 });
    const label = () => one.comparePicker.innerText.split('\\n')[0];
    const before = label();
    one.comparePicker.dispatchEvent(new WheelEvent('wheel', { deltaY: 100, cancelable: true }));
    await settled();
    return [before, label(), one.index, one.view.zoom, one.view.ww, one.series === phases[1]];
  `);
  expect(result).toEqual(['фаза 1/3', 'фаза 2/3', 3, 2, 50, true]);
});

test('a study that was closed is opened again from the database', async () => {
  const run = await openViewer(reading, prior);
  // Both studies must be in the database list before one is closed, as the comparison can then get
  // it only from there. The active viewport changes while the study loads, yet the series that was
  // active at the click must be the one compared.
  const result = await run(`
    await until(async () => (await api.db.list()).length === 2);
    setActive(viewports().find(({ series }) => series.images[0].seriesDesc === 'T1 SE TRA'));
    document.querySelector('.sc-close-study').click();
    await until(() => app.studies.length === 1);
    await setLayout('1x2');
    viewports()[0].setSeries(app.studies[0].series[0], 4);
    viewports()[1].setSeries(app.studies[0].series[1]);
    setActive(viewports()[0]);
    // A double click's second one lands there, once the status line says that the study is being opened.
    const second = new MutationObserver(() => {
      second.disconnect();
      setActive(viewports()[1]);
    });
    second.observe(document.querySelector('#status'), { childList: true, characterData: true, subtree: true });
    document.querySelector('#btn-compare').click();
    await until(() => app.compare);
    await settled();
    return [${SHOWN}, ${AT}];
  `);
  expect(result).toEqual([
    ['T2 TSE TRA', 'T2_TSE_TRA'],
    [4, 10],
  ]);
});

test('studies of one patient are told apart by date, and stand before those of others', async () => {
  const oldest = { ...prior, date: '20200102', description: 'MRT' };
  const run = await openViewer(reading, prior, oldest, stranger);
  await run(`
    await until(async () => (await api.db.list()).length === 4);
    const shows = (date) => viewports().find(({ series }) => series.images[0].studyDate === date);
    setActive(shows('20200102'));
    document.querySelector('.sc-close-study').click();
    await until(() => app.studies.length === 3);
    await setLayout('1x1');
    viewports()[0].setSeries(app.studies.find(({ date }) => date === '20240510').series[0]);
    globalThis.rows = () => [...document.querySelectorAll('#menu .menu-item .mi-name, #menu .menu-header')].map((row) => row.textContent);
  `);
  await run(`document.querySelector('#btn-compare').click(); await until(() => rows().length)`);
  // Open studies of the same patient come first, then closed ones from the database, then other
  // patients, whose rows also carry the name.
  expect(await run(`return rows()`)).toEqual([
    'Сравнить с исследованием',
    '11.02.2023 · Phantom',
    'Прошлые исследования в базе',
    '02.01.2020 · MRT · из базы',
    'Другие пациенты',
    '01.01.2025 · Phantom · Петров',
    'Выбрать в базе исследований…',
  ]);
  await run(`document.querySelector('#btn-series').click()`);
  expect(await run(`return rows().filter((row) => !row.startsWith('№'))`)).toEqual([
    '10.05.2024 · Phantom',
    '11.02.2023 · Phantom',
  ]);
  // Going back from the first series of the newer study leads into the earlier one. Both the
  // viewport's heading and the status line must say so, lest old images be taken for current ones.
  const seen = await run(`
    const told = () => [document.querySelector('.vh-study').textContent, document.querySelector('#status').textContent];
    const before = told();
    commandOf('prevSeries').run();
    return [before, told()];
  `);
  expect(seen).toEqual([
    ['10.05.2024', expect.stringContaining('Исследование закрыто')],
    ['прошлое · 11.02.2023', expect.stringContaining('Прошлое исследование: 11.02.2023 · Phantom')],
  ]);
});

test('the next patient comes with the latest study, whichever was opened first', async () => {
  const run = await openViewer(stranger, prior, reading);
  const seen = await run(`
    const dates = () => viewports().map(({ series }) => series.images[0].studyDate);
    await setLayout('1x1');
    viewports()[0].setSeries(app.studies.find(({ date }) => date === '20250101').series[0]);
    const order = app.patients.find(({ studies }) => studies.length > 1).studies.map(({ date }) => date);
    commandOf('nextPatient').run();
    await until(() => dates()[0] !== '20250101');
    await settled();
    return [order, dates()[0]];
  `);
  // The patient's studies run from oldest to newest, and the one shown is the last of them.
  expect(seen).toEqual([['20230211', '20240510'], '20240510']);
});
