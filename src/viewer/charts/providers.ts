/** Programs that bring graphs of their own to the charts panel. */
import type { ImageRecord } from '../../base/records/images.ts';
import type { SeriesRecord } from '../../base/records/series.ts';
import { app } from '../display/app.ts';
import type { Viewport } from '../display/viewport.ts';
import type { ChartMode, ChartResult } from './records.ts';

/** Every member is optional, and gives nothing where the matter is not this provider's. */
export interface ChartProvider {
  /** The viewport that the panel follows in place of the active one. */
  viewport?(mode: ChartMode): Viewport | null | undefined;
  /** A text in place of any result while the program computes. */
  progress?(mode: ChartMode): string | null | undefined;
  /** Whether `graph` is asked in this mode for this series. */
  draws?(mode: ChartMode, series: SeriesRecord): boolean;
  /** The image has its pixels. Without a result the panel draws its own graph. */
  graph?(
    viewport: Viewport,
    image: ImageRecord,
  ): Promise<ChartResult | null | undefined> | ChartResult | null | undefined;
  /**
   * Its results are cards of numbers with the plot folded under them. Across refreshes the panel keeps open the
   * `details` marked `data-quant-options`, `data-quant-details` and `data-quant-calc`, the focus on `data-quant-ref`,
   * and text and caret of the focused field marked `data-keep`.
   */
  quantitative?: boolean;
}

export const providers: ChartProvider[] = [];

export function addChartProvider(provider: ChartProvider): void {
  providers.push(provider);
}

export const chartViewport = (mode: ChartMode): Viewport | null =>
  providers.map((provider) => provider.viewport?.(mode)).find(Boolean) ?? app.active;
