import type { ImageRecord } from '../../../../base/records/images.ts';
import type { Measurement } from '../../../../base/records/measurements.ts';
import { isCt } from '../../../../dicom/header/imageTypes.ts';
import { fixed } from '../../../../kit/wording/numbers.ts';
import { isClosed } from '../tools.ts';
import { regionStats } from './regionStats.ts';

/**
 * Compares a reflected region with the one that it reflects, if both are shown. Hounsfield units have no natural zero, so
 * there it is the difference that counts.
 */
export function mirrorRatio(image: ImageRecord, region: Measurement, shown: readonly Measurement[]): string {
  if (!isClosed(region) || !region.of) return '';
  const source = shown.find((one) => isClosed(one) && one.mid === region.of);
  const [own, other] = [regionStats(image, region), source && isClosed(source) ? regionStats(image, source) : null];
  if (!own || !other?.mean) return '';
  if (!isCt(image)) return `Отношение к исходной: ${fixed(own.mean / other.mean, 2)}`;
  const difference = own.mean - other.mean;
  const sign = difference > 0 ? '+' : difference < 0 ? '−' : '';
  return `Разница с исходной: ${sign}${fixed(Math.abs(difference), 1)} HU`;
}
