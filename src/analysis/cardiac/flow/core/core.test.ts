/*
 * Checks the flow arithmetic on drawn pictures whose right answers are known in advance. The tests
 * go from reading headers and timing the heartbeat, through finding the outline, to volumes and
 * the corrections for aliasing and background offset. Most pictures are 64 × 64 discs, squares or
 * slopes, so that areas and volumes can be checked by counting.
 */
import { expect, test } from 'vitest';
import type { ImageRecord } from '../../../../base/records/images.ts';
import { indicesOf, largest } from '../../shared/masks.ts';
import { staticPlane, unwrap } from './corrections.ts';
import { kindByHeader } from './imageKinds.ts';
import { type MeasureOptions, measure } from './measure.ts';
import { circle, grow, track } from './outline.ts';
import { beat, scaleOf } from './velocity.ts';

const GRID = { w: 64, h: 64 };
/**
 * Draws a picture from a formula: index 130 is x = 2, y = 2.
 */
const image = (value: (x: number, y: number) => number) =>
  Float32Array.from({ length: 64 * 64 }, (_, at) => value(at % 64, Math.floor(at / 64)));
/**
 * A bright disc centred on pixel (30, 30), with a dim surround that is not zero.
 */
const vessel = (r: number) => image((x, y) => (Math.hypot(x - 30, y - 30) <= r ? 900 : 100));

// A VENC of 128 over 2048 steps gives 0.0625, and unsigned values have their zero at 2048. Slope 2
// doubles the range, so the typed 256 gives 0.0625 again: it takes precedence over the 128 in the
// name.
test.each<[Partial<ImageRecord>, typed: number, signed: boolean, k: number | undefined, mid?: number]>([
  [{ flow: { geVenc: 1500, geScale: 3000 / Math.PI } }, 0, true, 0.05, 0],
  [{ rescaleType: 'MM/S' }, 200, true, 0.1, 0],
  [{ sequenceName: 'fl2d1_v128in' }, 0, false, 0.0625, 2048],
  [{ sequenceName: 'fl2d1_v128in', slope: 2, intercept: -4096 }, 256, true, 0.0625, 0],
  [{}, 0, false, undefined],
])('the velocity scale of %j', (header, typed, signed, k, mid) => {
  const scale = scaleOf({ sequenceName: '', rescaleType: '', ...header } as ImageRecord, typed, signed);
  expect(scale && [scale.k, scale.mid]).toEqual(k ? [expect.closeTo(k, 9), mid] : null);
});

test('the image type tells velocity from magnitude, where it can', () => {
  const types = ['PRIMARY\\PHASE CONTRAST\\M', 'PRIMARY\\VELOCITY MAP', 'DERIVED\\P\\ND', 'PRIMARY\\PHASE CONTRAST'];
  expect(types.map((imageType) => kindByHeader({ imageType } as ImageRecord))).toEqual(['m', 'v', 'v', null]);
});

// Twenty phases of 39 ms cover 780 of 800 ms, which counts as the whole beat, so each gets 800 /
// 20 = 40 ms. At 38 ms they cover 760 of 1000, and the step stays 38. The nominal interval
// outranks the heart rate: 60000 / 800 = 75. A repeated time is not a gap.
test('phases that stop short of the heartbeat count for their own time only', () => {
  const times = (step: number) => Array.from({ length: 20 }, (_, t) => t * step);
  expect(beat(times(39), { nominalInterval: 800 })).toMatchObject({ rr: 800, dt: 0.04, full: true, hr: 75 });
  expect(beat(times(38), { nominalInterval: 1000 })).toMatchObject({ dt: 0.038, full: false });
  expect(beat([], { heartRate: 60 })).toMatchObject({ rr: 1000, dt: Number.NaN, full: false, hr: 60 });
  expect(beat(times(40), { heartRate: 60 })).toMatchObject({ rr: 1000, dt: 0.04, full: true, hr: 60 });
  expect(beat(times(40), { heartRate: 60, nominalInterval: 800 })).toMatchObject({ hr: 75 });
  expect(beat([0, 0, 40, 80], {})).toMatchObject({ rr: 160, missing: [] });
});

test('the neighbours of a phase without a velocity image stand for it', () => {
  const times = Array.from({ length: 20 }, (_, t) => t * 40);
  const without = (...lost: number[]) => times.filter((_, t) => !lost.includes(t));
  const inTheMiddle = beat(without(7), { nominalInterval: 800 });
  expect(inTheMiddle).toMatchObject({ dt: 0.04, full: true, missing: [7] });
  // These are phases 5, 6, 8 and 9: the two beside the gap take half of the lost phase each.
  expect(inTheMiddle.shares.slice(5, 9)).toEqual([1, 1.5, 1.5, 1]);
  // Only a magnitude tells of the first phase.
  expect(beat(without(0, 8, 9), {}, times)).toMatchObject({ rr: 800, missing: [0, 8, 9] });
  // With nothing before it, the lost first phase goes wholly to the second, which then counts
  // twice.
  expect(beat(without(0), {}, times).shares[0]).toBe(2);
});

