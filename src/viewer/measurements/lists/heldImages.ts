/**
 * Measurements count the slices of their series, and these are counted anew when more images of the study are opened. So
 * each measurement keeps the names of the images it lies on, and is brought to them.
 */

import type { ImageRecord } from '../../../base/records/images.ts';
import type { DrawnMeasurement, GrownRegion, Measurement, MeasurementKey } from '../../../base/records/measurements.ts';
import type { ImagePoint } from '../../../base/records/points.ts';
import type { SeriesRecord, StudyRecord } from '../../../base/records/series.ts';
import type { StandardPlane } from '../../../base/records/volumes.ts';
import { imageName } from '../../../dicom/recognising/imageName.ts';
import { planeRuns } from '../../../volumes/reslice.ts';
import { runsBackwards, slicesAsShown, volumeGeometry } from '../../../volumes/volumeGeometry.ts';
import { app } from '../../display/app.ts';
import type { Mark } from '../shapes/mark.ts';
import { type MeasuredView, measurementKeyFor } from './listKeys.ts';

/** Labels and ellipsoids lie in the patient, and their lists have no slices. */
const drawnIn = (key: MeasurementKey) => (app.measures.get(key) ?? []) as readonly DrawnMeasurement[];

/** A series of stored images, or a scroll of its blocks. Computed maps have no images of their own to name. */
const STORED = /#(\d+\.\d+|set|rot|axis|loc|oblique-stack|sub-phase-\d+)$/;
const SCROLL = /#blocks(-[0-9a-f]+)?$/;
const kindOf = ({ uid }: Pick<SeriesRecord, 'uid'>) => (SCROLL.test(uid) ? 'scroll' : STORED.test(uid) ? 'stored' : '');

/** Their images are not open, so they would stand on slices that they were not drawn on. */
const homeless = new WeakSet<Measurement>();
export const hasHome = (measurement: Measurement): boolean => !homeless.has(measurement);

const RESLICED = new Set(['axial', 'coronal', 'sagittal', 'oblique']);
const isNative = ({ orientation, slab }: MeasuredView) => orientation === 'native' && (slab?.mode ?? 'none') === 'none';
const isResliced = (view: MeasuredView) =>
  RESLICED.has(view.orientation) || (view.orientation === 'native' && !isNative(view));

/** Nothing unless every image has a name. */
function named(images: (ImageRecord | undefined)[]): string[] | undefined {
  const names = images.map((image) => image && imageName(image));
  return names.every(Boolean) ? (names as string[]) : undefined;
}

/**
 * Of a series' own images those of the measurement's slices; of a volume the ends, and the second slice, which tells the
 * distance of all.
 */
export function imagesUnder(view: MeasuredView, { slice, sl = [] }: Mark & { slice: number }): string[] | undefined {
  const { series } = view;
  // The slices of a perfusion map bear the names of its source's.
  if (!kindOf(series) && !(series.perfSource && isNative(view))) return undefined;
  if (isNative(view)) return named([slice, ...sl].map((index) => series.images[index]));
  const slices = isResliced(view) ? slicesUnder(view) : undefined;
  return slices && named([slices[0], slices[1], slices.at(-1)]);
}

const slicesUnder = ({ series, orientation }: MeasuredView): ImageRecord[] | undefined =>
  orientation === 'native' ? slicesAsShown(series) : volumeGeometry(series)?.slices;

function viewOf({ series }: StudyRecord, key: MeasurementKey): MeasuredView | undefined {
  const [uid, orientation, slab] = key.split('|') as [string, string, string?];
  const own = series.find((one) => one.uid === uid);
  return own && { series: own, orientation, slab: slab ? { mode: 'mip' } : null };
}

/** Lets the measurements of a study that is about to change remember their images. Gives the keys of their lists. */
export function holdMeasures(study: StudyRecord): MeasurementKey[] {
  const keys: MeasurementKey[] = [];
  for (const key of app.measures.keys()) {
    const view = viewOf(study, key);
    if (!view) continue;
    keys.push(key);
    for (const one of drawnIn(key)) {
      const { dcePhase = 0 } = one as { dcePhase?: number };
      const series = view.series.phases?.[dcePhase] ?? view.series;
      if (hasHome(one)) one.images ??= imagesUnder({ ...view, series }, one);
    }
  }
  return keys;
}

const numbersOf = new WeakMap<SeriesRecord, Map<string, number>>();

/** The slice of each image of a series. */
function slicesByName(series: SeriesRecord): Map<string, number> {
  const known = numbersOf.get(series) ?? new Map(series.images.map((image, i) => [imageName(image), i]));
  numbersOf.set(series, known);
  return known;
}

interface Place {
  series: SeriesRecord;
  slices: number[];
}

/** The first of some series that holds all these images. */
export function findIn(all: Iterable<SeriesRecord>, names: readonly string[]): Place | undefined {
  for (const series of all) {
    const places = slicesByName(series);
    const slices = names.flatMap((name) => places.get(name) ?? []);
    if (slices.length === names.length) return { series, slices };
  }
  return undefined;
}

