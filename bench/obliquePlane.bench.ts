/*
 * Times the work of one animation frame while an oblique plane is turned through a large CT,
 * against a frame of 16 ms. The page script turns the handle by 180° in 60 steps of 3°. It catches
 * the callback that `obliqueTurn` requests and runs it under its own clock, so the callback has to
 * be requested before `obliqueTurn` returns. Each time is halved, as two planes are drawn.
 */
import { openCt } from './ctInMemory.ts';
import type { Measurement } from './measurement.ts';

const FRAME_MS = 16;

/** A handle of the axial viewport goes half round the crossing; each frame reslices and draws the two other planes. */
const TURN = `(async () => {
  setActive(app.viewports[0]);
  await orthoMpr();
  const [axial] = app.viewports;
  const handleAt = (angle) => [256 + 150 * Math.cos(angle), 256 + 150 * Math.sin(angle)];
  const turn = obliqueBegin(axial, handleAt(0));
  const times = [];
  for (let i = 1; i <= 60; i++) {
    // A window that is not on a screen gets about one frame a second, so the frame's work is called from here.
    const realFrame = requestAnimationFrame;
    let drawFrame;
    globalThis.requestAnimationFrame = (work) => (drawFrame = work);
    obliqueTurn(axial, turn, handleAt((i * Math.PI) / 60));
    globalThis.requestAnimationFrame = realFrame;
    const start = performance.now();
    drawFrame();
    // Reading one point back waits until the frame is really drawn.
    for (const { ctx } of app.viewports) ctx.getImageData(0, 0, 1, 1);
    times.push((performance.now() - start) / 2);
    await new Promise((resolve) => setTimeout(resolve));
  }
  return times.sort((a, b) => a - b)[Math.floor(times.length * 0.95)];
})()`;

export default {
  name: 'One dragged oblique plane through 512 × 512 × 300, resliced and drawn, 95th percentile / a frame of 16 ms',
  aim: 1,
  rounds: 3,
  async prepare() {
    const { program, end } = await openCt();
    return {
      // Of 60 sorted times the script returns the one at index 57, so the two slowest frames do
      // not count.
      program: async () => Number(await program.evaluateInViewer(TURN)),
      plain: async () => FRAME_MS,
      end,
    };
  },
} satisfies Measurement;
