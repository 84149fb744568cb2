/** Which images are diffusion maps. */
import type { ImageRecord } from '../../base/records/images.ts';
import { isOriginal } from './imageTypes.ts';

const EXPONENTIAL = /(^|[^a-z])exp(onential)?(?![a-z])/i;

/**
 * By the series' name: "ADC map", but neither "HEADCOIL" nor the exponential "eADC". "DWI_exp" was taken in expiration.
 * Diffusion images have such names, too: see `dropNamedMaps`.
 */
export function diffusionMap(description: string): Pick<ImageRecord, 'isAdc' | 'isEadc'> {
  const adc = /(^|[^a-z])adc|apparent diffusion/i.test(description);
  const exponential =
    /(^|[^a-z])e-?adc|exponential.*(dwi|diff|trace)/i.test(description) || (adc && EXPONENTIAL.test(description));
  return { isAdc: adc && !exponential, isEadc: exponential };
}

/** By the image type of one frame; raises the flags only. */
export function raiseDiffusionMap(record: ImageRecord): void {
  const type = record.imageType;
  if (type.includes('ADC') && !/EADC|EXP/.test(type)) record.isAdc = true;
  if (type.includes('EADC') || (EXPONENTIAL.test(type) && /ADC|DIFFUSION|TRACE/.test(type))) record.isEadc = true;
}

const isOnlyNamed = ({ isAdc, isEadc, adcCalculated, imageType }: ImageRecord): boolean =>
  (isAdc || isEadc) && !adcCalculated && !/ADC|EXP/.test(imageType);

/** The type of a magnitude, a trace image or a computed b-value. */
const WEIGHTED = /\\(M(_[^\\]*)?|TRACEW?|CALC[^\\]*)(\\|$)/;

/** The scanner took it with this b-value, or its type tells that it is no map. */
const isWeighted = (image: ImageRecord): boolean =>
  (isOriginal(image) && image.bValue !== undefined) || WEIGHTED.test(image.imageType);

/** A map has one value at each place, and is not taken with several b-values. */
function isRepeated(images: readonly ImageRecord[]): boolean {
  const places = new Set(images.map(({ position }, i) => position?.map((mm) => mm.toFixed(1)).join() ?? i));
  const contrasts = new Set(images.map(({ bValue }) => bValue));
  return contrasts.size > 1 || (places.size < images.length && images.every(isOriginal));
}

/** "DWI b0-1000 ADC" names what was made of its images. Only the whole series shows that they are no maps themselves. */
export function dropNamedMaps({ images }: { images: ImageRecord[] }): void {
  const named = images.filter(isOnlyNamed);
  // Beside maps that have the type of one, the others are what those were made from.
  const areSources = images.some(({ isAdc, isEadc }) => isAdc || isEadc) && named.length < images.length;
  const none = areSources || isRepeated(named);
  for (const image of named) if (none || isWeighted(image)) Object.assign(image, { isAdc: false, isEadc: false });
}
