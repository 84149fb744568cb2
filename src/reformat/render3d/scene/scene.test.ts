/*
 * Checks the steps that lead from a scanned volume to a 3D picture against results that can be
 * worked out by hand. Synthetic volumes are computed from coordinates centred on the origin, so a
 * position gives the expected value directly. Sampling turns them into scaled samples, and the
 * grids derived from such volumes then feed the camera, frame plan, slice outline and lung texture
 * checks. Fixtures are shared within a group, so a changed size or spacing shifts the expected
 * numbers of several tests.
 */
import { describe, expect, test } from 'vitest';
import { readImages } from '../../../../test/studies/images.ts';
import { volumeOf } from '../../../../test/studies/volumes.ts';
import { orientationLabel } from '../../../base/geometry/planes.ts';
import type { ImageRecord } from '../../../base/records/images.ts';
import type { SeriesRecord } from '../../../base/records/series.ts';
import { project, START_CAMERA, screenMap, VIEWS } from './camera.ts';
import { ctNorm, ctValue, halfValue } from './ctScale.ts';
import { planFrame, QUALITY, textureFromWorld } from './framePlan.ts';
import { startWindows } from './levels.ts';
import { type LungVoxels, lungTextureData } from './lungTexture.ts';
import { presetFor, transferFunction } from './presets.ts';
import { phaseRangeOf, reduceToBytes, sampleGrid, sampleVolume } from './sampledVolume.ts';
import { slicePlanePolygon } from './slicePolygon.ts';

/**
 * Wraps each number in a matcher, so that a whole array with rounding errors can be compared by
 * one toEqual.
 */
const closeTo = (values: number[], digits = 5) => values.map((value) => expect.closeTo(value, digits));

describe('sampling', () => {
  const DENSITIES = [-2048, -1024, Number.NaN, 0, 700, 3071, 9000];
  // An extent of 6 gives seven columns, x from -3 to 3, so x + 3 walks through the whole list in
  // every row.
  const densities = volumeOf([6, 1, 2], 1, (x) => DENSITIES[x + 3]!);
  // Bytes spread -1024 to 3071 HU over 0 to 255: 0 HU gives 1024 / 4095 × 255 = 63.8, stored as
  // 64, and 700 HU gives 107.
  const BYTES = [0, 0, 0, 64, 107, 255, 255];

  test('a CT keeps its HU, and what lies outside the scan is air', async () => {
    const { sample, half } = await sampleVolume(densities, { ct: true });
    expect(half).toBe(true);
    // Values below the scale, at its lower end and NaN all end at 0, the same as air.
    expect([...sample.subarray(0, 3)]).toEqual([0, 0, 0]);
    // 9000 HU is expected back as 3071, the top of the scale. Half floats round, hence the
    // tolerance of 1 HU.
    for (const [i, hu] of [0, 700, 3071, 3071].entries())
      expect(Math.abs(ctValue(halfValue(sample[i + 3]!)) - hu)).toBeLessThan(1);
  });

  test('a CT that is too large for half floats, or for the card, stays on the HU scale', async () => {
    // The volume has 7 × 2 × 3 = 42 samples, so a limit of 10 forces bytes from the start.
    const large = await sampleVolume(densities, { ct: true, mostHalfSamples: 10 });
    const refused = await sampleVolume(densities, { ct: true });
    // Converts the half floats in place; both routes must end with the same bytes.
    await reduceToBytes(refused);
    for (const vol of [large, refused]) {
      expect(vol).toMatchObject({ lo: -1024, hi: 3071, half: false, sample: expect.any(Uint8Array) });
      expect([...vol.sample.subarray(0, 7)]).toEqual(BYTES);
    }
  });

  test('wide images are averaged in blocks, and each sample stands at the centre of its block', async () => {
    const vol = await sampleVolume(
      volumeOf([512, 4, 2], 1, (x) => x + 256),
      { ct: false, range: { lo: 0, hi: 255 / 2 } },
    );
    // The 513 columns make 256 blocks of two and the last column is left over, so size says 512.
    // The first block covers x = -256 and -255, which puts its centre at -255.5.
    expect(vol).toMatchObject({ W: 256, H: 2, D: 3, s: [2, 2, 1], O: [-255.5, -1.5, -1], size: [512, 4, 3] });
    // The first block averages 0 and 1 to 0.5, and 0.5 / 127.5 × 255 = 1. The next averages, 2.5
    // and 4.5, give 5 and 9.
    expect([...vol.sample.subarray(0, 3)]).toEqual([1, 5, 9]);
  });

  test('one hot voxel is clipped, the thin vessels of an angiography are not', async () => {
    const angiography = volumeOf([79, 79, 39], 1, (x, y, z) => {
      // Only 12 voxels per slice lie within this radius, 480 of 256,000 in all, so clipping a
      // fixed share of the brightest samples could easily lose the vessel.
      if (Math.hypot(x, y) < 2) return 900 + 5 * z;
      return Math.hypot(x, y) < 30 ? 200 + x : 0;
    });
    angiography.data[5] = 30_000;
    const vol = await sampleVolume(angiography, { ct: false });
    // The vessel peaks at about 900 + 5 × 19.5 = 997, which must survive, while the single voxel
    // of 30,000 must not stretch the range.
    expect(vol.hi).toBeGreaterThan(997);
    expect(vol.hi).toBeLessThan(1010);
    // The MIP starts above the tissue around the vessels.
    const { mip } = await startWindows({ ...vol, lo: 0 }, false);
    expect(mip[1]).toBeGreaterThan(0.9);
  });

  test('the MIP of vessels on a black ground starts at black', async () => {
    const vessels = volumeOf([79, 79, 39], 1, (x, y) => (Math.hypot(Math.abs(x) - 15, y) < 3 ? 800 + 5 * x : 0));
    const { mip } = await startWindows(await sampleVolume(vessels, { ct: false, range: { lo: 0, hi: 900 } }), false);
    // The brightest vessel voxels reach about 887 of 900, or 0.98 of the range.
    expect(mip).toEqual([0, expect.closeTo(0.98, 1)]);
  });

  test('phases share a range only when every image has a window of its own', () => {
    const phase = (windowCenter: number, windowFromFile = true) =>
      ({ images: [{ windowCenter, windowWidth: 200, windowFromFile }] }) as SeriesRecord;
    const rangeOf = (...phases: SeriesRecord[]) => phaseRangeOf({ ...phases[0]!, phases });
    // The windows cover 0 to 200 and 600 to 800, and the shared range spans both.
    expect(rangeOf(phase(100), phase(700))).toEqual({ lo: 0, hi: 800 });
    expect(rangeOf(phase(100), phase(700, false))).toBeNull();
  });
});

