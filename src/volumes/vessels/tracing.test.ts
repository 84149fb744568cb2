/*
 * Checks vessel tracing on volumes computed from formulas, so the true middle line is known and a
 * traced line is judged by its distance from that, not by stored coordinates. Small helpers build
 * upright lines and reduce lines to their z values for comparison. The scenes then add one
 * difficulty at a time: bone that touches the vessel, noise, bends, walls, widenings and voxels
 * without a value. Clicks are often set off the middle, so a trace that merely kept to them would
 * fail the limits.
 */
import { describe, expect, test } from 'vitest';
import { S_TUBE, volumeOf, within } from '../../../test/studies/volumes.ts';
import type { PatientPoint } from '../../base/records/points.ts';
import { findAorta } from './findAorta.ts';
import { type Polyline, resample, thinCurve } from './polyline.ts';
import { vesselPath } from './vesselPath.ts';
import { trimEnds, vesselTrack } from './vesselTrack.ts';

/**
 * On the z axis the differences between levels are also the distances walked along the line.
 */
const upright = (levels: number[]): Polyline => levels.map((z) => [0, 0, z]);
const levels = (line: Polyline) => line.map(([, , z]) => z);
const extent = (line: Polyline) => Math.max(...levels(line)) - Math.min(...levels(line));

// The short-end limit is 0.3 of the step. Thinning at 4 mm drops an end 1 mm on, since 1 < 1.2,
// and keeps one 2 mm on. Resampling at 1 mm replaces the point at 2 by an end at 2.25, but keeps
// both for 2.5.
test.each([
  ['thinning drops a short end', thinCurve(upright([0, 2, 4, 5]), 4), [0, 4]],
  ['thinning keeps a longer one', thinCurve(upright([0, 2, 4, 6]), 4), [0, 4, 6]],
  ['a short end replaces the last even point', resample(upright([0, 0.5, 2.25]), 1), [0, 1, 2.25]],
  ['a longer one is appended', resample(upright([0, 0.5, 2.5]), 1), [0, 1, 2, 2.5]],
  ['one point stays one', thinCurve(resample(upright([3]), 1), 4), [3]],
])('%s', (_name, line, expected) => expect(levels(line)).toEqual(expected));

describe('an S-shaped vessel that touches a column of bone', () => {
  // A sine of the place instead of random numbers: at most 25 either way, and the same in each
  // run.
  const noise = (x: number, y: number, z: number) => 25 * Math.sin(x * 127.1 + y * 311.7 + z * 74.7 + x * y * z);
  // The shift applies to x and y alike, so `aside` 1 lies about 1.4 mm from the middle within the
  // slice.
  const onTube = (z: number, aside = 0): PatientPoint => [S_TUBE.middleX(z) + aside, aside, z];

  describe.each([
    ['clean', volumeOf([56, 40, 72], 0.5, S_TUBE.value)],
    ['noisy', volumeOf([56, 40, 72], 0.5, (x, y, z) => S_TUBE.value(x, y, z) + noise(x, y, z))],
  ])('%s', (_noise, volume) => {
    test.each([
      ['from one click', () => vesselTrack(volume, onTube(-5, 1), 4, true)],
      ['from a click beside the column', () => vesselTrack(volume, onTube(16, 1), 4, true)],
      ['between two clicks', () => vesselPath(volume, onTube(-30, 1.5), onTube(30, -1.5), 4, true)],
    ])('%s the line keeps to its middle', (_name, trace) => {
      const line = trace()!;
      // Without a least extent, a short stub in the middle of the vessel would pass the two
      // distance checks.
      expect(extent(line)).toBeGreaterThan(54);
      expect(Math.max(...line.map(([x, y, z]) => S_TUBE.away(x, y, z)))).toBeLessThan(1);
      expect(Math.min(...line.map(([x, y]) => S_TUBE.beyondColumn(x, y)))).toBeGreaterThan(1);
    });
  });

  test('no vessel is found in plain tissue or outside the volume', () => {
    const volume = volumeOf([56, 40, 72], 1, S_TUBE.value);
    expect(vesselTrack(volume, [-22, 15, 0], 4, true)).toBeNull();
    expect(vesselTrack(volume, onTube(37), 4, true)).toBeNull();
  });
});

test('a path round a wide bend on MR runs along its middle, not along the inner wall', () => {
  // The middle line is a circle of radius 32 about x = 0, z = −20. The first click, at x = −29 and
  // y = 3, lies 3 mm inside it and 3 mm to the side.
  const away = (x: number, y: number, z: number) => Math.hypot(Math.hypot(x, z + 20) - 32, y);
  const arch = volumeOf([110, 50, 80], 1, (x, y, z) => 100 + 900 * within(away(x, y, z), 11));
  const line = vesselPath(arch, [-29, 3, -20], [34, -2, -20])!;
  expect(line[0]![0]).toBeLessThan(0);
  expect(Math.max(...line.map(([x, y, z]) => away(x, y, z)))).toBeLessThan(1);
});

