/** Diffusion maps: which images are some, and their unit. Every ADC value in the program is in 10⁻⁶ mm²/s. */
import type { DecodableImage, ImageRecord } from '../../base/records/images.ts';

/**
 * What a stored value is worth, by the top of the window that shows it: maps come in 10⁻⁶, 10⁻⁵, 10⁻³ and 1 mm²/s. No
 * tissue reaches the next limit in its unit, and no window for the next unit stays below that.
 */
const UNITS = [
  { below: 0.1, factor: 1e6 },
  { below: 20, factor: 1000 },
  { below: 1200, factor: 10 },
] as const;
/** Tissue in the right unit reads 600 to 3000. */
const HIGHEST_MEDIAN = 4500;
const SAMPLE = 20_000;
const SMALLEST_SAMPLE = 50;

/** Scanners write 0 and 4094 into an ADC map where they could not measure. */
export const scannerMeasuredAdc = (value: number): boolean => value > 0 && value < 4094;

const EXPONENTIAL = /(^|[^a-z])exp(onential)?(?![a-z])/i;

/** By the series' name: "ADC map", but neither "HEADCOIL" nor the exponential "eADC". */
export function diffusionMap(description: string): Pick<ImageRecord, 'isAdc' | 'isEadc'> {
  const exponential = /(^|[^a-z])e-?adc/i.test(description);
  const exp = EXPONENTIAL.test(description);
  return {
    isAdc: /(^|[^a-z])adc|apparent diffusion/i.test(description) && !exponential && !exp,
    isEadc: exponential || (exp && /adc|dwi|diff|trace/i.test(description)),
  };
}

/** By the image type of one frame; raises the flags only. */
export function raiseDiffusionMap(record: ImageRecord): void {
  const type = record.imageType;
  if (type.includes('ADC') && !/EADC|EXP/.test(type)) record.isAdc = true;
  if (type.includes('EADC') || (EXPONENTIAL.test(type) && /ADC|DIFFUSION|TRACE/.test(type))) record.isEadc = true;
}

/**
 * Brings the maps of all scanners into one unit, by their stored windows. Each image is judged once, however often its
 * study is put together.
 */
export function adcUnits(series: { images: ImageRecord[] }): void {
  const { images } = series;
  // This program's own maps are in the right unit.
  if (!images.every((image) => image.isAdc && !image.adcCalculated && image.windowFromFile && !image.rgb)) return;
  const fresh = images.filter((image) => image.adcScaled === undefined);
  if (!fresh.length) return;
  const top = Math.max(...fresh.map((image) => (image.windowCenter ?? 0) + (image.windowWidth ?? 0) / 2));
  // Whole numbers can't hold the coefficients of a large unit: such a window says nothing.
  const whole = fresh.some(({ slope, bitsStored }) => bitsStored !== undefined && slope >= 1);
  const units = whole ? UNITS.slice(-1) : UNITS;
  const factor = units.find(({ below }) => top < below)?.factor ?? 0;
  for (const image of fresh) {
    if (factor) scale(image, (value) => value * factor);
    image.adcScaled = factor;
  }
}

function scale(image: DecodableImage, change: (value: number) => number): void {
  image.slope = change(image.slope);
  image.intercept = change(image.intercept);
  if (image.windowCenter !== undefined) image.windowCenter = change(image.windowCenter);
  if (image.windowWidth !== undefined) image.windowWidth = change(image.windowWidth);
}

/** A map in the right unit may have a narrow window; its own values settle the question once they are known. */
export function adcRecheck(image: DecodableImage): void {
  const { pixels, adcScaled: factor } = image;
  if (!pixels || !factor) return;
  const step = Math.max(1, Math.floor(pixels.length / SAMPLE));
  const values: number[] = [];
  for (let i = 0; i < pixels.length; i += step) if (pixels[i]! > 0) values.push(pixels[i]!);
  if (values.length < SMALLEST_SAMPLE) return;
  values.sort((a, b) => a - b);
  if (values[Math.floor(values.length / 2)]! <= HIGHEST_MEDIAN) return;
  const asStored = (value: number) => value / factor;
  image.pixels = Float32Array.from(pixels, asStored);
  image.min = asStored(image.min);
  image.max = asStored(image.max);
  scale(image, asStored);
  image.adcScaled = 0;
}
