import type { MeasurementKey } from '../../base/records/measurements.ts';
import type { SeriesRecord, StudyRecord } from '../../base/records/series.ts';

/** The slice of the joined series; null for a slice that it doesn't have. */
type SliceMap = (index: number) => number | null;

const isPlace = (index: number) => Number.isInteger(index) && index >= 0;

/** How the slices of an earlier series are numbered now; null when it is no part of this one. */
export function legacyNativeFrameMap(series: SeriesRecord, uid: string): SliceMap | null {
  const order = series.legacyNativeOrder?.get(uid);
  if (order) return (index) => (isPlace(index) ? (order[index] ?? null) : null);
  const parts = series.localizerParts ?? [];
  const place = parts.findIndex((part) => `${part.uid}#loc` === uid || part.order.has(uid));
  const part = parts[place];
  if (!part) return null;
  const size = (parts[place + 1]?.start ?? series.images.length) - part.start;
  const offsets = part.order.get(uid);
  return (index) => {
    const offset = isPlace(index) ? (offsets ? offsets[index] : index) : undefined;
    return offset !== undefined && isPlace(offset) && offset < size ? part.start + offset : null;
  };
}

export interface SavedSeries {
  series: SeriesRecord;
  index: number;
  /** Found as a part of a joined series: it can only be shown in the series' own plane, without a slab. */
  legacyNativeOnly?: true;
}

export function resolveSavedSeries(
  byUid: ReadonlyMap<string, SeriesRecord>,
  uid: string,
  index: number,
): SavedSeries | null {
  const same = byUid.get(uid);
  if (same) return { series: same, index };
  for (const series of byUid.values()) {
    const place = legacyNativeFrameMap(series, uid)?.(index) ?? null;
    if (place !== null) return { series, index: place, legacyNativeOnly: true };
  }
  return null;
}

/** The earlier UIDs that a joined series answers for. */
export function legacyNativeUids({ uid, legacyNativeOrder, localizerParts = [] }: SeriesRecord): string[] {
  const earlier = legacyNativeOrder
    ? [...legacyNativeOrder.keys()]
    : localizerParts.flatMap((part) => [`${part.uid}#loc`, ...part.order.keys()]);
  return earlier.filter((one) => one !== uid);
}

export function seriesOfMeasureKey({ series }: StudyRecord, key: MeasurementKey): SeriesRecord | undefined {
  const uid = key.split('|', 1)[0]!;
  return series.find((one) => one.uid === uid) ?? series.find((one) => legacyNativeFrameMap(one, uid));
}
