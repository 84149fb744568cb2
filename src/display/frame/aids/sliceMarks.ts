/** Slices that hold something worth going back to. */
import { use } from '../../../kit/registry.ts';
import type { Viewport } from '../../viewport.ts';

export type SliceMark = [slice: number, kind: 'key' | 'meas'];

export function sliceMarks(viewport: Viewport): SliceMark[] {
  const count = viewport.stack?.count ?? 0;
  return (use('markedSlices')?.(viewport) ?? []).filter(([slice]) => slice >= 0 && slice < count);
}