test('an outline is not found at the edge or in a leak, and keeps its neighbour’s where the vessel is lost', () => {
  // The first seed lies on the edge and the second in the background. The third is inside a disc
  // that spans 13 to 47 and doesn't touch the edge, yet it is refused too.
  expect([grow(vessel(8), GRID, [0, 30]), grow(vessel(8), GRID, [5, 5]), grow(vessel(17), GRID, [30, 30])]).toEqual([
    null,
    null,
    null,
  ]);
  // Tracking starts from phase 1, with 197 pixels. Phase 0 has only 113 and takes over that
  // outline, and phase 3, a single bright pixel, takes the 225 of phase 2. Phase 4 is found again
  // from there.
  const { masks, kept } = track([vessel(6), vessel(8), vessel(8.5), vessel(0), vessel(9)], GRID, [30, 30], 1)!;
  expect(kept).toEqual([0, 3]);
  expect(masks.map((mask) => indicesOf(mask).length)).toEqual([197, 197, 225, 225, 253]);
});

test('of two equal pieces the first stays, and rows don’t join at their ends', () => {
  // As rows this reads 011, 100, 100. Indices 2 and 3 are neighbours in the array but not in the
  // picture, and the diagonal pair 1 and 3 doesn't join either. That leaves two pieces of two
  // pixels.
  expect([...largest(Uint8Array.of(0, 1, 1, 1, 0, 0, 1, 0, 0), 3, 3)]).toEqual([0, 1, 1, 0, 0, 0, 0, 0, 0]);
});

// 50 cm/s through 1 cm² for 0.8 s is 40 ml, at 75 beats 3 l/min, and 4 × 0.5² gives a gradient of
// 1 mmHg. The range includes both ends: five phases of 0.04 s make 10 ml. A part of the beat has
// no minute volume, and without forward flow there is no regurgitant fraction.
test.each<[speed: number, Partial<MeasureOptions>, object]>([
  [50, {}, { fwd: 40, net: 40, perMin: 3, gradient: 1, sign: 1, aliased: false }],
  [-50, {}, { fwd: 40, vmax: 50, sign: -1 }],
  [-50, { flip: true }, { fwd: 0, back: -40, rf: Number.NaN }],
  [50, { range: [5, 9] }, { fwd: 10, perMin: Number.NaN }],
  [50, { offsets: Array(20).fill(25) }, { fwd: 20 }],
  [99, {}, { aliased: true }],
])('1 cm² at %d cm/s with %j', (speed, options, expected) => {
  const mask = Uint8Array.from(image((x, y) => +(x < 10 && y < 10)));
  const phases = <T>(one: T) => Array<T>(20).fill(one);
  const usual = { w: 64, rr: 800, dt: 0.04, full: true, venc: 100 };
  expect(measure(phases(image(() => speed)), phases(mask), 1, { ...usual, ...options })).toMatchObject(expected);
});

test('a jet beyond the VENC is put back', () => {
  const mask = circle(GRID, [30.5, 30.5], 8);
  // The speed falls from 160 in the middle to 0 at a radius of 8 pixels. Above 100 it wraps round
  // by twice the VENC, so 160 is seen as −40.
  const truth = indicesOf(mask).map((at) => 160 - 2.5 * (((at % 64) - 30) ** 2 + (Math.floor(at / 64) - 30) ** 2));
  const seen = truth.map((value) => (value > 100 ? value - 200 : value));
  expect(unwrap(mask, 64, seen, 100)).toBe(truth.filter((value) => value > 100).length);
  // `unwrap` corrects the list in place and returns how many values it changed, so both are
  // checked.
  expect(seen).toEqual(truth);
});

test('the offset is fitted to still tissue, not to the vessel or the air', () => {
  // The slope is the offset to be found. The right part changes by 80 between the phases, so it is
  // not still, and the top rows carry a false 30 where the magnitude is only 5.
  const vels = [0, 80].map((jet) => image((x, y) => 1 + 0.01 * x - 0.02 * y + (x > 44 ? jet : 0) + (y < 9 ? 30 : 0)));
  const tissue = image((_, y) => (y < 9 ? 5 : 500));
  const near = (value: number) => expect.closeTo(value, 4);
  expect(staticPlane(vels, [tissue, tissue], GRID)).toEqual({ a: near(1), b: near(0.01), c: near(-0.02) });
  // Here only the 81 pixels of a small disc have any signal, too few for a fit, so the answer is
  // null and not a doubtful plane.
  expect(staticPlane(vels, [vessel(5).map((value) => value - 100)], GRID)).toBeNull();
});
