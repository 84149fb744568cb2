/*
 * Lays one series over another and checks the result by the colour of single pixels, the status
 * line and the state of the viewport. The studies are computed phantoms, so the right shift is
 * known before the program looks for it. Tests build their series, call fuse for the first
 * viewport and then read colours through colourAt. They share that one viewport, so steps that
 * change its slice, its overlay or a held key have to run one after another.
 */
import { expect, test } from 'vitest';
import { type Phantom, sphere } from '../studies/phantoms.ts';
import type { SeriesDescription } from '../studies/study.ts';
import { colourIn, copiedBy } from './copiedPicture.ts';
import { newViewer } from './sharedViewer.ts';
import type { ViewerPage } from './viewerPage.ts';

const ball = (x: number): Phantom => sphere([x, 0, 0], 9, { value: 800, background: 0 });
const volume = { slices: 21, rows: 64, cols: 64, spacing: 1, thickness: 1 } satisfies SeriesDescription;

/**
 * Canvas pixels are read relative to the canvas, while pointAt answers in page coordinates, hence
 * the subtraction of its corner. Alpha is dropped.
 */
const colourAt = async (viewer: ViewerPage, point: [number, number]) =>
  viewer.run(
    ({ app }, [x, y]) => {
      const { ctx, canvas } = app.viewports[0]!;
      const { left, top } = canvas.getBoundingClientRect();
      return [...ctx.getImageData(x - left, y - top, 1, 1).data.slice(0, 3)];
    },
    await viewer.pointAt(0, point),
  );

/** Lays one series over another by the viewport's menu. */
async function fuse(viewer: ViewerPage, base: string, overlay: string): Promise<void> {
  // The base has to be in the viewport and settled before the menu is used, because the overlay is
  // attached to whatever series is shown there. The overlay counts as ready once it has a window
  // of its own.
  await viewer.run(({ app, allSeries, setLayout }, name) => {
    setLayout('1x1');
    app.viewports[0]!.setSeries(allSeries().find(({ desc }) => desc === name)!);
  }, base);
  await viewer.settled();
  await viewer.run(({ app, allSeries, viewportMenu, onViewportMenu }, name) => {
    viewportMenu(app.viewports[0]!, null, [0, 0]);
    onViewportMenu(app.viewports[0]!, `fusion:${allSeries().find(({ desc }) => desc === name)!.uid}`, null);
  }, overlay);
  await viewer.until(({ app }) => app.viewports[0]!.fusion?.win);
}

test('an earlier study is aligned by itself, and the change map shows what a hand shift spoils', async () => {
  const patient = { name: 'Иванов^Иван', id: '7' };
  const viewer = await newViewer(
    { patient, date: '20240301', series: [{ ...volume, description: 'now', phantom: ball(0) }] },
    { patient, date: '20230301', series: [{ ...volume, description: 'before', phantom: ball(6) }] },
  );
  // The ball lies at x = 0 now and at x = 6 in the earlier study, so the overlay has to move by
  // −6.0 mm.
  await fuse(viewer, 'now', 'before');
  await viewer.shows('#status', 'Совмещено: сдвиг -6.0, 0.0 мм, срез +0 · ');
  await viewer.shows('.fusion-bar', 'Предыдущее01.03.2023 · before');
  await viewer.shows('.vh-tags', '+ before');
  // Grey has equal red and green, so a gap above 100 can only come from the colour of the change
  // map. Column 25 is just inside the left edge of a ball of radius 9 around column 32.
  const isRed = async () => {
    const [red, green] = await colourAt(viewer, [25, 32]);
    return red! - green! > 100;
  };
  expect(await isRed()).toBe(false);

  // Alt makes the drag move the overlay, so it stays down for the whole gesture. From 20 to 30 is
  // 10 columns, enough to take the earlier ball off column 25.
  await viewer.page.keyboard.down('Alt');
  await viewer.drag(0, [
    [20, 32],
    [30, 32],
  ]);
  await viewer.page.keyboard.up('Alt');
  await expect.poll(isRed).toBe(true);
  const copy = await copiedBy(viewer.program, () =>
    viewer.run(({ commandOf }) => void commandOf('copySnapshot')!.run()),
  );
  const [x, y] = await viewer.pointAt(0, [25, 32]);
  const box = (await (await viewer.page.$('#grid canvas'))!.boundingBox())!;
  // The copied picture may differ in size from the canvas on the page, so the point is passed as
  // fractions of width and height.
  const [red, green] = await colourIn(viewer.page, copy, [(x - box.x) / box.width, (y - box.y) / box.height]);
  expect(red! - green!).toBeGreaterThan(100);

  await viewer.page.click('#modebar .mode-exit');
  await viewer.until(({ app }) => !app.viewports[0]!.fusion && !document.querySelector('.fusion-bar'));
  expect(await isRed()).toBe(false);
});

