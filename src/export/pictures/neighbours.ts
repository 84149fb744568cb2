/** What pictures ask of the vertebra labels, which are not built yet. Then these become plain imports. */
import type { ImageRecord } from '../../base/records/images.ts';
import type { VertebraLabel } from '../../base/records/measurements.ts';
import type { ViewTransform } from '../../base/records/views.ts';
import type { Viewport } from '../../viewer/display/viewport.ts';

declare module '../../kit/registry.ts' {
  interface PageModules {
    visibleVertebrae(viewport: Pick<Viewport, 'series'>): VertebraLabel[];
    paintVertebrae(
      context: CanvasRenderingContext2D,
      image: ImageRecord,
      transform: ViewTransform,
      labels: VertebraLabel[],
      scale: number,
    ): void;
  }
}
