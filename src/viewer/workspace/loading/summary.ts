import type { ImageRecord } from '../../../base/records/images.ts';
import { T } from '../../../i18n/language.ts';
import { app } from '../../display/app.ts';
import type { ReadFiles } from './readFiles.ts';

/** What a load brought, in one line. */
export function loadSummary(
  images: readonly ImageRecord[],
  { skipped, unread }: Pick<ReadFiles, 'skipped' | 'unread'>,
): string {
  const count = (test: (image: ImageRecord) => boolean) => images.filter(test).length;
  const enhanced = new Set(images.filter((image) => image.enhanced).map(({ filePath }) => filePath)).size;
  const parts: [number, (n: number) => string][] = [
    [app.studies.length > 1 ? app.studies.length : 0, (n) => ` · открыто исследований: ${n}`],
    [enhanced, (n) => ` (${n} многокадровых)`],
    [count(({ imageType }) => imageType.includes('MOSAIC')), (n) => `, ${n} мозаик`],
    [count((image) => image.frames > 1 && !image.enhanced), (n) => `, ${n} многокадровых: показан только первый кадр`],
    [count(({ modality }) => !!modality && modality !== 'MR'), (n) => `, ${n} не МРТ`],
    [count(({ supported }) => !supported), (n) => `, ${n} не удалось декодировать`],
    [skipped, (n) => `, ${n} не DICOM`],
    [unread, (n) => `, ${n} не удалось прочитать`],
  ];
  return T(`${images.length} изобр.`) + parts.map(([n, text]) => (n ? T(text(n)) : '')).join('');
}
