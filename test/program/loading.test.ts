/*
 * Checks what a reader sees and can do while studies are opened in parts, grow, are replaced or
 * are closed. Most of the work happens in scripts that run inside the page: they take the file
 * paths from an open study, clear it, and load chosen paths again. The shared script openSlowly
 * stops at the moment when a first part is there and the load is still running, and leaves its
 * promise in loading for the test to await. What a test puts between those two points is what
 * happens to a half-open study.
 */
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { testFolder } from '../programRig.ts';
import { type StudyDescription, writeStudy } from '../studies/study.ts';
import { openViewer } from './openViewer.ts';
import { newViewer } from './sharedViewer.ts';

/**
 * Three series of 30 slices, so a path list cut at 45 holds all of A and half of B. An untouched
 * viewport starts at index 15.
 */
const series = ['A', 'B', 'C'].map((description) => ({ description, slices: 30, rows: 8, cols: 8, phantom: 7 }));

/**
 * Closes the first study, and opens it anew in a page for which seconds pass at once; goes on as soon as a part is there.
 * Others are open before.
 */
const openSlowly = `
  const [paths, ...others] = app.studies.map(({ uid }) =>
    app.images.filter(({ studyUid }) => studyUid === uid).map(({ filePath }) => filePath));
  clearStudy('');
  localStorage.clear();
  for (const other of others) await loadPaths(other);
  const { now } = performance;
  performance.now = () => now.call(performance) * 1000;
  // The rest may follow before any timer runs.
  const begun = new Promise((resolve) => {
    let opening = false;
    const set = (on) => {
      opening = on;
      if (on) resolve();
    };
    Object.defineProperty(app, 'opening', { get: () => opening, set });
  });
  const loading = loadPaths(paths);
  await begun;
  const part = app.studies.at(-1).series.map(({ desc }) => desc);
`;

// The wheel event marks the reader as busy with the part that is there, so the end of the load
// must not rearrange the window. Index 20 is the starting slice 15 moved on by 5, and the layout
// stays 1x1 although three series have arrived by then.
test.each<[string, StudyDescription[]]>([
  ['an empty window', []],
  ['place of another patient', [{ patient: { name: 'Other', id: 'O' }, series: [{ slices: 4 }] }]],
])('a series can be read in %s while the others are still being opened', async (_, others) => {
  const run = await openViewer({ series }, ...others);
  expect(
    await run(`${openSlowly}
      const [viewport] = viewports();
      dispatchEvent(new WheelEvent('wheel'));
      viewport.step(5);
      await loading;
      const { length } = app.studies.at(-1).series;
      return [part, app.layout, viewport.series.desc, viewport.index, length, app.studies.length];
    `),
  ).toEqual([['A'], '1x1', 'A', 20, 3, 1 + others.length]);
});

// The last two columns are pieces of script: what the reader does while the study is half open,
// and what to wait for after the load. Without a touch the three windows return by themselves;
// after a wheel event a button offers them, and it is pressed only if the layout is still 1x1.
test.each([
  ['comes back as it was left', '', `until(() => app.layout === '1x3')`],
  ['offers that to a doctor who is reading it', `dispatchEvent(new WheelEvent('wheel'));`, 'offered()'],
])('a study that was read before can be read early, too, and %s', async (_, handsOn, wait) => {
  const run = await openViewer({ series });
  // What was remembered of the first reading has to survive here, so the script runs without the
  // line that empties the storage. The text must match that line exactly, or replace changes
  // nothing.
  const again = openSlowly.replace('localStorage.clear();', '');
  expect(
    await run(`${again}
      const offered = async () => {
        const button = () => [...document.querySelectorAll('button')].find((one) => one.textContent === 'Вернуть прежние окна');
        await until(button);
        if (app.layout === '1x1') button().click();
        await until(() => app.layout === '1x3');
      };
      const early = app.layout;
      ${handsOn}
      await loading;
      await ${wait};
      return [part, early, viewports().map(({ series }) => series?.desc)];
    `),
  ).toEqual([['A'], '1x1', ['A', 'B', 'C']]);
});

