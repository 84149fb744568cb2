/*
 * Drives a viewer page with real mouse and key input to check marks that belong to a place in the
 * body: volumes, vertebra labels, and regions that are mirrored or pasted. Each test builds made
 * series whose numbers can be worked out by hand, acts on them, and reads the result from the
 * rows, the status line or the page's own state. Three tests then go through reopen, which sends
 * the marks through the stored notes and back. Viewport indexes follow the order of the series, so
 * the series must be shown again after loading.
 */
import type { KeyInput } from 'puppeteer-core';
import { expect, test } from 'vitest';
import { block, gradient } from '../studies/phantoms.ts';
import type { SeriesDescription } from '../studies/study.ts';
import { newViewer } from './sharedViewer.ts';
import type { ViewerPage } from './viewerPage.ts';

/**
 * One voxel is 1 × 1 × 2 mm, so 2 mm³; the volumes expected below follow from this.
 */
const GRID = { rows: 64, cols: 64, spacing: 1, thickness: 2, slices: 12 };
/**
 * Viewports are counted from 0 and nth-child from 1. The "of .viewport" part keeps other children
 * of the grid out of the count.
 */
const rowsOf = (viewport: number) => `#grid > :nth-child(${viewport + 1} of .viewport)`;

/**
 * Gives one list of texts for each viewport, in viewport order; a viewport without marks gives an
 * empty list.
 */
const rows = (viewer: ViewerPage) =>
  viewer.run(({ app }) =>
    app.viewports.map((one) => [...one.parts.rows.querySelectorAll('.mrow-value')].map((row) => row.textContent)),
  );

async function press({ page }: ViewerPage, held: KeyInput, key: KeyInput): Promise<void> {
  await page.keyboard.down(held);
  await page.keyboard.press(key);
  await page.keyboard.up(held);
}

/** Opens the submenus on the way, and picks the last entry. */
async function pickInMenu(viewer: ViewerPage, viewport: number, point: [number, number], ...ids: string[]) {
  await viewer.click(viewport, point, { button: 'right' });
  for (const id of ids) await viewer.page.locator(`.menu-item[data-id="${id}"]`).click();
}

/** Closes the study, opens its files again and gives its marks as they were before and as they are now. */
async function reopen(viewer: ViewerPage): Promise<[before: unknown, after: unknown]> {
  const marks = await viewer.run(async ({ app, Notes, clearStudy, loadPaths }) => {
    // Keys with empty lists are dropped, since they hold no mark. The trip through JSON makes a
    // snapshot that later changes to the live marks cannot reach, so before and after can be
    // compared.
    const stored = () =>
      JSON.parse(JSON.stringify(Object.fromEntries([...app.measures].filter(([, list]) => list.length))));
    const before = stored();
    const files = app.images.map(({ filePath }) => filePath!);
    // Changes still waiting are written out before the study is closed, because what comes back
    // afterwards is compared with them.
    await Notes.flush();
    clearStudy('');
    // Marks left in memory would make the comparison succeed without anything having been read
    // from the store.
    if (app.measures.size) throw new Error('The closed study left marks behind');
    await loadPaths(files, { restoreSession: false });
    // The notes are read beside the loading.
    await Notes.receiveMonitorNotes(app.studies[0]!.uid);
    return [before, stored()] as [unknown, unknown];
  });
  await viewer.showAllSeries();
  return marks;
}

