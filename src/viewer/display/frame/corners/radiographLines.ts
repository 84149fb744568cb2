/*
 * Words the recorded projection of a radiograph as lines for a corner of the viewport, and puts a
 * warning in place of the side when the recorded sides disagree.
 */
import type { ImageRecord, RadiographInfo } from '../../../../base/records/images.ts';
import { T } from '../../../../i18n/language.ts';

/** Such as "L-CC", or what is known of it. */
export const mammogramView = ({ view, laterality }: RadiographInfo): string =>
  [laterality === 'U' ? '' : laterality, view].filter(Boolean).join('-');

/** What a radiograph's file says about its projection. */
export function radiographLines({ radiograph }: ImageRecord): string[] {
  // Other images give an empty list, which callers can spread without a check.
  if (!radiograph) return [];
  const { view, laterality, mammography, sideConflict, forProcessing, partial } = radiograph;
  const side = laterality === 'U' ? '' : laterality;
  // The conflict is tested before mammography, so a mammogram with conflicting sides doesn't show
  // one of them either.
  const projection = sideConflict
    ? [view, T('Сторона: теги DICOM расходятся')].filter(Boolean).join(' · ')
    : mammography
      ? mammogramView(radiograph)
      : [view, side].filter(Boolean).join(' · ');
  return [forProcessing ? 'DICOM: FOR PROCESSING' : '', partial ? T('Частичная проекция') : '', projection];
}
