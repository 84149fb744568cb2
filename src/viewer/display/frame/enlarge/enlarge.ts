/**
 * Enlarges grey pictures where there is no graphics card. The browser then works out three colours and the opacity of
 * each point by itself, which takes most of a frame; this gives the same picture from the one grey level in a quarter of
 * the time.
 */
import type { ViewTransform } from '../../../../base/records/views.ts';
import program from './enlarge.wat';

/** The rows or the columns of the screen that the picture covers. */
interface Span {
  from: number;
  count: number;
  /** The first of the four neighbours of each in the picture, and their weights. */
  first: number[];
  weights: number[];
}

type Enlarge = (
  cols: number,
  down: number,
  height: number,
  across: number,
  width: number,
  mix: number,
  screen: number,
) => void;

const PAGE = 65536;
const ENTRY = 32;
const TAPS = 4;
/** The program takes four points at once and may read and write a little further than it needs. */
const SPARE = 128;

let memory: WebAssembly.Memory | undefined;
let enlarge: Enlarge;

function start(): WebAssembly.Memory {
  const made = new WebAssembly.Memory({ initial: 1 });
  const { exports } = new WebAssembly.Instance(new WebAssembly.Module(program), { page: { memory: made } });
  enlarge = exports.enlarge as Enlarge;
  return made;
}

/** The browser's curve for smooth scaling, by the distance in points of the picture. */
function weightAt(distance: number): number {
  const x = Math.abs(distance);
  if (x < 1) return ((7 * x - 12) * x * x + 16 / 3) / 6;
  return x < 2 ? ((((-7 / 3) * x + 12) * x - 20) * x + 32 / 3) / 6 : 0;
}

/** A row or column shows the picture when its middle lies on it. */
function spanOf(scale: number, start: number, size: number, screen: number): Span {
  const end = start + scale * size;
  const from = Math.max(0, Math.ceil(Math.min(start, end) - 0.5));
  const count = Math.max(0, Math.min(screen, Math.ceil(Math.max(start, end) - 0.5)) - from);
  const first: number[] = [];
  const weights: number[] = [];
  for (let i = 0; i < count; i++) {
    const at = (from + i + 0.5 - start) / scale - 0.5;
    first[i] = Math.floor(at) - 1;
    for (let k = 0; k < TAPS; k++) weights.push(weightAt(at - first[i]! - k));
  }
  return { from, count, first, weights };
}

/** Gives the points of the screen. They lie in the program's memory until the next picture. */
function run({ data, width: cols, height: rows }: ImageData, down: Span, across: Span): Uint8ClampedArray<ArrayBuffer> {
  let used = 0;
  const room = (bytes: number) => {
    const at = used;
    used += Math.ceil((bytes + SPARE) / 16) * 16;
    return at;
  };
  const picture = room(data.length);
  const downAt = room(down.count * ENTRY);
  const acrossAt = room(across.count * ENTRY);
  const mix = room((cols + TAPS) * 4);
  const screenBytes = down.count * across.count * 4;
  const screen = room(screenBytes);
  memory ??= start();
  const missing = used - memory.buffer.byteLength;
  if (missing > 0) memory.grow(Math.ceil(missing / PAGE));

  const { buffer } = memory;
  new Uint8Array(buffer, picture).set(data);
  const addresses = new Int32Array(buffer);
  const floats = new Float32Array(buffer);
  down.first.forEach((row, i) => {
    const entry = (downAt + i * ENTRY) / 4;
    for (let k = 0; k < TAPS; k++) {
      // Beyond its edges the picture goes on as at the edge.
      addresses[entry + k] = picture + Math.min(rows - 1, Math.max(0, row + k)) * cols * 4;
      floats[entry + TAPS + k] = down.weights[i * TAPS + k]!;
    }
  });
  // The mixed row begins two points before the picture.
  across.first.forEach((column, i) => {
    const entry = (acrossAt + i * ENTRY) / 4;
    addresses[entry] = mix + (column + 2) * 4;
    for (let k = 0; k < TAPS; k++) floats[entry + TAPS + k] = across.weights[i * TAPS + k]!;
  });
  for (let i = across.count; i % TAPS; i++) addresses[(acrossAt + i * ENTRY) / 4] = mix;
  enlarge(cols, downAt, down.count, acrossAt, across.count, mix, screen);
  return new Uint8ClampedArray(buffer, screen, screenBytes);
}

/** Lays a grey picture where the transform puts it. False for what is turned or made smaller: the browser draws that. */
export function drawEnlarged(
  context: CanvasRenderingContext2D,
  picture: ImageData,
  { a, b, c, d, e, f }: ViewTransform,
): boolean {
  const ratio = devicePixelRatio || 1;
  if (b || c || Math.abs(a * ratio) < 1 || Math.abs(d * ratio) < 1) return false;
  const { width, height } = context.canvas;
  const across = spanOf(a * ratio, e * ratio, picture.width, width);
  const down = spanOf(d * ratio, f * ratio, picture.height, height);
  if (across.count && down.count)
    context.putImageData(new ImageData(run(picture, down, across), across.count), across.from, down.from);
  return true;
}
