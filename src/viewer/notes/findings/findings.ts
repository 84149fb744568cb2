/** The measurements of a study as the panel lists them. */

import { normalOf } from '../../../base/geometry/imagePlane.ts';
import { planeOf } from '../../../base/geometry/planes.ts';
import { unit } from '../../../base/geometry/vectors.ts';
import type { Ellipsoid, Measurement } from '../../../base/records/measurements.ts';
import type { SeriesRecord, StudyRecord } from '../../../base/records/series.ts';
import type { Orientation } from '../../../base/records/volumes.ts';
import { seriesOfMeasureKey } from '../../../dicom/recognising/savedSeries.ts';
import { T } from '../../../i18n/language.ts';
import { studyOf } from '../../display/openStudies.ts';
import { sliceThrough } from '../../display/spaces.ts';
import { nativeStack } from '../../display/viewport/nativeStack.ts';
import { legacyNativeMeasureView } from '../../measurements/lists/earlierLists.ts';
import { hasHome } from '../../measurements/lists/heldImages.ts';
import { studyMeasureLists, valuedMeasure } from '../../measurements/lists/viewportLists.ts';
import type { Mark } from '../../measurements/shapes/mark.ts';
import { BY_ID } from '../../measurements/shapes/tools.ts';

/**
 * One row of the panel. `findingsOf` builds each one from a list key and a stored measurement, and
 * `ellipsoidFinding` then replaces several of these fields for an ellipsoid.
 */
export interface Finding {
  /** As it is stored. */
  measurement: Measurement;
  /** As its series shows it today; null when it has no place there. */
  view: Measurement | null;
  /**
   * Found from the list key, so its uid can differ from `seriesUid`; for an ellipsoid it is the
   * series that the ellipsoid itself names.
   */
  series: SeriesRecord;
  /** Of the series that it was stored under. */
  seriesUid: string;
  orientation: Orientation;
  /** Made on a thick slab. */
  slab: boolean;
  /**
   * Empty when there is no label for the plane, as for an oblique list of an ordinary series.
   */
  plane: string;
  /** Its slice can be brought up. */
  available: boolean;
  /** An ellipsoid lies on no slice: this one of its series goes through its centre. */
  centreSlice?: number;
}

export const PLANES: Partial<Record<Orientation, string>> = { axial: 'акс.', coronal: 'корон.', sagittal: 'сагит.' };
const REFORMATS: Partial<Record<Orientation, string>> = {
  oblique: 'косая',
  curved: 'криволинейная',
  section: 'поперечная',
};

/**
 * Either mark is enough; both the label and the availability treat such a series apart.
 */
const isLocalizer = ({ localizer, localizerParts }: SeriesRecord) => !!(localizer || localizerParts);

/**
 * An ordinary series is labelled by the orientation of its list. The images of a localizer can lie
 * in different planes, so a native measurement there takes its label from the normal of its own
 * image, and the names of reformats serve only when there is no such image.
 */
function planeLabel({ series, view, orientation, slab }: Omit<Finding, 'plane' | 'available'>): string {
  if (!isLocalizer(series)) return PLANES[orientation] ?? '';
  const image = view && orientation === 'native' && !slab ? series.images[view.slice] : undefined;
  const normal = image && normalOf(image);
  return (normal ? PLANES[planeOf(normal)] : (PLANES[orientation] ?? REFORMATS[orientation])) ?? '';
}

/** Localizers are never resliced, so what an earlier version drew on a reformatted one can't be shown. */
function isAvailable({ series, view, orientation, slab }: Omit<Finding, 'plane' | 'available'>): boolean {
  // The slice comes from stored data: a missing, fractional or negative one can't be a place in a
  // stack. This test has to come before the slice is used as an index below.
  if (!view || !Number.isInteger(view.slice) || view.slice < 0) return false;
  if (!isLocalizer(series)) return true;
  return orientation === 'native' && !slab && !(view as Mark).obl && !!series.images[view.slice];
}

/**
 * An ellipsoid can belong to another series than the list that holds it, so the series is looked
 * up anew in the same study. If it isn't there, the row stays as it was listed.
 */
function ellipsoidFinding(finding: Finding, ellipsoid: Ellipsoid): Finding {
  const series = studyOf(finding.series)?.series.find(({ uid }) => uid === ellipsoid.series);
  if (!series) return finding;
  const centreSlice = sliceThrough(nativeStack(series), unit(ellipsoid.ax[2]), ellipsoid.c);
  return {
    ...finding,
    view: ellipsoid,
    series,
    seriesUid: series.uid,
    orientation: 'native',
    available: true,
    centreSlice,
  };
}

/**
 * Gives one row for each measurement, in the order of the lists. The key 'a|axial' splits into
 * series 'a', orientation 'axial' and no third part, so `slab` is false; any third part that isn't
 * empty makes it true.
 */
export function findingsOf(study: StudyRecord): Finding[] {
  return studyMeasureLists(study).flatMap(([key, list]) => {
    const [seriesUid, orientation, slab] = key.split('|') as [string, Orientation | 'vert', string?];
    const series = seriesOfMeasureKey(study, key);
    if (orientation === 'vert' || !series) return [];
    return list.map((measurement) => {
      const own = hasHome(measurement) ? measurement : null;
      // When the key leads to another series than the one it names, the stored slice can't be used
      // as it is and has to be translated.
      const view = series.uid === seriesUid ? own : legacyNativeMeasureView(series, key, measurement);
      const finding = { measurement, view, series, seriesUid, orientation, slab: !!slab };
      const listed = { ...finding, plane: planeLabel(finding), available: isAvailable(finding) };
      // Comes last because it overrides `available` and `view`, which the steps above may have set
      // to false and null.
      return measurement.type === 'ell3d' ? ellipsoidFinding(listed, measurement) : listed;
    });
  });
}

export function findingTitle({ findingName, type, ...measurement }: Measurement): string {
  if (findingName) return findingName;
  // A type without a tool in `BY_ID` gets the name of the symmetry axis.
  const tool = T(BY_ID.get(type)?.name ?? 'Ось симметрии');
  // Tests that the field exists, not that it is filled: an empty text still gets its quotes.
  return 'text' in measurement ? `${tool} «${measurement.text}»` : tool;
}

export const hasResult = ({ available, measurement }: Finding): boolean => available && valuedMeasure(measurement);
