/** The unit of ADC maps. Every ADC value in the program is in 10⁻⁶ mm²/s. */
import type { ImageRecord } from '../../base/records/images.ts';

/**
 * What a stored value is worth, by the top of the window that shows it: maps come in 10⁻⁶, 10⁻⁵, 10⁻³ and 1 mm²/s. No
 * tissue reaches the next limit in its unit, and no window for the next unit stays below that.
 */
const UNITS = [
  { below: 0.1, factor: 1e6 },
  { below: 20, factor: 1000 },
  { below: 1200, factor: 10 },
] as const;
/** Free water at body temperature reads 3000, and nothing reads more but noise, which fills no tenth of a map. */
const HIGHEST = 3500;
/** Without a window the values themselves tell the unit: their median, and what they are worth below it. */
const MEDIANS = [
  { below: 0.02, factor: 1e6 },
  { below: 20, factor: 1000 },
  { below: 200, factor: 10 },
] as const;
const SAMPLE = 20_000;
const SMALLEST_SAMPLE = 50;

/** Scanners write 0 and 4094 into an ADC map where they could not measure. */
export const scannerMeasuredAdc = (value: number): boolean => value > 0 && value < 4094;

/** The images of one series whose factor their values have not confirmed yet. */
interface Doubt {
  images: ImageRecord[];
  /** They have no window that would have told a factor. */
  unjudged: boolean;
  check?: Promise<void>;
}
const doubts = new WeakMap<ImageRecord, Doubt>();

/**
 * Brings the maps of all scanners into one unit, by their stored windows. A series is judged once, however often its
 * study is put together; images that come later follow it.
 */
export function adcUnits(series: { images: ImageRecord[] }): void {
  const { images } = series;
  // This program's own maps are in the right unit.
  if (!images.every((image) => image.isAdc && !image.adcCalculated && !image.rgb)) return;
  const fresh = images.filter((image) => image.adcScaled === undefined);
  if (!fresh.length) return;
  const judged = images.find((image) => image.adcScaled !== undefined);
  const unjudged = !judged && !fresh.every(({ windowFromFile }) => windowFromFile);
  const factor = judged?.adcScaled ?? (unjudged ? 0 : factorByWindow(fresh));
  const doubt: Doubt | undefined = judged ? doubts.get(judged) : { images: [], unjudged };
  for (const image of fresh) {
    image.adcScaled = factor;
    if (!factor && !doubt?.unjudged) continue;
    if (factor) scale(image, (value) => value * factor);
    if (doubt && !image.quantMap) {
      doubt.images.push(image);
      doubts.set(image, doubt);
    }
  }
}

function factorByWindow(images: ImageRecord[]): NonNullable<ImageRecord['adcScaled']> {
  const top = Math.max(...images.map((image) => (image.windowCenter ?? 0) + (image.windowWidth ?? 0) / 2));
  // Whole numbers can't hold the coefficients of a large unit: such a window says nothing.
  const whole = images.some(({ slope, bitsStored }) => bitsStored !== undefined && slope >= 1);
  const units = whole ? UNITS.slice(-1) : UNITS;
  return units.find(({ below }) => top < below)?.factor ?? 0;
}

function scale(image: ImageRecord, change: (value: number) => number): void {
  image.slope = change(image.slope);
  image.intercept = change(image.intercept);
  if (image.windowCenter !== undefined) image.windowCenter = change(image.windowCenter);
  if (image.windowWidth !== undefined) image.windowWidth = change(image.windowWidth);
}

/** Until this is false, neither the image's window nor its values may be used. */
export const adcInDoubt = (image: ImageRecord): boolean => doubts.has(image);

/** Decodes an image without keeping the result; nothing when it can't be read. */
type Peek = (image: ImageRecord) => Promise<ArrayLike<number> | undefined>;

/**
 * A map in the right unit may have a narrow window; its own values settle the question. A few slices decide for the
 * whole series before any of its images gets pixels.
 */
export async function adcRecheck(image: ImageRecord, peek: Peek): Promise<void> {
  const doubt = doubts.get(image);
  if (!doubt) return;
  doubt.check ??= settle(doubt, image, peek).finally(() => {
    doubt.check = undefined;
  });
  await doubt.check;
}

async function settle({ images, unjudged }: Doubt, wanted: ImageRecord, peek: Peek): Promise<void> {
  const spread = [0.5, 0.25, 0.75].map((share) => images[Math.floor(share * images.length)]!);
  let slices = (await Promise.all([...new Set(spread)].map(peek))).filter((pixels) => !!pixels);
  if (!slices.length) slices = [await peek(wanted)].filter((pixels) => !!pixels);
  // Nothing can be read now: the next look at the series asks again.
  if (!slices.length) return;
  const values = slices.flatMap(sampleOf).sort((a, b) => a - b);
  const [median, high] = [0.5, 0.9].map((share) => values[Math.floor(values.length * share)]!) as [number, number];
  const isTold = values.length >= SMALLEST_SAMPLE;
  const mistaken = isTold && !unjudged && high > HIGHEST;
  const missing = (isTold && unjudged && MEDIANS.find(({ below }) => median < below)?.factor) || 0;
  for (const image of images) {
    doubts.delete(image);
    if (!mistaken && !missing) continue;
    const before = image.adcScaled || 1;
    scale(image, (value) => (value / before) * (missing || 1));
    image.adcScaled = missing;
  }
}

function sampleOf(pixels: ArrayLike<number>): number[] {
  const step = Math.max(1, Math.floor(pixels.length / SAMPLE));
  const values: number[] = [];
  for (let i = 0; i < pixels.length; i += step) if (pixels[i]! > 0) values.push(pixels[i]!);
  return values;
}
