import type { Region } from '../../../base/records/measurements.ts';
import type { Viewport } from '../../../viewer/display/viewport.ts';
import { measureList, measuresHere } from '../../../viewer/measurements/lists/viewportLists.ts';
import { isClosed } from '../../../viewer/measurements/shapes/tools.ts';
import { echoStack } from './sources.ts';

/** The closed regions to measure. All images of an echo stack are one slice, so a region on any of them counts. */
export function regions(viewport: Viewport): Region[] {
  const stacked = viewport.series && echoStack(viewport.series);
  return (stacked ? measureList(viewport) : measuresHere(viewport)).filter((one): one is Region => isClosed(one));
}
