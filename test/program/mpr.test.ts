/*
 * Exercises the reformatted planes (MPR) of a viewer: entering the mode, sliding and turning its
 * planes, leaving it, and keeping key images of turned planes. The volume is a small cube; a
 * series of two slices stands beside it as one that offers no such planes. The mode is entered by
 * key and the planes are turned with the mouse, while the outcome is read from the app's state, so
 * that a whole grid can be compared before and after. The planes meet in one crossing, given in
 * millimetres.
 */
import { expect, test } from 'vitest';
import { block } from '../studies/phantoms.ts';
import type { SeriesDescription } from '../studies/study.ts';
import { newViewer } from './sharedViewer.ts';
import type { ViewerPage } from './viewerPage.ts';

/**
 * Spacing and thickness are both 1 mm, so pixels, slices and millimetres count alike in the three
 * directions.
 */
const CUBE: SeriesDescription = {
  modality: 'CT',
  description: 'cube',
  slices: 40,
  rows: 64,
  cols: 64,
  spacing: 1,
  thickness: 1,
  phantom: block([22, 22, 10], [41, 41, 29], { value: 1000, background: -1000 }),
};
const FLAT: SeriesDescription = { modality: 'CT', description: 'flat', slices: 2 };

const grid = (viewer: ViewerPage) =>
  viewer.run(({ app }) => ({
    layout: app.layout,
    tool: app.tools.left,
    active: app.viewports.indexOf(app.active!),
    views: app.viewports.map(({ series, orientation, index }) => [series?.uid, orientation, index]),
  }));

/**
 * Adding 0 turns a rounded -0 into 0, because toEqual holds the two for different.
 */
const crossing = (viewer: ViewerPage) => viewer.run(({ app }) => app.orthoCenter!.map((mm) => Math.round(mm) + 0));

async function enterOrtho(viewer: ViewerPage): Promise<void> {
  // Shift is held just for this key and let go again, or the clicks and drags that follow would
  // carry it.
  await viewer.page.keyboard.down('Shift');
  await viewer.page.keyboard.press('KeyO');
  await viewer.page.keyboard.up('Shift');
  await viewer.shows('#status', 'MPR: тяните линию');
  await viewer.settled();
}

/** Drags a handle of the axial viewport about the crossing. */
async function turn(viewer: ViewerPage, degrees: number): Promise<void> {
  // Handle and crossing are given relative to the canvas, but the mouse needs page coordinates, so
  // the corner of the canvas is added to both.
  const { x, y, cx, cy } = await viewer.run(({ app }) => {
    const { oblHandles, canvas } = app.viewports[0]!;
    const { left, top } = canvas.getBoundingClientRect();
    const { x, y, cx, cy } = oblHandles[0]!;
    return { x: x + left, y: y + top, cx: cx + left, cy: cy + top };
  });
  // The handle moves about the crossing at an unchanged distance. With y pointing down, a positive
  // angle goes clockwise: a handle 100 pixels to the right, turned by 30°, ends about 87 to the
  // right and 50 below.
  const angle = Math.atan2(y - cy, x - cx) + (degrees * Math.PI) / 180;
  const reach = Math.hypot(x - cx, y - cy);
  await viewer.page.mouse.move(x, y);
  await viewer.page.mouse.down();
  await viewer.page.mouse.move(cx + reach * Math.cos(angle), cy + reach * Math.sin(angle), { steps: 4 });
  await viewer.page.mouse.up();
  await viewer.settled();
}

test('the orthogonal MPR slides and turns its planes through one crossing, and gives the grid back', async () => {
  const viewer = await newViewer({ series: [FLAT, CUBE] });
  await viewer.showAllSeries();
  await viewer.run(({ app, setActive }) => {
    // The second viewport, a moved slice and the pan tool differ from what the mode sets up, so
    // the last comparison shows that leaving it restores all three.
    setActive(app.viewports[1]!);
    app.active!.step(-13);
    app.tools.left = 'pan';
  });
  const before = await grid(viewer);

  await enterOrtho(viewer);
  const straight = await grid(viewer);
  expect(straight).toMatchObject({ layout: '1x3', tool: 'cross', active: 0 });
  expect(straight.views.map(([, plane]) => plane)).toEqual(['native', 'coronal', 'sagittal']);

  // The axial line in the coronal viewport, 6 mm up: only the axial plane moves.
  const [x, y, z] = await crossing(viewer);
  // The drag also goes 6 to the right. Along a level line that must have no effect, so x and y of
  // the crossing stay.
  await viewer.drag(1, [
    [4, 19.5],
    [10, 13.5],
  ]);
  expect((await grid(viewer)).views.map(([, , index]) => index)).toEqual([
    26,
    straight.views[1]![2],
    straight.views[2]![2],
  ]);
  expect((await crossing(viewer)).slice(0, 2)).toEqual([x, y]);
  // A bound of 4 for a drag of 6 leaves room for the rounding of the crossing.
  expect((await crossing(viewer))[2]! - z!).toBeGreaterThan(4);

  // A scrolled plane stays where it is when it is turned next.
  await viewer.run(({ app }) => app.viewports[1]!.step(5));
  await viewer.settled();
  const scrolled = await crossing(viewer);
  expect(Math.abs(scrolled[1]! - y!)).toBeGreaterThan(3);
  await turn(viewer, 30);
  // Turning in the axial viewport tilts the two other planes; the axial one stays straight.
  expect(
    await viewer.run(({ app }) => app.viewports.map(({ head }) => head.textContent!.includes('MPR косая'))),
  ).toEqual([false, true, true]);
  const turned = await viewer.run(({ app }) => {
    const { obl, stack, index } = app.viewports[1]!;
    // The distance between plane and crossing along the normal n, in millimetres. Divided by the
    // step between slices it may be half a slice at most: the slice shown is the one nearest to
    // the crossing.
    const away = obl!.n.reduce((sum, n, i) => sum + n * (stack!.positionOf(index)![i]! - app.orthoCenter![i]!), 0);
    // The angle of u in the x-y plane is the turn of the plane, in degrees.
    return { degrees: (Math.atan2(obl!.u[1], obl!.u[0]) * 180) / Math.PI, away: away / stack!.step! };
  });
  expect(Math.abs(turned.degrees - 30)).toBeLessThan(1);
  expect(Math.abs(turned.away)).toBeLessThanOrEqual(0.5);
  expect(await crossing(viewer)).toEqual(scrolled);

  await viewer.click(0, [5, 5], { button: 'right' });
  await viewer.page.locator('.menu-item[data-id="orthoReset"]').click();
  await viewer.until(({ app }) => app.ortho && app.viewports[1]!.orientation === 'coronal');
  // The reset takes back not just the turn but also the slide of the axial plane and the five
  // scrolled steps.
  expect(await grid(viewer)).toEqual(straight);

  await viewer.page.click('#modebar .mode-exit');
  expect(await grid(viewer)).toEqual(before);
});

