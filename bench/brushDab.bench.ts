/*
 * Measures how long one mouse move of a cardiac brush stroke holds the viewer page, against a
 * fixed frame of 16 ms. `prepare` writes a made heart study, opens it in a started program, stores
 * contours for it and presses the brush button. Each round then runs the same stroke script in
 * that page: 100 timed moves on a widening spiral, and Ctrl+Z at the end.
 */
import { join } from 'node:path';
import { heartCine, heartKey, heartRecord, heartStudy } from '../test/studies/heart.ts';
import { writeStudy } from '../test/studies/study.ts';
import type { Measurement } from './measurement.ts';
import { startProgram, workFolder } from './runningProgram.ts';

const SLICES = 12;
const FRAME_MS = 16;

/** The 95th percentile of a stroke's dabs in diastole, each with its numbers, maps, grid, lines and layout. */
const STROKE = `(async () => {
  const canvas = document.querySelector('.cd-slice');
  const { left, top, width, height } = canvas.getBoundingClientRect();
  const mouse = (type, i) => canvas.dispatchEvent(new MouseEvent(type, {
    bubbles: true, buttons: 1,
    clientX: left + width / 2 + i * Math.cos(i / 6), clientY: top + height / 2 + i * Math.sin(i / 6),
  }));
  const times = [];
  mouse('mousedown', 0);
  for (let i = 1; i <= 100; i++) {
    await new Promise(requestAnimationFrame);
    const start = performance.now();
    mouse('mousemove', i);
    await null;
    canvas.getBoundingClientRect();
    times.push(performance.now() - start);
  }
  mouse('mouseup', 100);
  document.dispatchEvent(new KeyboardEvent('keydown', { code: 'KeyZ', ctrlKey: true }));
  return times.sort((a, b) => a - b)[94];
})()`;

function saveContours(): string {
  // The label volumes travel apart from the rest of the record, as base64, since JSON would write
  // a typed array as an object with one key per element.
  const { labels, ...record } = heartRecord({ slices: SLICES, everyPhase: true });
  // Only phases 0 and 9 are sent. The page builds 25 entries from them: entry 9 is the systolic
  // volume, and the other 24 share one diastolic array.
  const texts = JSON.stringify([labels[0], labels[9]].map((volume) => Buffer.from(volume!).toString('base64')));
  return `(() => {
    const [diastole, systole] = ${texts}.map((text) => Uint8Array.from(atob(text), (sign) => sign.charCodeAt(0)));
    const labels = Array.from({ length: 25 }, (_, t) => (t === 9 ? systole : diastole));
    return api.vurare.save('${heartKey(SLICES)}', { ...${JSON.stringify(record)}, labels });
  })()`;
}

export default {
  name: `A dab of the cardiac brush, 25 phases × ${SLICES} slices / a frame of ${FRAME_MS} ms`,
  aim: 1,
  rounds: 5,
  async prepare() {
    const folder = await workFolder();
    const { files } = await writeStudy(join(folder.path, 'study'), heartStudy(heartCine({ slices: SLICES })));
    const program = await startProgram(join(folder.path, 'user'));
    // Opened as the doctor does it: a window that was never shown draws no frames.
    await program.evaluateInViewer(`api.viewer.open(${JSON.stringify(files)})`, files);
    await program.evaluateInViewer(`loadPaths(${JSON.stringify(files)})`);
    await program.evaluateInViewer(saveContours());
    await program.evaluateInViewer(`Vurare.open(null).then(() => document.querySelector('.cd-brush button').click())`);
    return {
      program: async () => Number(await program.evaluateInViewer(STROKE)),
      // This side is a budget and not a measurement: a dab of 8 ms gives a ratio of 0.5.
      plain: async () => FRAME_MS,
      end: async () => {
        // The program ends first, as its user folder lies inside the folder removed next.
        await program.end();
        await folder.remove();
      },
    };
  },
} satisfies Measurement;
