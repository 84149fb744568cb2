/** An open study got more images: the series that these didn't touch keep their records, with all that hangs on them. */
import type { SeriesRecord, StudyRecord } from '../../base/records/series.ts';

function sameImages(a: SeriesRecord, b: SeriesRecord): boolean {
  return a.images.length === b.images.length && a.images.every((image, i) => image === b.images[i]);
}

/** Records that name each other: a half of them can't be kept. */
function relatives({ phases, bGroup, echoGroup, repeatGroup, planBlocks, blocks, blockOf }: SeriesRecord) {
  return [phases, bGroup, echoGroup, repeatGroup, planBlocks, blocks, blockOf].flatMap((related) => related ?? []);
}

function unchanged(fresh: StudyRecord, old: StudyRecord): Map<SeriesRecord, SeriesRecord> {
  const kept = new Map<SeriesRecord, SeriesRecord>();
  for (const series of fresh.series) {
    const same = old.series.find((one) => one.uid === series.uid && sameImages(one, series));
    if (same) kept.set(series, same);
  }
  for (let before = -1; before !== kept.size; ) {
    before = kept.size;
    for (const series of kept.keys()) if (!relatives(series).every((one) => kept.has(one))) kept.delete(series);
  }
  return kept;
}

export function keepUnchangedSeries(fresh: StudyRecord, old: StudyRecord): void {
  const kept = unchanged(fresh, old);
  // The scanner's map of a diffusion series may only have come now.
  for (const one of kept.values()) one.scannerAdc = undefined;
  fresh.series = fresh.series.map((one) => kept.get(one) ?? one);
  // Maps that were computed from kept series are still right.
  for (const map of old.series.toReversed())
    if (map.computedFrom?.every((source) => fresh.series.includes(source)))
      fresh.series = withMapsAfter(fresh.series, map.computedFrom, [map]);
}

/** The list with the maps right after the last of their sources. */
export function withMapsAfter(
  list: readonly SeriesRecord[],
  sources: readonly SeriesRecord[],
  maps: readonly SeriesRecord[],
): SeriesRecord[] {
  return list.toSpliced(list.findLastIndex((series) => sources.includes(series)) + 1, 0, ...maps);
}