test('volumes in one click and one drag show on every plane of their frame of reference, and are kept', async () => {
  // Both corners belong to the block: 20 × 20 pixels on 5 slices are 2000 voxels of 2 mm³, which
  // is 4,00 cm³.
  const phantom = block([22, 22, 4], [41, 41, 8], { value: 500, background: 20 });
  // The first two series share a frame of reference and the third has its own, so a volume drawn
  // on the first must appear on the second and stay off the third.
  const series: SeriesDescription[] = [
    { ...GRID, description: 'axial', phantom },
    { ...GRID, description: 'sagittal', plane: 'sagittal', phantom: 50 },
    { ...GRID, description: 'moved', phantom: 50, tags: { FrameOfReferenceUID: '1.2.3.4' } },
  ];
  const viewer = await newViewer({ series });
  const { keyboard } = viewer.page;
  await viewer.showAllSeries();
  // Only what is shown fits into the cache.
  await viewer.run(({ app, pixelCache }) => {
    pixelCache.budget = 1;
    // The pixels of the slices not on screen are dropped, so growing over 5 slices has to read
    // them again with almost no cache budget.
    for (const image of app.active!.series!.images) if (image !== app.active!.image) image.pixels = undefined;
    Object.assign(app.active!.view, { ww: 500, wc: 250 });
  });
  await keyboard.press('Digit9');
  await viewer.click(0, [30, 30]);
  await viewer.until(({ app }) => app.selected?.type === 'grow3d');
  await expect
    .poll(() => rows(viewer))
    .toEqual([
      ['Среднее: 500  SD: 0 · Мин: 500  Макс: 500 · Объём: 4,00 см³ на 5 срез.'],
      ['Объём: 4,00 см³ на 5 срез.'],
      [],
    ]);
  // Slices pinned in the cache must be released once the volume is done; a pin left over would
  // keep this wait from ending.
  await viewer.until(({ pixelCache }) => pixelCache.pinned.size === 0);

  await keyboard.press('Digit8');
  await viewer.drag(0, [
    [27, 0],
    [37, 20],
  ]);
  await viewer.shows('#status', 'Эллипсоид 3D: глубина равна меньшей оси');
  // The mouse lands on whole screen pixels, so the exact box takes its place.
  await keyboard.press('Delete');
  await viewer.run(({ app, commit }) =>
    commit(app.active!, {
      type: 'ell3d',
      slice: 6,
      pts: [
        [27, 0],
        [37, 20],
      ],
    }),
  );
  // The axes of 10, 20 and 10 mm give 4/3 · π · 5 · 10 · 5 ≈ 1047 mm³, shown as 1,05 cm³. The box
  // ends at row 20 and the block begins at row 22, so the mean is the plain background of 20.
  const size = 'Объём: 1,05 см³ · Оси: 10,0 × 20,0 × 10,0 мм';
  await viewer.shows(rowsOf(0), `Среднее: 20  SD: 0 · Мин: 20  Макс: 20 · ${size}`);
  await expect.poll(async () => (await rows(viewer)).slice(1)).toEqual([['Объём: 4,00 см³ на 5 срез.', size], []]);

  // On the sagittal image its lower handle lies 5 mm under its centre; pulled to 10 mm, the depth doubles.
  await viewer.drag(1, [
    [10, 35.9],
    [10, 41],
  ]);
  // The third axis is stored as a vector of half the depth, so its length was 5 mm before the drag
  // and is about 10 mm after it.
  const depth = await viewer.run(
    ({ app: { selected } }) => selected?.type === 'ell3d' && Math.hypot(...selected.ax[2]),
  );
  // With no decimal places the tolerance is 0.5 mm, which leaves room for the mouse landing on
  // whole screen pixels.
  expect(depth).toBeCloseTo(10, 0);

  // The background would run out over the whole slice; a press inside the ellipsoid keeps it there.
  await keyboard.press('Digit9');
  await viewer.click(0, [32, 10]);
  // The mark exists before its result does, so the wait goes on until res is filled in, and then
  // hands the values back.
  const bounded = await viewer.until(
    ({ app: { selected } }) => selected?.type === 'grow3d' && selected.inEll && selected.res,
  );
  // The doubled depth gives 4/3 · π · 5 · 10 · 10 ≈ 2094 mm³. A precision of -2.7 allows about 250
  // mm³ either way, for the dragged handle and for counting whole voxels.
  expect(bounded).toMatchObject({ mean: 20, mm3: expect.closeTo(2100, -2.7) });
  await keyboard.press('Delete');

  const [before, after] = await reopen(viewer);
  expect(after).toEqual(before);
  await viewer.shows(rowsOf(0), 'ср. 500 ± 0 · Объём: 4,00 см³ на 5 срез.');
  // The exact depth depends on where the drag landed, so the text is checked no further than the
  // first digit of the volume.
  await viewer.shows(rowsOf(0), 'ср. 20 ± 0 · Объём: 2,');
  await expect.poll(async () => (await rows(viewer))[1]).toHaveLength(2);
});

