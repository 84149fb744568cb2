/*
 * Paints artificial chests with known cavities and checks that segmentBeat finds them again.
 * `chest` turns a list of radii into a volume; the tests label it, count the cells by slice and
 * compare them with discs of the radii they began with. Single phases test size, wall and the
 * direction of the right cavity, whole beats test which slices count as ventricle from phase to
 * phase, and the last cases expect no labels at all.
 */
import { expect, test } from 'vitest';
import { allSlices, CELLS, cellCentre, centroid, talliesOf } from '../../shortAxis/core/labels.ts';
import { segmentBeat } from './segmentHeart.ts';

interface Heart {
  /** The cavity's radius on each slice; 0 past the apex, negative for the atrium. */
  radii: number[];
  wall: number;
  centre: [number, number];
  /** Where the right ventricle lies. */
  side: number;
  blood: number;
  /** Its signal as a share of that of blood. */
  muscle?: number;
  /** What a millimetre towards the right adds to the logarithm of the signal. */
  shading?: number;
}

/** With papillary muscles, a bright round aorta on every slice, fat under the skin, and noise. */
function chest({ radii, wall, centre, side, blood, muscle = 0.3, shading = 0 }: Heart): Float32Array {
  // The noise starts from the same seed in each call, so a failing heart can be painted again
  // exactly.
  let seed = 1;
  return Float32Array.from({ length: CELLS * 16 }, (_, i) => {
    // The 16 slices of a cell lie side by side. Slices past the end of `radii` stay at 0.
    const size = radii[i % 16];
    if (size === undefined) return 0;
    const [x, y] = cellCentre(i >> 4);
    const radius = Math.abs(size);
    const from = (away: number, angle: number) =>
      Math.hypot(x - centre[0] - away * Math.cos(angle), y - centre[1] - away * Math.sin(angle));
    // The first match wins, so the order matters: papillary muscles cover blood, and the left
    // cavity and its wall cut the circle of the right ventricle down to a crescent. A negative
    // size gives blood without a wall.
    const tissues: [boolean, number][] = [
      [size > 15 && from(radius - 3, side + 2.4) < 4, muscle],
      [from(0, 0) < radius, 1],
      [size > 0 && from(0, 0) < radius + wall, muscle],
      [size > 15 && from(radius, side) < radius + 5, 1],
      [from(62, side + Math.PI) < 12, 1.1],
      [y < 10, 1.3],
    ];
    seed = (seed * 48_271) % 2_147_483_647;
    const light = blood * Math.exp(shading * (x - 96));
    return light * ((tissues.find(([here]) => here)?.[1] ?? 0.05) + (seed / 2_147_483_647 - 0.5) * 0.12);
  });
}

test.each<[string, Heart]>([
  ['dilated, apex first', { radii: [0, 14, 24, 30, 34, 35, 35, -24], wall: 6, centre: [96, 96], side: 3, blood: 0.7 }],
  ['in systole, base first', { radii: [-22, 17, 17, 16, 13, 8, 0], wall: 15, centre: [90, 100], side: 1, blood: 0.7 }],
  ['dim and off centre', { radii: [10, 18, 23, 25, 25], wall: 9, centre: [125, 80], side: -0.5, blood: 0.35 }],
  [
    'of low contrast, under slanting light',
    {
      radii: [0, 12, 18, 22, 24, 24, -22],
      wall: 9,
      centre: [96, 96],
      side: 3,
      blood: 0.5,
      muscle: 0.7,
      shading: 0.007,
    },
  ],
])('a heart that is %s', (_name, heart) => {
  const slices = allSlices(segmentBeat([chest(heart)])[0]!).map(talliesOf);
  const radiusOf = (cells: number) => Math.sqrt(cells / Math.PI);
  slices.forEach(({ lv, myo, rv }, z) => {
    const radius = Math.max(0, heart.radii[z] ?? 0);
    // Where the radius is 0, the limit of 0.1 allows no cell: a single one would already give
    // 0.56.
    expect(Math.abs(radiusOf(lv.count) - radius), `cavity ${z}`).toBeLessThan(radius ? 2.5 : 0.1);
    // `radius &&` stays 0 without a cavity, so no wall is expected there either.
    expect(Math.abs(radiusOf(lv.count + myo.count) - (radius && radius + heart.wall)), `wall ${z}`).toBeLessThan(2);
    expect(rv.count > 100, `right cavity ${z}`).toBe(radius > 15);
  });
  const [x, y] = centroid(slices.map(({ rv }) => rv))!;
  expect(Math.atan2(y - heart.centre[1], x - heart.centre[0])).toBeCloseTo(heart.side, 0);
});

