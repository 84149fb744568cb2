import type { ReformattedImage, SlabMode } from '../../../base/records/volumes.ts';
import { T } from '../../../i18n/language.ts';
import { decimals } from '../../../kit/wording/numbers.ts';

export const SLAB_NAMES: Record<SlabMode, string> = { mip: 'MIP', minip: 'MinIP', avg: 'AvgIP' };

export function thicknessText(mm: number): string {
  return Number.isFinite(mm) ? `${decimals(mm, 1)} мм` : 'весь объём';
}

/** What an image that is the projection of a slab says of it; empty for any other. */
export function slabText({ slab, sliceThickness }: Partial<ReformattedImage>): string {
  return slab ? `${SLAB_NAMES[slab.mode]} ${T(thicknessText(sliceThickness ?? 0))}` : '';
}
