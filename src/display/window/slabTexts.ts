/*
 * Puts a slab into words: its mode's name, and its thickness, 12.34 giving "12,3 мм".
 */
import type { SlabMode } from '../../records/volumes.ts';

export const SLAB_NAMES: Record<SlabMode, string> = { mip: 'MIP', minip: 'MinIP', avg: 'AvgIP' };

export function thicknessText(mm: number): string {
  return Number.isFinite(mm) ? `${Math.round(mm * 10) / 10} мм`.replace('.', ',') : 'весь объём';
}