test('another patient who is asked for while a long study is being opened takes its place', async () => {
  const viewer = await newViewer({ series: [{ slices: 2 }] });
  const folder = testFolder();
  const write = (name: string, slices: number) =>
    writeStudy(join(folder, name), { patient: { name, id: name }, series: [{ slices, rows: 8, cols: 8 }] });
  // Both folders are written before either is opened, so the second request follows the first at
  // once, while 800 slices are still being read.
  const [long, next] = [await write('Long', 800), await write('Next', 3)];
  viewer.program.viewerOpening.open(long.files, { focusStudy: long.uid });
  // From a stick or a mail, where nobody knows the study before it is read.
  viewer.program.viewerOpening.open(next.files);
  await viewer.until(({ app }) => app.active?.image?.patientName === 'Next');
  // Loading nothing serves as a barrier: it waits its turn behind the loads already under way, so
  // the list of studies is read after they have ended.
  await viewer.run(({ loadPaths }) => loadPaths([], { appendStudy: '' }));
  // Three studies were asked for in all, and two may remain, with Next as the last of them.
  expect(await viewer.run(({ app }) => app.studies.map(({ patientName }) => patientName))).toEqual([
    expect.anything(),
    'Next',
  ]);
});

// Ten paths exist and two do not. The status has to name both counts, as the ten alone would look
// like a whole study.
test('a study whose files can no longer be read is not taken for complete', async () => {
  const run = await openViewer({ series });
  expect(
    await run(`
      const paths = app.images.map(({ filePath }) => filePath);
      clearStudy('');
      await loadPaths([...paths.slice(0, 10), '/gone/1.dcm', '/gone/2.dcm']);
      return document.getElementById('status').textContent;
    `),
  ).toBe('10 изобр., 2 не удалось прочитать');
});

// The path lists overlap, and a file that is already open is not counted again: 10, then 40 and
// 60, not 50 and 110. The command then puts other words in the status line, and the last load,
// though it adds 30 images, must leave them there.
test('the line that counts a study grows with it, and other words in it stay', async () => {
  const run = await openViewer({ series });
  expect(
    await run(`
      const paths = app.images.map(({ filePath }) => filePath);
      const uid = app.studies[0].uid;
      const line = () => document.getElementById('status').textContent;
      clearStudy('');
      await loadPaths(paths.slice(0, 10));
      const lines = [line()];
      await loadPaths(paths.slice(0, 40), { appendStudy: uid });
      lines.push(line());
      await loadPaths(paths.slice(0, 60));
      lines.push(line());
      commandOf('fusionWl').run();
      const other = line();
      await loadPaths(paths, { appendStudy: uid });
      return [...lines, line() === other];
    `),
  ).toEqual(['10 изобр.', '40 изобр.', '60 изобр.', true]);
});

// The part read before the close shows that a series was already there when the study was cleared.
// Once the load has ended, nothing of it may have come back, neither in the lists nor in a
// viewport.
test('a study that is closed while it is being opened stays closed', async () => {
  const run = await openViewer({ series });
  expect(
    await run(`${openSlowly}
      clearStudy('');
      await loading;
      return [part, app.studies.length, app.images.length, viewports().some((one) => one.series)];
    `),
  ).toEqual([['A'], 0, 0, false]);
});

// First the wanted series is B, already on screen: its viewport becomes the active one, and slice
// 15 + 4 = 19 and zoom 2 stay. Then C is wanted in a layout that shows A and B, so it takes the
// active viewport 0 and leaves B alone. The status text, emptied beforehand, tells when the
// opening is through.
test('a study opened again at a series that is on screen leaves the viewports as they are', async () => {
  const run = await openViewer({ series });
  expect(
    await run(`
      const [a, b] = viewports();
      b.view.zoom = 2;
      b.step(4);
      const open = async ({ uid }) => {
        const text = () => document.querySelector('#status').textContent;
        // The second time empties the status line.
        toggleMaximize(a);
        toggleMaximize(a);
        const files = app.images.map(({ filePath }) => filePath);
        await api.viewer.open(files, { focusStudy: app.studies[0].uid, seriesUid: uid });
        while (!text()) await new Promise((resolve) => setTimeout(resolve, 20));
        await settled();
        return [viewports().indexOf(app.active), ...viewports().map(({ series, index }) => series.desc + index), b.view.zoom];
      };
      const shown = await open(b.series);
      setLayout('1x2', { keepEmpty: true });
      setActive(a);
      return [shown, await open(app.studies[0].series[2])];
    `),
  ).toEqual([
    [1, 'A15', 'B19', 'C15', 2],
    [0, 'C15', 'B19', 2],
  ]);
});

