/** The lungs of a CT by density alone: the largest volumes of air inside the body, with trachea and main bronchi. */
import { clamp } from '../../base/numbers.ts';
import type { ImageRecord } from '../../base/records/images.ts';
import { timeSlicer, yieldToPage } from '../../base/yielding.ts';
import { type Flags, flagInsideAir, flagLungs } from './bodyAir.ts';
import { stepOf } from './sliceStep.ts';
import { isLungSource } from './sources.ts';

export const LOWEST_HU = -1100;
const HIGHEST_HU = 3000;
/** Of wider images every second pixel is taken. */
const MOST_COLUMNS = 300;
const SMALLEST_LUNGS_MM3 = 500_000;
const REPORT_EVERY = 16;
const READ_AHEAD = 8;

export interface LungMask extends Flags {
  /** One for each slice of the mask. */
  images: readonly ImageRecord[];
  n: number;
  /** Voxel (x, y) stands for the image's pixel (x × s, y × s). */
  s: 1 | 2;
  /** A voxel's volume in mm³. */
  vox: number;
  /** Millimetres between slices. */
  step: number;
  /** Slices that could not be read or have another size. They count as holding no air. */
  skipped: number;
}

export interface MaskWork {
  /** Resolves once the image has its pixels or turned out to be unreadable. */
  read(image: ImageRecord): Promise<unknown>;
  reached(slice: number, count: number): void;
  /** Gets the stages in words, and the reason when there is no mask. */
  progress(text: string): void;
  cancelled(): boolean;
}

function emptyMask(images: readonly ImageRecord[]): LungMask {
  const { cols, rows, colSpacing, rowSpacing } = images[0]!;
  const s = cols > MOST_COLUMNS ? 2 : 1;
  const [w, h, n] = [Math.ceil(cols / s), Math.ceil(rows / s), images.length];
  const step = stepOf(images);
  const vox = colSpacing * s * (rowSpacing || colSpacing) * s * step;
  return { images, w, h, n, s, step, vox, skipped: 0, flag: new Uint8Array(w * h * n), hu: new Int16Array(w * h * n) };
}

/** The values are copied, so that the pixel cache may drop the slice again. */
function takeSlice(mask: LungMask, z: number, queue: Int32Array): void {
  const { images, w, h, s } = mask;
  const { pixels, cols, rows } = images[z]!;
  if (!pixels || cols !== images[0]!.cols || rows !== images[0]!.rows) {
    mask.skipped++;
    return;
  }
  const [start, end] = [z * w * h, (z + 1) * w * h];
  const hu = mask.hu.subarray(start, end);
  for (let y = 0; y < h; y++)
    for (let x = 0; x < w; x++) hu[y * w + x] = clamp(pixels[y * s * cols + x * s]!, LOWEST_HU, HIGHEST_HU);
  flagInsideAir({ w, h, hu, flag: mask.flag.subarray(start, end) }, queue);
}

async function findLungs(images: readonly ImageRecord[], work: MaskWork): Promise<LungMask | null> {
  const mask = emptyMask(images);
  const queue = new Int32Array(mask.flag.length);
  const pause = timeSlicer();
  for (const [z, image] of images.entries()) {
    if (work.cancelled()) return null;
    if (z % REPORT_EVERY === 0) {
      work.reached(z, mask.n);
      work.progress(`Лёгкие: читаю срезы ${z + 1} из ${mask.n}…`);
    }
    await pause();
    const reading = work.read(image);
    for (const next of images.slice(z + 1, z + READ_AHEAD)) void work.read(next);
    await reading;
    takeSlice(mask, z, queue);
  }
  work.progress('Лёгкие: выделяю объём…');
  await yieldToPage();
  if (work.cancelled()) return null;
  if (await flagLungs(mask, queue, SMALLEST_LUNGS_MM3 / mask.vox)) return mask;
  work.progress('Лёгкие не найдены: проверьте область исследования и поле обзора');
  return null;
}

/** Null when it was cancelled, or when `progress` was told why there is none. */
export async function buildLungMask(images: readonly ImageRecord[], work: MaskWork): Promise<LungMask | null> {
  if (!isLungSource(images)) {
    work.progress('Лёгкие: нужна объёмная КТ-серия');
    return null;
  }
  try {
    return await findLungs(images, work);
  } catch (error) {
    // That is how an array that is too large for the memory fails.
    if (!(error instanceof RangeError)) throw error;
    work.progress('Лёгкие: не хватает памяти для этой серии. Закройте другие исследования и повторите');
    return null;
  }
}
