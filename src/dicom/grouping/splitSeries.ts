import type { SeriesRecord } from '../../base/records/series.ts';
import { localizer } from './localizers.ts';
import { planeParts } from './planeParts.ts';
import { savedPhases } from './savedSubtractions.ts';
import { spineStack } from './spineStack.ts';

/** What the viewer shows of one stored series: some kinds whole, all others cut into their stacks. */
export function splitSeries(series: SeriesRecord): SeriesRecord[] {
  const phases = savedPhases(series);
  if (phases) return phases;
  const whole = localizer(series) ?? spineStack(series);
  return whole ? [whole] : planeParts(series);
}