test('the base moves little and smoothly through a beat, whatever single phases look like', () => {
  const beat = Array.from({ length: 10 }, (_, t) => {
    // 0 in phase 0, 1 in phase 5, and above 0.6 in phases 3 to 7, which have five slices of
    // ventricle instead of six.
    const systole = Math.sin((Math.PI * t) / 10) ** 2;
    const radii = [0, 12, 20, 25, 27, 27].map((radius) => radius * (1 - 0.35 * systole));
    // In the middle of systole the last slice of the ventricle has become atrium, which is then at its widest.
    const above = systole > 0.6 ? [-24, -24] : [27 * (1 - 0.35 * systole), -20];
    return { radii: [...radii, ...above, -18], wall: 7 + 4 * systole, centre: [96, 96] as [number, number], side: 3 };
  });
  const volumes = beat.map((heart, t) => chest({ ...heart, blood: t === 4 || t === 8 ? 0.3 : 0.7 }));
  const areas = segmentBeat(volumes).map((labels) => allSlices(labels).map((slice) => talliesOf(slice).lv.count));
  const sum = (values: number[]) => values.reduce((total, value) => total + value, 0);
  areas.forEach((slices, t) => {
    const real = beat[t]!.radii.filter((radius) => radius > 0);
    expect(slices.filter(Boolean), `slices of phase ${t}`).toHaveLength(real.length);
    const volume = sum(real.map((radius) => Math.PI * radius ** 2));
    // A precision of 0.7 digits allows an error of about 0.1, a tenth of the volume.
    expect(sum(slices) / volume, `volume of phase ${t}`).toBeCloseTo(1, 0.7);
  });
});

test('a chamber above the ventricle that stays full through the beat is not counted in systole', () => {
  const beat = Array.from({ length: 10 }, (_, t) => {
    const systole = Math.sin((Math.PI * t) / 10) ** 2;
    const ventricle = [0, 12, 20, 25, 27, 27].map((radius) => radius * (1 - 0.35 * systole));
    return chest({ radii: [...ventricle, 26, -18], wall: 7 + 4 * systole, centre: [96, 96], side: 3, blood: 0.7 });
  });
  const counts = segmentBeat(beat).map(
    (labels) => allSlices(labels).filter((slice) => talliesOf(slice).lv.count).length,
  );
  // In phase 0 the chamber's 26 mm fit the 27 mm of the slice below, and it counts as the sixth.
  // By phase 5 that slice has shrunk to 17.6 mm and the chamber has not.
  expect([counts[0], counts[5]]).toEqual([6, 5]);
});

// The ball is bright and round, but no ring of darker muscle closes around it.
test.each([
  ['an empty volume', () => 0],
  ['a plain ball', (x: number, y: number) => Number(Math.hypot(x - 96, y - 96) < 80) * (0.6 + 0.1 * Math.sin(x * y))],
])('%s has no heart', (_name, signal) => {
  const volume = Float32Array.from({ length: CELLS * 8 }, (_, i) => signal(...cellCentre(i >> 3)));
  expect(segmentBeat([volume])[0]!.some(Boolean)).toBe(false);
});
