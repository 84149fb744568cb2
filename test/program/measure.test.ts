/*
 * Checks the rows that list a viewport's measurements, and the playing of a film while someone
 * measures. The first two tests open one body in three planes and put helper functions on the
 * page, which later code strings call; measurements go in through commit, and the row texts are
 * read back and compared. The third test works with real keys and mouse events, because it is
 * about how tools, film and dialog act on each other.
 */
import { expect, test } from 'vitest';
import { openViewer } from './openViewer.ts';
import { newViewer } from './sharedViewer.ts';

/** A viewer with the same body in three planes, one viewport for each. */
async function openPlanes(): Promise<(code: string) => Promise<unknown>> {
  // With a spacing of 1, one pixel is one millimetre, so the expected lengths can be read off the
  // points: [10, 10] to [30, 10] is 20 mm, shown as 2,00 см.
  const image = { slices: 9, rows: 64, cols: 64, spacing: 1, thickness: 4, phantom: 50 };
  const planes = ['axial', 'coronal', 'sagittal'] as const;
  const run = await openViewer({ series: planes.map((plane) => ({ ...image, plane, description: plane })) });
  // Functions put on globalThis outlast this call and serve later runs in the same page. rows
  // draws twice, since the pixels may still be missing the first time, and only then reads the
  // texts, with white space collapsed and the ✕ at the end cut off.
  await run(`
    globalThis.add = (at, type, slice, pts, more) => {
      const one = app.viewports[at];
      one.index = slice;
      commit(one, { type, slice, pts, ...more });
    };
    globalThis.rows = async (at) => {
      const one = app.viewports[at];
      one.draw();
      await until(() => one.image.pixels);
      one.draw();
      return [...one.parts.rows.children].map((row) => row.innerText.replace(/\\s+/g, ' ').replace(/ ?✕$/, ''));
    };
    globalThis.press = (at, row, part = '') => {
      const element = app.viewports[at].parts.rows.children[row];
      (part ? element.querySelector(part) : element).dispatchEvent(new MouseEvent('mousedown', { bubbles: true }));
    };
  `);
  return run;
}

// The numbers are places in the viewport's list, not fixed names: once the line on slice 2 is
// removed, those on slice 5 read 1 and 2 instead of 2 and 3.
test('rows number the measurements of a view, bring them up and remove them', async () => {
  const run = await openPlanes();
  // The 20 mm line on slice 2 takes number 1, so the lines on slice 5 begin with 2. The arrow
  // between them gets neither a row nor a number. The unfinished 8 mm line comes last, as 4, and
  // goes with the draft. A slab empties the list until it is switched off.
  const shown = await run(`
    add(0, 'length', 2, [[10, 10], [30, 10]]);
    add(0, 'length', 5, [[10, 20], [15, 20]]);
    add(0, 'arrow', 5, [[10, 20], [15, 20]]);
    add(0, 'length', 5, [[10, 30], [40, 30]]);
    app.viewports[0].draft = { type: 'length', slice: 5, pts: [[0, 0], [0, 8]] };
    const drafting = await rows(0);
    app.viewports[0].draft = null;
    const thin = await rows(0);
    await app.viewports[0].setSlab('mip', 20);
    const slab = await rows(0);
    await app.viewports[0].setSlab('none', 20);
    return [drafting, thin, slab, await rows(0)];
  `);
  const two = ['2 Длина 5,0 мм', '3 Длина 3,00 см'];
  expect(shown).toEqual([[...two, '4 Длина 8,0 мм'], two, [], two]);

  // The first one lies on another slice.
  expect(
    await run(`
      app.viewports[0].index = 2;
      const before = await rows(0);
      press(0, 0, '.mrow-remove');
      app.viewports[0].index = 5;
      return [before, await rows(0), document.querySelectorAll('.vs-mark').length];
    `),
  ).toEqual([['1 Длина 2,00 см'], ['1 Длина 5,0 мм', '2 Длина 3,00 см'], 1]);
});