describe('two clicks with a wall between them', () => {
  /** A hairpin whose limbs, 50 mm apart, rise from z = −60 and meet in an arch that peaks at z = 25. */
  const away = (x: number, y: number, z: number) => Math.hypot(Math.hypot(x, Math.max(0, z)) - 25, y);
  const ends: [PatientPoint, PatientPoint] = [
    [-25, 0, -45],
    [25, 0, -45],
  ];
  const chest = (between: (x: number, y: number, z: number) => boolean) =>
    volumeOf([90, 40, 120], 2, (x, y, z) => (away(x, y, z) < 8 || between(x, y, z) ? 400 : 40));

  test('are joined over the arch, not through the chamber between its limbs', () => {
    // The chamber reaches 13 mm from the middle and the limbs begin at 17, so a short cut would
    // cross only 4 mm of tissue on either side. Its centre is 25 mm from the hairpin's middle
    // line, far over the limit of 3.
    const line = vesselPath(
      chest((x, y, z) => Math.hypot(x, y, z + 45) < 13),
      ...ends,
      4,
      true,
    )!;
    expect(Math.max(...line.map(([x, y, z]) => away(x, y, z)))).toBeLessThan(3);
  });

  test('are joined across a short stenosis, although a long way leads round it', () => {
    const narrowed = chest((x, y, z) => Math.abs(x) < 25 && Math.hypot(y, z + 45) < 5);
    // Column 22 is the middle one of 45, so the bridge dims to 230 for a single voxel of its
    // length. Only the first half of the data is changed, which leaves the arch open as the long
    // way round.
    narrowed.data.forEach((value, at) => {
      if (value === 400 && at % narrowed.cols === 22 && at < narrowed.data.length / 2) narrowed.data[at] = 230;
    });
    // The way over the arch would climb from z = −45 to about 25, an extent near 70.
    expect(extent(vesselPath(narrowed, ...ends, 4, true)!)).toBeLessThan(15);
  });
});

test('a vessel as wide as the ascending aorta is traced from one click', () => {
  const volume = volumeOf([90, 90, 100], 1.5, (x, y) => 40 + 360 * within(Math.hypot(x, y), 18));
  const line = vesselTrack(volume, [4, -3, 0], 4, true)!;
  expect(extent(line)).toBeGreaterThan(60);
  expect(Math.max(...line.map(([x, y]) => Math.hypot(x, y)))).toBeLessThan(1);
});

test.each([
  ['a vessel that opens into a sac is traced up to it, and that is told', 25, true],
  ['a small widening is passed', 8, false],
])('%s', (_name, radius, told) => {
  const inSac = (x: number, y: number, z: number) => Math.hypot(x, y, z - 40) < radius;
  const volume = volumeOf([50, 50, 130], 1.5, (x, y, z) => (Math.hypot(x, y) < 5 || inSac(x, y, z) ? 400 : 40));
  let widened = false;
  const line = vesselTrack(volume, [0, 0, -60], 4, true, () => {
    widened = true;
  })!;
  // Both answers must agree: the sac stops the line short of its centre at z = 40 and calls back,
  // while the small widening does neither.
  expect([widened, Math.max(...levels(line)) < 40]).toEqual([told, told]);
});

test('voxels without a value cut the way', () => {
  // The gap depends on z alone, so it spans the whole slice and no path can lead round it.
  const cut = volumeOf([20, 20, 30], 1, (x, y, z) =>
    Math.abs(z) < 2 ? Number.NaN : 400 * within(Math.hypot(x, y), 3),
  );
  expect(vesselPath(cut, [0, 0, -10], [0, 0, 10])).toBeNull();
});

test('an end that runs into a chamber is trimmed, unless it is bad through a quarter of the line', () => {
  const volume = volumeOf([50, 50, 100], 1, (x, y, z) => 40 + 360 * (z > 30 ? 1 : within(Math.hypot(x, y), 4)));
  // Points at 32, 36, 40 and 44 lie in the chamber. They are 4 of the 23 from −44, and get
  // trimmed, but 4 of the 11 from 4, over a quarter, so that line stays whole.
  const line = (from: number) => upright(Array.from({ length: (44 - from) / 4 + 1 }, (_, n) => from + 4 * n));
  expect(levels(trimEnds(volume, line(-44), true))).toEqual(levels(line(-44)).filter((z) => z < 30));
  expect(trimEnds(volume, line(4), true)).toEqual(line(4));
});

test('the aorta is the column at the back, not the one in front, the spine or a vessel at the side', () => {
  const disc = (x: number, y: number, cx: number, cy: number, radius: number) => Math.hypot(x - cx, y - cy) < radius;
  const chest = (contrast: number) =>
    volumeOf([240, 200, 145], [1.5, 1.5, 5], (x, y) => {
      if (disc(x, y, 0, 70, 18)) return 900;
      // The three vessels share one contrast and the one in front is the widest, so neither
      // brightness nor size alone picks the aorta at (15, 30).
      return disc(x, y, 15, 30, 12) || disc(x, y, -10, -30, 16) || disc(x, y, 90, 60, 10) ? contrast : 40;
    });
  const [x, y] = findAorta(chest(350), true)!;
  expect(Math.hypot(x - 15, y - 30)).toBeLessThan(1);
  // At 60 the vessels stand only 20 above the tissue, too little for an aorta to be reported.
  expect(findAorta(chest(60), true)).toBeNull();
});
