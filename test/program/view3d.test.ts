/*
 * Works the 3D view of the program in a real window and judges it mostly by the brightness of a
 * few pixels. A bright cube in air, or a block that changes sides between phases, makes it plain
 * which pixels must be lit. `start` fixes the size of the picture, on which the drag coordinates
 * rely, and `brightness` waits for the finished picture before it reads. Other checks follow the
 * edits, marks, keys and exported files, and the way back to the slices.
 */
import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { testFolder } from '../programRig.ts';
import { block, course } from '../studies/phantoms.ts';
import type { SeriesDescription } from '../studies/study.ts';
import { colourIn, copiedBy } from './copiedPicture.ts';
import { newViewer } from './sharedViewer.ts';
import type { ViewerPage } from './viewerPage.ts';

/**
 * The bounds are inclusive, so the cube is 20 voxels of 1 mm along each edge, or 8 cm³, and air
 * surrounds it on every side. The expected volume and the triangle count below follow from this.
 */
const CT_CUBE: SeriesDescription = {
  modality: 'CT',
  slices: 40,
  rows: 64,
  cols: 64,
  spacing: 1,
  thickness: 1,
  phantom: block([22, 22, 10], [41, 41, 29], { value: 1000, background: -1024 }),
};

/** Rays are cast without a graphics card here, so the picture is kept small. */
async function start(series: SeriesDescription): Promise<ViewerPage> {
  const viewer = await newViewer({ series: [series] });
  // Wide enough for all controls.
  await viewer.page.setViewport({ width: 2560, height: 800 });
  // Drags and sample places count on these 300 by 160 pixels, whose middle is [150, 80].
  await viewer.page.addStyleTag({ content: '#view3d .v3d-stage { flex: none; width: 300px; height: 160px }' });
  return viewer;
}

async function pressWith(
  viewer: ViewerPage,
  modifier: 'Shift' | 'Control',
  key: 'KeyR' | 'KeyB' | 'KeyZ' | 'KeyC' | 'KeyO',
) {
  // The modifier is held around the key press and then let go; left down, it would change the
  // clicks and keys that follow.
  await viewer.page.keyboard.down(modifier);
  await viewer.page.keyboard.press(key);
  await viewer.page.keyboard.up(modifier);
}

const click = (viewer: ViewerPage, action: string) => viewer.page.click(`#view3d [data-action="${action}"]`);

/** The red of the sharp picture, at fractions of its width along its middle row. */
function brightness(viewer: ViewerPage, ...places: number[]): Promise<number[]> {
  return viewer.until(({ View3d }, at) => {
    const picture = document.querySelector<HTMLCanvasElement>('.v3d-picture');
    // A picture that is missing, hidden or still being refined gives null, and `until` tries
    // again. Right after a change the old picture may still count as finished, so callers poll
    // where they expect a new one.
    if (!View3d.visible || picture?.ariaBusy !== 'false') return null;
    // The picture is copied to a 2D canvas first, since a WebGL canvas has no `getImageData`.
    // Places must stay below 1, as 1 would read just past the right edge.
    const context = new OffscreenCanvas(picture.width, picture.height).getContext('2d')!;
    context.drawImage(picture, 0, 0);
    return at.map((x) => context.getImageData(x * picture.width, picture.height / 2, 1, 1).data[0]!);
  }, places) as Promise<number[]>;
}

/**
 * Points are offsets in pixels from the upper left corner of the picture. Each is reached in a
 * single move, so an outline drawn with the scissors has just these corners.
 */
async function dragOnPicture(viewer: ViewerPage, ...points: [x: number, y: number][]): Promise<void> {
  const { x, y } = (await (await viewer.page.$('.v3d-picture'))!.boundingBox())!;
  const { mouse } = viewer.page;
  await mouse.move(x + points[0]![0], y + points[0]![1]);
  await mouse.down();
  for (const point of points.slice(1)) await mouse.move(x + point[0], y + point[1]);
  await mouse.up();
}

/**
 * Looks at the very middle of the picture, where the cube is. Red above 100 counts as lit.
 */
const isLit = async (viewer: ViewerPage) => (await brightness(viewer, 0.5))[0]! > 100;