test('vertebrae are counted from the nearest, renamed together, shared and kept', async () => {
  const viewer = await newViewer({
    series: [
      { ...GRID, description: 'sagittal', plane: 'sagittal', phantom: 50 },
      { ...GRID, description: 'axial', phantom: 50 },
      { ...GRID, description: 'repositioned', phantom: 50, tags: { FrameOfReferenceUID: '1.2.9' } },
    ],
  });
  // Names come in the order in which the labels are stored, and a star marks those shared with all
  // series.
  const names = () =>
    viewer.run(({ app }) =>
      [...app.measures.values()].flat().map((one) => one.type === 'vert' && one.name + (one.all ? '*' : '')),
    );
  await viewer.showAllSeries();
  await press(viewer, 'Shift', 'KeyV');
  await viewer.click(0, [40, 15]);
  await viewer.page.locator('#menu [data-id="L3"]').click();
  await viewer.shows('#status', 'L3 отмечен · щёлкните следующий позвонок: выше — L2, ниже — L4');
  // The clicks at 30 and 45 go down from L3 and make L4 and L5. The second click at 30 hits the
  // existing L4 and selects it instead of adding a label.
  for (const y of [30, 45, 30]) await viewer.click(0, [40, y]);
  await viewer.shows('#status', 'Выбран L4');
  await viewer.click(0, [40, 3]);
  await viewer.shows('#status', 'L2 отмечен · щёлкните следующий позвонок: выше — L1, ниже — S1');
  // Between two neighbours no name is free, and the labels stay until the doctor says what it is.
  await viewer.click(0, [40, 38]);
  await viewer.shows('#menu', 'L4 уже отмечен. Какой это позвонок?');
  await viewer.page.keyboard.press('Escape');
  expect(await names()).toEqual(['L3', 'L4', 'L5', 'L2']);
  // L4 is selected here so that the Delete further down can show that the selection survives the
  // renaming.
  await viewer.click(0, [40, 30]);

  await pickInMenu(viewer, 0, [40, 30], 'vert', 'vert:to:L5');
  await viewer.shows('#status', 'Метки сдвинуты: L4 → L5');
  await pickInMenu(viewer, 0, [40, 30], 'vert:share');
  await viewer.shows('#status', 'видны на всех сериях');
  // The label is still the selected one after its renaming.
  await viewer.page.keyboard.press('Delete');
  // Moving L4 to L5 shifts the whole row by one: L3, L4, L5, L2 become L4, L5, S1, L3. Deleting
  // the selected L5 leaves these three in their old order.
  expect(await names()).toEqual(['L4*', 'S1*', 'L3*']);
  // No label lies on the axial slice, so there is nothing to select and then to delete.
  await viewer.run(({ app, setActive }) => setActive(app.viewports[1]!));
  await press(viewer, 'Control', 'KeyA');
  await viewer.shows('#status', 'На этом срезе нет измерений');

  await reopen(viewer);
  expect(await names()).toEqual(['L4*', 'S1*', 'L3*']);
  const levels = await viewer.run(({ app }) =>
    app.viewports.slice(1).map((axial) => {
      const texts: string[] = [];
      // The level is painted on the canvas and cannot be read from the page, so fillText is
      // replaced by a recorder before the viewport is drawn again.
      axial.ctx.fillText = (text) => void texts.push(text);
      axial.draw();
      return texts.includes('L4–S1');
    }),
  );
  // With L5 deleted, the axial slice lies between L4 and S1. The repositioned series has another
  // frame of reference, so even shared labels give it no level.
  expect(levels).toEqual([true, false]);
  await pickInMenu(viewer, 0, [40, 15], 'vert:all');
  await viewer.shows('#status', 'Метки позвонков убраны');
  expect(await names()).toEqual([]);
});