/** The series that holds all images of a measurement, first of all its own one. */
export function findImages({ series: all }: StudyRecord, uid: string, names: readonly string[]): Place | undefined {
  const own = all.filter((one) => one.uid === uid);
  const related = own.flatMap(({ phases, bGroup, echoGroup }) => phases ?? bGroup ?? echoGroup ?? []);
  const kind = kindOf({ uid });
  return findIn([...own, ...related, ...all.filter((one) => kindOf(one) === kind)], names);
}

/** Writes nothing when nothing moved, so that looking at a study doesn't change its notes. */
function moveTo(measurement: DrawnMeasurement, [slice, ...sl]: number[]): void {
  const { sl: before }: Mark = measurement;
  measurement.slice = slice!;
  if (!before) return;
  const moved = new Map(before.map((index, i) => [index, sl[i]!]));
  (measurement as Mark).sl = sl;
  if (measurement.type === 'grow3d') renumber(measurement, moved);
}

function renumber(region: GrownRegion, moved: ReadonlyMap<number, number>): void {
  const anew = <T>(bySlice: Record<number, T>): Record<number, T> =>
    Object.fromEntries(Object.entries(bySlice).map(([index, value]) => [moved.get(Number(index)) ?? index, value]));
  region.cs = anew(region.cs);
  if (region.geo) region.geo.pos = anew(region.geo.pos);
}

/** Earlier versions counted the slabs of a series along the normal of its images, whichever way these are scrolled. */
function turnEarlier(view: MeasuredView, measurement: DrawnMeasurement): void {
  if (view.orientation !== 'native' || !runsBackwards(view.series)) return;
  const { slice, sl = [], images }: Mark & DrawnMeasurement = measurement;
  const along = volumeGeometry(view.series)!.slices;
  const grown = images ? grownBy(along, images) : ([0, 0] as const);
  const now = imagesUnder(view, measurement);
  if (!grown || !now) return;
  moveTo(
    measurement,
    [slice, ...sl].map((index) => along.length - 1 - grown[0] - index),
  );
  measurement.images = now;
}

/** New slices at the ends of a volume. Nothing when the volume has become another one. */
function grownBy(
  slices: readonly ImageRecord[],
  names: readonly string[],
): [before: number, after: number] | undefined {
  const [first, second, last] = names.map((name) => slices.findIndex((image) => imageName(image) === name));
  const same = first !== -1 && last !== -1 && second === first! + 1;
  return same ? [first!, slices.length - 1 - last!] : undefined;
}

/** Tells whether the measurement lies where it was drawn. */
function moveInVolume(view: MeasuredView, measurement: DrawnMeasurement): boolean {
  const volume = volumeGeometry(view.series);
  const grown = volume && grownBy(slicesUnder(view)!, measurement.images!);
  if (!grown) return false;
  const [before, after] = grown;
  if (!before && !after) return true;
  const plane = view.orientation === 'native' ? volume.plane : view.orientation;
  const runs = plane === 'oblique' || volume.lean ? null : planeRuns(volume, plane as StandardPlane);
  // These lie on several slices, or keep more than their points.
  if (!runs || 'sl' in measurement) return false;
  const { right, down } = runs;
  const shift = ({ axis, flipped }: typeof right) => (axis !== 2 ? 0 : flipped ? after : before);
  const [dx, dy] = [shift(right), shift(down)];
  const moved = ([x, y]: ImagePoint): ImagePoint => [x + dx, y + dy];
  const mark: Mark = measurement;
  if (right.axis !== 2 && down.axis !== 2) measurement.slice += before;
  else {
    mark.pts = mark.pts.map(moved);
    if (mark.edge) mark.edge = mark.edge.map(moved);
  }
  measurement.images = imagesUnder(view, measurement);
  return true;
}

/** Brings the measurements of these lists to their images. Those whose images are not there are neither shown nor changed. */
export function placeMeasures(study: StudyRecord, keys: Iterable<MeasurementKey>): void {
  for (const key of keys) {
    const [uid, orientation, slab] = key.split('|') as [string, string, string?];
    if (!kindOf({ uid })) continue;
    const view = viewOf(study, key);
    const list = drawnIn(key);
    const leaving = new Set<Measurement>();
    for (const one of list) {
      homeless.delete(one);
      if (view && slab) turnEarlier(view, one);
      if (!one.images) continue;
      if (orientation !== 'native' || slab) {
        if (view && !moveInVolume(view, one)) homeless.add(one);
        continue;
      }
      const place = findImages(study, uid, one.images);
      if (!place) {
        homeless.add(one);
        continue;
      }
      moveTo(one, place.slices);
      if ('dcePhase' in one && place.series.phases) one.dcePhase = place.series.phases.indexOf(place.series);
      const target = measurementKeyFor({ series: place.series, orientation });
      if (target === key) continue;
      leaving.add(one);
      app.measures.set(target, [...(app.measures.get(target) ?? []), one]);
    }
    if (leaving.size)
      app.measures.set(
        key,
        list.filter((one) => !leaving.has(one)),
      );
  }
}