test('a cube is cut out and comes back, loses its bones, and is saved as a surface', async () => {
  const viewer = await start(CT_CUBE);
  await pressWith(viewer, 'Shift', 'KeyR');
  expect(await isLit(viewer)).toBe(true);
  const copy = await copiedBy(viewer.program, () => viewer.page.click('#snapshot-pick'));
  expect((await colourIn(viewer.page, copy, [0.5, 0.5]))[0]).toBeGreaterThan(100);

  // The slice beneath is not what the doctor sees.
  const pictures = testFolder();
  // Answers the folder dialog in advance; the export command then comes from the main process, as
  // it does from the menu.
  vi.spyOn(viewer.program.platform.dialogs, 'openFolder').mockResolvedValue(pictures);
  viewer.program.bridge.send(viewer.window, 'onMenu', 'export');
  for (const [name, value] of Object.entries({ 'exp-format': 'png', 'exp-what': 'image' }))
    await viewer.page.locator(`#export-dialog [name=${name}][value="${value}"]`).click();
  await viewer.page.click('#exp-go');
  await viewer.shows('#exp-state', 'Готово: 1 PNG');
  const written = readdirSync(pictures, { recursive: true, encoding: 'utf8' }).find((path) => path.endsWith('.png'))!;
  // The exported file must equal the copied picture byte for byte, which shows that the export too
  // took the 3D picture and not the slice.
  expect(readFileSync(join(pictures, written))).toEqual(Buffer.from(copy));
  await viewer.page.keyboard.press('Escape');

  // The air around the cube is darker than the cube on every ray.
  const mode = await viewer.run(({ View3d }) => View3d.state!.st.mode);
  await viewer.page.select('#view3d [name="mode"]', 'minip');
  // A ray through the cube also crosses air, and yet the middle must be bright, so the air may not
  // win the minimum. At 5 % of the width, beside the cube, the picture stays black.
  await expect.poll(() => isLit(viewer)).toBe(true);
  expect((await brightness(viewer, 0.05))[0]).toBe(0);
  await viewer.page.select('#view3d [name="mode"]', mode);

  await click(viewer, 'scissors');
  // Draws a square of 100 pixels around the middle, which encloses the whole cube. What is cut out
  // is 20 × 20 × 20 mm = 8000 mm³, hence 8.0 cm³.
  await dragOnPicture(viewer, [100, 30], [200, 30], [200, 130], [100, 130]);
  await click(viewer, 'cutInside');
  await viewer.shows('#status', 'Вырезано: 8,0 см³ · отменить — ');
  await expect.poll(() => isLit(viewer)).toBe(false);
  await viewer.page.keyboard.press('Escape');
  // A drag between the cut and its undo: Ctrl+Z must still bring the volume back, and the yaw is
  // checked afterwards to within 0.005.
  await dragOnPicture(viewer, [150, 80], [210, 100]);
  await pressWith(viewer, 'Control', 'KeyZ');
  await viewer.shows('#status', 'Отменено: объём целиком');
  expect(await viewer.run(({ View3d }) => View3d.state!.cam.yaw)).toBeCloseTo(-0.6);
  await expect.poll(() => isLit(viewer)).toBe(true);

  // At 1000 HU the cube counts as bone, so removing bones leaves the middle dark.
  await click(viewer, 'bones');
  await viewer.shows('#status', 'Кости убраны');
  // The edits outlast a close.
  await viewer.page.keyboard.press('Escape');
  // Waits until the slices are visible again, so that the next Shift+R opens the view anew and
  // does not act on one that is still closing.
  await viewer.until(({ View3d }) => !View3d.open3d && !document.getElementById('grid')!.hidden);
  await pressWith(viewer, 'Shift', 'KeyR');
  expect(await isLit(viewer)).toBe(false);
  // Docked beside the planes the view says so, and gives them back.
  await viewer.page.keyboard.press('Escape');
  await viewer.page.click('#btn-3d');
  await viewer.page.click('#menu [data-id="mpr3d"]');
  await viewer.shows('#status', 'Цветная плоскость в 3D');
  await viewer.shows('.v3d-edited:not([hidden])', 'Кости убраны в 3D раньше');
  await click(viewer, 'restore');
  await viewer.shows('#status', 'Объём восстановлен');
  await expect.poll(() => isLit(viewer)).toBe(true);
  expect(await viewer.run(() => !!document.querySelector('.v3d-edited:not([hidden])'))).toBe(false);
  await pressWith(viewer, 'Shift', 'KeyR');

  const folder = testFolder();
  const saveFile = vi.spyOn(viewer.program.platform.dialogs, 'saveFile');
  // Presses cancel while the dialog is still open and only then names a file. The export must heed
  // that: one dialog was shown, and the folder stays empty.
  saveFile.mockImplementationOnce(async () => {
    await click(viewer, 'cancelStl');
    return join(folder, 'cancelled.stl');
  });
  await viewer.shows('#view3d', '205 HU');
  await click(viewer, 'stl');
  await viewer.shows('#status', 'Экспорт STL отменён');
  expect([saveFile.mock.calls.length, readdirSync(folder)]).toEqual([1, []]);
  saveFile.mockResolvedValueOnce(join(folder, 'cube.stl'));
  await click(viewer, 'stl');
  await viewer.shows('#status', 'STL сохранён');
  const file = readFileSync(join(folder, 'cube.stl'));
  // A binary STL has an 80-byte header, the number of triangles in 4 bytes and 50 bytes for each
  // triangle. The surface has 6 faces of 20 × 20 voxel squares with 2 triangles each: 6 × 400 × 2
  // = 4800.
  expect([file.readUInt32LE(80), file.length]).toEqual([4800, 84 + 50 * 4800]);

  // Gives the view one vessel point at x = 8 with radius 3, which leaves out everything below x =
  // 5. Once only the vessels are shown, the middle of the picture goes dark.
  await viewer.run(({ View3d }) => View3d.setVessel({ lines: [], tube: [{ p: [8, 0, 0], r: 3 }] }));
  await click(viewer, 'tube');
  await viewer.shows('#status', 'Показаны только проведённые сосуды');
  await expect.poll(() => viewer.run(({ View3d }) => View3d.state!.st.preset)).toBe('ct_angio');
  await expect.poll(() => isLit(viewer)).toBe(false);

  await viewer.run(({ clearStudy }) => clearStudy(''));
  // Clearing the study must also let go of the volume, not just hide the view.
  await viewer.until(({ View3d }) => !View3d.visible && View3d.state!.vol === null);
});

