/** Where a sampled volume shows the body. MinIP looks for dark places, and the air around is the darkest of all. */
import { timeSlicer } from '../../../base/yielding.ts';
import { CT_LO, HALF, halfToByte } from './ctScale.ts';
import type { SampledVolume } from './sampledVolume.ts';

export interface BodyMask {
  width: number;
  height: number;
  depth: number;
  /** 255 inside the body, its airways, lungs and bowel among them. */
  data: Uint8Array;
}

/** Cells along each side at the most: some three millimetres of a body. */
const MOST_CELLS = 128;
/** On a CT, air is darker than a lung with emphysema and tissue is brighter: a lung at the image's edge is neither. */
const HU = { air: -960, tissue: -400 };
/** Of the brightness scale, for other images than CT. */
const DARK = 0.04;
/** A body fills more of its box than this. */
const SMALLEST_SHARE = 0.02;

/** `gone` is what an edit has cut away; `between` air and tissue lie lungs, foam and clothes. */
const KIND = { air: 0, gone: 1, between: 2, tissue: 3, counted: 4, body: 5, outside: 6 } as const;

type Triple = [number, number, number];

interface Cells {
  sizes: Triple;
  steps: Triple;
  kind: Uint8Array;
}

/** The first sample values that are no longer air, and that are tissue. */
export function limitsOf({ half }: SampledVolume, ct: boolean): [air: number, tissue: number] {
  if (!ct) return [DARK * 255, DARK * 255];
  const encoded = (hu: number) => (half ? HALF[hu - CT_LO]! : halfToByte(HALF[hu - CT_LO]!));
  return [encoded(HU.air), encoded(HU.tissue)];
}

interface Counts {
  all: number;
  air: number;
  tissue: number;
  /** Samples without a value. An edit leaves them among tissue, and noise among air. */
  empty: number;
}

function kindOf({ all, air, tissue, empty }: Counts, edited: boolean): number {
  if (edited && empty && 2 * tissue >= all - empty) return KIND.gone;
  if (2 * air > all) return KIND.air;
  return 2 * tissue >= all ? KIND.tissue : KIND.between;
}

async function cellsOf(vol: SampledVolume, ct: boolean, edited: boolean): Promise<Cells> {
  const { W, H, D, sample } = vol;
  const [fx, fy, fz] = [W, H, D].map((count) => Math.ceil(count / MOST_CELLS)) as Triple;
  const sizes: Triple = [Math.ceil(W / fx), Math.ceil(H / fy), Math.ceil(D / fz)];
  const [width, height, depth] = sizes;
  const kind = new Uint8Array(width * height * depth);
  const [airBelow, tissueFrom] = limitsOf(vol, ct);
  const pause = timeSlicer();
  for (let at = 0; at < kind.length; at++) {
    const [x, y, z] = [at % width, Math.floor(at / width) % height, Math.floor(at / (width * height))];
    const counts: Counts = { all: 0, air: 0, tissue: 0, empty: 0 };
    for (let k = z * fz; k < Math.min(D, (z + 1) * fz); k++)
      for (let j = y * fy; j < Math.min(H, (y + 1) * fy); j++)
        for (let i = x * fx; i < Math.min(W, (x + 1) * fx); i++) {
          const value = sample[(k * H + j) * W + i]!;
          counts.all++;
          if (value < airBelow) counts.air++;
          if (value >= tissueFrom) counts.tissue++;
          if (value === 0) counts.empty++;
        }
    kind[at] = kindOf(counts, edited);
    if (x === 0) await pause();
  }
  return { sizes, steps: [1, width, width * height], kind };
}

/** Turns the cells that are connected with `seeds` along the axes into another kind, and counts them. */
function flood(
  { sizes, steps, kind }: Cells,
  axes: readonly number[],
  seeds: Iterable<number>,
  passes: (kind: number) => boolean,
  to: number,
): number {
  const queue: number[] = [];
  let count = 0;
  const reach = (at: number) => {
    if (!passes(kind[at]!)) return;
    kind[at] = to;
    count++;
    queue.push(at);
  };
  for (const seed of seeds) reach(seed);
  for (let at = queue.pop(); at !== undefined; at = queue.pop())
    for (const axis of axes) {
      const place = Math.floor(at / steps[axis]!) % sizes[axis]!;
      if (place > 0) reach(at - steps[axis]!);
      if (place < sizes[axis]! - 1) reach(at + steps[axis]!);
    }
  return count;
}

/** The largest connected piece of tissue: the table, and what lies on it, are none of the body. */
async function markBody(cells: Cells): Promise<number> {
  const { kind } = cells;
  const all = [0, 1, 2];
  let largest = { seed: -1, count: 0 };
  const pause = timeSlicer();
  for (let seed = kind.indexOf(KIND.tissue); seed >= 0; seed = kind.indexOf(KIND.tissue, seed)) {
    const count = flood(cells, all, [seed], (one) => one === KIND.tissue, KIND.counted);
    if (count > largest.count) largest = { seed, count };
    await pause();
  }
  if (largest.count) flood(cells, all, [largest.seed], (one) => one === KIND.counted, KIND.body);
  return largest.count;
}

/**
 * All that the air at the border reaches around the body, within a plane across it. Along the body the airways and the
 * lungs reach the border too, where the scan ends.
 */
async function markOutside(cells: Cells, long: number): Promise<void> {
  const { sizes, steps, kind } = cells;
  const [u, v] = [0, 1, 2].filter((axis) => axis !== long) as [number, number];
  const pause = timeSlicer();
  for (let level = 0; level < sizes[long]!; level++) {
    const start = level * steps[long]!;
    const border: number[] = [];
    for (let i = 0; i < sizes[u]!; i++)
      border.push(start + i * steps[u]!, start + i * steps[u]! + (sizes[v]! - 1) * steps[v]!);
    for (let j = 0; j < sizes[v]!; j++)
      border.push(start + j * steps[v]!, start + j * steps[v]! + (sizes[u]! - 1) * steps[u]!);
    const air = border.filter((at) => kind[at]! <= KIND.gone);
    flood(cells, [u, v], air, (one) => one !== KIND.body && one !== KIND.outside, KIND.outside);
    await pause();
  }
}

/** Takes the outermost cells away, where skin and air are mixed. What the scan's border cuts stays. */
function withoutSkin({ sizes, steps, kind }: Cells): Uint8Array {
  let inside = Uint8Array.from(kind, (one) => (one === KIND.outside || one === KIND.gone ? 0 : 255));
  for (const axis of [0, 1, 2]) {
    const [size, step] = [sizes[axis]!, steps[axis]!];
    inside = inside.map((value, at, all) => {
      const place = Math.floor(at / step) % size;
      const before = place > 0 ? all[at - step]! : value;
      const after = place < size - 1 ? all[at + step]! : value;
      return Math.min(value, before, after);
    });
  }
  return inside;
}

/** Null when nothing in the volume stands out from air. `edited`: parts of it may have been cut away. */
export async function bodyMask(vol: SampledVolume, ct: boolean, edited: boolean): Promise<BodyMask | null> {
  const cells = await cellsOf(vol, ct, edited);
  if ((await markBody(cells)) < SMALLEST_SHARE * cells.kind.length) return null;
  const heights = [vol.R, vol.C, vol.N].map((axis) => Math.abs(axis[2]));
  await markOutside(cells, heights.indexOf(Math.max(...heights)));
  const [width, height, depth] = cells.sizes;
  return { width, height, depth, data: withoutSkin(cells) };
}
