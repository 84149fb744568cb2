/** Which measurements belong to a viewport, and which of them its slice shows. */

import type { ImageRecord } from '../../../base/records/images.ts';
import type { DrawnMeasurement, Measurement, MeasurementKey } from '../../../base/records/measurements.ts';
import type { SeriesRecord, StudyRecord } from '../../../base/records/series.ts';
import { imageOnGrid } from '../../../dicom/grouping/savedSubtractions.ts';
import { matchesSubtractionGrid } from '../../../dicom/grouping/subtractionGrid.ts';
import { legacyNativeUids, seriesOfMeasureKey } from '../../../dicom/recognising/savedSeries.ts';
import { volumeGeometry } from '../../../volumes/volumeGeometry.ts';
import { app } from '../../display/app.ts';
import type { Viewport } from '../../display/viewport.ts';
import { labelAt } from '../shapes/drawing/labels.ts';
import type { Mark } from '../shapes/mark.ts';
import { kindOf } from '../shapes/tools.ts';
import { legacyNativeMeasureView } from './earlierLists.ts';
import { findIn, hasHome } from './heldImages.ts';
import { lacksSlices, measurementKeyFor, measurementOnSlice, oblKey, onPlane } from './listKeys.ts';

/** A viewport, or a series that none shows and that is being exported. */
export type MeasuredPlace = Pick<Viewport, 'series' | 'orientation' | 'slab'>;

const isThinNative = ({ orientation, slab }: MeasuredPlace) => orientation === 'native' && slab.mode === 'none';

/** The list that new measurements go to. */
export const measureKeyOf = ({ series, orientation, slab }: MeasuredPlace): MeasurementKey =>
  series ? measurementKeyFor({ series, orientation, slab }) : '';

/** The measurements of this view on all its slices. */
export function measureList(viewport: MeasuredPlace): readonly Measurement[] {
  const { series } = viewport;
  if (!series) return [];
  const own = (app.measures.get(measureKeyOf(viewport)) ?? []).filter(hasHome);
  if (!isThinNative(viewport)) return own;
  const earlier = legacyNativeUids(series).flatMap((uid) => {
    const key = `${uid}|native`;
    return (app.measures.get(key) ?? []).flatMap((one) => legacyNativeMeasureView(series, key, one) ?? []);
  });
  return earlier.length ? [...own, ...earlier] : own;
}

/** Where measurements lie in a series, by the images they were drawn on. Kept, since every frame asks. */
const slicesOf = new WeakMap<SeriesRecord, Map<string, number>>();

/** The image of another phase, b-value or echo that a measurement was drawn on. */
function drawnOn(
  group: readonly SeriesRecord[],
  { images, slice, ...rest }: DrawnMeasurement,
): ImageRecord | undefined {
  const place = images && findIn(group, images.slice(0, 1));
  if (place) return place.series.images[place.slices[0]!];
  return 'dcePhase' in rest ? group[rest.dcePhase ?? 0]?.images[slice] : undefined;
}

/** Members of a group may differ in their slices, so a measurement is found by its place in the patient. */
function sliceInGroup(series: SeriesRecord, group: readonly SeriesRecord[], measurement: DrawnMeasurement): number {
  const known = slicesOf.get(series) ?? new Map<string, number>();
  slicesOf.set(series, known);
  const { slice, images } = measurement;
  const anchor = [images?.[0], 'dcePhase' in measurement && measurement.dcePhase, slice].join('|');
  const before = known.get(anchor);
  if (before !== undefined) return before;
  const image = drawnOn(group, measurement);
  const here = image && (series.images.includes(image) ? image : imageOnGrid(series.images, image));
  // Most groups were taken slice for slice, and their places may differ by a breath.
  const otherwise = image && (series.subtraction || series.phases?.byPosition || lacksSlices(series)) ? -1 : slice;
  const found = here ? series.images.indexOf(here) : otherwise;
  known.set(anchor, found);
  return found;
}

/** Whether the volumes of two phases have the same slices, so that their reformats lie over each other. */
function sameVolume(a: SeriesRecord, b: SeriesRecord): boolean {
  const [own, other] = [volumeGeometry(a)?.slices, volumeGeometry(b)?.slices];
  return !!own && own.length === other?.length && matchesSubtractionGrid(own[0]!, other[0]);
}

/** The slice on which the viewport shows a measurement; −1 when it has none. */
export function measureSlice(viewport: MeasuredPlace, measurement: Measurement): number {
  const { series } = viewport;
  const group = (series?.perfSource ?? series)?.phases ?? series?.bGroup ?? series?.echoGroup ?? [];
  if (!series || group.length < 2 || measurement.type === 'vert') return measurement.slice;
  if (isThinNative(viewport)) return sliceInGroup(series, group, measurement);
  const source = series.phases?.byPosition && measurement.images && findIn(group, measurement.images)?.series;
  return source && source !== series && !sameVolume(source, series) ? -1 : measurement.slice;
}

/** Carries a number and a row with its value. */
export const valuedMeasure = ({ type }: Pick<Mark, 'type'>): boolean => kindOf(type).badge !== 'none';

/** A measurement's number is its place in this list. */
export function numberedMeasures(viewport: Viewport): Measurement[] {
  const plane = oblKey(viewport);
  return measureList(viewport).filter((one) => valuedMeasure(one) && onPlane(one, plane));
}

/** The lists of a study, whatever their plane and slab, in the order in which they were begun. */
export function studyMeasureLists(study: StudyRecord): [MeasurementKey, Measurement[]][] {
  return [...app.measures].filter(([key, list]) => list.length && seriesOfMeasureKey(study, key));
}

/** The measurements of the shown slice and plane, those that the notes panel hides among them. */
export function measuresHere(viewport: Viewport): Measurement[] {
  const plane = oblKey(viewport);
  return measureList(viewport).filter((one) =>
    measurementOnSlice(one, viewport.index, plane, !!app.preMirror, measureSlice(viewport, one)),
  );
}

/** From 1 and the same on every slice; 0 for what carries no number. */
export const measureNum = (viewport: Viewport, measurement: Measurement): number =>
  numberedMeasures(viewport).indexOf(measurement) + 1;

/** The measurement whose value lies under a point of the canvas. */
export const labelHit = (viewport: Viewport, x: number, y: number): Measurement | undefined =>
  measuresHere(viewport).findLast(
    (one) => one.type !== 'text' && !one.findingHidden && labelAt(viewport.canvas, one, x, y),
  );
