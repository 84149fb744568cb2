/*
 * Runs the vessel mode of the program in a real window on computed studies: a narrowed tube with a
 * vein beside it, the same tube with clot, a sac with clot, and a heart. Clicks are given in
 * patient millimetres and turned into image points, and results are read back from the panel, the
 * status line, the report and the files on disk. Work goes through `enter`, then `trace`, then
 * levels on the straightened vessel, as a level can be found only once a line exists. The last two
 * tests also use a model pack whose helper is held back by a file named `hold`.
 */
import { createHash } from 'node:crypto';
import { readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import type { Vessels as VesselMode } from '../../src/analysis/vessels/vessels.ts';
import { testFolder } from '../programRig.ts';
import type { SeriesDescription } from '../studies/study.ts';
import { writeVesselPack } from '../studies/vesselPack.ts';
import { heart, narrowedTube, sacWithClot } from '../studies/vessels.ts';
import { type Field, within } from '../studies/volumes.ts';
import { startViewer, type ViewerPage, viewerPage } from './viewerPage.ts';

/**
 * Indices into `app.viewports` as vessel mode lays them out, which `viewer.click` and
 * `viewer.drag` take as their first argument. A change of that layout must be followed here, or
 * the clicks land in another view.
 */
const [STRAIGHTENED, SECTION, CORONAL] = [0, 2, 5];

/**
 * Densities are rounded to whole numbers before they go into the series. `size` is spread last, so
 * a field given there would win over the modality or the phantom.
 */
const ct = (field: Field, size: Partial<SeriesDescription>): SeriesDescription => ({
  modality: 'CT',
  phantom: ({ x, y, z }) => Math.round(field(x, y, z)),
  ...size,
});

/**
 * Odd counts put a voxel right at the origin: column 50 of 101 and slice 70 of 141 lie at x = 0
 * and z = 0. At 0.5 mm the volume reaches 25 mm to either side and 35 mm up and down.
 */
const TUBES_SIZE = { slices: 141, rows: 65, cols: 101, spacing: 0.5, thickness: 0.5 };
const tubes: Field = (x, y, z) => narrowedTube()(x, y, z) + 110 * within(Math.hypot(x - 18, y), 4);
/** The narrowed tube, and a vein 18 mm to the left of it. */
const TUBES = ct(tubes, TUBES_SIZE);
/** The same with 6 mm of clot below the narrowing. */
const CLOTTED = ct((x, y, z) => (x < 8 && Math.abs(z + 15) < 3 ? 45 : tubes(x, y, z)), TUBES_SIZE);
/**
 * From millimetres in the patient to a point of the coronal image, at two pixels per millimetre.
 * The half aims at the middle of a pixel, and z is subtracted because rows run downwards: x = 18,
 * z = 20 gives [86.5, 30.5]. It holds for `TUBES_SIZE` only; the sac has other spacing and is
 * clicked by plain numbers.
 */
const inCoronal = (x: number, z: number) => [50.5 + 2 * x, 70.5 - 2 * z] as const;

/**
 * Presses the first button in the panel that carries this action. With several vessels listed that
 * matters: `show`, `check` and `remove` go to the topmost one that offers them.
 */
async function press(viewer: ViewerPage, action: string): Promise<void> {
  const css = `#vpanel [data-action="${action}"]`;
  // Out from under the progress display in the window's corner.
  await viewer.page.$eval(css, (button) => button.scrollIntoView({ block: 'center' }));
  // The locator waits until the button is visible, enabled and at rest, so a button that the panel
  // is just redrawing is not missed. `$eval` before it does not wait and fails at once when the
  // button is absent.
  await viewer.page.locator(css).click();
}

/**
 * Waits for a part of the status line, not the whole of it. A message left over from an earlier
 * step satisfies it too, so steps that repeat a message need a further sign that they are done.
 */
const told = (viewer: ViewerPage, text: string) => viewer.shows('#status', text);
const panelText = (viewer: ViewerPage, css: string) => viewer.page.$eval(`#vpanel ${css}`, (one) => one.textContent);
/**
 * Reads the live values of the inputs, in the order of the list, so both names and order are
 * compared.
 */
const names = (viewer: ViewerPage) => viewer.page.$$eval('.vp-vessel input', (all) => all.map(({ value }) => value));
const outlined = (viewer: ViewerPage) =>
  viewer.until(({ Vessels }) => {
    // Gives the number of outlined sections, which is falsy while there are none, so `until` goes
    // on waiting. A vessel without a line therefore never passes. While no vessel is current the
    // access throws, and the wait retries that as well.
    const { outlining, state } = Vessels as typeof VesselMode;
    return !outlining && !state.loading && state.vessels[state.cur]!.Q.length;
  });

async function enter(viewer: ViewerPage, greeting: string): Promise<void> {
  // Beside the panel the default window leaves six viewports no room.
  await viewer.page.setViewport({ width: 1280, height: 900 });
  // The function is sent to the page as text, so `enter` can use only what the page offers. It
  // starts the mode on the first study, and the greeting then tells whether saved work was found:
  // a plain prompt or a message about restored lines.
  await viewer.run(({ app, startProgram }) => startProgram({ mode: 'vessels' }, app.studies[0]!, undefined));
  await told(viewer, greeting);
  await viewer.settled();
}

/**
 * Waits until the panel is gone from the page. The tests rely on that before they plant a saved
 * record or enter again.
 */
async function leave(viewer: ViewerPage): Promise<void> {
  await viewer.page.click('#modebar .mode-exit');
  await viewer.until(() => !document.getElementById('vpanel'));
}

/**
 * Draws the line from one click at z = 20, above the narrowing and the clot. x picks the vessel: 0
 * is the tube, 18 the vein. Measuring needs the outline as well as the line, hence the second
 * wait.
 */
async function trace(viewer: ViewerPage, x: number): Promise<void> {
  await viewer.click(CORONAL, inCoronal(x, 20));
  await told(viewer, 'Кривая проведена по сосуду');
  await outlined(viewer);
}

/** On the straightened vessel, at these heights in the patient. */
async function clickLevels(viewer: ViewerPage, ...levels: number[]): Promise<void> {
  // One click after another, since the order of the levels has a meaning: the first is the
  // upstream reference of a stenosis or the first end of a cut.
  for (const z of levels) {
    const point = await viewer.run(({ Cpr }, level): [number, number] => {
      // A row of the straightened image is a sample of the centre line, so the row sought is the
      // index of the sample whose z is nearest to the level. The column is the middle of the
      // image, where the vessel runs. If two samples are equally near, the first one is taken.
      const away = Cpr.sec!.sec!.C.map((sample) => Math.abs(sample[2] - level));
      return [Cpr.vp!.image!.cols / 2, away.indexOf(Math.min(...away))];
    }, z);
    await viewer.click(STRAIGHTENED, point);
  }
}

/** On the cross-section, so many millimetres right of its middle. */
const inSection = (viewer: ViewerPage, mm: number) =>
  viewer.run(({ Cpr }, right): [number, number] => {
    // Millimetres are divided by the column spacing: at 0.25 mm a pixel, 5 mm would be 20 columns
    // right of the middle. The row is also `cols / 2`, which is the middle only because the
    // section is square.
    const { cols, colSpacing } = Cpr.sec!.image!;
    return [cols / 2 + right / colSpacing, cols / 2];
  }, mm);

// Follows one vessel through a whole visit: measuring, correcting, leaving, coming back, comparing
// with an earlier study and reporting. The steps build on each other, so the texts kept in
// `before` hold the results of those above them.
test('a stenosis is measured, a contour corrected, and all of it comes back and reaches the report', async () => {
  const viewer = await startViewer({ series: [TUBES] });
  await enter(viewer, 'Сосуды: нажмите «Найти сосуды»');
  // No model pack is set up in this test, so the search can only say that the model is not
  // installed. Tracing by hand must work all the same.
  await press(viewer, 'find');
  await told(viewer, 'Модель поиска сосудов не установлена');
  await trace(viewer, 0);

  // The key starts the same stenosis measurement that the button does in a later test. It asks for
  // the level before the narrowing first, hence 22 and then -22. The pattern takes 45 to 55 %,
  // which leaves room for the voxel grid.
  await viewer.page.keyboard.press('Digit4');
  await told(viewer, 'сначала до сужения по току крови');
  await clickLevels(viewer, 22, -22);
  expect(await panelText(viewer, '.vp-measure')).toMatch(/(4[5-9]|5[0-5])% · опора с обеих сторон/);
  // The tube is straight, so the directions at 25 and -25 are parallel and the angle between them
  // is 0°.
  await press(viewer, 'angle');
  await clickLevels(viewer, 25, -25);
  await told(viewer, 'на двух уровнях: 0°');
  await press(viewer, 'keep');
  // Both ends of the part to keep fall on one level, which would leave nothing of the line, so the
  // tool refuses and asks for two different ones.
  await clickLevels(viewer, 10, 10);
  await told(viewer, 'нужны два разных уровня');
  await press(viewer, 'keep');
  // One end is set and the other still awaited when Escape comes. Were the tool still pending, the
  // next click on the vessel would cut the line instead of choosing a section.
  await clickLevels(viewer, 10);
  await viewer.page.keyboard.press('Escape');
  expect(await viewer.run(({ Vessels }) => (Vessels as typeof VesselMode).pending)).toBe(false);

  // Chooses the section at z = 15 first, because the wall is marked on the section in view: two
  // clicks 5 mm to either side of its middle.
  await clickLevels(viewer, 15);
  await press(viewer, 'wall');
  for (const mm of [-5, 5]) await viewer.click(SECTION, await inSection(viewer, mm));
  await told(viewer, 'По наружной стенке: ');
  // Takes the edge of the lumen at 4 mm and pulls it out to 6 mm. The opposite edge stays about 4
  // mm from the middle, so the largest diameter becomes about 10 mm, and the pattern below takes
  // 9.7 to 10.3.
  await viewer.drag(SECTION, [await inSection(viewer, 4), await inSection(viewer, 6)]);
  await told(viewer, 'Контур поправлен только на этом сечении');
  const shown = async () => [await panelText(viewer, '.vp-section'), await panelText(viewer, '.vp-measures')];
  const before = await shown();
  expect(before[0]).toMatch(/Dmax(9,[7-9]|10,[0-3]) мм.*Контур поправлен вручную/);
  // A stray click in a plane must not take all that away.
  await viewer.click(CORONAL, inCoronal(-15, 0));
  await viewer.shows('body', 'Провести линию заново');
  await viewer.page.keyboard.press('Escape');

  await leave(viewer);
  // Plants the result of an earlier study of the same patient. This happens while the mode is
  // closed, so that the panel finds the record when it opens. The date 20220131 comes back as
  // 31.01.2022 and the value 6 as «6,0 мм».
  await viewer.run(({ app }) => {
    const meta = { patient: `P1|${app.images[0]!.patientName}`, study: '1.2.3', date: '20220131' };
    const vessels = [{ name: 'Сосуд 1', measures: [{ kind: 'wall', value: 6, unit: 'мм' }] }];
    return api.vessels.save('earlier', { meta, vessels } as never);
  });
  await enter(viewer, 'Сосуды восстановлены: линии, правки и измерения');
  await outlined(viewer);
  // The section in view has to be chosen again after the return, and only then can its text be
  // compared with the one noted before.
  await clickLevels(viewer, 15);
  expect(await shown()).toEqual(before);
  // Both are called «Сосуд 1», which says nothing until the doctor tells that they are the same.
  await viewer.shows('.vp-compare', 'Сравнить с прошлымИсследование от 31.01.2022');
  expect(await panelText(viewer, '.vp-compare')).not.toContain('было');
  await viewer.page.select('.vp-compare select', 'Сосуд 1');
  await viewer.shows('.vp-compare', 'Сосуд 1 · По стенке: было 6,0 мм');

  const picture = join(testFolder(), 'vessel.png');
  // The system's save dialog cannot be worked from here, so its answer is given beforehand.
  vi.spyOn(viewer.program.platform.dialogs, 'saveFile').mockResolvedValue(picture);
  await press(viewer, 'picture');
  await told(viewer, 'Снимок сохранён');
  const width = await viewer.run(({ app }) =>
    app.viewports.slice(0, 3).reduce((sum, one) => sum + one.canvas.width, 0),
  );
  // In a PNG file the width stands at byte 16, high byte first: 8 bytes of signature, then 4 of
  // length and 4 of chunk type. The picture holds the first three viewports side by side, so its
  // width is the sum of theirs.
  expect(readFileSync(picture).readUInt32BE(16)).toBe(width);

  await viewer.run(({ Report }) => Report.toggle(true));
  await press(viewer, 'copy');
  await told(viewer, 'Результаты добавлены в описание');
  // The `s` flag lets the dots run across line ends, so the pattern also fixes the order: vessel,
  // stenosis, section, comparison.
  expect(await viewer.run(({ Report }) => Report.text())).toMatch(
    /Анализ сосуда «Сосуд 1».*Стеноз: самый узкий.*Сечение на.*Сравнение с/s,
  );
  // Renaming must reach the text already in the report, with no second press of the copy button.
  await viewer.page.locator('.vp-vessel input').fill('ОСА справа');
  await viewer.page.keyboard.press('Enter');
  await viewer.until(({ Report }) => Report.text().includes('Анализ сосуда «ОСА справа»'));
});

test('each vessel keeps its own line, measures and stent points, and what is removed stays removed', async () => {
  const viewer = await startViewer({ series: [CLOTTED] });
  const folder = join(viewer.program.platform.paths.userData, 'vessels-results');
  await enter(viewer, 'Сосуды: нажмите');
  await trace(viewer, 0);
  await viewer.page.select('#vpanel select', 'Брюшная аорта: стент');
  await viewer.page.click('#vpanel summary');
  // The renal point lies above and the bifurcation below, so the length between them runs along
  // the line from 25 down to -25.
  for (const [point, z] of [['renal', 25] as const, ['bif', -25] as const]) {
    await press(viewer, `evar-${point}`);
    await clickLevels(viewer, z);
  }
  await viewer.shows('.vp-measures', 'от нижней почечной до бифуркации');
  // Counts the stent points that the panel shows as set for the current vessel, by their pressed
  // buttons.
  const setPoints = () => viewer.page.$$eval('[data-action^="evar"][aria-pressed="true"]', (all) => all.length);

  await press(viewer, 'add');
  await trace(viewer, 18);
  expect([await setPoints(), await panelText(viewer, '.vp-measures')]).toEqual([
    0,
    expect.stringContaining('Пока нет'),
  ]);
  // Goes back to the first vessel in the list. Its two points and its measures must be as they
  // were before the vein was added.
  await press(viewer, 'show');
  await outlined(viewer);
  expect([await setPoints(), await panelText(viewer, '.vp-measures')]).toEqual([2, expect.stringContaining('Стент')]);
  await press(viewer, 'keep');
  // Keeps the line from 25 down to -10. The bifurcation at -25 is cut off with the rest, and the
  // clot, which begins at -12, now lies beyond the end.
  await clickLevels(viewer, 25, -10);
  // Only the renal artery still lies on the line.
  await vi.waitFor(async () => expect(await setPoints()).toBe(1));

  await press(viewer, 'bridge');
  // The clot fills -18 to -12, so a click at -20 is back in open lumen, and the bridge joins it to
  // the end of the line.
  await viewer.click(CORONAL, inCoronal(0, -20));
  // The click lies 2 mm beyond the clot.
  await told(viewer, 'Участок через окклюзию: 0,5 см');
  // Shift has to be down during the click: it makes the click lengthen the line to -31 instead of
  // asking whether to draw it anew.
  await viewer.page.keyboard.down('Shift');
  await viewer.click(CORONAL, inCoronal(0, -31));
  await viewer.page.keyboard.up('Shift');
  await told(viewer, 'Осевая линия продлена');
  // The longer line is awaited first, since the outline of the shorter one could already satisfy
  // `outlined`.
  await viewer.until(({ Cpr }) => Cpr.sec!.sec!.length > 52);
  await outlined(viewer);
  // -15 is the middle of the clot, where there is no lumen to outline. The quick measurement at
  // the same level must call it an occlusion of 100 % and not fail for want of a contour.
  await clickLevels(viewer, -15);
  await viewer.shows('.vp-section', 'Просвет здесь не обведён');
  await press(viewer, 'quick');
  await clickLevels(viewer, -15);
  await viewer.shows('.vp-measures', '100% · окклюзия');
  await press(viewer, 'drop');
  // A click beside the vessel must not take the bridge away.
  await viewer.click(CORONAL, inCoronal(-15, 0));
  await viewer.shows('body', 'Провести линию заново');
  await viewer.page.keyboard.press('Escape');

  // Saving follows a change after a while, so the file is waited for.
  await vi.waitFor(() => expect(readdirSync(folder)).toHaveLength(1));
  await press(viewer, 'add');
  // Each press removes the topmost vessel, so the two traced ones go and the new empty one stays.
  // An empty vessel is nothing to restore, which is why the next entry greets as if for the first
  // time.
  for (const _ of [1, 2]) await press(viewer, 'remove');
  expect(await names(viewer)).toEqual(['Сосуд 3']);
  await leave(viewer);
  await enter(viewer, 'Сосуды: нажмите');

  // Puts a plain file where the folder was, so that the results cannot be written. Leaving must
  // still close the mode, and the failure must be told.
  rmSync(folder, { recursive: true });
  writeFileSync(folder, '');
  await trace(viewer, 0);
  await leave(viewer);
  await told(viewer, 'Не удалось сохранить линии и измерения сосудов');
});

test('hand work outlives a slip of the mouse, and what was taken away comes back', async () => {
  const viewer = await startViewer({ series: [TUBES] });
  await enter(viewer, 'Сосуды: нажмите');
  await trace(viewer, 0);
  await press(viewer, 'stenosis');
  await clickLevels(viewer, 20, -20);
  const stenosis = () => panelText(viewer, '.vp-measures');
  // One step back with its message and a fresh outline. It suits only steps after which the
  // current vessel has a line, because `outlined` would wait in vain on an empty one.
  const undo = async () => {
    await press(viewer, 'undo');
    await told(viewer, 'Последнее изменение отменено');
    await outlined(viewer);
  };
  const before = await stenosis();
  expect(before).toMatch(/(4[5-9]|5[0-5])% · опора/);

  await clickLevels(viewer, 15);
  // Starts at the very middle of the section, where the drag takes hold of the centre line; the
  // test before pulled the contour by starting at its edge. The stenosis is worked out again on
  // the shifted line and must stay within the same range.
  await viewer.drag(SECTION, [await inSection(viewer, 0), await inSection(viewer, 1)]);
  await told(viewer, 'Осевая линия сдвинута');
  await viewer.settled();
  await outlined(viewer);
  expect(await stenosis()).toMatch(/(4[5-9]|5[0-5])% · опора/);
  await undo();
  expect(await stenosis()).toBe(before);

  // The report tells of one section by its place, not by its number.
  await clickLevels(viewer, 15);
  await viewer.run(({ Report }) => Report.toggle(true));
  await press(viewer, 'copy');
  await told(viewer, 'Результаты добавлены в описание');
  // Picks the place and the sizes out of the section's line in the report. Without the `s` flag
  // the second group ends with that line. If the line is missing this throws, which `vi.waitFor`
  // takes as a reason to try again.
  const reported = () => viewer.run(({ Report }) => /Сечение на (.*?) см: (.*)/.exec(Report.text())!.slice(1));
  const [level, sizes] = await reported();

  await press(viewer, 'keep');
  // Cutting at 0 removes the lower reference at -20, and the stenosis goes with it. The line also
  // begins elsewhere now, so the same section lies at another distance along it while its sizes
  // are unchanged.
  await clickLevels(viewer, 25, 0);
  await viewer.shows('.vp-measures', 'Пока нет');
  await vi.waitFor(async () => expect((await reported())[0]).not.toBe(level));
  expect((await reported())[1]).toBe(sizes);
  await undo();
  expect(await stenosis()).toBe(before);
  await vi.waitFor(async () => expect(await reported()).toEqual([level, sizes]));
  await viewer.run(({ Report }) => Report.toggle(false));

  // What was added since stays until its own turn.
  await press(viewer, 'drop');
  await press(viewer, 'add');
  await trace(viewer, 18);
  await press(viewer, 'remove');
  expect(await names(viewer)).toEqual(['Сосуд 2']);
  await undo();
  expect(await names(viewer)).toEqual(['Сосуд 1', 'Сосуд 2']);
  // Takes back the tracing, which leaves the second vessel empty. The `undo` helper would wait for
  // an outline that cannot come, so the button is pressed directly and the empty line awaited.
  await press(viewer, 'undo');
  await viewer.until(({ Cpr }) => !Cpr.pts.length);
  for (const _ of ['the empty vessel', 'the measure']) await undo();
  expect([await names(viewer), await stenosis()]).toEqual([['Сосуд 1'], before]);
});

test('the outer diameter of a sac with clot is measured on one section', async () => {
  const size = { slices: 41, rows: 81, spacing: 1.5, thickness: 1.5 };
  const viewer = await startViewer({ series: [ct(sacWithClot({ lumen: 20, sac: 70 }), size)] });
  await enter(viewer, 'Сосуды: нажмите');
  const presets = await viewer.run(({ app }) => app.viewports.slice(3).map(({ preset }) => preset));
  expect(presets).toEqual(['ct:angio', 'ct:angio', 'ct:angio']);
  // The middle of column 40 and of slice 20 out of 41, inside the lumen.
  await viewer.click(CORONAL, [40.5, 20.5]);
  await told(viewer, 'Кривая проведена по сосуду');
  await outlined(viewer);
  await viewer.settled();
  await press(viewer, 'wall');
  // The sac is 70 mm wide and its lumen 20, so the wall is marked at 35 mm to either side. A
  // result near 20 would mean that the lumen had been measured instead; the pattern takes 69.0 to
  // 70.9.
  for (const mm of [-35, 35]) await viewer.click(SECTION, await inSection(viewer, mm));
  await told(viewer, 'По наружной стенке: ');
  expect(await panelText(viewer, '.vp-measures')).toMatch(/По стенке(69|70),\d мм/);
});

/**
 * Skips the tests that need the model pack on Windows; the others in this file run there too.
 */
const withModel = test.skipIf(process.platform === 'win32');

withModel('the model finds the vessels, and a search whose helper dies can be repeated', async () => {
  const pack = writeVesselPack(testFolder());
  vi.stubEnv('OSTV_VESSELS_DIR', pack);
  // While this file exists the helper holds its answer back, which keeps the search running long
  // enough to be interrupted.
  writeFileSync(join(pack, 'hold'), '');
  const viewer = await startViewer({ series: [TUBES] });
  await enter(viewer, 'Сосуды: нажмите');
  await trace(viewer, 18);
  await press(viewer, 'find');
  // Progress on the panel shows that the helper is at work, so its process number can be read from
  // the pack and the process killed in the middle of the search.
  await viewer.shows('.vp-progress', 'проход 1 из 2, блок 1 из 2');
  process.kill(Number(readFileSync(join(pack, 'pid'), 'utf8')), 'SIGKILL');
  await told(viewer, 'Не удалось выполнить поиск сосудов');

  rmSync(join(pack, 'hold'));
  await press(viewer, 'find');
  await told(viewer, 'Найдено линий: 2');
  // The line traced by hand is kept and listed after what was found. Two lines were found but only
  // the aorta shows, because the vein stays in a closed group until that group is opened below.
  expect(await names(viewer)).toEqual(['Аорта', 'Сосуд 1']);
  await viewer.shows('#vpanel', 'Линии не построены: плечеголовной ствол');
  await press(viewer, 'group-vein');
  expect(await names(viewer)).toEqual(['Аорта', 'Нижняя полая вена', 'Сосуд 1']);

  // Another search takes the lines of this one, and undo brings them back with what was done on them.
  const checked = () =>
    viewer.run(({ Vessels }) => (Vessels as typeof VesselMode).state.vessels.map((vessel) => !!vessel.checked));
  await press(viewer, 'check');
  expect(await checked()).toEqual([true, false, false]);
  await press(viewer, 'find');
  await viewer.page.locator('.qz-confirm .primary').click();
  await vi.waitFor(async () => expect(await checked()).toEqual([false, false, false]));
  await press(viewer, 'undo');
  await told(viewer, 'Последнее изменение отменено');
  expect(await checked()).toEqual([true, false, false]);
  // Takes the mark off again, so that the press just before the window closes sets it anew and the
  // file can hold it only if closing saves.
  await press(viewer, 'check');

  // The window closes before the change's timer.
  const key = await viewer.run(({ Vessels }) => (Vessels as typeof VesselMode).state.saveKey);
  await press(viewer, 'check');
  viewer.window.close();
  await vi.waitUntil(() => viewer.window.destroyed);
  const name = `${createHash('sha1').update(key).digest('hex')}.json`;
  const saved = readFileSync(join(viewer.program.platform.paths.userData, 'vessels-results', name), 'utf8');
  expect(JSON.parse(saved).vessels[0]).toMatchObject({ name: 'Аорта', checked: true });
});

withModel('the ventricles get their lines and a card, while a second window has to wait', async () => {
  const pack = writeVesselPack(testFolder());
  vi.stubEnv('OSTV_VESSELS_DIR', pack);
  writeFileSync(join(pack, 'hold'), '');
  const viewer = await startViewer({ series: [ct(heart(), { slices: 44, rows: 128, spacing: 1, thickness: 1.5 })] });
  const search = (one: ViewerPage) => one.run(({ runAnalysis }) => runAnalysis('ct-rvlv'));
  await search(viewer);
  await told(viewer, 'Ищу желудочки сердца: блок 1 из 2');

  // Listens before the window is asked for, as its creation could otherwise pass unheard.
  const opened = new Promise<ViewerPage['window']>((resolve) => viewer.program.platform.on('windowCreated', resolve));
  await viewer.run(({ app }) =>
    api.viewer.open(
      app.images.map(({ filePath }) => filePath),
      { mode: 'ortho', newWindow: true },
    ),
  );
  const second = await viewerPage(viewer.program, await opened);
  await second.until(({ app }) => app.active?.series);
  // The first search is still held back, so the model is taken and the second window must be told
  // so at once instead of queueing.
  await search(second);
  await told(second, 'Модель занята другим поиском');

  rmSync(join(pack, 'hold'));
  await told(viewer, 'Линии поставлены автоматически');
  await viewer.shows('#ct-auto-card', 'ПЖ/ЛЖ1,1');
  // What the doctor corrects is what the card tells, and the line below the images no longer tells the old ratio.
  // The card can be drawn aside, to see what lies under it.
  const header = (await (await viewer.page.$('#ct-auto-card > header'))!.boundingBox())!;
  const { mouse } = viewer.page;
  await mouse.move(header.x + 10, header.y + 10);
  await mouse.down();
  // To the corner, where it covers neither line.
  await mouse.move(10, 10, { steps: 3 });
  await mouse.up();
  expect((await (await viewer.page.$('#ct-auto-card'))!.boundingBox())!.x).toBeLessThan(10);
  const ends = await viewer.run(({ app, measureList }) => measureList(app.active!)[0]!.pts);
  // Drags one end of the first line to the middle of that line. Half the length halves the ratio,
  // from about 1.1 to about 0.55, of which the text «0,5» is the beginning.
  const [from, to] = [ends[1]!, ends[0]!];
  await viewer.drag(0, [to, [(from[0] + to[0]) / 2, (from[1] + to[1]) / 2]]);
  await viewer.shows('#ct-auto-card', 'ПЖ/ЛЖ0,5');
  await expect.poll(() => viewer.run(() => document.getElementById('status')!.textContent)).toBe('');
  // Without the model this time, which would hold its answer back.
  writeFileSync(join(pack, 'hold'), '');
  const marks = () => viewer.run(({ app, measureList }) => measureList(app.active!));
  // Marks the present measurement, so that a kept one can be told from a new one: it must survive
  // a refusal and be gone after consent.
  await viewer.run(({ app, measureList }) => Object.assign(measureList(app.active!)[0]!, { earlier: true }));
  await search(viewer);
  await viewer.page.locator('.qz-confirm .cancel').click();
  expect(await marks()).toMatchObject([{ earlier: true }]);
  await search(viewer);
  await viewer.page.locator('.qz-confirm .primary').click();
  // `every` is also true for an empty list, so this passes between removal and replacement. The
  // wait after it makes sure that a new automatic measurement has come.
  await viewer.until(({ app, measureList }) => measureList(app.active!).every((one) => !('earlier' in one)));
  await vi.waitFor(async () => expect(await marks()).toMatchObject([{ type: 'rvlv', auto: true }]));
  const densities = await viewer.run(({ app, measureList }) => {
    const { pixels, cols } = app.active!.image!;
    const { pts } = measureList(app.active!)[0] as { pts: number[][] };
    const between = (p: number[], q: number[], part: number) =>
      pixels![Math.floor(p[1]! + (q[1]! - p[1]!) * part) * cols + Math.floor(p[0]! + (q[0]! - p[0]!) * part)];
    // Looks at both lines, points 0 to 1 and 2 to 3, shortly after the start, shortly before the
    // end and just past it. On a line from x = 10 to 30 these are 11.2, 28.8 and 31. The first two
    // must lie in bright blood above 250 HU and the third outside, so a line that stops short or
    // runs over is caught.
    return [0, 2].flatMap((i) => [0.06, 0.94, 1.05].map((part) => between(pts[i]!, pts[i + 1]!, part)));
  });
  expect(densities.map((hu) => hu! > 250)).toEqual([true, true, false, true, true, false]);
});
