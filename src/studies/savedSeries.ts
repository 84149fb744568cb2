/**
 * Notes, sessions and measurement keys may name a series that an earlier version showed by itself and that is now a
 * part of a combined one, with other slice numbers. They are never rewritten; here is what they mean.
 */
import type { SeriesRecord, StudyRecord } from '../records/series.ts';

/** From a slice of the earlier series to one of the combined series; null for a slice without a counterpart. */
export type SliceMap = (slice: number) => number | null;

const isIndex = (value: number | undefined): value is number => Number.isInteger(value) && value! >= 0;

/** Null when the uid is no earlier part of the series. */
export function legacyNativeFrameMap(series: SeriesRecord, uid: string): SliceMap | null {
  const order = series.legacyNativeOrder?.get(uid);
  if (order) return (slice) => order[slice] ?? null;
  const parts = series.localizerParts ?? [];
  const place = parts.findIndex((part) => `${part.uid}#loc` === uid || part.order.has(uid));
  const part = parts[place];
  if (!part) return null;
  const size = (parts[place + 1]?.start ?? series.images.length) - part.start;
  const offsets = part.order.get(uid);
  return (slice) => {
    const offset = isIndex(slice) ? (offsets ? offsets[slice] : slice) : undefined;
    return isIndex(offset) && offset < size ? part.start + offset : null;
  };
}

/** The earlier uids that a combined series answers for. */
export function legacyNativeUids({ uid, legacyNativeOrder, localizerParts = [] }: SeriesRecord): string[] {
  const uids = legacyNativeOrder
    ? [...legacyNativeOrder.keys()]
    : localizerParts.flatMap((part) => [`${part.uid}#loc`, ...part.order.keys()]);
  return uids.filter((earlier) => earlier !== uid);
}

/** The series that a measurement key of the study refers to. */
export function seriesOfMeasureKey({ series }: StudyRecord, key: string): SeriesRecord | undefined {
  const uid = key.split('|', 1)[0]!;
  return series.find((one) => one.uid === uid) ?? series.find((one) => legacyNativeFrameMap(one, uid));
}

export interface SavedPlace {
  series: SeriesRecord;
  index: number;
  /** Found through an earlier part: it can be shown in the scanned plane and as a thin slice only. */
  legacyNativeOnly?: true;
}

/** The series and image that a saved reference means, out of the open series by their uids. */
export function resolveSavedSeries(
  byUid: ReadonlyMap<string, SeriesRecord>,
  uid: string,
  index: number,
): SavedPlace | null {
  const same = byUid.get(uid);
  if (same) return { series: same, index };
  for (const series of byUid.values()) {
    const place = legacyNativeFrameMap(series, uid)?.(index) ?? null;
    if (place !== null) return { series, index: place, legacyNativeOnly: true };
  }
  return null;
}
