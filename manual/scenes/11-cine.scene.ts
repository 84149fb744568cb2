/*
 * Records a beating heart in two viewports as an animated WebP, with pictures of the menu and the
 * cine bar on the way. Speed, layout and series are set before the cine is opened. The grid is
 * then photographed once for each phase, and ffmpeg joins the numbered files.
 */
import { execFileSync } from 'node:child_process';
import { statSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { startViewer } from '../../test/program/viewerPage.ts';
import { testFolder } from '../../test/programRig.ts';
import { heartStudy, longAxes, shortAxis } from './heart.ts';
import { picture, picturePath, standardSize } from './picture.ts';

const FRAMES_A_SECOND = 15;
const MOST_BYTES = 400_000;

// Needs ffmpeg with libwebp.
test('a beating heart in two viewports', async () => {
  const viewer = await startViewer(heartStudy(shortAxis, { ...longAxes[0]!, slices: 2 }));
  const { page } = viewer;
  await standardSize(page);
  // The function runs in the page and cannot see this file's constants, so the speed is handed
  // over as an argument.
  await viewer.run(({ app, allSeries, setLayout, setActive }, speed) => {
    localStorage.setItem('osr_cine_fps', String(speed));
    setLayout('1x2');
    // Phases are series that share a `phases` list; the one at its head stands for the whole
    // group, so each viewport gets a different group.
    const firstPhases = allSeries().filter((series) => series.phases?.[0] === series);
    for (const [i, viewport] of app.viewports.entries()) viewport.setSeries(firstPhases[i]!);
    setActive(app.viewports[0]!);
  }, FRAMES_A_SECOND);
  await page.click('#btn-db');
  await viewer.settled();

  await viewer.click(0, [10, 10], { button: 'right' });
  await page.locator('.ctx-panel [data-id="cine"]').hover();
  await page.waitForSelector('[data-id="cine:phases"]');
  await picture(page, '11-menu', [0, 120, 700, 680]);
  await page.locator('[data-id="cine:phases"]').click();
  await picture(page, '11-bar', '.cine-bar');

  // Frame by frame, so that a slow computer leaves none out.
  const folder = testFolder();
  const grid = (await page.$('#grid'))!;
  // `to` is the index of the last phase, so 11 would mean 12 phases.
  const phases = await viewer.run(({ Cine }) => Cine.to + 1);
  for (let phase = 0; phase < phases; phase++) {
    // Setting a slider's value fires no event, so `input` is sent by hand. `playing` is set for
    // the pause label that is awaited next.
    await viewer.run(({ Cine }, frame) => {
      const slider = document.querySelector<HTMLInputElement>('.cine-bar input')!;
      slider.value = String(frame);
      slider.dispatchEvent(new Event('input'));
      Cine.playing = true;
    }, phase);
    await viewer.shows('.cine-bar', 'Пауза');
    await viewer.settled();
    // The names count up from 0 without a gap, as ffmpeg's `%d` stops at the first missing number.
    await grid.screenshot({ path: join(folder, `${phase}.png`) as `${string}.png` });
    if (!phase) await picture(page, '11-cine', '#grid');
  }
  const recording = picturePath('11-cine.webp');
  // The rate stands before `-i` because it belongs to the input: at 15 a second, 30 phases would
  // last 2 seconds.
  const frames = ['-framerate', String(FRAMES_A_SECOND), '-i', join(folder, '%d.png')];
  // A failing ffmpeg makes this throw, which fails the test. `-loop 0` repeats the recording
  // without end.
  execFileSync('ffmpeg', [
    '-v',
    'error',
    '-y',
    ...frames,
    '-c:v',
    'libwebp_anim',
    '-q:v',
    '55',
    '-loop',
    '0',
    recording,
  ]);
  expect(statSync(recording).size).toBeLessThan(MOST_BYTES);
});
