/** Which measurements belong to an image window, and which of them its slice shows. */
import { subtractionRoiImage } from '../../dicom/grouping/savedSubtractions.ts';
import { app } from '../../display/app.ts';
import { Viewport } from '../../display/viewport.ts';
import type { Measurement, MeasurementKey, Region } from '../../records/measurements.ts';
import type { SeriesRecord, StudyRecord } from '../../records/series.ts';
import { legacyNativeUids, seriesOfMeasureKey } from '../../studies/savedSeries.ts';
import { labelAt } from '../drawing/labels.ts';
import type { Mark } from '../mark.ts';
import { isClosed } from '../tools.ts';
import { legacyNativeMeasureView } from './earlierLists.ts';
import { hasHome } from './heldImages.ts';
import { measurementKeyFor, measurementOnSlice, oblKey, onPlane } from './keys.ts';

declare module '../../display/viewport.ts' {
  interface Viewport {
    /** The list that new measurements go to. */
    readonly measureKey: MeasurementKey;
    /** The measurements of this view on all its slices. */
    measureList(): readonly Measurement[];
    /** The slice on which the window shows a measurement; −1 when it has none. */
    measureSlice(measurement: Measurement): number;
    /** The measurements of the shown slice and plane, those that the notes panel hides among them. */
    measuresHere(): Measurement[];
    /** From 1 and the same on every slice; 0 for what carries no number. */
    measureNum(measurement: Measurement): number;
    /** The measurement whose value lies under a point of the canvas. */
    labelHit(x: number, y: number): Measurement | undefined;
  }
}

const isThinNative = ({ orientation, slab }: Viewport) => orientation === 'native' && slab.mode === 'none';

function measureList(viewport: Viewport): readonly Measurement[] {
  const { series } = viewport;
  if (!series) return [];
  const own = (app.measures.get(viewport.measureKey) ?? []).filter(hasHome);
  if (!isThinNative(viewport)) return own;
  const earlier = legacyNativeUids(series).flatMap((uid) => {
    const key = `${uid}|native`;
    return (app.measures.get(key) ?? []).flatMap((one) => legacyNativeMeasureView(series, key, one) ?? []);
  });
  return earlier.length ? [...own, ...earlier] : own;
}

/** The phases' slices may differ, so a region is found by its place in the patient. Kept, since every frame asks. */
const placesByPosition = new WeakMap<SeriesRecord, Map<string, number>>();

function placeByPosition(series: SeriesRecord, region: Region): number {
  const places = placesByPosition.get(series) ?? new Map<string, number>();
  placesByPosition.set(series, places);
  const anchor = `${region.dcePhase ?? 0}|${region.slice}`;
  const known = places.get(anchor);
  if (known !== undefined) return known;
  const image = subtractionRoiImage(series, region);
  const place = image ? series.images.indexOf(image) : -1;
  places.set(anchor, place);
  return place;
}

function measureSlice(viewport: Viewport, measurement: Measurement): number {
  const { series } = viewport;
  const phases = series?.phases;
  const matched = (series?.subtraction || phases?.byPosition) && phases && phases.length > 1;
  if (!matched || !isThinNative(viewport) || !isClosed(measurement) || measurement.obl) return measurement.slice;
  return placeByPosition(series!, measurement);
}

const WITHOUT_NUMBER = new Set(['text', 'mirror', 'arrow', 'draw', 'vert']);

/** Carries a number and a row with its value. */
export const valuedMeasure = ({ type }: Pick<Mark, 'type'>): boolean => !WITHOUT_NUMBER.has(type);

/** A measurement's number is its place in this list. */
export function numberedMeasures(viewport: Viewport): Measurement[] {
  const plane = oblKey(viewport);
  return viewport.measureList().filter((one) => valuedMeasure(one) && onPlane(one, plane));
}

/** The lists of a study, whatever their plane and slab, in the order in which they were begun. */
export function studyMeasureLists(study: StudyRecord): [MeasurementKey, Measurement[]][] {
  return [...app.measures].filter(([key, list]) => list.length && seriesOfMeasureKey(study, key));
}

export function startLists(): void {
  Object.defineProperty(Viewport.prototype, 'measureKey', {
    get(this: Viewport) {
      return this.series
        ? measurementKeyFor({ series: this.series, orientation: this.orientation, slab: this.slab })
        : '';
    },
  });
  Object.assign(Viewport.prototype, {
    measureList(this: Viewport) {
      return measureList(this);
    },
    measureSlice(this: Viewport, measurement: Measurement) {
      return measureSlice(this, measurement);
    },
    measuresHere(this: Viewport) {
      const plane = oblKey(this);
      return this.measureList().filter((one) =>
        measurementOnSlice(one, this.index, plane, !!app.preMirror, this.measureSlice(one)),
      );
    },
    measureNum(this: Viewport, measurement: Measurement) {
      return numberedMeasures(this).indexOf(measurement) + 1;
    },
    labelHit(this: Viewport, x: number, y: number) {
      return this.measuresHere().findLast((one) => !one.findingHidden && labelAt(this.canvas, one, x, y));
    },
  } satisfies Partial<Viewport>);
}