test('a region is mirrored, copied to the same place of the body, and shared between perfusion maps', async () => {
  const viewer = await newViewer({
    series: [
      { ...GRID, description: 'fine', phantom: gradient('col', 100) },
      {
        rows: 32,
        cols: 32,
        spacing: 2,
        thickness: 4,
        slices: 9,
        centre: [0, 0, 8],
        description: 'coarse',
        phantom: 50,
      },
    ],
  });
  const listOf = (viewport: number) =>
    viewer.run(
      ({ app, measureList }, i) =>
        measureList(app.viewports[i]!).map(({ type, slice, pts }) => [type, slice, ...pts.flat()]),
      viewport,
    );
  await viewer.showAllSeries();
  await viewer.run(({ app, commit }) =>
    commit(app.active!, {
      type: 'rect',
      slice: 6,
      pts: [
        [8, 8],
        [16, 20],
      ],
    }),
  );
  await press(viewer, 'Control', 'KeyC');
  await press(viewer, 'Control', 'KeyV');
  await viewer.shows('#status', 'Эти измерения уже есть в этом окне');
  await pickInMenu(viewer, 1, [25, 25], 'mpaste');
  await viewer.shows('#status', 'Вставлено измерений: 1');
  // Pixels of 2 mm instead of 1 mm halve the coordinates: 8, 8, 16, 20 become 4, 4, 8, 10. The
  // slice changes from 6 to 2 because the coarse series has thicker slices and another centre.
  expect(await listOf(1)).toEqual([['rect', 2, 4, 4, 8, 10]]);

  await viewer.run(({ app }) => Object.assign(app, { view: 'full' }).view);
  await pickInMenu(viewer, 0, [12, 14], 'mirror:hit');
  await viewer.shows('#status', 'Ось симметрии не зафиксирована');
  // Mirroring about the middle of 64 columns turns x into 64 - x, so 8 and 16 become 56 and 48,
  // while the rows and the slice stay. The new mark is the last in the list.
  expect((await listOf(0)).at(-1)).toEqual(['rect', 6, 56, 8, 48, 20]);
  await viewer.shows(rowsOf(0), 'Отношение к исходной: 1,36');
  await viewer.run(({ app, mirrorMode }) => mirrorMode(app.active!));
  // Locking is then the only change left to save.
  await viewer.run(({ Notes }) => Notes.flush());
  await viewer.run(({ app, viewportMenu, onViewportMenu }) => {
    viewportMenu(app.active!, null, [0, 0]);
    for (const id of ['mirror:lock', 'mirror:all']) onViewportMenu(app.active!, id, null);
  });
  const [before, after] = await reopen(viewer);
  expect(after).toEqual(before);
  expect(
    await viewer.run(({ app, measureList }) =>
      measureList(app.active!).map((one) => (one.type === 'mirror' ? one.locked : one.type)),
    ),
  ).toEqual(['rect', true, 'rect']);

  // The second series stands in for a map of the first.
  const counts = await viewer.run(({ app, measureList, viewportMenu, onViewportMenu }) => {
    const [source, map] = app.viewports;
    map!.series!.perfSource = source!.series!;
    return ['roishare:0', 'roishare:1'].map((id) => {
      viewportMenu(map!, null, [0, 0]);
      onViewportMenu(map!, id, null);
      return [measureList(source!).length, measureList(map!).length, localStorage.osr_perf_roi_share];
    });
  });
  // The source has three marks and the map one of its own. With 0 the map lists 3 + 1 = 4 and the
  // source its own three; with 1 both list four.
  expect(counts).toEqual([
    [3, 4, '0'],
    [4, 4, '1'],
  ]);
  await viewer.run(({ app, setActive }) => setActive(app.viewports[0]!));
  await press(viewer, 'Control', 'KeyA');
  await viewer.page.keyboard.press('Delete');
  await viewer.shows('#status', 'Убрано: 2');
});

test('a mark is pasted onto the other radiograph of its series', async () => {
  const viewer = await newViewer({ series: [{ modality: 'DX', slices: 2 }] });
  await viewer.measure(20, 30);
  await press(viewer, 'Control', 'KeyC');
  await press(viewer, 'Control', 'KeyV');
  await viewer.shows('#status', 'Эти измерения уже есть в этом окне');
  await viewer.run(({ app, setActive }) => setActive(app.viewports[1]!));
  await press(viewer, 'Control', 'KeyV');
  await viewer.shows('#status', 'Вставлено измерений: 1 · вставлено на то же место снимка');
  // Pasting copies the mark, so the first radiograph keeps its own.
  expect(await viewer.run(({ app, measuresHere }) => app.viewports.map((one) => measuresHere(one).length))).toEqual([
    1, 1,
  ]);
});
