/** What the short-axis window asks of the other cardiac windows. Each moves its line into its own file. */
import type { SeriesRecord, StudyRecord } from '../../base/records/series.ts';

interface CardiacProgram {
  found(study?: StudyRecord): SeriesRecord | null;
  open(series: SeriesRecord | null, study?: StudyRecord): Promise<void>;
}

declare module '../../kit/registry.ts' {
  interface PageModules {
    VurareLax: CardiacProgram;
  }
}
