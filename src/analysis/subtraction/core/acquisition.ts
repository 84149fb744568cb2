/** Whether two series were acquired alike, so that their difference is the contrast agent's alone. */
import type { ImageRecord } from '../../../base/records/images.ts';
import { decimals } from '../../../kit/wording/numbers.ts';
import { tokens, valuesOf } from './inputs.ts';

/** Thickness, TR and TE may differ by this part of the larger value. */
const SMALL_DEVIATION = 0.05;

type Value = number | string | undefined;

const known = (value: Value) => value !== undefined && value !== '';

/**
 * A value missing on either side, or an empty text, is no difference: files often leave attributes
 * out, and absence proves nothing. Zero counts as known.
 */
export const differ = (a: Value, b: Value): boolean => known(a) && known(b) && a !== b;

/**
 * The negated comparison makes NaN count as apart, where a plain > would let it pass. A difference
 * equal to the tolerance is still accepted.
 */
const apart = (a: number | undefined, b: number | undefined, tolerance: number) =>
  a !== undefined && b !== undefined && !(Math.abs(a - b) <= tolerance);

/**
 * Relative to the larger value, so the order of the two does not matter: 10 and 12 give 2 / 12,
 * about 0.17. A missing value, or two zeros, gives 0.
 */
function deviation(a: number | undefined, b: number | undefined): number {
  return a !== undefined && b !== undefined && Math.max(a, b) > 0 ? Math.abs(a - b) / Math.max(a, b) : 0;
}

/** What may change from slice to slice. A thickness that is only a little off goes into `warns`. */
export function sliceProblem(a: ImageRecord, b: ImageRecord, separate: boolean, warns: Set<string>): string | null {
  if (apart(a.inversionTime, b.inversionTime, 1)) return 'Разное время инверсии';
  if (!apart(a.sliceThickness, b.sliceThickness, 0.001)) return null;
  const [mask, contrast] = [decimals(a.sliceThickness, 2), decimals(b.sliceThickness, 2)];
  // Phases of one dynamic get no leeway beyond 0.001 mm. For separate series 3 and 3.1 mm deviate
  // by 0.032 and go on to the warning, while 3 and 3.3 mm deviate by 0.091 and are refused.
  if (!separate || deviation(a.sliceThickness, b.sliceThickness) > SMALL_DEVIATION)
    return `Разная толщина среза: ${mask} и ${contrast} мм`;
  // compare calls this for pair after pair with one shared set, so the same text is told once.
  warns.add(`Толщина среза немного различается: ${mask} и ${contrast} мм`);
  return null;
}

const hasOption = ({ scanOptions }: ImageRecord, ...wanted: string[]) =>
  valuesOf(scanOptions).some((option) => wanted.includes(option));

/** Oversampling changes the noise, not the contrast. */
const variants = ({ sequenceVariant }: ImageRecord) =>
  valuesOf(sequenceVariant)
    .filter((variant) => variant !== 'OSP')
    .sort()
    .join();

/**
 * Undefined for an image that is neither, so a water image also differs from one that is not Dixon
 * at all.
 */
const dixonKind = (image: ImageRecord) => tokens(image).find((type) => type === 'WATER' || type === 'FAT');

/**
 * The name counts when fs stands between spaces, underscores or the ends of the text: t1_FS does,
 * tfs does not.
 */
const isFatSuppressed = (image: ImageRecord) =>
  hasOption(image, 'FS', 'WE') || /(?:^|[_\s])fs(?:$|[_\s])/i.test(image.seriesDesc) || dixonKind(image) === 'WATER';

/**
 * Sorted, so that the same filters listed in another order give the same text.
 */
function filters(image: ImageRecord): string {
  const named = tokens(image).filter((type) => ['NORM', 'DIS2D', 'DIS3D'].includes(type));
  return [...named.sort(), hasOption(image, 'FILTERED_GEMS')].join();
}

/**
 * TE must be off by both measures. 2 and 2.2 ms differ by 9 percent but by less than 1 ms, so they
 * pass; 10 and 12 ms fail both and are refused.
 */
function weightingProblem(a: ImageRecord, b: ImageRecord): string | null {
  const far = [
    deviation(a.repetitionTime, b.repetitionTime) > SMALL_DEVIATION && 'TR',
    deviation(a.echoTime, b.echoTime) > SMALL_DEVIATION && apart(a.echoTime, b.echoTime, 1) && 'TE',
  ].filter(Boolean);
  return far.length ? `Другая взвешенность: ${far.join(', ')}` : null;
}

/** `a` and `b` stand for their series. */
export function acquisitionProblem(a: ImageRecord, b: ImageRecord): string | null {
  if (apart(a.flipAngle, b.flipAngle, 0.5)) return 'Другой угол отклонения (flip angle)';
  if (differ(a.scanningSequence, b.scanningSequence)) return 'Другая последовательность';
  if (a.sequenceVariant && b.sequenceVariant && variants(a) !== variants(b)) return 'Другой вариант последовательности';
  if (differ(a.mrAcqType, b.mrAcqType)) return 'Одна серия 2D, другая 3D';
  const weighting = weightingProblem(a, b);
  if (weighting) return weighting;
  // Asked before fat suppression, because water against fat would fail that test too and get the
  // less exact message.
  if (dixonKind(a) !== dixonKind(b)) return 'Разные изображения Dixon: вода и жир';
  if (isFatSuppressed(a) !== isFatSuppressed(b)) return 'Жироподавление есть только у одной серии';
  if (filters(a) !== filters(b)) return 'Фильтры яркости или геометрии есть только у одной серии';
  if (differ(a.coil, b.coil)) return 'Разные катушки';
  // The tolerance is a millionth of the slope itself, since slopes vary widely in size. When a has
  // no slope, apart returns false whatever the tolerance is.
  const scaledApart = apart(a.scaleSlope, b.scaleSlope, 1e-6 * Math.abs(a.scaleSlope ?? 0));
  return scaledApart ? 'Разный масштаб яркости в файлах серий' : null;
}

/**
 * compare asks for these after acquisitionProblem has found nothing, so the TR and TE differences
 * told here are within its limits.
 */
export function acquisitionWarnings(a: ImageRecord, b: ImageRecord): string[] {
  const inOneOnly = (test: (image: ImageRecord) => boolean) => test(a) !== test(b);
  return [
    (deviation(a.repetitionTime, b.repetitionTime) > 0 || deviation(a.echoTime, b.echoTime) > 0) &&
      'TR или TE немного различаются: шум может отличаться',
    inOneOnly((image) => hasOption(image, 'SP', 'SAT_GEMS')) &&
      'Полоса насыщения есть только у одной серии: возможна ложная разность',
    inOneOnly(({ sequenceVariant }) => sequenceVariant.includes('OSP')) &&
      'Защита от заворота различается: шум и заворот могут отличаться',
    (differ(a.averages, b.averages) || apart(a.bandwidth, b.bandwidth, 0.5)) &&
      'Различаются NEX или полоса пропускания: шум может отличаться',
  ].filter((warning) => warning !== false);
}