test.each([4, 15])('a series tilted by %i° shows each focus at its own level', async (degrees) => {
  const angle = (degrees * Math.PI) / 180;
  const wide = { slices: 31, rows: 64, cols: 64, spacing: 3, thickness: 5 } satisfies SeriesDescription;
  // Three foci on one level, z = 10, but 60 mm apart in y. Ignoring a tilt of 15° would put the
  // outer ones about 60 × sin 15° = 15.5 mm off, close to the levels −5 and 25 that must stay
  // dark.
  const foci = [-60, 0, 60].map((y, i) => [30 * i - 30, y, 10] as const);
  const viewer = await newViewer({
    series: [
      { ...wide, description: 'flat', phantom: 0 },
      {
        ...wide,
        description: 'tilted',
        plane: [
          [1, 0, 0],
          [0, Math.cos(angle), Math.sin(angle)],
        ],
        // The phantom is defined in the patient's space, not in the rows and columns of the tilted
        // slices, so the foci stay where they are at any angle.
        phantom: ({ x, y, z }) => (foci.some((at) => Math.hypot(x - at[0], y - at[1], z - at[2]) < 7) ? 800 : 0),
      },
    ],
  });
  await fuse(viewer, 'flat', 'tilted');
  const seen = async (level: number) => {
    // The level must equal a slice position exactly. With 5 mm slices around zero, 10, −5 and 25
    // all exist; another value would give the index −1.
    await viewer.run(({ app }, z) => {
      const [one] = app.viewports;
      one!.index = one!.series!.images.findIndex(({ position }) => position![2] === z);
      one!.draw();
    }, level);
    await viewer.settled();
    const light = async (x: number, y: number) => (await colourAt(viewer, [x, y])).reduce((sum, one) => sum + one);
    // A point without a focus gives the level of the background. The foci are at columns 22, 32
    // and 42, since x = −30 at 3 mm a pixel is 10 columns left of the middle, and at rows 12, 32
    // and 52.
    const around = await light(50, 12);
    const foci = [];
    for (const i of [0, 1, 2]) foci.push((await light(22 + 10 * i, 12 + 20 * i)) > around + 40);
    return foci;
  };
  // The calls are awaited one by one because each moves the same viewport to its own slice.
  expect([await seen(10), await seen(-5), await seen(25)]).toEqual([
    [true, true, true],
    [false, false, false],
    [false, false, false],
  ]);
});

/** A trunk with lungs, liver, kidneys, pelvis and a spine whose vertebrae all look alike, and the table below it. */
const trunk =
  ([dx, dy, dz]: readonly [number, number, number]): Phantom =>
  (spot) => {
    // Subtracting the shift moves the whole body and the table together. The first match below
    // wins, so the table comes before the air outside the body, and the organs come after it.
    const [x, y, z] = [spot.x - dx, spot.y - dy, spot.z - dz];
    const within = (cx: number, cy: number, cz: number, rx: number, ry: number, rz: number) =>
      ((x - cx) / rx) ** 2 + ((y - cy) / ry) ** 2 + ((z - cz) / rz) ** 2 <= 1;
    if (y > 112 && y < 120 && Math.abs(x) < 180) return -300;
    if (!within(0, 0, 0, 165, 100, 600)) return -1000;
    // Passing z as its own centre cancels that term, which makes the spine a column through all
    // slices. The pattern repeats after 32 mm, and the double remainder keeps it regular below
    // zero: −5 becomes 27. An alignment caught on the wrong vertebra would be 32 mm off, far
    // beyond the 4 mm allowed.
    if (within(0, 62, z, 20, 18, 1)) return Math.abs(((z % 32) + 32) % 32) < 7 ? 60 : 500;
    if (within(-70, 0, 130, 60, 75, 110) || within(75, 0, 135, 55, 75, 105)) return -850;
    if (within(10, -25, 90, 55, 45, 50)) return 180;
    if (within(-75, -15, 5, 75, 65, 55)) return 110;
    if (within(-60, 45, -60, 28, 25, 45) || within(62, 45, -45, 28, 25, 45)) return 200;
    if (within(-95, 25, -170, 40, 55, 60) || within(95, 25, -170, 40, 55, 60)) return 700;
    return 40;
  };

