/** Lines that several levels of detail have in common. */

import type { ImageRecord } from '../../../../base/records/images.ts';
import type { ReformattedImage } from '../../../../base/records/volumes.ts';
import { decimals } from '../../../../kit/wording/numbers.ts';
import type { CORNERS } from '../../viewport/viewportElements.ts';

type Corner = (typeof CORNERS)[number];
/**
 * The empty kinds let a list be written with conditions in place; writeLines filters them out, so
 * they leave no blank row.
 */
export type Lines = (string | false | null | undefined)[];
export type CornerLines = Partial<Record<Corner, Lines>>;

/**
 * A slab gets nothing here, since the slice lines already give its thickness along with its mode.
 */
export function thicknessLine({ reformatted, slab, sliceThickness }: Partial<ReformattedImage>): string {
  if (slab || !sliceThickness) return '';
  return `${reformatted ? 'Шаг' : 'Толщина'} ${decimals(sliceThickness, 2)} мм`;
}

/**
 * An empty location is passed on as it is, so that no label stands without a number.
 */
export function positionLine({ sliceLocation }: ImageRecord): string {
  const location = decimals(sliceLocation, 1);
  return location && `Позиция ${location} мм`;
}
