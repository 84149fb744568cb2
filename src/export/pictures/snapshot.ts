/** What a viewport shows, frozen before the first wait: the doctor may scroll and measure on meanwhile. */
import type { ImageRecord } from '../../base/records/images.ts';
import type { Measurement, VertebraLabel } from '../../base/records/measurements.ts';
import type { SeriesRecord } from '../../base/records/series.ts';
import type { ViewState } from '../../base/records/views.ts';
import type { Orientation, SlabSetting, SliceStack } from '../../base/records/volumes.ts';
import { frameText } from '../../dicom/recognising/shownFrame.ts';
import { app } from '../../viewer/display/app.ts';
import { viewTags } from '../../viewer/display/viewport/header.ts';
import type { Viewport } from '../../viewer/display/viewport.ts';
import { measurementOnSlice, oblKey } from '../../viewer/measurements/lists/listKeys.ts';
import { type MeasuredPlace, measureList, measureSlice } from '../../viewer/measurements/lists/viewportLists.ts';
import { markOnSlice } from '../../viewer/measurements/onSlice.ts';
import type { Mark } from '../../viewer/measurements/shapes/mark.ts';
import { type SpatialMeasurement, sectionMark, spatialMeasures } from '../../viewer/measurements/spatial/sections.ts';
import { visibleVertebrae } from '../../viewer/measurements/vertebrae/shownLabels.ts';
import { copyOffScreen, type ShownCopy } from './offScreen.ts';

export interface PictureMarkup {
  /** Copies, each with the slice on which the viewport shows it. */
  measurements: Measurement[];
  /** The turned plane; empty for any other. */
  plane: string;
  showMirror: boolean;
  /** The measurements are another viewport's regions, and lie on this slice alone. */
  liverIndex: number | null;
  vertebrae: VertebraLabel[];
  /** Ellipsoids, and regions that were grown on other series and planes. */
  spatial: SpatialMeasurement[];
  series: SeriesRecord | null;
  orientation: Orientation;
}

/** What a slice is drawn from. */
export interface RenderSource {
  stack: SliceStack;
  view: ViewState;
  preset: string;
  markup: PictureMarkup;
  /** The viewport of a single slice. While it shows that, what programs draw there goes along. */
  viewport?: Viewport;
  /** A copy of the viewport, when all that it shows is to be drawn: its zoom, and the series that lies over its own. */
  shown?: ShownCopy;
}

export interface ExportSnapshot extends RenderSource {
  series: SeriesRecord;
  index: number;
  orientation: Orientation;
  slab: SlabSetting;
  /** Plane, slab and overlay in the words of the viewport's header. */
  tags: string[];
}

type BorrowedRegions = (place: MeasuredPlace) => readonly Measurement[] | undefined;
let borrowedRegions: BorrowedRegions = () => undefined;

/** For a program that draws one viewport's regions on another: `find` gives them for that one, else nothing. */
export function setBorrowedRegions(find: BorrowedRegions): void {
  borrowedRegions = find;
}

/** Of one slice, or without an index of all. */
export function snapshotPictureMarkup(
  place: MeasuredPlace & Pick<Viewport, 'obl' | 'index'>,
  index?: number,
): PictureMarkup {
  const plane = oblKey(place);
  const showMirror = !!app.preMirror;
  const borrowed = borrowedRegions(place);
  const measurements = (borrowed ?? measureList(place))
    .filter(({ findingHidden }) => !findingHidden)
    .map((one) => (one.type === 'vert' ? one : { ...one, slice: measureSlice(place, one) }))
    .filter((one) => borrowed || index === undefined || measurementOnSlice(one, index, plane, showMirror));
  return {
    measurements: structuredClone(measurements),
    plane,
    showMirror,
    liverIndex: borrowed ? place.index : null,
    vertebrae: structuredClone(visibleVertebrae(place)),
    spatial: structuredClone(spatialMeasures(place)),
    series: place.series,
    orientation: place.orientation,
  };
}

export function pictureMeasurements(
  stack: SliceStack,
  image: ImageRecord,
  index: number,
  markup: PictureMarkup,
): Mark[] {
  const { measurements, plane, showMirror, liverIndex, spatial, series } = markup;
  if (liverIndex !== null) return index === liverIndex ? measurements : [];
  const own = measurements
    .filter((one) => measurementOnSlice(one, index, plane, showMirror))
    .flatMap((one) => markOnSlice({ stack, index, image, series }, one, image) ?? []);
  return [...own, ...spatial.flatMap((one) => sectionMark(markup, one, image) ?? [])];
}

/**
 * Of a viewport that shows a series. `index` only says which measurements are frozen. A part of an overlay alone would
 * mislead, so it is drawn as it is seen, with its curtain and names.
 */
export function snapshot(viewport: Viewport, index?: number, zoomed = !!viewport.fusion): ExportSnapshot {
  return {
    series: viewport.series!,
    stack: viewport.stack!,
    index: viewport.index,
    view: { ...viewport.view },
    preset: viewport.preset,
    orientation: viewport.orientation,
    slab: { ...viewport.slab },
    tags: [frameText(viewport.image), ...viewTags(viewport)].filter(Boolean),
    viewport: index === undefined ? undefined : viewport,
    shown: zoomed ? copyOffScreen(viewport) : undefined,
    markup: snapshotPictureMarkup(viewport, index),
  };
}
