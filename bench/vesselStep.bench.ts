/*
 * Times 200 steps along the straightened vessel in the viewer and sets their 95th percentile
 * against 16 ms.
 */
import type { Measurement } from './measurement.ts';
import { OUTLINE, withLongVessel } from './vesselMode.ts';

/**
 * Awaiting the pasted `OUTLINE` keeps the outlining out of the timed steps. The index goes back to
 * 0, so each round walks the same stretch.
 */
const STEP = `(async () => {
  await ${OUTLINE};
  Cpr.sec.index = 0;
  const times = [];
  for (let i = 0; i < 200; i++) {
    await new Promise((resolve) => setTimeout(resolve, 16));
    const start = performance.now();
    Cpr.sec.step(2);
    // Reading one point back waits until the frame is really drawn.
    for (const { ctx } of app.viewports) ctx.getImageData(0, 0, 1, 1);
    times.push(performance.now() - start);
  }
  return times.sort((a, b) => a - b)[Math.floor(times.length * 0.95)];
})()`;

export default {
  name: 'One step along a vessel of 70 cm, all six viewports drawn, 95th percentile / a frame of 16 ms',
  aim: 1,
  rounds: 3,
  prepare: () => withLongVessel(STEP, 16),
} satisfies Measurement;
