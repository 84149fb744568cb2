/*
 * Checks that the left ventricle's volume in the report agrees with the measured one, also after
 * corrections by hand. A first window puts its results into the report and closes at once; a
 * second window on the same files then moves the wall on two slices. The helpers press buttons by
 * their label, draw with the mouse and read the page. openHeart has to run in a window before a
 * wall can be moved there.
 */
import { expect, test, vi } from 'vitest';
import { WAIT_MS } from '../limits.ts';
import { heartCine, heartStudy } from '../studies/heart.ts';
import { storeHeart } from './storeHeart.ts';
import { startViewer, type ViewerPage, viewerPage } from './viewerPage.ts';

const press = ({ page }: ViewerPage, text: string) => page.click(`#vurare button::-p-text(${text})`);
const SOON = { timeout: WAIT_MS };
/** Of each left ventricle that the report tells of. */
const leftVentricle = (viewer: ViewerPage) =>
  viewer.run(({ Report }) => [...Report.text().matchAll(/ЛЖ: (КДО \d+ мл)/g)].map(([, volume]) => volume));

async function openHeart(viewer: ViewerPage): Promise<void> {
  await viewer.page.setViewport({ width: 1600, height: 900 });
  await viewer.run(({ Vurare }) => Vurare.open(null));
  await viewer.shows('.cd-note', 'Контуры восстановлены');
  await press(viewer, 'Весь снимок');
}

/** Moves the inner wall of the left ventricle outwards on the next slice, which has this number. */
async function widenNext(viewer: ViewerPage, slice: number): Promise<void> {
  const { page } = viewer;
  await page.keyboard.press('ArrowDown');
  // Nothing can be drawn before its picture is there.
  await viewer.shows('.cd-position', `Срез ${slice} из 8`);
  const { x, y, width, height } = (await (await page.$('.cd-slice'))!.boundingBox())!;
  // Points are given on a grid of 112 that fills the shorter side of the slice view, with 56 in
  // the middle. In a box of 560 by 672 the scale is 5, so (80, 38) lies 120 pixels right of the
  // centre and 90 above it.
  const scale = Math.min(width, height) / 112;
  const at = (across: number, down: number) =>
    [x + width / 2 + (across - 56) * scale, y + height / 2 + (down - 56) * scale] as const;
  await page.keyboard.press('KeyR');
  await page.mouse.move(...at(80, 38));
  await page.mouse.down();
  for (const [across, down] of [
    [84, 38],
    [84, 72],
  ] as const)
    await page.mouse.move(...at(across, down), { steps: 3 });
  await page.mouse.up();
}

test('a heart has one result in its report, which follows every correction, also of a window that closes at once', async () => {
  const viewer = await startViewer({ ...heartStudy(heartCine()), description: 'МРТ сердца' });
  await storeHeart(viewer);
  await openHeart(viewer);
  // Read before the window closes, since the next window opens the same paths.
  const files = await viewer.run(({ app }) => app.images.map(({ filePath }) => filePath));
  await press(viewer, 'В описание');
  viewer.window.close();
  await vi.waitUntil(() => viewer.window.destroyed, SOON);

  // On another day the report is not open yet.
  const { program } = viewer;
  const next = await viewerPage(program, program.viewerOpening.open([...new Set(files)], { newWindow: true })!);
  await next.settled();
  await openHeart(next);
  // Shaped like the result of leftVentricle, so that comparing the two also shows that the report
  // holds one result and not two.
  const volume = () => next.run(() => [`КДО ${document.querySelector('.cd-lv td b')!.textContent} мл`]);
  expect(await volume()).toEqual(['КДО 100 мл']);
  await widenNext(next, 6);
  await next.until(() => document.querySelector('.cd-lv td b')!.textContent !== '100');
  const corrected = await volume();
  await next.run(({ Report }) => Report.toggle(true));
  await expect.poll(() => leftVentricle(next), SOON).toEqual(corrected);
  await press(next, 'В описание');
  await next.shows('.cd-note', 'Результаты добавлены');
  await expect.poll(() => leftVentricle(next)).toEqual(corrected);
  await widenNext(next, 7);
  // Without this wait the old volume would still match the old report, and the last check could
  // pass before the second correction counted.
  await expect.poll(volume, SOON).not.toEqual(corrected);
  await expect.poll(() => leftVentricle(next), SOON).toEqual(await volume());
});