describe('presets', () => {
  test.each([
    ['ct_bone', 110, [0, 0, 0, 0]],
    ['ct_bone', 253, [224, 199, 158, 15]],
    ['ct_bone', 3000, [255, 255, 247, 66]],
    ['ct_air', -650, [152, 203, 254, 5]],
    ['ct_air', -480, [0, 0, 0, 0]],
  ])('%s at %i HU', (preset, hu, texel) => {
    // Scales the HU to the nearest table entry; an entry takes four numbers, colour first and
    // opacity last.
    const at = 4 * Math.round(ctNorm(hu) * 1023);
    expect([...transferFunction(preset).subarray(at, at + 4)]).toEqual(texel);
  });

  test.each([
    ['CT', 'Thorax cta 0.6', '', 'ct_angio'],
    ['CT', 'Тонкие', 'МСКТА брюшной полости', 'ct_angio'],
    ['CT', 'RECTAL', 'Abdomen', 'ct_bone'],
    ['MR', 'Aorta', '', 'angio'],
  ])('a %s "%s" of the study "%s" starts as %s', (modality, desc, studyDesc, preset) => {
    // "RECTAL" contains the letters "CTA" but must not count as an angiography, while "МСКТА" in
    // the study's description decides when the series' own says nothing.
    expect(presetFor({ desc, images: [{ modality, studyDesc }] } as SeriesRecord)).toBe(preset);
  });
});

describe('camera', () => {
  const box = volumeOf([1, 1, 1], 1, () => 0);
  // Only the geometry is needed here, so the sizes of a large CT are laid over a tiny volume whose
  // data do not match them.
  const grid = sampleGrid({ ...box, cols: 512, rows: 512, sizes: [512, 512, 400], spacing: [0.5, 0.5, 1] });

  test.each([
    ['front', 'PLH'],
    ['back', 'ARH'],
    ['left', 'RPH'],
    ['right', 'LAH'],
    ['top', 'FLP'],
    ['bottom', 'HLA'],
  ] as const)('from the %s, ahead, right and up are %s', (name, letters) => {
    const { fwd, right, up } = screenMap(grid, { ...START_CAMERA, ...VIEWS[name] }, 1, 1);
    expect([fwd, right, up].map(orientationLabel).join('')).toBe(letters);
  });

  test('a panned view moves the volume the other way', () => {
    const map = screenMap(grid, { ...START_CAMERA, zoom: grid.diag / 200, panX: 10, panY: 20 }, 400, 200);
    // The centre of a 400 × 200 canvas is (200, 100). At this zoom the pan counts in pixels: 10
    // moves the volume left to 190, 20 moves it down to 120.
    expect(project(map, grid.center)).toEqual(closeTo([190, 120]));
  });

  test('the sharp picture of a large CT comes in strips, the moving one small and at once', () => {
    const plan = (moving: boolean) =>
      planFrame(grid, START_CAMERA, { width: 1920, height: 1080 }, moving, QUALITY.full);
    // At rest the canvas keeps its full resolution and the work is split up; in motion about a
    // quarter of the pixels and a longer step let one strip do.
    expect(plan(false)).toMatchObject({ step: expect.closeTo(0.54), strips: 15, map: { cw: 1920, ch: 1080 } });
    expect(plan(true)).toMatchObject({ step: expect.closeTo(0.98), strips: 1, map: { cw: 943, ch: 530 } });
  });

  test('the centre of a sample lands on the centre of its texel, also in a sagittal volume', () => {
    const turned = { ...grid, R: grid.C, C: [0, 0, -1], N: [-1, 0, 0], O: [7, 8, 9] } satisfies typeof grid;
    const matrix = textureFromWorld(turned);
    // Sample 10 along R, 20 along C and 30 along N, each index times its spacing and added to the
    // origin.
    const point = [7 - 30 * 1, 8 + 10 * 0.5, 9 - 20 * 0.5, 1];
    const texel = [0, 1, 2].map((row) =>
      point.reduce((sum, value, column) => sum + value * matrix[column * 4 + row]!, 0),
    );
    // Texture coordinates count from a texel's edge, so the centre of sample 10 lies at 10.5 /
    // 512.
    expect(texel).toEqual(closeTo([10.5 / 512, 20.5 / 512, 30.5 / 400]));
  });
});

