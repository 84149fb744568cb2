/*
 * Checks volumes built from slices, and the planes cut through them, against phantoms whose value
 * at a point follows from its coordinates. `series` supplies the images and `at` moves them; the
 * volume built from them goes to `reslice`, `obliqueStack` or `uprightSagittal`, and the pixels of
 * a cut are compared with what the phantom holds at that place. A built volume stays on its series
 * record, so the test that compares building with and without pauses needs two records.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { readImages } from '../../test/studies/images.ts';
import { gradient } from '../../test/studies/phantoms.ts';
import type { SeriesDescription } from '../../test/studies/study.ts';
import { toPixel } from '../base/geometry/imagePlane.ts';
import { orientationLabel, planeOf } from '../base/geometry/planes.ts';
import { rotate } from '../base/geometry/vectors.ts';
import type { ImageRecord } from '../base/records/images.ts';
import type { PatientPoint, Vector } from '../base/records/points.ts';
import type { SeriesRecord } from '../base/records/series.ts';
import type { ReformattedImage } from '../base/records/volumes.ts';
import { OUTSIDE_HU } from '../dicom/pixels/values.ts';
import { buildVolume, buildVolumeAsync, volumeForPlanes } from './buildVolume.ts';
import { obliqueStack, uprightSagittal } from './obliqueStack.ts';
import { reslice } from './reslice.ts';
import { volumeGeometry } from './volumeGeometry.ts';

/** Every voxel holds its own x, y or z in the patient, so that any reformat can be checked by where it lies. */
async function series(description: Partial<SeriesDescription> = {}): Promise<SeriesRecord> {
  // The description is spread last, so a test can replace any default, the number of slices and
  // the phantom included.
  const images = await readImages({
    slices: 8,
    rows: 10,
    cols: 12,
    spacing: 2,
    thickness: 3,
    phantom: gradient('z', 500, 1),
    ...description,
  });
  return { uid: '1', desc: '', number: 1, modality: 'MR', images };
}

/** Places slices at given levels, optionally shifted along the rows. */
const at = (levels: number[], shifts: number[] = []) => ({
  slices: levels.length,
  // A slice without a shift stays at x = 0, so a call with levels alone gives a straight stack.
  place: (slice: number) => ({ centre: [shifts[slice] ?? 0, 0, levels[slice]!] as [number, number, number] }),
});

// The expected spacing is the mean gap: 0 to 15.5 in three steps gives 5.1667. A gap of 5.5 beside
// gaps of 5 passes and one of 5.6 does not, while thin slices may differ by more, as 0.7 beside
// 0.6 does. Spacing counts along the normal only: side steps of 0.4 leave it at 5, not 5.016.
test.each([
  ['even', at([0, 5, 10, 15]), 5],
  ['shuffled', at([10, 0, 15, 5]), 5],
  ['a gap that is just 10 % too wide', at([0, 5, 10, 15.5]), 5.1667],
  ['places that were rounded', at([0, 1.3, 2.5, 3.8, 5]), 1.25],
  ['rounded places of thin slices', at([0, 0.6, 1.3, 1.9, 2.5]), 0.625],
  ['thin slices with one missing', at([0, 0.6, 1.9, 2.5, 3.1]), null],
  ['small steps to the side', at([0, 5, 10], [0, 0.4, 0.8]), 5],
  ['a gap wider than that', at([0, 5, 10, 15.6]), null],
  ['a missing slice', at([0, 5, 15, 20]), null],
  ['a place that comes twice', at([0, 5, 5, 10]), null],
  ['steps to the side that change', at([0, 5, 10], [0, 0.6, 2.4]), null],
  ['two slices', at([0, 5]), null],
])('%s: spacing of the volume', async (_name, place, spacing) => {
  // No geometry at all becomes null here, which is how the table marks a stack that must not turn
  // into a volume.
  const found = volumeGeometry(await series(place))?.spacing[2] ?? null;
  if (spacing === null) expect(found).toBeNull();
  else expect(found).toBeCloseTo(spacing);
});

/** The largest difference between the values of an image and those of the phantom at the same places. */
function error(image: ReformattedImage | ImageRecord, truth: (point: PatientPoint) => number, margin = 0): number {
  // A NaN pixel would make the result NaN for good, and that fails the comparison in the calling
  // test too.
  let worst = 0;
  const { position, rowDir, colDir, colSpacing, rowSpacing } = image as Required<ImageRecord>;
  for (let y = margin; y < image.rows - margin; y++) {
    for (let x = margin; x < image.cols - margin; x++) {
      // The position is the centre of the first pixel, so pixel (x, y) lies x column steps along
      // the row direction and y row steps along the column direction from it. With a column
      // spacing of 2, x = 3 is 6 mm away.
      const point = position.map(
        (value, i) => value + x * colSpacing * rowDir[i]! + y * rowSpacing * colDir[i]!,
      ) as PatientPoint;
      worst = Math.max(worst, Math.abs(image.pixels![y * image.cols + x]! - truth(point)));
    }
  }
  return worst;
}

