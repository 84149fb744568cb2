/** Slices that hold something worth going back to. */
import { use } from '../../../kit/registry.ts';
import type { Viewport } from '../../viewport.ts';

export type SliceMark = [slice: number, kind: 'key' | 'meas'];

declare module '../../../kit/registry.ts' {
  interface PageModules {
    /** Slices of the window with measurements or key images, by the modules that keep these. */
    markedSlices(viewport: Viewport): SliceMark[];
  }
}

export function sliceMarks(viewport: Viewport): SliceMark[] {
  const count = viewport.stack?.count ?? 0;
  return (use('markedSlices')?.(viewport) ?? []).filter(([slice]) => slice >= 0 && slice < count);
}