test.each(['coronal', 'slab:avg'])('beside 3D the menu entry "%s" leads back to the slices', async (entry) => {
  const viewer = await start(CT_CUBE);
  await pressWith(viewer, 'Shift', 'KeyR');
  expect(await isLit(viewer)).toBe(true);
  await viewer.page.click('#btn-3d');
  await viewer.page.click(`#menu [data-id="${entry}"]`);
  // Either sign of having arrived is accepted, a coronal plane or an averaged slab, because both
  // entries share this wait. The size shows that the viewport is laid out again and not merely
  // unhidden.
  await viewer.until(
    ({ View3d, app: { active } }) =>
      !View3d.open3d && active!.size[0] && (active!.orientation === 'coronal' || active!.slab.mode === 'avg'),
  );
});

test('keys copy what 3D shows and lead to other views of the volume, and leave its hidden slices alone', async () => {
  const viewer = await start(CT_CUBE);
  const { keyboard } = viewer.page;
  await pressWith(viewer, 'Shift', 'KeyR');
  expect(await isLit(viewer)).toBe(true);
  const hidden = () => viewer.run(({ app: { active } }) => [active!.index, active!.view.invert]);
  const before = await hidden();
  for (const key of ['ArrowDown', 'KeyI'] as const) await keyboard.press(key);
  expect(await hidden()).toEqual(before);
  const copy = await copiedBy(viewer.program, () => pressWith(viewer, 'Control', 'KeyC'));
  expect((await colourIn(viewer.page, copy, [0.5, 0.5]))[0]).toBeGreaterThan(100);
  await pressWith(viewer, 'Shift', 'KeyB');
  await viewer.until(({ View3d }) => View3d.open3d && View3d.state!.st.mode === 'mip');
  await pressWith(viewer, 'Shift', 'KeyO');
  await viewer.until(({ View3d, app }) => !View3d.open3d && app.ortho);
});