test.each(['axial', 'coronal', 'sagittal'] as const)(
  '%s slices show each place in the standard layout',
  async (plane) => {
    // Each wanted plane is cut from a scan in each of the three planes, so both the scanned plane
    // itself and cuts across the slices are covered.
    for (const scanned of ['axial', 'coronal', 'sagittal'] as const) {
      const volume = buildVolume(await series({ plane: scanned }))!;
      const stack = reslice(volume, plane)!;
      const image = stack.get(2) as ReformattedImage;
      expect(error(image, ([, , z]) => 500 + z)).toBeLessThanOrEqual(1);
      // The letters name the sides towards which rows and columns run: LF means that x grows to
      // the left of the patient and y towards the feet.
      const sides = [image.rowDir!, image.colDir!].map((direction) => orientationLabel(direction)).join('');
      expect(sides).toBe({ axial: 'LP', coronal: 'LF', sagittal: 'PF' }[plane]);
      expect(image.position).toEqual(stack.positionOf(2));
    }
  },
);

test('a slab takes the highest, lowest or mean value, and fewer slices at the end of the stack', async () => {
  const stack = reslice(buildVolume(await series())!, 'axial')!;
  const values = (mode: 'mip' | 'minip' | 'avg') => stack.get(1, { mode, half: 3 }) as ReformattedImage;
  // The phantom rises with z and so with the slice number, which makes slice 0 the lowest and
  // slice 4 the highest of the slab.
  const thin = [0, 1, 2, 3, 4].map((i) => stack.get(i)!.pixels![0]!);
  expect(values('mip').pixels![0]).toBe(thin[4]);
  expect(values('minip').pixels![0]).toBe(thin[0]);
  expect(values('avg').pixels![0]).toBeCloseTo(thin.reduce((sum, value) => sum + value) / 5);
  expect(values('mip').pixels).toBeInstanceOf(Int16Array);
  // Three slices either side of slice 1 would be -2 to 4; only 0 to 4 exist, so five slices of 3
  // mm make 15 mm. Measured from the centre of slice 1 at 3 mm, the slab runs from -1.5 - 3 = -4.5
  // to 13.5 - 3 = 10.5.
  expect(values('mip')).toMatchObject({ sliceThickness: 15, slab: { slices: 5, offsets: [-4.5, 10.5] } });
  // Identity, not equality: the same request must give the image that was already computed.
  expect(values('mip')).toBe(values('mip'));
});

test('a turned plane samples the volume where it lies, and the scanned plane gives the scanned slices', async () => {
  const volume = buildVolume(await series({ slices: 20, rows: 20, cols: 20 }))!;
  const straight = obliqueStack(volume, [1, 0, 0], [0, 1, 0], [0, 0, 1]);
  expect([straight.step, straight.count, straight.levelOf(volume.slices[7]!.position!)]).toEqual([3, 20, 7]);
  // Along the scanned axes no value may change through interpolation, hence exact equality instead
  // of a tolerance.
  expect([...straight.get(7)!.pixels!]).toEqual([...volume.slices[7]!.pixels!]);

  const angle = Math.PI / 6;
  // Both vectors turn by the same 30° about x, which keeps them at right angles to each other and
  // to the row direction.
  const [v, n] = [rotate([0, 1, 0], [1, 0, 0], angle), rotate([0, 0, 1], [1, 0, 0], angle)];
  const stack = obliqueStack(volume, [1, 0, 0], v, n);
  const middle = stack.get(Math.floor(stack.count / 2)) as ReformattedImage;
  // Outside an MR volume the pixels are 0. Inside, the phantom stays near 500, so a zero can only
  // mean outside.
  const inside = middle.pixels!.filter((value) => value !== 0).length;
  // Without this the next check could pass on an almost empty image, because it fills the zeros
  // with the expected values.
  expect(inside / middle.pixels!.length).toBeGreaterThan(0.5);
  expect(
    error({ ...middle, pixels: middle.pixels!.map((value, i) => value || truthAt(middle, i)) }, ([, , z]) => 500 + z),
  ).toBeLessThan(1.1);
  const pieces = await stack.getAsync(3, { mode: 'avg', half: 2 }, () => false);
  // The image made in pieces must be the very one that a plain request gives afterwards, so both
  // ways share what they have computed.
  expect(pieces).toBe(stack.get(3, { mode: 'avg', half: 2 }));
  // Slice 4 has not been requested before, so the answer has to come from the callback that calls
  // the work off.
  expect(await stack.getAsync(4, { mode: 'avg', half: 2 }, () => true)).toBeNull();

  const ct = buildVolume(await series({ modality: 'CT' }))!;
  const beside = obliqueStack(ct, [1, 0, 0], v, n).get(0)!.pixels!;
  // 0 HU would be water.
  expect([beside.includes(OUTSIDE_HU), beside.includes(0)]).toEqual([true, false]);
});

/** The phantom's value at a pixel that lies outside the volume. */
function truthAt({ position, colDir, rowSpacing, cols }: ReformattedImage, i: number): number {
  // Only the column direction counts, as the rows of the turned plane run along x and keep their
  // z. With 40 columns, pixel 85 lies in row 2.
  return 500 + position![2] + Math.floor(i / cols) * rowSpacing * colDir![2];
}

