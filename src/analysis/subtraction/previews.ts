/** Computed results become series of the study, with one window for all. */
import type { SeriesRecord } from '../../base/records/series.ts';
import { linkSubtractionPhases } from '../../dicom/grouping/savedSubtractions.ts';
import { app } from '../../viewer/display/app.ts';
import { placeMaps } from '../derivedMaps/placing.ts';
import type { SubtractionEntry } from './entry.ts';
import { pairName } from './names.ts';
import { state, toolStudy } from './state.ts';

/**
 * Numbers start at a hundred times the contrast series' number plus 71 and step past those taken:
 * two phases of series 5 get 571 and then 572. Each pick is added to `taken`, so the caller must
 * pass one set for the whole batch.
 */
function previewOf(entry: SubtractionEntry, taken: Set<number>): SeriesRecord {
  const { mask, contrast, images } = entry;
  let number = contrast.number * 100 + 71;
  while (taken.has(number)) number++;
  taken.add(number);
  const uid = `${mask.uid}>${contrast.uid}#sub`;
  return { uid, desc: pairName(entry), number, modality: 'MR', images, subPreview: true, subtraction: true };
}

/** Zero is black, or mid-grey while negative values are shown. */
export function applyWindow(): void {
  const { results, wide } = state;
  // One width fits the widest result. With `ww` 200 and `sym` 150 the range is 0 to 200, or -200
  // to 200 in wide mode. Without results the maximum is -Infinity, but then no image receives it.
  const windowWidth = Math.max(...results.map(({ window: { ww, sym } }) => (wide ? 2 * Math.max(ww, sym) : ww)));
  const windowCenter = wide ? 0 : windowWidth / 2;
  for (const image of results.flatMap(({ images }) => images)) Object.assign(image, { windowWidth, windowCenter });
  for (const viewport of app.viewports) if (viewport.series?.subPreview) viewport.applyPreset('file');
}

export function publish(entries: readonly SubtractionEntry[]): void {
  const taken = new Set([...state.savedNumbers, ...(toolStudy()?.series.map(({ number }) => number) ?? [])]);
  state.results = entries.map((entry) => ({ ...entry, preview: previewOf(entry, taken) }));
  state.current = state.results[0];
  applyWindow();
  const previews = state.results.map(({ preview }) => preview);
  // As phases they share their regions, and these get an enhancement curve.
  if (state.mode === 'dyn' && previews.length > 1) linkSubtractionPhases(previews);
  // Built from the same entries in the same order as `previews`, so that equal indexes belong
  // together.
  const sources = entries.map(({ contrast }) => contrast);
  placeMaps(sources, previews);
}
