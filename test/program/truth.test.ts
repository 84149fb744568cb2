/*
 * Checks what the viewer tells about position against a phantom whose value depends on the place
 * in the patient alone. Since the value changes at a different rate along each body axis, the
 * difference between two points reveals both the direction and the distance. The test opens one
 * series for each entry of `SERIES`, shows each in five ways, and compares the side letters and
 * `mmDist` with the values read under the mouse.
 */
import { expect, test } from 'vitest';
import type { SeriesDescription } from '../studies/study.ts';
import { openViewer } from './openViewer.ts';

/** Grows by 3 a millimetre to the patient's left, by 5 to the back and by 7 to the head. */
const phantom: SeriesDescription['phantom'] = ({ x, y, z }) => 1000 + 3 * x + 5 * y + 7 * z;

/** How the patient lay and how the scanner stored it. */
const SERIES: Record<string, SeriesDescription> = {
  supine: {},
  prone: {
    plane: [
      [-1, 0, 0],
      [0, -1, 0],
    ],
  },
  'feet first, seen from the head': {
    plane: [
      [-1, 0, 0],
      [0, 1, 0],
    ],
  },
  'sagittal, numbered backwards': { plane: 'sagittal', tags: ({ index }) => ({ InstanceNumber: 99 - index }) },
  'coronal from below': {
    plane: [
      [1, 0, 0],
      [0, 0, 1],
    ],
  },
  'one file with all frames': { layout: 'enhanced', pixels: { stored: 16, slope: 0.25, intercept: -7 } },
  'CT with a tilted gantry': {
    modality: 'CT',
    // Each slice moves 3 mm to the head and 1 mm to the back: slice 0 is centred at y -5, z -15,
    // slice 5 at the origin and slice 10 at 5, 15. The slices therefore don't stack along their
    // own normal.
    place: (slice) => ({ centre: [0, slice - 5, 3 * slice - 15] }),
    pixels: { stored: 16, slope: 0.5, intercept: -1024.5 },
  },
  'signed CT': { modality: 'CT', pixels: { stored: 16, signed: true, intercept: 0 } },
};

test('values, side letters and lengths agree with the patient in every plane, turned and mirrored', async () => {
  // Rows and columns differ in number and spacing, so swapped axes change the measured lengths.
  const image = { rows: 24, cols: 30, slices: 11, spacing: [1.5, 0.8] as [number, number], thickness: 2, step: 3 };
  const run = await openViewer({
    series: Object.entries(SERIES).map(([description, more]) => ({
      description,
      phantom,
      pixels: { stored: 16 },
      ...image,
      ...more,
    })),
  });
  // The letter at the right or lower edge chooses the rate. A fall of 50 towards A gives -50 / -5
  // = 10 mm, which must be within 0.8 mm of `mmDist`; a wrong letter changes the sign or the size.
  // The conditions are negated comparisons so that NaN from an unreadable hover text counts as
  // wrong.
  const wrong = await run(`
    const PER_MM = { L: 3, R: -3, P: 5, A: -5, H: 7, F: -7 };
    /** The pixel and the value that the viewport tells under the mouse, right of its middle and below it. */
    const under = (one, right, down) => {
      const [width, height] = one.size;
      const { left, top } = one.canvas.getBoundingClientRect();
      const by = Math.min(width, height) / 5;
      const at = { clientX: left + width / 2 + by * right, clientY: top + height / 2 + by * down, bubbles: true };
      one.canvas.dispatchEvent(new MouseEvent('mousemove', at));
      const [, x, y, value] = /\\((\\d+), (\\d+)\\) .*?(-?[\\d,]+)/.exec(one.hover) ?? [];
      return { pixel: [Number(x), Number(y)], value: Number(value?.replace(',', '.')) };
    };
    const wrong = [];
    let turn = 0;
    for (const one of viewports())
      for (const plane of ['native', 'slab', 'axial', 'coronal', 'sagittal']) {
        const done = plane === 'slab' ? await one.setSlab('avg', 9) : await one.setOrientation(plane);
        await settled();
        // Each picture is seen another way.
        Object.assign(one.view, { rot: turn & 3, flipH: !!(turn & 4), flipV: turn % 3 === 0, zoom: 1 + (turn % 5) / 9 });
        turn++;
        one.draw();
        for (const [letter, from, to] of [['mk-r', [-1, 0], [1, 0]], ['mk-b', [0, -1], [0, 1]]]) {
          const [a, b] = [under(one, ...from), under(one, ...to)];
          const side = one.ov[letter].innerText;
          const told = mmDist(one.image, a.pixel, b.pixel);
          const across = (b.value - a.value) / PER_MM[side];
          if (!done || !(told > 0) || !(Math.abs(across - told) < 0.8))
            wrong.push([one.series.desc, plane, side, JSON.stringify(a), JSON.stringify(b), told, across].join(' '));
        }
        if (plane === 'slab') await one.setSlab('none', 9);
      }
    return wrong;
  `);
  expect(wrong).toEqual([]);
});
