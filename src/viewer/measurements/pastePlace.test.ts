/*
 * Carries marks through the real geometry and compares sizes in millimetres, because pixel numbers
 * change with the spacing. Each case builds a carry function, by reflection, by place in the body
 * or by place in the picture, and most hand it to carriedShape, which may turn two corners into an
 * outline. Area and position are then measured on the result. The planes share the origin, which
 * keeps the expected distances simple.
 */
import { expect, test } from 'vitest';
import { type PlacedImage, worldAt } from '../../base/geometry/imagePlane.ts';
import { cross, distance, rotate, unit } from '../../base/geometry/vectors.ts';
import type { DrawnMeasurement } from '../../base/records/measurements.ts';
import type { ImagePoint, Vector } from '../../base/records/points.ts';
import { carryInBody, carryOnPicture } from './pastePlace.ts';
import { carriedShape } from './shapes/carried.ts';
import { mirrorAcross } from './shapes/millimetres.ts';
import { areaOf } from './shapes/regions/area.ts';

const SPACING = { colSpacing: 0.7, rowSpacing: 1.1 };

/** A plane through the origin, turned within itself and then tilted about the body's left-right axis. */
function plane(turn: number, tilt: number, spacing = SPACING): PlacedImage {
  const radians = (degrees: number) => (degrees * Math.PI) / 180;
  // The turn comes first, about the plane's own normal, so the angle between two planes depends on
  // the tilt alone.
  const stand = (way: Vector) => rotate(rotate(way, [0, 0, 1], radians(turn)), [1, 0, 0], radians(tilt));
  const image = { ...spacing, cols: 200, rows: 200, rowDir: stand([1, 0, 0]), colDir: stand([0, 1, 0]) };
  return { ...image, position: [0, 0, 0] } as unknown as PlacedImage;
}

const mark = (type: string, ...pts: ImagePoint[]) => ({ type, pts, slice: 0 }) as DrawnMeasurement;
const square = ({ colSpacing, rowSpacing }: typeof SPACING, shape: Parameters<typeof areaOf>[0]) =>
  areaOf(shape) * colSpacing * rowSpacing;

test.each(['oval', 'rect'] as const)('%s: shape and area stay when it is reflected across a tilted axis', (type) => {
  const region = mark(type, [20, 30], [90, 50]);
  const axis = {
    pts: [
      [100, 10],
      [130, 190],
    ] as ImagePoint[],
  };
  const reflect = mirrorAcross(SPACING, axis);
  const reflected = carriedShape(region, reflect);
  // The slanted axis leaves no side level, so the oval comes back as a 72-point outline and the
  // rectangle as a polygon; only the area can be compared directly.
  expect(square(SPACING, reflected)).toBeCloseTo(square(SPACING, region), 3);
  // Back again it covers the region that it came from.
  const back = reflected.pts.map(reflect);
  // The outline is drawn slightly larger to hold the ellipse's area: a half-width of 35 pixels
  // grows by about 0.02, well within the 0.1 allowed below.
  const reach = (at: 0 | 1) => [Math.min(...back.map((p) => p[at])), Math.max(...back.map((p) => p[at]))];
  for (const [at, edges] of [
    [20, 90],
    [30, 50],
  ].entries())
    for (const [i, edge] of edges.entries()) expect(Math.abs(reach(at as 0 | 1)[i]! - edge)).toBeLessThan(0.1);
  // An upright axis leaves it what it is, with its handles.
  const upright = carriedShape(
    region,
    mirrorAcross(SPACING, {
      pts: [
        [100, 10],
        [100, 190],
      ],
    }),
  );
  expect(upright.type).toBe(type);
});

// The tilts stay under 45° or turn the plane right over, so carryInBody doesn't refuse the oval.
test.each([
  [35, 0],
  [90, 0],
  [-20, 25],
  [170, 40],
  [10, 180],
])('a region pasted onto a plane turned by %d° and tilted by %d° keeps place and area', (turn, tilt) => {
  const [from, onto] = [plane(0, 0), plane(turn, tilt, { colSpacing: 1.3, rowSpacing: 0.9 })];
  const region = mark('oval', [10, 20], [70, 40]);
  const pasted = carriedShape(region, carryInBody(from, onto, region)!);
  expect(square(onto, pasted)).toBeCloseTo(square(from, region), 2);
  const xs = pasted.pts.map(([x]) => x);
  const ys = pasted.pts.map(([, y]) => y);
  const middle: ImagePoint = [(Math.min(...xs) + Math.max(...xs)) / 2, (Math.min(...ys) + Math.max(...ys)) / 2];
  // The oval's middle is the mean of its corners, (40, 30).
  const [was, is] = [worldAt(from, [40, 30])!, worldAt(onto, middle)!];
  const normal = unit(cross(onto.rowDir, onto.colDir));
  // Both planes pass through the origin, so the dot product with the normal is the point's
  // distance from the new plane. The shift equals it only if the middle dropped straight down; at
  // a tilt of 25° that is roughly 14 mm.
  const away = distance(was, is) - Math.abs(was.reduce((sum, value, i) => sum + value * normal[i]!, 0));
  expect(Math.abs(away)).toBeLessThan(0.1);
});

test('on a crossing plane only what has no size there is refused', () => {
  const [axial, coronal] = [plane(0, 0), plane(0, 80)];
  const carry = (one: DrawnMeasurement) => carryInBody(axial, coronal, one);
  // The tilt axis runs along the rows, so the first line lies in both planes, while the second
  // leaves the coronal one by about 43 mm.
  const [along, across] = [mark('length', [10, 20], [60, 20]), mark('length', [10, 20], [10, 60])];
  expect([along, across, mark('oval', [10, 20], [60, 40]), mark('point', [10, 20])].map((one) => !!carry(one))).toEqual(
    [true, false, false, true],
  );
  const [a, b] = along.pts.map(carry(along)!) as [ImagePoint, ImagePoint];
  // 50 columns of 0.7 mm.
  expect((b[0] - a[0]) * coronal.colSpacing).toBeCloseTo(35);
});

test("another study's picture gets the same sizes in millimetres", () => {
  const [from, onto] = [
    { cols: 512, rows: 512, colSpacing: 0.8, rowSpacing: 0.8 },
    { cols: 320, rows: 256, colSpacing: 1, rowSpacing: 1 },
  ];
  // Its middle (256, 256) goes to (160, 128), and its half sides of 50 and 20 pixels become 40 and
  // 16 at 0.8 mm to 1 mm.
  const region = mark('oval', [206, 236], [306, 276]);
  expect(carriedShape(region, carryOnPicture(from, onto, region))).toEqual({
    type: 'oval',
    pts: [
      [120, 112],
      [200, 144],
    ],
  });
});
