/*
 * Compares the program's drawing of a slice, texts included, with the least a canvas needs to show
 * the same pixels. `frames` builds both page scripts around one loop of 200 draws, so they differ
 * only in the preparation and the drawing that are put in. Both run in the same page, after a
 * first pass has drawn slices and waited for their loading.
 */
import type { Measurement } from './measurement.ts';
import { openSlices } from './scrolling.ts';

/** Each frame shows another slice, so that it is painted anew. Gives the middle of all times. */
const frames = (prepare: string, draw: string) => `(async () => {
  const [one] = app.viewports;
  one.el.style.cssText = 'position: fixed; inset: 0 auto auto 0; width: 1000px; height: 1024px';
  ${prepare}
  const times = [];
  for (let i = 0; i < 200; i++) {
    one.index = i % one.stack.count;
    const start = performance.now();
    ${draw}
    times.push(performance.now() - start);
    await new Promise((resolve) => setTimeout(resolve));
  }
  return times.sort((a, b) => a - b)[times.length / 2];
})()`;

// Reading one point back waits until the frame is really drawn.
const VIEWPORT = frames('', 'one.draw(); one.ctx.getImageData(0, 0, 1, 1);');

/**
 * The plain side maps the window to grey by hand. With a centre of 40 and a width of 400, `low` is
 * -160 and `slope` 0.6375, so a pixel of 40 becomes 127.5, cut to 127. The factor 0x010101 repeats
 * that level in the three colour bytes, and 0xff000000 makes the point opaque. The loop counts on
 * slices of 512 × 512.
 */
const PLAIN = frames(
  `const picture = new ImageData(512, 512);
  const points = new Uint32Array(picture.data.buffer);
  const small = new OffscreenCanvas(512, 512).getContext('2d');
  const large = Object.assign(document.createElement('canvas'), { width: 1000, height: 1000 }).getContext('2d');
  const low = one.view.wc - one.view.ww / 2;
  const slope = 255 / one.view.ww;`,
  `const { pixels } = one.image;
  for (let k = 0; k < points.length; k++) {
    const level = Math.max(0, Math.min(255, (pixels[k] - low) * slope));
    points[k] = 0xff000000 | ((level | 0) * 0x010101);
  }
  small.putImageData(picture, 0, 0);
  large.drawImage(small.canvas, 0, 0, 1000, 1000);
  large.getImageData(0, 0, 1, 1);`,
);

export default {
  name: 'A slice of 512 × 512 in memory, drawn in a viewport of 1000 × 1000 with its texts / only its points on a canvas',
  aim: 0.75,
  rounds: 5,
  async prepare() {
    const { program, end } = await openSlices(20);
    // All slices come into memory.
    await program.evaluateInViewer(`(async () => {
      const [one] = app.viewports;
      for (one.index = 0; one.index < one.stack.count - 1; one.index++) {
        one.draw();
        await one.image.loading;
      }
    })()`);
    return {
      program: async () => Number(await program.evaluateInViewer(VIEWPORT)),
      plain: async () => Number(await program.evaluateInViewer(PLAIN)),
      end,
    };
  },
} satisfies Measurement;