describe('the outline of a slice', () => {
  // Ten samples per axis from -4.5 to 4.5; half a sample more on each side puts the faces of the
  // box at ±5.
  const grid = sampleGrid(volumeOf([9, 9, 9], 1, () => 0));
  const [r2, r6] = [Math.SQRT1_2, 1 / Math.sqrt(6)];

  test('on a face of the box it is that face, and beyond the box nothing', () => {
    const axial = (z: number) => slicePlanePolygon(grid, { position: [0, 0, z], rowDir: [1, 0, 0], colDir: [0, 1, 0] });
    expect(axial(5).join(' ')).toBe('-5,-5,5 5,-5,5 5,5,5 -5,5,5');
    expect(axial(5.1)).toEqual([]);
  });

  test('across the diagonal it goes round a hexagon', () => {
    // Both directions are unit vectors perpendicular to (1, 1, 1), so the plane x + y + z = 0 cuts
    // six edges of the box at their midpoints.
    const points = slicePlanePolygon(grid, { position: [0, 0, 0], rowDir: [r2, -r2, 0], colDir: [r6, r6, -2 * r6] });
    // at(-1) pairs the first point with the last and closes the outline. Points in a wrong order
    // would give longer sides.
    const sides = points.map((point, i) => Math.hypot(...point.map((value, n) => value - points.at(i - 1)![n]!)));
    expect(sides).toEqual(closeTo(Array(6).fill(5 * Math.SQRT2)));
  });
});

describe('lungs', () => {
  const [SIDE, SLICES] = [128, 3];

  /** `flipped` images run from the patient's left to the right. */
  async function lungsOf(isLung: (x: number) => boolean, flipped = false) {
    const rowDir: [number, number, number] = [flipped ? -1 : 1, 0, 0];
    const images = await readImages({ slices: SLICES, rows: SIDE, cols: SIDE, spacing: 1, plane: [rowDir, [0, 1, 0]] });
    const [{ position }] = images as [ImageRecord];
    // The column is turned into a patient coordinate first, so flipped rows describe the same
    // anatomy.
    const flag = Uint8Array.from({ length: SIDE * SIDE * SLICES }, (_, i) =>
      isLung(position![0] + rowDir[0] * (i % SIDE)) ? 2 : 3,
    );
    const mask: LungVoxels = { images, w: SIDE, h: SIDE, s: 1, flag };
    const grid = sampleGrid(volumeOf([SIDE - 1, SIDE - 1, SLICES - 1], 1, () => 0));
    return lungTextureData(mask, { ...grid, R: rowDir, O: position! });
  }

  test.each([false, true])('the right lung goes into the first channel (flipped rows: %s)', async (flipped) => {
    const { data, separate } = (await lungsOf((x) => (x > -60 && x < -4) || (x > 12 && x < 52), flipped))!;
    // The two channels alternate in the data. Dividing by 64 rows and the slices leaves the width
    // of a lung in texels.
    const texels = (channel: number) => data.filter((value, i) => value && i % 2 === channel).length / (64 * SLICES);
    // The lungs are 56 and 40 columns wide, halved to 28 and 20 in the texture. The wider one lies
    // at negative x, the patient's right, and keeps its channel when the rows are flipped.
    expect([separate, texels(0), texels(1)]).toEqual([true, 28, 20]);
  });

  test('lungs that touch are not told apart, and a mask without lungs gives nothing', async () => {
    // One connected region still gives a texture, only without separate sides.
    expect((await lungsOf((x) => Math.abs(x) < 60))?.separate).toBe(false);
    expect(await lungsOf(() => false)).toBeNull();
  });
});
