/*
 * Checks which samples a cut, a tube and a bone removal leave in small made-up volumes. Expected
 * coordinates come from a plain condition on patient positions, not from the edits' own slice
 * loops. Edits zero the samples in place, so the expected list has to be read before the edit
 * runs.
 */
import { expect, test } from 'vitest';
import { volumeOf } from '../../../../test/studies/volumes.ts';
import { limitsOf } from '../scene/bodyMask.ts';
import { START_CAMERA, screenMap, VIEWS } from '../scene/camera.ts';
import { type SampledVolume, sampleVolume } from '../scene/sampledVolume.ts';
import { applyBone, applyCut, applyTube } from './applyEdits.ts';

const solid = (extent: [number, number, number], mm: number | [number, number, number] = 1) =>
  sampleVolume(
    volumeOf(extent, mm, () => 500),
    { ct: true },
  );

/** The patient coordinates of the samples that are left. */
const left = ({ sample, W, H, O, s }: SampledVolume) =>
  [...sample.keys()]
    .filter((at) => sample[at])
    .map((at) => [at % W, Math.floor(at / W) % H, Math.floor(at / W / H)].map((i, axis) => O[axis]! + i * s[axis]!));

// Each condition leaves out the axis of depth. From the back, the picture's left is the side of
// positive x.
test.each([
  ['front', true, ([x = 0, , z = 0]: number[]) => !(x < 0 && x > -4 && z > 1 && z < 5)],
  ['left', true, ([, y = 0, z = 0]: number[]) => !(y < 0 && y > -4 && z > 1 && z < 5)],
  ['back', false, ([x = 0, , z = 0]: number[]) => x > 1 && x < 5 && z > 1 && z < 5],
] as const)(
  'the upper left of a picture from the %s is cut through the depth (inside: %s)',
  async (side, inside, stays) => {
    const vol = await solid([19, 19, 19]);
    const expected = left(vol).filter(stays);
    // 8 mm in 80 pixels: most of the volume lies beyond the picture's edges.
    const map = screenMap(vol, { ...START_CAMERA, ...VIEWS[side], zoom: vol.diag / 8.2 }, 80, 80);
    // Ones in the first 38 columns of the first 38 rows, about 3.8 mm each way.
    const mask = Uint8Array.from({ length: 80 * 80 }, (_, i) => Number(i % 80 < 38 && i < 38 * 80));
    // 20 samples along each axis make 8000.
    const all = 8000 - expected.length;
    expect(await applyCut(vol, { inside, mask, map }, 1)).toEqual({ all, tissue: all });
    expect(left(vol)).toEqual(expected);
    // A sample already at 0 is not counted twice.
    expect(await applyCut(vol, { inside, mask, map }, 1)).toMatchObject({ all: 0 });
  },
);

test.each([true, false])('of what is cut away only tissue counts, not the air around it (CT: %s)', async (ct) => {
  const ball = volumeOf([19, 19, 19], 1, (...at) => (Math.hypot(...at.map((i) => i - 9)) < 5 ? 60 : ct ? -990 : 1));
  const vol = await sampleVolume(ball, { ct, range: { lo: 0, hi: 100 } });
  const map = screenMap(vol, START_CAMERA, 80, 80);
  const cut = { inside: true, mask: new Uint8Array(80 * 80).fill(1), map };
  // The contour covers the whole picture, so air and ball both go.
  const { all, tissue } = await applyCut(vol, cut, limitsOf(vol, ct)[1]);
  expect(all).toBe(8000);
  expect(tissue).toBe([...ball.data].filter((value) => value === 60).length);
});

test('a tube keeps what its spheres hold, in millimetres and up to the edge of the volume', async () => {
  const vol = await solid([20, 20, 20], [0.5, 1, 2]);
  // Unequal spacing tells millimetres from samples: 4 mm is 8 samples along x but 2 along z.
  const tube = [
    { p: [0.2, 0.1, 0.3], r: 4 },
    { p: [9.1, -9.2, 9.3], r: 3 },
    { p: [-40, 0, 0], r: 3 },
  ] as const;
  const expected = left(vol).filter((at) => tube.some(({ p, r }) => Math.hypot(...p.map((v, i) => v - at[i]!)) <= r));
  await applyTube(vol, tube);
  expect(left(vol)).toEqual(expected);
});

test('bone blocks count in voxels of the source, also where the samples are reduced', async () => {
  const vol = await solid([1023, 7, 4]);
  const mask = new Uint8Array(256 * 2 * 2);
  // The last block: column 255, row 1, layer 1, at index 1023.
  mask[(1 * 2 + 1) * 256 + 255] = 1;
  const before = left(vol);
  // With samples two voxels wide in the plane, a block of 4 × 4 × 2 voxels holds 2 × 2 × 2 = 8.
  expect(await applyBone(vol, { mask, mx: 256, my: 2, mz: 2, dx: 4, dy: 4, dz: 2 })).toMatchObject({ all: 8 });
  expect(left(vol)).toEqual(before.filter(([x = 0, y = 0, z = 0]) => !(x > 508 && y > 0 && z >= 0 && z < 2)));
});