// The observer notes a study and its opacity only when the opacity differs from the last one
// noted. Opening the first study again therefore adds no entry, as it is already shown. For the
// second, the old picture must go to 0 before the new one appears at 1, so the two patients are
// never taken for each other. The identifiers are sorted because the order of the open studies is
// not relied on.
test('a window that is to show another patient hides the last one until then', async () => {
  const [one, other] = ['1.7.1', '1.7.2'].map((uid) => ({ uid, patient: { name: uid, id: uid }, series }));
  const run = await openViewer(one!, other!);
  expect(
    await run(`
      const [first, second] = app.studies.map(({ uid }) => uid).sort();
      const filesOf = (study) => app.images.filter(({ studyUid }) => studyUid === study).map(({ filePath }) => filePath);
      const files = { [first]: filesOf(first), [second]: filesOf(second) };
      clearStudy('');
      await loadPaths(files[first]);
      const seen = [];
      const look = () => {
        const [{ image, el }] = viewports();
        const { opacity } = getComputedStyle(el);
        if (opacity !== seen.at(-1)?.[1]) seen.push([image.studyUid, opacity]);
      };
      look();
      new MutationObserver(look).observe(document.querySelector('.viewer-main'), { attributeFilter: ['class'] });
      for (const study of [first, second]) await api.viewer.open(files[study], { focusStudy: study });
      await until(() => seen.length > 2);
      return seen;
    `),
  ).toEqual([
    ['1.7.1', '1'],
    ['1.7.1', '0'],
    ['1.7.2', '1'],
  ]);
});

// The first 45 files give 15 images of B. After the full load the viewport holds a new series
// object with 30 images, while the old object still has its 15. The image on screen must be the
// very same object, and the zoom must be kept.
test('a study that grows while it is read keeps its place in the viewports', async () => {
  const run = await openViewer({ series });
  expect(
    await run(`
      const files = app.images.map(({ filePath }) => filePath);
      clearStudy('');
      localStorage.clear();
      await loadPaths(files.slice(0, 45));
      const [viewport] = viewports();
      const second = app.studies[0].series[1];
      viewport.setSeries(second, 3);
      viewport.view.zoom = 2;
      const { image } = viewport;
      await loadPaths(files);
      const { series, view } = viewport;
      return [second.images.length, series.desc, series.images.length, viewport.image === image, view.zoom];
    `),
  ).toEqual([15, 'B', 30, true, 2]);
});

// A coronal plane has one row for each slice: 10 rows from the first ten files, 20 once all are
// loaded. Between the two, no picture of the old height may be shown, since marks would be placed
// wrongly on it. The step of −3 moves the plane off the middle, so that an equal position
// afterwards means it was kept and not merely set to the middle again.
test('a plane of a series that grows shows no picture until it fits the marks again', async () => {
  const run = await openViewer({ series: [{ slices: 20, rows: 24, phantom: 100 }] });
  expect(
    await run(`
      const files = app.images.map(({ filePath }) => filePath);
      clearStudy('');
      await loadPaths(files.slice(5, 15));
      const [one] = viewports();
      await one.setOrientation('coronal');
      one.step(-3);
      const { rows } = one.image;
      const [, y] = one.stack.positionOf(one.index);
      await loadPaths(files, { appendStudy: app.studies[0].uid });
      const stale = one.image?.rows === rows;
      await until(() => one.image);
      return [rows, stale, one.image.rows, one.stack.positionOf(one.index)[1] === y];
    `),
  ).toEqual([10, false, 20, true]);
});