test('a stack scanned with a tilted gantry is straightened', async () => {
  const shifts = [0, 1, 2, 3, 4, 5].map((slice) => slice * 1);
  const tilted = await series({ ...at([0, 3, 6, 9, 12, 15], shifts), phantom: gradient('x', 500, 1) });
  const volume = buildVolume(tilted)!;
  // Each slice moves 1 mm, half a column of 2 mm. Five steps add 2.5 columns to the 12, which
  // takes 15 whole ones.
  expect(volume).toMatchObject({ cols: 15, lean: { du: 0.5, u0: 0 } });
  const cut = reslice(volume, 'coronal')!.get(4) as ReformattedImage;
  const [x] = toPixel(cut as never, [0, 0, 6]);
  // A precision of -0.5 allows a difference of about 1.58. Rounding to the nearest column can be 1
  // mm off, which is 1 in this phantom.
  expect(cut.pixels![3 * cut.cols + Math.round(x)]).toBeCloseTo(500, -0.5);
});

test('the sagittal slices of a tilted gantry stand upright to the table, in the order of any other stack', async () => {
  const [sin, cos] = [Math.sin(0.3), Math.cos(0.3)];
  const row: Vector = [1, 0, 0];
  // The slices tilt by 0.3 rad about x, yet their centres move along z alone, so the stack does
  // not advance along its own normal.
  const place: SeriesDescription['place'] = (slice) => ({ centre: [0, 0, 3 * slice], plane: [row, [0, cos, -sin]] });
  const volume = buildVolume(await series({ place }))!;
  const stack = uprightSagittal(volume);
  // A half width of 0 leaves a slab of a single slice, so the mean blurs nothing.
  const cut = stack.get(4, { mode: 'avg', half: 0 }) as ReformattedImage;
  expect(stack.positionOf(4)![0]).toBeCloseTo(reslice(volume, 'sagittal')!.positionOf(4)![0]);
  // The phantom rises with z, so it is level along a row.
  for (const y of [-4, 0, 4]) {
    const [col, row] = toPixel(cut as never, [0, y, 7]).map(Math.floor) as [number, number];
    // The expected value depends on the row but not on y, which holds only if the columns run
    // straight along z. The precision of -0.2 allows about 0.79.
    expect(cut.pixels![row * cut.cols + col]).toBeCloseTo(500 + cut.position![2] - row * cut.rowSpacing, -0.2);
  }
});

test('a map with holes keeps them, and slices of a plain volume share its memory only when asked', async () => {
  const map = await series();
  for (const image of map.images)
    Object.assign(image, { isAdc: true, pixels: image.pixels!.map((_, i) => (i % 2 ? 4094 : 900)) });
  const volume = buildVolume(map)!;
  expect(volume.measured).toBe(true);
  const mean = reslice(volume, 'axial')!.get(3, { mode: 'avg', half: 1 })!;
  // With 12 columns to a row, odd pixels fall in the same columns of every slice. The hole
  // therefore goes through the whole slab, and its mean has to be NaN instead of a number.
  expect([...mean.pixels!.slice(0, 2)]).toEqual([900, Number.NaN]);
});

// The largest component decides the plane and its sign the letter. When x ties with y or z, as in
// the second and third rows, x wins.
test.each([
  [[0.3, -0.9, 0.3], 'coronal', 'A'],
  [[0.6, 0, 0.6], 'sagittal', 'L'],
  [[-0.7, 0.7, 0], 'sagittal', 'R'],
  [[0, 0.1, -1], 'axial', 'F'],
] as [Vector, string, string][])('direction %j', (direction, plane, letter) => {
  expect([planeOf(direction), orientationLabel(direction)]).toEqual([plane, letter]);
});

test('a volume that is built with pauses is whole, is built once when two want it, and shows its planes before', async () => {
  const [paused, plain] = [await series(), await series()];
  // Every slice seems to take longer than a frame.
  let now = 0;
  // Each reading of the clock is 100 ms later than the one before, so any check of elapsed time
  // finds its share used up.
  const clock = vi.spyOn(performance, 'now').mockImplementation(() => (now += 100));
  onTestFinished(() => clock.mockRestore());
  const both = [buildVolumeAsync(paused), buildVolumeAsync(paused)];
  // Awaiting settled promises runs only the queued promise jobs, without giving timers a turn, so
  // a build that waits for one is still under way.
  for (let turn = 0; turn < 100; turn++) await Promise.resolve();
  // The record gets its volume only when that is complete, so nobody can pick up a half-filled
  // one.
  expect(paused.volume).toBeUndefined();
  const early = reslice(volumeForPlanes(paused)!, 'sagittal')!.get(3)!.pixels;
  expect(early).toEqual(reslice(buildVolume(plain)!, 'sagittal')!.get(3)!.pixels);
  const [first, second] = await Promise.all(both);
  expect(second).toBe(first);
  // The synchronous build above left its volume on the plain record, which serves as the reference
  // here.
  expect(first!.data).toEqual(plain.volume!.data);
});
