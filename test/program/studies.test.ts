/*
 * Checks how studies and their series get onto the screen and leave it: by drag and click, by a
 * saved layout, in large numbers, and after their files have changed. Most tests send scripts into
 * the page and compare the layout and the series in each viewport. The last two also look at the
 * program's list of studies or at the files on disk, which follow later than the page, so they are
 * polled.
 */
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { WAIT_MS } from '../limits.ts';
import { testFolder } from '../programRig.ts';
import { type SeriesDescription, writeStudy } from '../studies/study.ts';
import { openViewer } from './openViewer.ts';
import { newViewer } from './sharedViewer.ts';
import { startViewer } from './viewerPage.ts';

const small: SeriesDescription = { slices: 6, rows: 16, cols: 16 };
/**
 * Script text to be put into the page scripts; an empty viewport gives null.
 */
const SHOWN = 'viewports().map(({ series }) => series?.desc ?? null)';

test('series come from the column into viewports by drag and by click, and go again', async () => {
  const run = await openViewer({
    series: [
      { ...small, description: 'T1' },
      { ...small, description: 'T2' },
      { ...small, description: 'DWI', bValues: [0, 1000], phantom: 100 },
    ],
  });
  // The helpers are put on globalThis because each later script runs by itself and would not see
  // local names. One DataTransfer serves both events of a drag, so the drop can read what the
  // dragstart wrote.
  await run(`
    globalThis.entry = (name) => [...document.querySelectorAll('#series .sc-entry')]
      .find((one) => one.querySelector('.sc-name').textContent === name);
    globalThis.drag = (from, viewport) => {
      const event = (type) => new DragEvent(type, { dataTransfer, bubbles: true, cancelable: true });
      from.dispatchEvent(event('dragstart'));
      viewport.canvas.dispatchEvent(event('drop'));
    };
    globalThis.dataTransfer = new DataTransfer();
    await setLayout('1x2', { keepEmpty: true });
  `);
  expect(await run(`drag(entry('T2'), viewports()[0]); return ${SHOWN}`)).toEqual(['T2', 'T2']);
  const click = (name: string, key: string) => `
    entry('${name}').dispatchEvent(new MouseEvent('click', { bubbles: true, ${key}: true }));
    return [app.layout, ${SHOWN}];
  `;
  // Both viewports are taken, so adding T1 enlarges the layout to 2x2 and leaves the fourth empty;
  // the same click again takes T1 out and restores 1x2.
  expect(await run(click('T1', 'ctrlKey'))).toEqual(['2x2', ['T2', 'T2', 'T1', null]]);
  expect(await run(click('T1', 'ctrlKey'))).toEqual(['1x2', ['T2', 'T2']]);
  expect(
    await run(`
      dataTransfer = new DataTransfer();
      drag(document.querySelector('.sc-folder-head'), viewports()[1]);
      return ${SHOWN};
    `),
  ).toEqual(['T2', 'DWI · b=1000']);
  // What was picked opens beside it, and is then picked no longer.
  await run(`app.picked.clear(); ${click('T1', 'shiftKey')}`);
  await run(click('T2', 'shiftKey'));
  // T1 and T2 are both picked, but T2 is already on screen, so T1 alone gets a new viewport.
  expect(await run(`document.querySelector('.sc-picked').click(); return [${SHOWN}, app.picked.size]`)).toEqual([
    ['T2', 'DWI · b=1000', 'T1', null],
    0,
  ]);
});

test('closing a study leaves the other one its marks, pixels and view', async () => {
  const person = (name: string) => ({ patient: { name, id: name }, series: [{ ...small, description: name }] });
  const run = await openViewer({ uid: '1.1', ...person('A') }, { uid: '1.2', ...person('B') });
  // Each series has 6 slices and opens at index 3. Two steps forward bring B to 5, and three back
  // bring A to its first slice, whose pixels were dropped so that it must be read again. The close
  // falls into that reading, and its late end must not put pixels back into A. The results say
  // that B is left with its one entry of marks, both viewports, its pixels, zoom 2 and index 5.
  expect(
    await run(`
      const [a, b] = app.studies;
      for (const { series } of app.studies) app.measures.set(series[0].uid + '|native', []);
      const reading = viewports()[1];
      reading.view.zoom = 2;
      reading.step(2);
      // The study is closed while one of its slices is being read.
      const first = a.series[0].images[0];
      await first.loading;
      first.pixels = undefined;
      viewports()[0].step(-3);
      document.querySelector('#series .sc-close').click();
      await settled();
      await until(() => !a.series[0].images.some(({ loading }) => loading));
      const bytes = app.images.reduce((sum, { pixels }) => sum + (pixels?.byteLength ?? 0), 0);
      return [
        app.studies.length === 1 && app.studies[0] === b, app.measures.size, ${SHOWN},
        a.series[0].images.some(({ pixels }) => pixels), bytes > 0, reading.view.zoom, reading.index,
      ];
    `),
  ).toEqual([true, 1, ['B', 'B'], false, true, 2, 5]);
});

