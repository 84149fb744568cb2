/*
 * Measures lumens and walls in volumes computed from formulas, so that the true sizes are known
 * beforehand. A `Section` gives the brightness at a place in the plane, `slabOf` makes a volume of
 * it, and `outline` measures that at one frame. Single sections come first, then a whole vessel
 * with a gap, the contrast level from bare numbers, and the wall around a given radius.
 */
import { expect, test } from 'vitest';
import { volumeOf, within } from '../../../test/studies/volumes.ts';
import { lumenAlong, lumenLevel, lumenPos } from './lumenAlong.ts';
import { type LumenHint, lumenAt } from './lumenAt.ts';
import type { SectionFrame } from './lumenSection.ts';
import { wallAt } from './wallAt.ts';

type Section = (x: number, y: number) => number;

/**
 * The centre lies 0.5 mm off the axis of the shapes, so an outline can't count on starting in the
 * middle.
 */
const frameAt = (z: number): SectionFrame => ({ c: [0.4, -0.3, z], u: [1, 0, 0], v: [0, 1, 0] });
const slabOf = (section: Section) => volumeOf([60, 60, 4], [0.3, 0.3, 0.5], section);
const disc = (x: number, y: number, diameter: number, cx = 0) => within(Math.hypot(x - cx, y), diameter / 2);
const tube =
  (diameter: number): Section =>
  (x, y) =>
    40 + 360 * disc(x, y, diameter);

function outline(section: Section, ct = true, hint?: LumenHint) {
  const { c, u, v } = frameAt(0);
  return lumenAt(slabOf(section), c, u, v, ct, hint);
}

// At 14 and 20 mm, 1.6 times the radius exceeds 10 mm (11.2 and 16), so `lumenAt` casts its rays
// again with tissue from further out.
test.each([3, 5, 8, 14, 20].flatMap((diameter) => [[diameter, true] as const, [diameter, false] as const]))(
  'a tube of %d mm measures within 0.1 mm (CT: %s)',
  (diameter, ct) => {
    const { dmean, dmin, dmax, clamped, doubtful } = outline(tube(diameter), ct)!;
    expect(Math.abs(dmean - diameter)).toBeLessThan(0.1);
    expect(Math.abs(dmax - diameter)).toBeLessThan(0.1);
    expect(Math.abs(dmin - diameter)).toBeLessThan(0.15);
    expect([clamped, doubtful]).toEqual([0, false]);
  },
);

test('a flattened lumen gives both diameters with their directions, and is doubtful', () => {
  // Scaling x by 0.6 widens the disc to 6 / 0.6 = 10 mm along x. The ratio of 1.67 is above the
  // 1.5 that `judged` allows.
  const { dmin, dmax, dmaxLine, area, doubtful } = outline((x, y) => 40 + 360 * disc(x * 0.6, y, 6))!;
  expect([dmin, dmax]).toEqual([expect.closeTo(6, 0), expect.closeTo(10, 0)]);
  expect(area / (Math.PI * 3 * 5)).toBeCloseTo(1, 1);
  expect(Math.abs(dmaxLine[1][0] - dmaxLine[0][0])).toBeGreaterThan(9.7);
  expect(doubtful).toBe(true);
});

/**
 * Blends towards `value` instead of adding to it: 400 under a full disc of 1200 becomes 1200, not
 * 1600.
 */
const plus =
  (section: Section, value: number, diameter: number, cx: number): Section =>
  (x, y) =>
    section(x, y) + (value - section(x, y)) * disc(x, y, diameter, cx);

// The calcium starts at x = 3, right on the lumen's edge; the touching vessel starts at 2.8 and so
// overlaps it.
test.each([
  ['calcium in the wall', plus(tube(6), 1200, 3, 4.5)],
  ['a bright speck in the lumen', plus(tube(6), 640, 0.9, 1.2)],
  ['a touching vessel', plus(tube(6), 400, 8, 6.8)],
  ['a collar of thrombus in fat', plus((x, y) => -100 + 220 * disc(x, y, 14), 400, 6, 0)],
])('%s does not change a lumen of 6 mm', (_name, section) => {
  const { dmean, dmin } = outline(section)!;
  expect(Math.abs(dmean - 6)).toBeLessThan(0.2);
  expect(dmin).toBeGreaterThan(5.7);
});

test.each([
  ['plain tissue', () => 40, undefined],
  ['a heart chamber', tube(50), undefined],
  ['too little contrast', (x: number, y: number) => 40 + 80 * disc(x, y, 6), undefined],
  ['a clot in a vessel of known level', (x: number, y: number) => 40 + 130 * disc(x, y, 6), { level: 400 }],
])('%s has no lumen on CT', (_name, section, hint) => expect(outline(section, true, hint)).toBeNull());

test('a stenosis in plaque is measured with the level of the whole vessel, and gaps keep their places', () => {
  const diameterAt = (z: number) => 6 - 3.8 * Math.exp(-((z / 4) ** 2));
  const volume = volumeOf([36, 36, 44], 0.4, (x, y, z) => 40 + 60 * disc(x, y, 6) + 300 * disc(x, y, diameterAt(z)));
  const frames = [-20, -16, -12, null, -4, 0, 4, 8, 12, 16].map((z) => (z === null ? null : frameAt(z)));
  const sections = lumenAlong(volume, frames, true);
  // The null frame repeats the 8 before it, and the next distance spans the gap from -12 to -4,
  // which makes 16.
  expect(lumenPos(frames).slice(0, 5)).toEqual([0, 4, 8, 8, 16]);
  expect(sections[3]).toBeNull();
  expect(sections[5]!.level).toBeCloseTo(400, -1);
  expect(Math.abs(sections[5]!.dmean - 2.2)).toBeLessThan(0.15);
  expect(Math.abs(sections[0]!.dmean - 6)).toBeLessThan(0.1);
});

// Steps of 4 mm put seven sections within 25 mm, just enough; steps of 30 leave one, so the nine
// nearest are taken.
test.each([
  ['two sections tell nothing', [300, Number.NaN, 400], 1, Number.NaN],
  ['a short vessel: the fourth of five', [100, 500, 300, 200, 400], 1, 400],
  ['only what lies within 25 mm counts', [1, 2, 3, 4, 5, 6, 7, 900, 900, 900, 900], 4, 6],
  ['far apart, the nine nearest count', [1, 2, 3, 4, 5, 6, 7, 8, 9, 900, 900, 900, 900], 30, 7],
])('contrast level: %s', (_name, own, step, level) => {
  const positions = own.map((_, s) => s * step);
  expect(lumenLevel(own, positions, 0)).toBe(level);
});

test('the wall is told by density, and calcium by its arc', () => {
  const wall: Section = (x, y) => (x > Math.abs(y) ? 900 : x < 0 ? -80 : 60);
  const volume = slabOf((x, y) => (Math.hypot(x, y) < 5 ? 400 : wall(x, y)));
  const section = { centre: [0, 0, 0] as SectionFrame['c'], ...frameAt(0), R: new Float32Array(72).fill(5), calc: 500 };
  const { bands, arc } = wallAt(volume, section);
  const ring = Math.PI * (7 ** 2 - 5.5 ** 2);
  expect(bands.reduce((sum, area) => sum + area)).toBeCloseTo(ring, 5);
  // In quarters of the ring: two at -80, one at 60 and one at 900.
  expect(bands.map((area) => Math.round((4 * area) / ring))).toEqual([2, 0, 1, 0, 1]);
  // With 72 rays, one ray more or less is 5 degrees.
  expect(Math.abs(arc - 90)).toBeLessThanOrEqual(5);
});
