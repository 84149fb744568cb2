/*
 * Takes pictures of the reformatted views of a chest phantom: three planes, a tilted plane, a
 * thick slab, and curves along the spine and a vessel. Both tests start from the same prepared
 * viewer and aim by points of the patient. goTo turns such a point into image coordinates and
 * moves the viewport to its slice on the way, so its result holds for the slice then shown.
 */
import type { KeyInput } from 'puppeteer-core';
import { test } from 'vitest';
import { startViewer, type ViewerPage } from '../../test/program/viewerPage.ts';
import { picture, standardSize } from './picture.ts';
import { chestCt } from './studies.ts';

/**
 * Index of the sagittal viewport in the layout that the curve mode opens.
 */
const SAGITTAL = 4;

/**
 * Shift is held around the press and let go at the end, or it would change the keys and clicks
 * that follow.
 */
async function withShift(viewer: ViewerPage, key: KeyInput): Promise<void> {
  await viewer.page.keyboard.down('Shift');
  await viewer.page.keyboard.press(key);
  await viewer.page.keyboard.up('Shift');
}

async function startChest(): Promise<ViewerPage> {
  const viewer = await startViewer(chestCt({}, 256, 1.5));
  await standardSize(viewer.page);
  await viewer.settled();
  return viewer;
}

/** Brings a viewport to the slice through a point of the patient, and gives that point in its image. */
const goTo = (viewer: ViewerPage, place: number, point: [x: number, y: number, z: number]) =>
  viewer.run(
    ({ app }, index, wanted): [number, number] => {
      const viewport = app.viewports[index]!;
      const { rowDir, colDir, colSpacing, rowSpacing } = viewport.image!;
      // The vector in millimetres from the position of a slice to the wanted point, axis by axis.
      const from = (slice: number) => wanted.map((mm, axis) => mm - viewport.stack!.positionOf(slice)![axis]!);
      // The distance is taken to the position of a slice, not to its plane. The part within the
      // plane is the same for slices stacked straight along their normal, so the smallest distance
      // still finds the nearest slice.
      const slices = Array.from({ length: viewport.stack!.count }, (_, slice) => Math.hypot(...from(slice)));
      // step() takes a difference, so the current index is subtracted: from slice 10 to slice 14
      // it gets 4.
      viewport.step(slices.indexOf(Math.min(...slices)) - viewport.index);
      // Projects the remaining vector on a direction of the image. The index is read again after
      // the step, so the slice really reached is the one measured from.
      const along = (way: number[]) => from(viewport.index).reduce((sum, mm, axis) => sum + mm * way[axis]!, 0);
      // Millimetres become pixels, and the half moves from the centre of the first pixel to its
      // corner. With a spacing of 1.5, a point 3 mm along the row is at 2 + 0.5 = 2.5.
      return [along(rowDir!) / colSpacing + 0.5, along(colDir!) / rowSpacing + 0.5];
    },
    place,
    point,
  );

test('three planes, and a thick slab', async () => {
  const viewer = await startChest();
  await withShift(viewer, 'KeyO');
  await viewer.until(({ app }) => app.ortho);
  await viewer.click(0, await goTo(viewer, 0, [6, 4, 40]));
  await viewer.settled();
  await picture(viewer.page, '19-planes', '#grid');
  // The handle's place is read before goTo runs for the target. Both that target and the click
  // before it are at z 40, so goTo stays on the slice where the handle was found.
  await viewer.drag(0, [
    await viewer.run(({ app: { viewports } }): [number, number] => {
      const axial = viewports[0]!;
      const { x, y } = axial.oblHandles.find(({ vp }) => vp === viewports[2])!;
      // Undoes the scale and shift of the view to get image coordinates. With a = 2 and e = 10, a
      // handle at x = 110 is at 50 in the image. Rotation is not taken into account.
      const { a, d, e, f } = axial.transform(axial.image!);
      return [(x - e) / a, (y - f) / d];
    }),
    await goTo(viewer, 0, [-34, -86, 40]),
  ]);
  await viewer.until(({ app }) => app.viewports[2]!.orientation === 'oblique');
  await picture(viewer.page, '19-oblique', '#grid');

  await viewer.page.click('#modebar .mode-exit');
  await viewer.run(({ app }) => app.active!.applyPreset('ct:lung'));
  // Called for its change of slice; the returned point is not needed here.
  await goTo(viewer, 0, [0, 0, 58]);
  await viewer.settled();
  await picture(viewer.page, '19-thin', '#grid');
  await viewer.page.keyboard.press('KeyM');
  await viewer.shows('.vh-tags', 'MIP');
  await picture(viewer.page, '19-slab', '#grid');
});

test('a curve through the spine and through the aorta', async () => {
  const viewer = await startChest();
  // In six small viewports the corner texts would cover the curve.
  await viewer.run(({ app }) => {
    app.annotations = 'none';
  });
  await withShift(viewer, 'KeyY');
  await viewer.shows('#status', 'Ставьте точки вдоль структуры');
  await viewer.settled();
  await picture(viewer.page, '20-start', '#grid');
  for (const z of [130, 45, -45, -130]) await viewer.click(SAGITTAL, await goTo(viewer, SAGITTAL, [0, 58, z]));
  await viewer.until(({ Cpr }) => Cpr.pts.length === 4 && Cpr.sec!.orientation === 'section');
  await picture(viewer.page, '20-points', '#grid');
  await viewer.page.click('#modebar [data-offer="cpr-clear"]');
  // The two ends lie at x -7 and x 16, so goTo changes the sagittal slice between the clicks. That
  // is why each point is worked out just before its own click.
  await viewer.click(SAGITTAL, await goTo(viewer, SAGITTAL, [-7, -31, 40]));
  await viewer.click(SAGITTAL, await goTo(viewer, SAGITTAL, [16, 41, -100]));
  await viewer.page.locator('#modebar [data-offer="cpr-vessel"]').click();
  await viewer.shows('#status', 'Кривая проведена по сосуду');
  await picture(viewer.page, '20-vessel', '#grid');
});