test('a MIP has the left of the patient on the right, steps through phases and outlives a reset of the driver', async () => {
  // A bright block between two columns, the same in every slice row: columns 20 to 31 are on the
  // patient's left and 0 to 11 on the right.
  const lit = (from: number, to: number) => block([from, 0], [to, 31], { value: 900, background: 10 });
  const viewer = await start({
    description: 'TRICKS',
    slices: 16,
    rows: 32,
    cols: 32,
    spacing: 1,
    thickness: 1,
    phases: 3,
    tags: { WindowCenter: 450, WindowWidth: 900 },
    phantom: course(lit(20, 31), lit(0, 11), 10),
  });
  // The two places lie equally far from the middle, 54 pixels to either side in a picture 300
  // wide, so each falls on one of the two blocks.
  const sides = async () => (await brightness(viewer, 0.32, 0.68)).map((red) => red > 100);
  await viewer.run(({ app, startProgram }) => startProgram({ mode: 'mip' }, app.studies[0]!, undefined));
  await viewer.shows('#view3d', '1 / 3');
  await viewer.run(({ View3d }) => {
    View3d.state!.st.win.mip = [0.2, 0.8];
  });
  await click(viewer, 'front');
  // Seen from the front, the patient's left is on the right of the picture, as the letter L there
  // confirms. The first phase has its block on that side.
  expect(await sides()).toEqual([false, true]);
  await viewer.shows('.v3d-right', 'L');
  const slice = await viewer.run(({ app }) => app.active!.index);
  // Two keys but one step: the phase goes from 1 to 2, and the hidden slice keeps its number.
  await viewer.page.keyboard.press('ArrowDown');
  await viewer.page.keyboard.press('ArrowRight');
  await viewer.shows('#view3d', '2 / 3');
  await expect.poll(() => sides()).toEqual([true, false]);
  expect(await viewer.run(({ app }) => app.active!.index)).toBe(slice);

  await viewer.run(() => {
    const picture = document.querySelector<HTMLCanvasElement>('.v3d-picture')!;
    // A canvas keeps one context, so this gets the one the view draws with. The listener is in
    // place before the context is lost, and the timer lets the view's own handlers finish before
    // the context is restored.
    const driver = picture.getContext('webgl2')!.getExtension('WEBGL_lose_context')!;
    picture.addEventListener('webglcontextlost', () => setTimeout(() => driver.restoreContext()));
    driver.loseContext();
  });
  await viewer.shows('#status', '3D в облегчённом режиме');
  // The lighter mode must still show the second phase, with the block on the other side.
  await expect.poll(() => sides()).toEqual([true, false]);
});

test('MPR + 3D names the plane in work and keeps marks, whose pins lead to their slices', async () => {
  const viewer = await start(CT_CUBE);
  const enter = async () => {
    await viewer.page.click('#btn-3d');
    await viewer.page.click('#menu [data-id="mpr3d"]');
    await viewer.shows('#status', 'Цветная плоскость в 3D');
  };
  const slices = () => viewer.run(({ app }) => app.mpr3d!.views.map(({ index }) => index));
  await enter();
  await viewer.shows('.v3d-plane', 'Аксиальная');
  await expect.poll(() => isLit(viewer)).toBe(true);
  // With planes beside the 3D view the snapshot button only starts a choice, so a click on the
  // wanted picture has to follow.
  const copy = await copiedBy(viewer.program, async () => {
    await viewer.page.click('#snapshot-pick');
    await viewer.page.click('.v3d-picture');
  });
  expect((await colourIn(viewer.page, copy, [0.5, 0.5]))[0]).toBeGreaterThan(100);

  await click(viewer, 'addMark');
  // A click in viewport 2 sets the mark and makes that plane the one in work, so the caption
  // changes from axial to coronal. The slices of all the planes at this moment are kept for the
  // pin.
  await viewer.click(2, [10.5, 8.5]);
  await viewer.shows('.v3d-pin', 'Метка 1');
  await viewer.shows('.v3d-plane', 'Корональная');
  const atMark = await slices();
  await viewer.page.click('.v3d-marks summary');
  // The triple click selects the old name, so that typing replaces it, and the line end presses
  // Enter.
  await viewer.page.click('.v3d-marks input', { count: 3 });
  await viewer.page.keyboard.type(' Узел \n');
  await viewer.shows('.v3d-pin', 'Узел');

  await viewer.run(({ exitTo2D }) => exitTo2D());
  await viewer.until(({ app, View3d }) => !View3d.visible && !app.mpr3d && app.layout === '1x1');
  await enter();
  await viewer.shows('.v3d-pin', 'Узел');
  // The planes must stand elsewhere after the return, otherwise the click on the pin would prove
  // nothing.
  expect(await slices()).not.toEqual(atMark);
  await viewer.page.click('.v3d-pin');
  await vi.waitFor(async () => expect(await slices()).toEqual(atMark));

  await pressWith(viewer, 'Shift', 'KeyB');
  // The full MIP takes over from the planes, and the pins go with them.
  await viewer.until(({ app, View3d }) => View3d.open3d && !app.mpr3d && !document.querySelector('.v3d-pin'));
});
