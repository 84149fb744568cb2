/** What one pixel of an image says. */

import type { ImageRecord } from '../../base/records/images.ts';
import { isCt } from '../../dicom/header/imageTypes.ts';
import { OUTSIDE_BELOW } from '../../dicom/pixels/values.ts';
import { fmtVal } from '../../kit/wording/numbers.ts';

export const ADC_UNIT = '×10⁻⁶ мм²/с';

/**
 * Either sign is enough: the record's own flag, or the letters EADC anywhere in the image type.
 */
export const isEadc = ({ isEadc, imageType }: Pick<ImageRecord, 'isEadc' | 'imageType'>): boolean =>
  isEadc || imageType.includes('EADC');

/**
 * The order of the tests decides: an image flagged as ADC is labelled so even if its type also
 * says EADC, and only CT reaches the comparison with OUTSIDE_BELOW.
 */
export function valueText(image: ImageRecord, value: number): string {
  if (!Number.isFinite(value)) return '';
  if (image.isAdc) return `ADC: ${fmtVal(value)} ${ADC_UNIT}`;
  if (isEadc(image)) return `eADC: ${fmtVal(value)}`;
  if (image.modality !== 'CT') return `Сигнал: ${fmtVal(value)}`;
  if (value <= OUTSIDE_BELOW) return 'вне поля сканирования';
  return isCt(image) ? `${Math.round(value)} HU` : `Значение: ${fmtVal(value)}`;
}