test("a study opens in the doctor's layout, which can be undone and brought back", async () => {
  const run = await openViewer({
    description: 'МРТ головного мозга',
    series: ['t1_tra', 'dwi b=1000', 'flair', 't2_tra'].map((description) => ({ ...small, description })),
  });
  const press = (text: string) => `
    [...document.querySelectorAll('#hang-bar button')].find((one) => one.textContent === '${text}').click();
    return [app.layout, ${SHOWN}];
  `;
  // The order differs from that of the series in the study, so it can only come from the layout.
  const laidOut = ['2x2', ['t2_tra', 'flair', 'dwi b=1000', 't1_tra']];
  // The layout is set to 1x1 first, which gives the undo a known state to return to.
  expect(
    await run(`
      localStorage.setItem('osr_open_two', 'ready');
      await setLayout('1x1');
      showStudy(app.studies[0]);
      return [app.layout, ${SHOWN}];
    `),
  ).toEqual(laidOut);
  expect(await run(press('Отменить'))).toEqual(['1x1', ['t1_tra']]);
  expect(await run(press('Вернуть раскладку'))).toEqual(laidOut);

  // Leaving the mirror later would bring back the viewports of the study before.
  expect(
    await run(`
      localStorage.setItem('osr_open_two', '0');
      mirrorMode(app.active);
      showStudy(app.studies[0]);
      return [app.layout, app.preMirror];
    `),
  ).toEqual(['1x1', null]);
});

test('of very many studies the window opens the first, and the list of studies gets the others', async () => {
  const viewer = await newViewer({ series: [{ slices: 1 }] });
  const folder = testFolder();
  // One slice of 4 rows is enough here, as the number of studies is what counts.
  for (let i = 0; i < 160; i++)
    await writeStudy(join(folder, `${i}`), { uid: `1.7.${i}`, series: [{ slices: 1, rows: 4 }] });
  const { program } = viewer;
  const paths = await program.intake.expandPaths([folder]);
  await viewer.run(({ loadPaths }, all) => loadPaths(all, { focusStudy: '1.7.103' }), paths);
  // One study was open already and 100 are added, and the study asked for is the active one.
  expect(await viewer.run(({ app }) => [app.studies.length, app.active!.series!.images[0]!.studyUid])).toEqual([
    101,
    '1.7.103',
  ]);
  // They come there also when the window is closed at once.
  viewer.window.close();
  await vi.waitFor(() => expect(viewer.window.destroyed).toBe(true), { timeout: WAIT_MS });
  // The list ends with the 160 written studies and the one from the start, including those the
  // window never opened.
  await expect.poll(() => program.studies.list()).toHaveLength(161);
});

test('a study that was corrected where it lies shows the new data once it is asked for again', async () => {
  const study = { uid: '1.2', series: [{ slices: 3, rows: 8 }] };
  const viewer = await startViewer({ ...study, patient: { name: 'Иванова^Анна' } });
  await viewer.shows('#series', 'Иванова Анна');
  const files = await viewer.run(({ app }) => app.images.map(({ filePath }) => filePath!));
  // Two levels up from an image file is the folder of the study, so the same files are written
  // again with the new name.
  await writeStudy(join(files[0]!, '../..'), { ...study, patient: { name: 'Петрова^Анна' } });
  await viewer.run((_, paths) => api.viewer.open(paths), files);
  await viewer.shows('#series', 'Петрова Анна');
  // The list must hold exactly one entry, so the old one is replaced and no second one is added.
  await vi.waitFor(async () =>
    expect(await viewer.run(async () => (await api.db.list()).map(({ patientName }) => patientName))).toEqual([
      'Петрова Анна',
    ]),
  );

  // Another disc may be the older one, so nothing is taken from it, and it is said.
  const disc = await writeStudy(testFolder(), { ...study, patient: { name: 'Сидорова^Анна' } });
  // These paths were made by the test, so they are allowed before the page asks for them.
  viewer.program.files.allow(disc.files);
  await viewer.run((_, paths) => api.viewer.open(paths), disc.files);
  await viewer.shows('#status', 'уже открыто с другими данными');
  await viewer.shows('#series', 'Петрова Анна');
});
