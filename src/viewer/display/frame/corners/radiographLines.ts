import type { ImageRecord } from '../../../../base/records/images.ts';
import { T } from '../../../../i18n/language.ts';

/** What a radiograph's file says about its projection. */
export function radiographLines({ radiograph }: ImageRecord): string[] {
  if (!radiograph) return [];
  const { view, laterality, mammo, sideConflict, forProcessing, partial } = radiograph;
  const side = laterality === 'U' ? '' : laterality;
  const projection = sideConflict
    ? [view, T('Сторона: теги DICOM расходятся')].filter(Boolean).join(' · ')
    : mammo && view
      ? `${laterality}-${view}`
      : [view, side].filter(Boolean).join(' · ');
  return [forProcessing ? 'DICOM: FOR PROCESSING' : '', partial ? T('Частичная проекция') : '', projection];
}
