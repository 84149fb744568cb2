/** Drawing on the images of the made studies, by millimetres from the middle of the image. */
import type { KeyInput } from 'puppeteer-core';
import type { ViewerPage } from '../../test/program/viewerPage.ts';

type Millimetres = readonly [right: number, down: number];

/**
 * Runs inside the viewer, where the spacing of the shown image is known, so the viewport must
 * already have an image. With 224 columns over 230 mm, 30 mm to the right is 112 + 29.2, about
 * column 141.
 */
const pixelAt = (viewer: ViewerPage, at: Millimetres, viewport = 0) =>
  viewer.run(
    ({ app }, index, [right, down]): [number, number] => {
      const { cols, rows, colSpacing, rowSpacing } = app.viewports[index]!.image!;
      return [cols / 2 + right / colSpacing, rows / 2 + down / rowSpacing];
    },
    viewport,
    at,
  );

export const clickAt = async (viewer: ViewerPage, at: Millimetres, viewport = 0) =>
  viewer.click(viewport, await pixelAt(viewer, at, viewport));

/**
 * Draws in the first viewport only. Promise.all keeps the points in the order given.
 */
export const dragThrough = async (viewer: ViewerPage, ...points: Millimetres[]) =>
  viewer.drag(0, await Promise.all(points.map((at) => pixelAt(viewer, at))));

export async function pressShifted({ page }: ViewerPage, key: KeyInput): Promise<void> {
  await page.keyboard.down('Shift');
  await page.keyboard.press(key);
  // Without the release, Shift would stay held for later keys and clicks.
  await page.keyboard.up('Shift');
}

/** Shows the axial slice nearest to a height in the patient. */
export async function showLevel(viewer: ViewerPage, z: number, viewport = 0): Promise<void> {
  await viewer.run(
    ({ app }, index, level) => {
      const one = app.viewports[index]!;
      const away = one.series!.images.map(({ position }) => Math.abs(position![2] - level));
      // step takes a difference, so the current index is subtracted. Of two equally near slices
      // the first one wins.
      one.step(away.indexOf(Math.min(...away)) - one.index);
    },
    viewport,
    z,
  );
  await viewer.settled();
}

export async function fullView(viewer: ViewerPage): Promise<void> {
  // The setting is stored first and then applied by its key.
  await viewer.run(({ SettingsApply }) => {
    localStorage.setItem('osr_view_1', 'full');
    SettingsApply('osr_view_1');
  });
  await viewer.settled();
}