test.each([
  [[-12, 30, 140], 3, 4.6],
  [[6, -24, -96], 1.5, 6],
] as const)(
  'a table that stood elsewhere, by %j mm, is found in slices of %f mm',
  async (shift, thickness, spacing) => {
    const patient = { name: 'Иванов^Иван', id: '7' };
    const ct = { modality: 'CT', rows: 64, cols: 64 } satisfies SeriesDescription;
    // The scan follows the moved trunk but is centred 8 and 20 mm away from it, so laying the
    // centres of the two scans over each other would not give the right answer.
    const centre = shift.map((mm, axis) => mm + [0, 8, 20][axis]!) as [number, number, number];
    // Thickness and count cover about 300 mm, as in the current scan: 100 slices of 3 mm or 200 of
    // 1.5 mm.
    const before = { ...ct, slices: Math.round(300 / thickness), thickness, spacing, centre, phantom: trunk(shift) };
    const viewer = await newViewer(
      {
        patient,
        date: '20240301',
        series: [{ ...ct, slices: 60, thickness: 5, spacing: 6, description: 'now', phantom: trunk([0, 0, 0]) }],
      },
      { patient, date: '20230301', series: [{ ...before, description: 'before' }] },
    );
    await fuse(viewer, 'now', 'before');
    await viewer.shows('#status', 'Совмещено: ');
    const [x, y, z] = await viewer.run(({ app }) => {
      const { dx, dy, offset } = app.viewports[0]!.fusion as unknown as Record<'dx' | 'dy' | 'offset', number>;
      // The in-plane values are scaled by the 6 mm pixels of the base; the offset counts slices of
      // the overlay and is scaled by their thickness below.
      return [dx * 6, dy * 6, offset];
    });
    // The overlay moves against the shift, so the sum should be near zero. For the slices only the
    // size is compared: 140 mm at 3 mm is about 47 slices.
    expect(Math.abs(x! + shift[0])).toBeLessThan(4);
    expect(Math.abs(y! + shift[1])).toBeLessThan(4);
    expect(Math.abs(Math.abs(z!) * thickness - Math.abs(shift[2]))).toBeLessThan(4);
  },
);

test('a series of another plane is resliced, takes the brightness drag, and a failed alignment says so', async () => {
  const viewer = await newViewer({
    series: [
      { ...volume, description: 'flat', phantom: 0 },
      { ...volume, description: 'coronal', plane: 'coronal', phantom: ball(-15) },
    ],
  });
  await fuse(viewer, 'flat', 'coronal');
  // The ball at x = −15 lies at column 17; its mirror point, column 47, is empty.
  expect(await colourAt(viewer, [17, 32])).not.toEqual(await colourAt(viewer, [47, 32]));

  const widths = () => viewer.run(({ app: { active } }) => [active!.view.ww, active!.fusion!.win!.ww] as const);
  const [base, overlay] = await widths();
  await viewer.run(({ app }) => {
    app.tools.left = 'wl';
  });
  // After this key the brightness drag acts on the overlay, so its value has to grow while that of
  // the base stays the same.
  await viewer.page.keyboard.press('Backquote');
  await viewer.drag(0, [
    [10, 50],
    [25, 50],
  ]);
  await expect.poll(async () => (await widths())[1]).toBeGreaterThan(overlay);
  expect((await widths())[0]).toBe(base);

  // The base is uniform and offers nothing to align to.
  await viewer.page.click('.fb-align');
  await viewer.shows('#status', 'совместить снимки не удалось');

  // The status line goes with the next report; the picture keeps its warning until somebody moves the overlay.
  await viewer.page.locator('.fusion-bar button::-p-text(Изменения)').click();
  const isWarned = () =>
    viewer.run(({ app }) => {
      const texts: string[] = [];
      const { ctx } = app.viewports[0]!;
      // Text on a canvas cannot be read from the page, so fillText is replaced with a collector.
      // The draw that follows is synchronous, and the list is complete when it is searched.
      ctx.fillText = (text) => void texts.push(text);
      app.viewports[0]!.draw();
      return texts.some((text) => text.startsWith('Серии не совмещены'));
    });
  expect(await isWarned()).toBe(true);
  await viewer.page.keyboard.down('Alt');
  await viewer.drag(0, [
    [10, 50],
    [15, 50],
  ]);
  await viewer.page.keyboard.up('Alt');
  expect(await isWarned()).toBe(false);
});
