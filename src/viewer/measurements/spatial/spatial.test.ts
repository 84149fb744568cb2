/*
 * Runs ellipsoids and grown regions on synthetic images whose geometry is simple enough to work
 * out every expected number by hand. The ellipsoid cases build a shape from a box or from three
 * half-axis vectors, then cut, resize, move or count it. The region cases follow one chain:
 * growing gives pixel offsets per slice, contours turns them into outlines, and these feed either
 * a solid that other planes cut or the text for one slice. With the default 64 × 64 grid the
 * patient origin lies at pixel 32, 32, which the expected coordinates rely on.
 */
import { describe, expect, test } from 'vitest';
import { readImage, readImages } from '../../../../test/studies/images.ts';
import { block, gradient, type Phantom } from '../../../../test/studies/phantoms.ts';
import type { PlacedImage } from '../../../base/geometry/imagePlane.ts';
import type { ImageRecord } from '../../../base/records/images.ts';
import type { GrownRegion } from '../../../base/records/measurements.ts';
import type { ImagePoint } from '../../../base/records/points.ts';
import { GrowCore } from '../shapes/growCore.ts';
import { Ell3d, type EllipsoidShape } from './ellipsoid.ts';
import { type Bound, contours, grow } from './grow3d.ts';
import { geometryOf, sectionOf, solidOf, spacing } from './grownGeometry.ts';
import { grownOnSlice } from './grownRegions.ts';
import { pooled } from './voxelStats.ts';

const GRID = { rows: 64, cols: 64, spacing: 1, thickness: 2 };
/**
 * Asymmetric matchers, so that toEqual can compare whole arrays of computed coordinates despite
 * rounding.
 */
const near = (...values: number[]) => values.map((value) => expect.closeTo(value, 5));
/**
 * For radii, where the test does not depend on which one comes first.
 */
const sorted = (values: readonly number[]) => values.toSorted((a, b) => a - b);

describe('an ellipsoid', () => {
  const BALL: EllipsoidShape = {
    c: [0, 0, 0],
    ax: [
      [10, 0, 0],
      [0, 10, 0],
      [0, 0, 10],
    ],
  };

  test('is the drawn ellipse on its own slice, and as deep as its shorter axis', async () => {
    const image = await readImage({
      ...GRID,
      spacing: 0.5,
      plane: [
        [0.6, 0.8, 0],
        [0, 0, -1],
      ],
    });
    // The corners are given from high to low. The box is 20 × 10 pixels of 0.5 mm, so the
    // half-axes are 5 and 2.5 mm, and the depth repeats the shorter one. The volume is 4/3 · π · 5
    // · 2.5 · 2.5 = 130.9 mm³.
    const shape = Ell3d.fromBox(image, [30, 20], [10, 10])!;
    expect(Ell3d.semi(shape)).toEqual(near(5, 2.5, 2.5));
    expect(Ell3d.volume(shape)).toBeCloseTo(130.9, 1);
    // The section is told in pixels again: half-axes of 5 and 2.5 mm become 10 and 5.
    const { center, r } = Ell3d.section(shape, image)!;
    expect([...center, ...sorted(r)]).toEqual(near(20, 15, 5, 10));
    // A box without width makes no shape, and neither does an image without a position.
    expect(Ell3d.fromBox(image, [10, 10], [10, 30])).toBeNull();
    expect(Ell3d.fromBox({ ...image, position: undefined }, [10, 10], [20, 30])).toBeNull();
  });

  test.each([
    [6, near(8, 8)],
    [10, undefined],
    [11, undefined],
  ])('a ball of 10 mm cut %d mm from its centre', async (z, radii) => {
    // At 6 mm the radius is √(100 − 36) = 8 mm, which is 8 pixels here. At 10 mm the plane only
    // touches the ball, and that already counts as no section.
    expect(Ell3d.section(BALL, await readImage({ ...GRID, slices: 1, centre: [0, 0, z] }))?.r).toEqual(radii);
  });

  test('an outline that lies askew on the image is on the surface', async () => {
    // Rows lie 2 mm apart and columns 1 mm, so a mix-up of the two axes would show.
    const image = await readImage({ ...GRID, slices: 1, spacing: [2, 1] });
    const shape: EllipsoidShape = {
      c: [0, 0, 0],
      ax: [
        [12, 16, 0],
        [-4, 3, 0],
        [0, 0, 5],
      ],
    };
    // Each point goes back to millimetres and into the ellipse's equation. The half-axes are 20
    // and 5 mm long, hence the divisors 400 and 25, their squared lengths.
    for (const [u, v] of Ell3d.section(shape, image, 12)!.pts) {
      const [x, y] = [u - 32, (v - 32) * 2];
      expect(((12 * x + 16 * y) / 400) ** 2 + ((3 * y - 4 * x) / 25) ** 2).toBeCloseTo(1, 6);
    }
  });

  test('a handle on another plane pulls the depth alone, and never flat', async () => {
    const coronal = await readImage({ ...GRID, slices: 1, plane: 'coronal' });
    const cut = Ell3d.section(BALL, coronal)!;
    // The ball reaches from row 22 to row 42 on this plane, so only a handle near its top lies
    // above row 25.
    const upper = cut.handles.findIndex(([, y]) => y < 25);
    // Row 12 is 20 mm above the centre, which becomes the new depth; the 8 columns sideways change
    // nothing. Pulled right onto the centre, the depth stops at 0.5 mm.
    expect(Ell3d.semi(Ell3d.resize(BALL, coronal, cut, upper, [40, 12]))).toEqual(near(10, 10, 20));
    expect(Ell3d.semi(Ell3d.resize(BALL, coronal, cut, upper, cut.center))).toEqual(near(10, 10, 0.5));
    // Rows run towards the feet on a coronal image, so 4 pixels down is −4 mm along the patient's
    // long axis.
    expect(Ell3d.move(BALL, coronal, 3, 4).c).toEqual(near(3, 0, -4));
  });

  test('counts the voxels inside and on its surface, but not what a map has no value for', async () => {
    const images = await readImages({
      rows: 5,
      cols: 5,
      slices: 5,
      spacing: 1,
      thickness: 1,
      phantom: gradient('slice', -1),
      pixels: { signed: true },
    });
    const unit: EllipsoidShape = {
      c: [0, 0, 0],
      ax: [
        [1, 0, 0],
        [0, 1, 0],
        [0, 0, 1.5],
      ],
    };
    // Each slice is counted by itself, and pooled joins the counts into one set of numbers.
    const count = (all: ImageRecord[]) => pooled(all.map((image) => Ell3d.sliceStats(unit, image)));
    // The middle slice gives five voxels of value 1: the centre and four exactly on the surface.
    // The slices beside it give one voxel each, 0 and 2, since 1 mm is within the half-axis of 1.5
    // mm. The variance is therefore 2/7.
    expect(count(images)).toEqual({ n: 7, mean: 1, sd: expect.closeTo(Math.sqrt(2 / 7), 6), min: 0, max: 2 });
    // With zeros skipped, the voxel of value 0 drops out, which leaves six.
    expect(count(images.map((image) => ({ ...image, skipZero: true })))).toMatchObject({ n: 6, min: 1 });
  });
});

