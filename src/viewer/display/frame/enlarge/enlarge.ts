/**
 * Enlarges grey pictures where there is no graphics card. The browser then works out three colours and the opacity of
 * each point by itself, which takes most of a frame; this gives the same picture from the one grey level in a fraction of
 * the time.
 */
import type { ViewTransform } from '../../../../base/records/views.ts';
import code from './enlarge.wat';

interface Program {
  widen(row: number, cols: number, levels: number, places: number, weights: number, width: number, wide: number): void;
  mix(
    row0: number,
    row1: number,
    row2: number,
    row3: number,
    weights01: number,
    weights23: number,
    width: number,
    screen: number,
  ): void;
}

/** The rows or the columns of the screen that the picture covers. */
interface Span {
  from: number;
  count: number;
  /** The first of the four neighbours of each in the picture, and their weights. */
  first: Int32Array;
  weights: Int16Array;
}

/** Where a picture goes, and the addresses of what the program needs for it. */
interface Layout {
  key: string;
  across: Span;
  down: Span;
  picture: number;
  levels: number;
  places: number;
  weights: number;
  /** Four rows of the picture as wide as the screen. */
  wide: number[];
  screen: number;
}

const PAGE = 65536;
const TAPS = 4;
/** What a weight of 1 is for the program. */
const ONE = 2 ** 14;
/** The program takes several points at once and may read and write a little further than it needs. */
const SPARE = 128;

let memory: WebAssembly.Memory | undefined;
let program: Program;
/** The slices of a series mostly share it. */
let layout: Layout | undefined;

function start(): WebAssembly.Memory {
  const made = new WebAssembly.Memory({ initial: 1 });
  const { exports } = new WebAssembly.Instance(new WebAssembly.Module(code), { page: { memory: made } });
  program = exports as unknown as Program;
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
  const first = new Int32Array(count);
  const weights = new Int16Array(count * TAPS);
  for (let i = 0; i < count; i++) {
    const at = (from + i + 0.5 - start) / scale - 0.5;
    first[i] = Math.floor(at) - 1;
    for (let k = 0; k < TAPS; k++) weights[i * TAPS + k] = Math.round(ONE * weightAt(at - first[i]! - k));
  }
  return { from, count, first, weights };
}

function layOut(key: string, { width: cols, height: rows }: ImageData, across: Span, down: Span): Layout {
  let used = 0;
  const room = (bytes: number) => {
    const at = used;
    used += Math.ceil((bytes + SPARE) / 16) * 16;
    return at;
  };
  const made: Layout = {
    key,
    across,
    down,
    picture: room(rows * cols * 4),
    levels: room((cols + TAPS) * 2),
    places: room(across.count * 4),
    weights: room(across.weights.byteLength),
    wide: Array.from({ length: TAPS }, () => room(across.count * 2)),
    screen: room(down.count * across.count * 4),
  };
  memory ??= start();
  const missing = used - memory.buffer.byteLength;
  if (missing > 0) memory.grow(Math.ceil(missing / PAGE));
  new Int16Array(memory.buffer, made.weights).set(across.weights);
  // The levels begin two points before the picture. The program's last step may go beyond the last column.
  const places = new Int32Array(memory.buffer, made.places, across.count + TAPS);
  places.fill(0).set(across.first.map((column) => (column + 2) * 2));
  return made;
}

/** Gives the points of the screen. They lie in the program's memory until the next picture. */
function run({ data, width: cols, height: rows }: ImageData, to: Layout): Uint8ClampedArray<ArrayBuffer> {
  const { buffer } = memory!;
  const { across, down, wide } = to;
  const width = across.count;
  new Uint8Array(buffer, to.picture).set(data);

  /** Which rows of the picture lie in `wide`. Those that a row of the screen is mixed from never share a place. */
  const held = new Int32Array(TAPS).fill(-1);
  const wideRow = (neighbour: number) => {
    // Beyond its edges the picture goes on as at the edge.
    const row = Math.min(rows - 1, Math.max(0, neighbour));
    const place = row % TAPS;
    if (held[place] !== row) {
      held[place] = row;
      program.widen(to.picture + row * cols * 4, cols, to.levels, to.places, to.weights, width, wide[place]!);
    }
    return wide[place]!;
  };
  const pairs = new Int32Array(down.weights.buffer);
  for (let i = 0; i < down.count; i++) {
    const row = down.first[i]!;
    program.mix(
      wideRow(row),
      wideRow(row + 1),
      wideRow(row + 2),
      wideRow(row + 3),
      pairs[2 * i]!,
      pairs[2 * i + 1]!,
      width,
      to.screen + i * width * 4,
    );
  }
  return new Uint8ClampedArray(buffer, to.screen, down.count * width * 4);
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
  const key = [a, d, e, f, ratio, picture.width, picture.height, width, height].join();
  if (layout?.key !== key) {
    const across = spanOf(a * ratio, e * ratio, picture.width, width);
    const down = spanOf(d * ratio, f * ratio, picture.height, height);
    layout = layOut(key, picture, across, down);
  }
  const { across, down } = layout;
  if (across.count && down.count)
    context.putImageData(new ImageData(run(picture, layout), across.count), across.from, down.from);
  return true;
}
