/*
 * Checks curvedStack, and the sections that sectionStack cuts along its curve, against volumes
 * whose values follow from a formula. The shared volume writes the position into each value, so a
 * pixel tells which point was sampled; another holds a winding tube whose middle line supplies the
 * curve. The expected numbers come from the voxel spacing, which sets the step, from the distance
 * to the centre slice and from the direction across.
 */
import { expect, test } from 'vitest';
import { S_TUBE, volumeOf } from '../../test/studies/volumes.ts';
import { worldAt } from '../base/geometry/imagePlane.ts';
import { distance, dot } from '../base/geometry/vectors.ts';
import type { PatientPoint } from '../base/records/points.ts';
import type { ReformattedImage } from '../base/records/volumes.ts';
import { OUTSIDE_HU } from '../dicom/pixels/values.ts';
import { curvedStack } from './curvedStack.ts';
import { sectionStack } from './sectionStack.ts';

/** Every voxel tells where it lies. */
const place = (x: number, y: number, z: number) => 100 * x + y + z / 100;
const volume = volumeOf([30, 40, 110], 0.5, place);
const DOWN: PatientPoint[] = [
  [1, 0, 50],
  [1, 0, -50],
];
const pixel = ({ pixels, cols }: ReformattedImage, x: number, y: number) => pixels![y * cols + x]!;

test('a straight curve: its samples, its depth and which way the image lies', () => {
  // The sweep has length 2 and must act like a unit vector, or the 40 mm width would change.
  const stack = curvedStack(volume, DOWN, [0, 2, 0], 'y');
  expect(stack).toMatchObject({ length: expect.closeTo(100), step: 0.5, count: 101, center: 50 });
  const image = stack.get(60);
  expect(image).toMatchObject({ rows: 201, cols: 81, curved: { depth: 5 }, position: undefined });
  // Across is +y and along is −z, so depth, U × T, points to −x: slice 60 lies 10 × 0.5 mm deep,
  // at x = 1 − 5 = −4.
  expect(pixel(image, 0, 0)).toBeCloseTo(place(-4, -20, 50), 3);
  expect(pixel(image, 80, 200)).toBeCloseTo(place(-4, 20, -50), 3);
  expect(distance(stack.surfaceAt(60).at(-1)!, [-4, 0, -50])).toBeCloseTo(0);
  // Slice 0 lies 25 mm the other way, at x = 26, beyond the volume.
  expect(pixel(stack.get(0), 40, 100)).toBe(OUTSIDE_HU);
  const across = curvedStack(volume, DOWN, [0, 1, 0], 'x').get(60);
  expect([across.cols, across.rows, pixel(across, 200, 3)]).toEqual([201, 81, pixel(image, 3, 200)]);
});

// Half 4 around slice 50 takes slices 46 to 54, from x = 3 to x = −1. Higher x gives higher
// values, so mip finds 3, minip −1 and the mean 1.
test.each([
  ['mip', 3],
  ['minip', -1],
  ['avg', 1],
] as const)('a %s slab combines the depth slices around the shown one', (mode, x) => {
  const image = curvedStack(volume, DOWN, [0, 1, 0], 'y').get(50, { mode, half: 4 });
  expect(pixel(image, 40, 100)).toBeCloseTo(place(x, 0, 0), 3);
  expect(image.sliceThickness).toBe(4.5);
});

test('a winding vessel is straightened into the middle column, and each section is centred on it', () => {
  const tube = volumeOf([56, 40, 72], 0.5, S_TUBE.value);
  const points = Array.from({ length: 17 }, (_, n): PatientPoint => [S_TUBE.middleX(32 - 4 * n), 0, 32 - 4 * n]);
  const stack = curvedStack(tube, points, [1, 0, 0], 'y');
  const image = stack.get(stack.center);
  const middle = (image.cols - 1) / 2;
  const column = (x: number) => Array.from({ length: image.rows }, (_, y) => pixel(image, x, y));
  // Four columns are 2 mm, still inside the tube; eight are 4 mm, outside it.
  expect(Math.min(...column(middle - 4), ...column(middle + 4))).toBeGreaterThan(380);
  expect(Math.max(...column(middle - 8))).toBeLessThan(60);

  const sections = sectionStack(tube, stack, 2, 30);
  expect(sections.idx.at(-1)).toBe(stack.C.length - 1);
  const section = sections.get(40);
  expect(section).toMatchObject({ rows: 241, colSpacing: 0.25, section: { at: 40, i: 80 } });
  // Pixel centres lie at halves: 120.5 is the middle of 241 pixels.
  expect(distance(worldAt(section, [120.5, 120.5])!, stack.C[80]!)).toBeCloseTo(0);
  const [x, y, z] = worldAt(section, [130.5, 120.5])!;
  // Precision −2 accepts differences below 50.
  expect(pixel(section, 130, 120)).toBeCloseTo(S_TUBE.value(x, y, z), -2);
});

test('with very fine voxels the curve still runs through the middle of the image', () => {
  const fine = volumeOf([2, 200, 4], [0.2, 0.2, 0.2], place);
  const stack = curvedStack(fine, [[0, 0, 1] as PatientPoint, [0, 0, -1]], [0, 1, 0], 'y');
  const image = stack.get(stack.center);
  // 200 mm would take 1001 columns; the limit of 800 leaves 79.9 mm on each side.
  expect(image.cols).toBe(800);
  // Row 5 lies at z = 0, so the two ends cancel only when the curve is centred.
  expect(pixel(image, 0, 5) + pixel(image, 799, 5)).toBeCloseTo(0);
});

test('turned by 90°, a straight curve is seen from the front, and an arch from square to its first view all along', () => {
  expect(distance(curvedStack(volume, DOWN, [0, 1, 0], 'y', Math.PI / 2).U[0]!, [1, 0, 0])).toBeCloseTo(0);
  const arch = [-30, 0, 25, 35, 25, 0, -30].map((z, i): PatientPoint => [i % 2, [-15, -16, -11, 0, 11, 16, 15][i]!, z]);
  const [first, second] = [0, Math.PI / 2].map((turn) => curvedStack(volume, arch, [1, 0, 0], 'y', turn).U);
  expect(Math.max(...second!.map((across, i) => Math.abs(dot(across, first![i]!))))).toBeLessThan(1e-6);
  // Neighbouring samples may differ by about 18° at most, so a sudden flip fails.
  expect(Math.min(...second!.slice(1).map((across, i) => dot(across, second![i]!)))).toBeGreaterThan(0.95);
});
