/**
 * Measurements that were saved under the series of an earlier version, seen in the combined series that shows its images
 * now. They stay under their key and with their slice numbers.
 */

import type { Measurement, MeasurementKey } from '../../../base/records/measurements.ts';
import type { SeriesRecord } from '../../../base/records/series.ts';
import { legacyNativeFrameMap } from '../../../dicom/recognising/savedSeries.ts';
import type { Mark } from '../shapes/mark.ts';
import { kindOf } from '../shapes/tools.ts';

/** One view for each measurement, so that a selected one is found again. */
const views = new WeakMap<SeriesRecord, Map<MeasurementKey, WeakMap<Measurement, Measurement>>>();
const stored = new WeakMap<Measurement, Measurement>();

/** The measurement as it is kept; for all but views that is itself. */
export const savedMeasure = <M extends Measurement>(measurement: M): M => (stored.get(measurement) as M) ?? measurement;

/** Where the measurement lies in the combined series; nothing unless every one of its slices has a place there. */
function placeIn(series: SeriesRecord, uid: string, measurement: Measurement): { slice: number; sl?: number[] } | null {
  const map = legacyNativeFrameMap(series, uid);
  const slice = map?.(measurement.slice) ?? null;
  const { sl, type }: Mark = measurement;
  if (!map || slice === null || (sl && !Array.isArray(sl)) || (!sl && kindOf(type).slices === 'always')) return null;
  if (!sl) return { slice };
  const mapped = sl.map(map);
  return mapped.includes(null) ? null : { slice, sl: mapped as number[] };
}

/** Nothing for a measurement that has no place in the series: better hidden than on a wrong slice. */
export function legacyNativeMeasureView(
  series: SeriesRecord,
  key: MeasurementKey,
  measurement: Measurement,
): Measurement | null {
  const [uid, orientation, ...rest] = key.split('|');
  const { obl, type }: Mark = measurement;
  if (orientation !== 'native' || rest.length || obl || type === 'mirror') return null;
  const ofSeries = views.get(series) ?? new Map<MeasurementKey, WeakMap<Measurement, Measurement>>();
  views.set(series, ofSeries);
  const ofKey = ofSeries.get(key) ?? new WeakMap<Measurement, Measurement>();
  ofSeries.set(key, ofKey);
  const known = ofKey.get(measurement);
  if (known) return known;
  const place = placeIn(series, uid!, measurement);
  if (!place) return null;

  const view = new Proxy(measurement, {
    get: (target, field) => Reflect.get(Object.hasOwn(place, field) ? place : target, field),
    // The stored slices count in the earlier order, whatever is done to the view.
    set: (target, field, value) => Object.hasOwn(place, field) || Reflect.set(target, field, value),
  });
  ofKey.set(measurement, view);
  stored.set(view, measurement);
  return view;
}
