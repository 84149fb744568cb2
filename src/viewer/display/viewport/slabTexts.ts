import type { SlabMode } from '../../../base/records/volumes.ts';
import { decimals } from '../../../kit/wording/numbers.ts';

export const SLAB_NAMES: Record<SlabMode, string> = { mip: 'MIP', minip: 'MinIP', avg: 'AvgIP' };

export function thicknessText(mm: number): string {
  return Number.isFinite(mm) ? `${decimals(mm, 1)} мм` : 'весь объём';
}