describe('a grown region', () => {
  const stackOf = (images: ImageRecord[]) => ({ count: images.length, get: (i: number) => images[i] });
  const growIn = (images: ImageRecord[], slice: number, point: ImagePoint = [30, 30], bound?: Bound) =>
    grow(stackOf(images), slice, point, 100, 0, bound);
  // Keeps the order in which the slices stand in the map, so the expectations below also check
  // that order. A null result passes through.
  const sizes = (grown: ReturnType<typeof grow>) =>
    grown && [...grown.taken].map(([slice, own]) => [slice, own.length]);
  /** So many bright pixels on each slice, in a box of 30 × 30 that its left column keeps at its height. */
  const filled =
    (counts: number[]): Phantom =>
    ({ col, row, slice }) => {
      const [x, y] = [col - 15, row - 15];
      const width = counts[0]! > 30 ? 29 : 2;
      if (x < 0 || y < 0 || x >= 30 || y >= 30) return 0;
      // The left column gives 30 pixels, and the rest of the count fills row by row beside it. For
      // 400 that is 370 pixels in rows of 29: twelve full rows and 22 pixels of the next.
      return x === 0 || (x <= width && y * width + x <= counts[slice]! - 30) ? 100 : 0;
    };

  // Beside 400 pixels, 630 (1.575 times as many) are still taken but 700 (1.75 times) are not.
  // Beside only 30, twice as many are still taken, and one pixel more is not.
  test.each([
    { counts: [400, 700], reached: 1 },
    { counts: [400, 630], reached: 2 },
    { counts: [30, 60], reached: 2 },
    { counts: [30, 61], reached: 1 },
  ])('slices of $counts pixels: $reached are taken', async ({ counts, reached }) => {
    const images = await readImages({ ...GRID, slices: 2, phantom: filled(counts) });
    const grown = growIn(images, 0, [15, 15])!;
    expect(grown.taken.get(0)).toHaveLength(counts[0]!);
    expect(grown.taken.size).toBe(reached);
  });

  test('stops where it runs out, at its bound, and tells of a slice without pixels', async () => {
    const images = await readImages({ ...GRID, slices: 7, phantom: block([20, 20, 1], [39, 39, 5], { value: 100 }) });
    // The block's corners are inclusive: 20 × 20 pixels on slices 1 to 5. The slices come in
    // ascending order although growing starts at slice 3.
    expect(sizes(growIn(images, 3))).toEqual([1, 2, 3, 4, 5].map((slice) => [slice, 400]));
    expect(growIn(images, 3)).toMatchObject({ ran: false, incomplete: false });
    // Started in the background the region runs out, and only the slice of the click is kept.
    const background = growIn(images, 3, [2, 2])!;
    expect([background.ran, [...background.taken.keys()]]).toEqual([true, [3]]);
    // The bound leaves columns 20 to 29, so 10 × 20 pixels on each slice from 3 on.
    expect(sizes(growIn(images, 3, [25, 25], (slice, x) => slice >= 3 && x < 30))).toEqual(
      [3, 4, 5].map((slice) => [slice, 200]),
    );
    // A start outside the bound or outside the image gives no region at all.
    expect(growIn(images, 3, [35, 25], (_, x) => x < 30)).toBeNull();
    expect(growIn(images, 3, [-1, 25])).toBeNull();
    // Slice 5 has no pixels: the region ends before it and is marked incomplete, but what was
    // reached stays.
    const broken = growIn(images.with(5, { ...images[5]!, pixels: undefined }), 3)!;
    expect([broken.incomplete, [...broken.taken.keys()]]).toEqual([true, [1, 2, 3, 4]]);
  });

  test('a dot in the hole of a ring is counted once; a piece beside it comes after the larger', () => {
    const rows = ['##......', '...#####', '...#...#', '...#.#.#', '...#...#', '...#####'];
    // The joined rows make the index row × 8 + column, the form in which contours takes its
    // pixels.
    const offsets = [...rows.join('')].flatMap((sign, at) => (sign === '#' ? [at] : []));
    const pieces = contours(offsets, { cols: 8, rows: 6 });
    // The ring's outline encloses 5 × 5 pixels, with the hole and the dot inside it, so the dot
    // adds no piece of its own. The pair has the lower offsets and still comes second, because it
    // is smaller.
    expect(pieces.map(({ edge }) => [edge[0], GrowCore.area(edge)])).toEqual([
      [[3, 1], 25],
      [[0, 0], 2],
    ]);
  });

  test('other planes cut it where it lies in the patient', async () => {
    const images = await readImages({ ...GRID, slices: 12, phantom: block([22, 26, 3], [41, 45, 7], { value: 100 }) });
    const grown = growIn(images, 5, [30, 35])!;
    const cs = Object.fromEntries([...grown.taken].map(([slice, own]) => [slice, contours(own, grown)]));
    const geo = geometryOf(new Map([...grown.taken.keys()].map((slice) => [slice, images[slice]])), spacing(images)!);
    const solid = solidOf({ geo, cs })!;
    const cut = async (plane: 'axial' | 'sagittal', centre: [number, number, number]) => {
      const image = await readImage({ ...GRID, spacing: 0.5, slices: 1, plane, centre });
      return sectionOf(solid, image as PlacedImage).map(({ edge }) => edge);
    };
    // The block spans y from −6 to 14 and z from −6 to 4: 20 × 10 mm in pixels of 0.5 mm.
    expect(await cut('sagittal', [0, 0, 0])).toEqual([
      [
        [20, 24],
        [60, 24],
        [60, 44],
        [20, 44],
      ],
    ]);
    // Across the patient the block ends at 10 mm, so a cut at 10.2 mm misses it. Likewise its top
    // is at 4 mm, between the two axial cuts.
    expect(await cut('sagittal', [10.2, 0, 0])).toEqual([]);
    expect(await cut('axial', [0, 0, 3.9])).toHaveLength(1);
    expect(await cut('axial', [0, 0, 4.1])).toEqual([]);
  });

  test('without places it is as deep as the file says its slices are apart', async () => {
    // The spacing differs from the thickness of 2 mm on purpose: 3 × 20 × 20 × 4 mm³ is 4.8 cm³,
    // while the thickness would give 2.4.
    const tags = { ImagePositionPatient: undefined, SpacingBetweenSlices: 4 };
    const images = await readImages({
      ...GRID,
      slices: 5,
      tags,
      phantom: block([20, 20, 1], [39, 39, 3], { value: 100 }),
    });
    const grown = growIn(images, 2)!;
    const cs = Object.fromEntries([...grown.taken].map(([slice, own]) => [slice, contours(own, grown)]));
    const region: GrownRegion = { type: 'grow3d', slice: 2, pts: [], sl: [1, 2, 3], cs };
    const stack = { ...stackOf(images), positionOf: () => undefined };
    const mark = grownOnSlice({ stack, index: 2, image: images[2]! }, region, images[2]!)!;
    // Three slices of 20 × 20 mm.
    expect(mark.ellText).toContain('Объём: 4,80 см³');
  });
});