test('three sizes in three planes make a volume; two lines on parallel slices an angle', async () => {
  const run = await openPlanes();
  // Sizes of 30, 25 and 20 mm, one from each plane, give 3 × 2.5 × 2 = 15, and 15 × 0.52 = 7.8.
  const volume = 'Объём 1 (эллипсоид): 3 × 2,5 × 2 см × 0,52 = 7,80 см³';
  // With two sizes the row asks for a third, even in the sagittal viewport, which has none of its
  // own yet. The press falls on a row of the axial viewport while the sagittal one is active; it
  // has to bring the axial viewport from slice 0 back to slice 4, where its size was measured.
  expect(
    await run(`
      add(0, 'diam', 4, [[10, 10], [40, 10]]);
      add(1, 'diam', 4, [[10, 10], [10, 35]]);
      const open = await rows(2);
      add(2, 'diam', 3, [[10, 10], [30, 10]]);
      const status = document.getElementById('status').textContent;
      setActive(app.viewports[2]);
      app.viewports[0].index = 0;
      press(0, 0);
      await until(() => app.viewports[0].index > 0);
      return [open, status, await rows(1), app.viewports[0].index, app.selected.axis];
    `),
  ).toEqual([
    ['Объём 1: 3 × 2,5 см — нужно ещё 1 размер (третий — в другой плоскости)'],
    volume,
    ['1 Размер Д2: 2,50 см', volume],
    4,
    1,
  ]);

  // Over 20 columns this many rows, about 11.55, tilt the second line by 30° against the level
  // first one. The row gives the supplement, 150°, as well.
  const slope = 20 * Math.tan(Math.PI / 6);
  // sl holds the slice of each point: the first line lies on slice 4, the second on slice 6. The
  // row has to show on both, but not on slice 5 between them. The JSON comparisons make sure that
  // drawing leaves the selected measurement as it was, and that an axial angle changes nothing in
  // the coronal list.
  expect(
    await run(`
      const saved = JSON.stringify(measureList(app.viewports[1]));
      add(0, 'cobb', 6, [[10, 10], [30, 10], [10, 40], [30, ${40 + slope}]], { sl: [4, 4, 6, 6] });
      const own = JSON.stringify(app.selected);
      const seen = [];
      for (const slice of [4, 5, 6]) {
        app.viewports[0].index = slice;
        seen.push((await rows(0)).filter((text) => text.includes('°')));
      }
      return [seen, own === JSON.stringify(app.selected), saved === JSON.stringify(measureList(app.viewports[1]))];
    `),
  ).toEqual([
    [['2 Угол между двумя линиями 30,0° (150,0°)'], [], ['2 Угол между двумя линиями 30,0° (150,0°)']],
    true,
    true,
  ]);
});

test('a film waits for what is drawn on it, and a shape may end on another measurement', async () => {
  const viewer = await newViewer({ series: [{ slices: 40 }, { slices: 9, description: 'second' }] });
  const { page } = viewer;
  await viewer.showAllSeries();
  const measured = () => viewer.run(({ app, measureList }) => measureList(app.viewports[0]!).map(({ type }) => type));
  // False while nothing plays, otherwise the place of the viewport whose film runs. A 0 therefore
  // means the first viewport, not a stopped film.
  const playing = () => viewer.run(({ Cine, app }) => Cine.playing && app.viewports.indexOf(Cine.vp!));
  await page.keyboard.press('Space');
  await viewer.until(({ app }) => app.viewports[0]!.index > 1);
  // A frame takes no measurement while its pixels are on their way.
  await viewer.until(({ app }) => app.viewports[0]!.series!.images.every(({ pixels }) => pixels));
  await page.keyboard.press('KeyL');
  await page.mouse.move(...(await viewer.pointAt(0, [10, 50])));
  await page.mouse.down();
  // The second end is drawn only after the press has stopped the film, so that the image stays put
  // beneath the mouse.
  await viewer.until(({ Cine }) => !Cine.playing);
  await page.mouse.move(...(await viewer.pointAt(0, [40, 50])));
  await page.mouse.up();
  await page.keyboard.press('KeyA');
  // The third point is where the length begins. The click there has to finish the angle instead of
  // taking hold of the line's end.
  for (const point of [
    [10, 10],
    [30, 20],
    [10, 50],
  ] as const)
    await viewer.click(0, point);
  expect(await measured()).toEqual(['length', 'angle']);

  // The film's bar is away with its viewport, and the key means the one in sight.
  await page.keyboard.press('Space');
  expect(await playing()).toBe(0);
  await viewer.run(({ app, toggleMaximize }) => toggleMaximize(app.viewports[1]!));
  await page.waitForSelector('.cine-bar', { hidden: true });
  await page.keyboard.press('Space');
  expect(await playing()).toBe(1);
  // Otherwise "this image" would be another one by the time it is exported.
  viewer.program.bridge.send(viewer.window, 'onMenu', 'export');
  await page.waitForSelector('#export-dialog[open]');
  const shown = () => viewer.run(({ app }) => app.viewports[1]!.index);
  const asked = await shown();
  // A timer as quick as the film's own.
  await page.evaluate(
    () =>
      new Promise<void>((done) => {
        let ticks = 0;
        // Counted in the page, so that a busy page holds up this wait as it does the film. Three
        // ticks let a running film leave the slice, but are too few to bring it round all 9
        // slices.
        const timer = setInterval(() => {
          if (++ticks < 3) return;
          clearInterval(timer);
          done();
        }, 100);
      }),
  );
  expect(await shown()).toBe(asked);
  await page.keyboard.press('Escape');
  // Closing the dialog lets the film go on without another key.
  await expect.poll(shown).not.toBe(asked);
});
