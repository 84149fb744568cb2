/*
 * Runs the STL encoder on tiny grids and reads its bytes back as a program that opens the file
 * would. The helpers build a grid, collect the byte blocks of the stream and decode them into
 * triangles, from which the tests derive closedness, orientation and volume. Other tests look at
 * the stream itself: block sizes, cancelling, and refusals that must come before any byte. The
 * last one covers the check of slice spacing that precedes an export.
 */
import { expect, test } from 'vitest';
import { readImages } from '../../../../test/studies/images.ts';
import { add, cross, dot, type Triple } from '../../../base/geometry/vectors.ts';
import { volumeGeometry } from '../../../volumes/volumeGeometry.ts';
import { HALF } from '../scene/ctScale.ts';
import { encodeStl, type SurfaceGrid } from './encodeStl.ts';
import { stlGeometryProblem } from './geometryProblem.ts';

function gridOf([W, H, D]: Triple, value: (at: number) => number, more: Partial<SurfaceGrid> = {}): SurfaceGrid {
  const sample = Uint8Array.from({ length: W * H * D }, (_, at) => value(at));
  // `more` is spread last, so a test can replace the axes, the spacing or even the samples.
  return { W, H, D, sample, half: false, s: [1, 1, 1], R: [1, 0, 0], C: [0, 1, 0], N: [0, 0, 1], ...more };
}

async function blocksOf(...args: Parameters<typeof encodeStl>): Promise<Uint8Array[]> {
  const blocks: Uint8Array[] = [];
  for await (const part of encodeStl(...args)) if ('bytes' in part) blocks.push(part.bytes);
  return blocks;
}

async function trianglesOf(grid: SurfaceGrid, threshold = 0.5) {
  const file = Buffer.concat(await blocksOf(grid, threshold));
  const count = file.readUInt32LE(80);
  // An 84-byte header ends with the count, and each triangle takes 50 bytes, so a lost or surplus
  // block shows up here.
  expect(file.length).toBe(84 + 50 * count);
  const tripleAt = (at: number): Triple => [file.readFloatLE(at), file.readFloatLE(at + 4), file.readFloatLE(at + 8)];
  // Four triples per triangle: the normal, then its three corners. The two bytes that follow are
  // skipped.
  return Array.from({ length: count }, (_, n) => [0, 1, 2, 3].map((i) => tripleAt(84 + 50 * n + 12 * i)));
}

test.each<[string, Partial<SurfaceGrid>]>([
  ['straight', {}],
  ['mirrored', { N: [0, 0, -1] }],
  ['turned', { R: [0.6, 0.8, 0], C: [0, 0, -1], N: [-0.8, 0.6, 0] }],
])('the surface of a %s grid is closed, faces outwards and holds the volume of its samples', async (_, axes) => {
  // A 3 × 3 × 3 block that fills the grid, with a hollow in its middle.
  const triangles = await trianglesOf(
    gridOf([3, 3, 3], (at) => (at === 13 ? 127 : 128), { s: [0.5, 0.7, 2], ...axes }),
  );
  // 54 faces outside and 6 around the hollow, two triangles each. With a threshold of 0.5, 128 /
  // 255 is inside and 127 / 255 is not.
  expect(triangles).toHaveLength(2 * (54 + 6));
  let volume = 0;
  const edges: string[] = [];
  for (const [normal, a, b, c] of triangles as [Triple, Triple, Triple, Triple][]) {
    // The order of the corners must agree with the stored normal, also for mirrored axes, where
    // the writer has to reverse it.
    expect(dot(cross(add(b, a, -1), add(c, a, -1)), normal)).toBeGreaterThan(0);
    // Signed tetrahedra to the origin add up to the enclosed volume; the faces of the hollow count
    // negatively.
    volume += dot(a, cross(b, c)) / 6;
    edges.push(`${a}>${b}`, `${b}>${c}`, `${c}>${a}`);
  }
  // 26 samples of 0.5 × 0.7 × 2 = 0.7 cubic millimetres.
  expect(volume).toBeCloseTo(26 * 0.7, 4);
  // On a closed surface each edge is also run in the opposite direction by a neighbour. The keys
  // are exact coordinates, so corners that differ in a single bit would fail.
  expect(edges.map((edge) => edge.split('>').reverse().join('>')).sort()).toEqual(edges.sort());
});

test('a CT is cut at the HU that the slider names, and what was removed is empty at any threshold', async () => {
  const row = (...hu: number[]) =>
    gridOf([hu.length, 1, 1], () => 0, { half: true, sample: Uint16Array.from(hu, (value) => HALF[value + 1024]!) });
  // 0.3 of the scale from -1024 to 3071 HU is 204.5 HU, so only the middle sample is inside: 6
  // faces, 12 triangles.
  expect(await trianglesOf(row(203, 206, 203), 0.3)).toHaveLength(12);
  // -1024 HU is stored as 0, which no threshold lets in, so the two outer samples stay separate
  // boxes.
  expect(await trianglesOf(row(-1000, -1024, -1000), 0.001)).toHaveLength(24);
});

test('the header comes alone, then blocks of 4096 triangles; a cancel ends the stream', async () => {
  const rod = gridOf([512, 1, 1], () => 255);
  // The rod has 4 × 512 + 2 = 2050 faces, or 4100 triangles: one full block and four triangles of
  // 50 bytes.
  expect((await blocksOf(rod, 1)).map(({ length }) => length)).toEqual([84, 204_800, 200]);
  let alive = true;
  const cancelled = async () => {
    // Turns false once the header arrives, so the encoder must stop at its next look at `alive`.
    for await (const part of encodeStl(rod, 1, () => alive)) alive &&= !('bytes' in part);
  };
  await expect(cancelled()).rejects.toThrow('отменён');
});

// With an odd side of 57, at % 2 gives a 3D chequerboard: 92,596 samples show all six faces, which
// makes 1,111,152 triangles, above the limit of 1,000,000.
test.each([
  ['nothing above the threshold', gridOf([2, 2, 2], () => 100), 0.5, 'не найдена'],
  ['too many triangles', gridOf([57, 57, 57], (at) => (at % 2) * 255), 0.5, 'слишком сложная'],
  ['skewed axes', gridOf([1, 1, 1], () => 255, { C: [0.6, 0.8, 0] }), 0.5, 'Неверные'],
  ['a threshold of 0', gridOf([1, 1, 1], () => 255), 0, 'Неверные'],
])('%s is refused before any byte', async (_, grid, threshold, message) => {
  const encode = async () => {
    // Progress may be reported before the refusal, since the faces are counted first.
    for await (const part of encodeStl(grid, threshold)) expect(part).not.toHaveProperty('bytes');
  };
  await expect(encode()).rejects.toThrow(message);
});

// The last gap is 5.01 instead of 5, and this hundredth of a millimetre is already refused.
test.each([
  [[0, 5, 10, 15], ''],
  [[0, 5, 10, 15.01], 'STL: в серии различается размер пикселя или шаг между срезами'],
])('slices at %j: "%s"', async (levels, problem) => {
  const images = await readImages({ slices: 4, rows: 2, cols: 2, place: (k) => ({ centre: [0, 0, levels[k]!] }) });
  expect(stlGeometryProblem(volumeGeometry({ uid: '1', desc: '', number: 1, modality: 'MR', images })!)).toBe(problem);
});
