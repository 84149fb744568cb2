/**
 * The outer faces of the samples above a threshold, as a binary STL in millimetres. The frame has the patient's
 * directions and starts at the first sample. The surface is counted first and written in a second pass, so only one
 * block is ever in memory.
 */
import { cross, dot, type Triple } from '../../../base/geometry/vectors.ts';
import { timeSlicer } from '../../../base/yielding.ts';
import { halfValue } from '../scene/ctScale.ts';
import type { SampledVolume } from '../scene/sampledVolume.ts';
import { BLOCK_BYTES, COUNT_OFFSET, HEADER_BYTES, HEADER_TEXT, MAX_TRIANGLES, TRIANGLE_BYTES } from './format.ts';

export type SurfaceGrid = Pick<SampledVolume, 'W' | 'H' | 'D' | 'R' | 'C' | 'N' | 's' | 'sample' | 'half'>;
/** `progress` runs from 0 to 1 over both passes. The first bytes are the header, which tells the count. */
export type StlPart = { progress: number } | { bytes: Uint8Array; triangles?: number };

/** Samples between two looks at the clock and at `alive`. */
const RUN = 8192;
/** Numbered −R, +R, −C, +C, −N, +N. */
const FACES = 6;

export async function* encodeStl(grid: SurfaceGrid, threshold: number, alive = () => true): AsyncGenerator<StlPart> {
  if (!isValid(grid) || !(threshold > 0 && threshold <= 1)) throw new Error('Неверные размеры, шаг или порог STL');
  const total = grid.sample.length;
  const facesFrom = faceFinder(grid, threshold);
  const pause = timeSlicer();
  const goOn = () => {
    if (!alive()) throw new Error('Экспорт STL отменён: объём изменился или закрыт');
  };

  let triangles = 0;
  for (let from = 0; from < total; from += RUN) {
    await pause();
    goOn();
    yield { progress: from / total / 2 };
    triangles += 2 * facesFrom(from).length;
    if (triangles > MAX_TRIANGLES)
      throw new Error(
        'Поверхность слишком сложная для STL: больше 1 000 000 треугольников. Увеличьте порог или уберите лишнее ножницами',
      );
  }
  if (!triangles) throw new Error('При этом пороге поверхность не найдена');
  yield { bytes: header(triangles), triangles };

  const writeFace = faceWriter(grid);
  let block = new DataView(new ArrayBuffer(BLOCK_BYTES));
  let filled = 0;
  for (let from = 0; from < total; from += RUN) {
    await pause();
    goOn();
    yield { progress: (1 + from / total) / 2 };
    for (const face of facesFrom(from)) {
      writeFace(block, filled, face);
      filled += 2 * TRIANGLE_BYTES;
      if (filled < BLOCK_BYTES) continue;
      yield { bytes: new Uint8Array(block.buffer) };
      goOn();
      block = new DataView(new ArrayBuffer(BLOCK_BYTES));
      filled = 0;
    }
  }
  goOn();
  if (filled) yield { bytes: new Uint8Array(block.buffer, 0, filled) };
}

function isValid({ W, H, D, R, C, N, s, sample }: SurfaceGrid): boolean {
  const near = (value: number, expected: number) => Math.abs(value - expected) <= 0.001;
  return (
    [W, H, D].every((count, axis) => Number.isInteger(count) && count > 0 && s[axis]! > 0 && s[axis]! * count < 1e30) &&
    sample.length === W * H * D &&
    [R, C, N].every((axis, i, axes) => near(dot(axis, axis), 1) && near(dot(axis, axes[(i + 1) % 3]!), 0))
  );
}

function header(triangles: number): Uint8Array {
  const bytes = new Uint8Array(HEADER_BYTES);
  new TextEncoder().encodeInto(HEADER_TEXT, bytes);
  new DataView(bytes.buffer).setUint32(COUNT_OFFSET, triangles, true);
  return bytes;
}

/** Gives the outer faces in one run of samples, each as the sample's index × 6 + the face's number. */
function faceFinder({ W, H, D, sample, half }: SurfaceGrid, threshold: number): (from: number) => number[] {
  // Bytes and positive half floats both rise with their bit patterns, so one comparison tells what is inside.
  let least = 1;
  while ((half ? halfValue(least) : least / 255) < threshold) least++;
  const plane = W * H;
  return (from) => {
    const faces: number[] = [];
    const end = Math.min(sample.length, from + RUN);
    for (let at = from; at < end; at++) {
      if (sample[at]! < least) continue;
      const [x, y, z] = [at % W, Math.floor(at / W) % H, Math.floor(at / plane)];
      if (x === 0 || sample[at - 1]! < least) faces.push(at * FACES);
      if (x === W - 1 || sample[at + 1]! < least) faces.push(at * FACES + 1);
      if (y === 0 || sample[at - W]! < least) faces.push(at * FACES + 2);
      if (y === H - 1 || sample[at + W]! < least) faces.push(at * FACES + 3);
      if (z === 0 || sample[at - plane]! < least) faces.push(at * FACES + 4);
      if (z === D - 1 || sample[at + plane]! < least) faces.push(at * FACES + 5);
    }
    return faces;
  };
}

/** The corners of a face's two triangles, in samples from the sample's centre, counter-clockwise from outside. */
function faceTriangles(axis: number, side: number, mirrored: boolean): Triple[][] {
  const corner = (b: number, c: number): Triple => {
    const offset: [number, number, number] = [0, 0, 0];
    offset[axis] = side / 2;
    offset[(axis + 1) % 3] = b / 2;
    offset[(axis + 2) % 3] = c / 2;
    return offset;
  };
  const [first, second, third, fourth] = [corner(-1, -1), corner(1, -1), corner(1, 1), corner(-1, 1)];
  const reversed = side < 0 !== mirrored;
  const triangle = (a: Triple, b: Triple) => (reversed ? [first, b, a] : [first, a, b]);
  return [triangle(second, third), triangle(third, fourth)];
}

function faceWriter({ W, H, R, C, N, s }: SurfaceGrid): (block: DataView, offset: number, face: number) => void {
  const mirrored = dot(cross(R, C), N) < 0;
  const shapes = [R, C, N].flatMap((direction, axis) =>
    [-1, 1].map((side) => ({
      normal: direction.map((value) => value * side),
      triangles: faceTriangles(axis, side, mirrored),
    })),
  );
  return (block, offset, face) => {
    const at = Math.floor(face / FACES);
    const [x, y, z] = [at % W, Math.floor(at / W) % H, Math.floor(at / (W * H))];
    const { normal, triangles } = shapes[face % FACES]!;
    triangles.forEach((corners, n) => {
      const record = offset + n * TRIANGLE_BYTES;
      for (let i = 0; i < 3; i++) block.setFloat32(record + 4 * i, normal[i]!, true);
      corners.forEach((corner, vertex) => {
        // From the corner's own place in the grid: neighbours then give the same bits, and the surface is closed.
        const [a, b, c] = [(x + corner[0]) * s[0], (y + corner[1]) * s[1], (z + corner[2]) * s[2]];
        for (let i = 0; i < 3; i++)
          block.setFloat32(record + 12 * (vertex + 1) + 4 * i, a * R[i]! + b * C[i]! + c * N[i]!, true);
      });
    });
  };
}