test('the MPR menu follows the series, and dropped series take their viewports out of the mode', async () => {
  const viewer = await newViewer({ series: [FLAT, CUBE] });
  await viewer.showAllSeries();
  const enabled = () =>
    viewer.page.$$eval('#menu .menu-item:not(.disabled)', (rows) => rows.map((row) => row.getAttribute('data-id')));
  await viewer.page.click('#btn-3d');
  // Apart from the chart entries, a series of two slices is offered the native view alone.
  expect((await enabled()).filter((id) => !id!.startsWith('chart'))).toEqual(['native']);
  await viewer.page.keyboard.press('Escape');

  await viewer.run(({ app, setActive }) => {
    setActive(app.viewports[1]!);
    return app.active!.setSlab('mip', 30);
  });
  await viewer.page.click('#btn-3d');
  await viewer.page.click('#menu [data-id="slab:minip"]');
  // The thickness of 30 mm has to survive the change of mode.
  await viewer.until(({ app }) => app.active!.slab.mode === 'minip' && app.active!.slab.mm === 30);

  await enterOrtho(viewer);
  const dropInto = (place: number) =>
    viewer.run(({ app, allSeries }, at) => {
      app.viewports[at]!.openDropped(allSeries()[0]!);
      return [app.ortho, app.orthoVps!.length, !!app.preOrtho];
    }, place);
  // With two viewports left the mode goes on and keeps the stored grid; losing one more ends it.
  expect(await dropInto(2)).toEqual([true, 2, true]);
  // Nothing of the mode is left, so its old grid can't come back later.
  expect(await dropInto(1)).toEqual([false, 0, false]);
});

test('key images and measurements of a turned plane stay with that plane', async () => {
  const viewer = await newViewer({ series: [CUBE] });
  await enterOrtho(viewer);
  const mark = () =>
    viewer.run(({ app, Notes }) => {
      // Toggling would remove the mark if the plane passed for one already marked. A count that
      // rises to 2 after the second turn shows that 20° and 45° are told apart.
      Notes.toggleKey(app.viewports[1]!);
      return [Notes.keysOf(app.studies[0]!.uid).length, Notes.isKey(app.viewports[1]!)];
    });
  await turn(viewer, 20);
  expect(await mark()).toEqual([1, true]);
  await turn(viewer, 25);
  expect(await mark()).toEqual([2, true]);
  /** Opens a key image in the active viewport, and gives the turn in which that stands. */
  const open = (place: number) =>
    viewer.run(async ({ app, Notes }, at) => {
      await Notes.jump(Notes.keysOf(app.studies[0]!.uid)[at]!);
      const { orientation, obl } = app.active!;
      // False unless the active viewport shows an oblique plane that counts as a key image,
      // otherwise its turn; 57.3 is 180 / π, close enough for whole degrees.
      return (
        orientation === 'oblique' && Notes.isKey(app.active!) && Math.round(Math.atan2(obl!.u[1], obl!.u[0]) * 57.3)
      );
    }, place);
  await viewer.page.click('#modebar .mode-exit');
  // The second turn went on from the first, so 20 + 25 = 45. Opening the first image once more
  // shows that its turn doesn't depend on the plane that stood there before.
  expect([await open(0), await open(1), await open(0)]).toEqual([20, 45, 20]);

  // One that an earlier version stored tells nothing of its direction.
  const shown = await viewer.run(async ({ app, Notes }) => {
    const { obl: _, ...old } = Notes.keysOf(app.studies[0]!.uid)[1]!;
    // The jump fails and leaves the viewport alone. That still shows the image opened last, so
    // isKey stays true.
    return [await Notes.jump(old), Notes.isKey(app.active!)];
  });
  expect(shown).toEqual([false, true]);
  await viewer.shows('#status', 'Исходная плоскость этого снимка недоступна');
});
