/** What lies in the patient and not on a viewport's own slices: it shows wherever an image cuts it. */
import { hasPatientPlane, type PlacedImage } from '../../../base/geometry/imagePlane.ts';
import type { ImageRecord } from '../../../base/records/images.ts';
import type { Ellipsoid, GrownRegion, SliceContour } from '../../../base/records/measurements.ts';
import { studyOf } from '../../display/openStudies.ts';
import type { Viewport } from '../../display/viewport.ts';
import { savedMeasure } from '../lists/earlierLists.ts';
import { oblKey, onPlane } from '../lists/listKeys.ts';
import { inFrameOf, studyList } from '../lists/studyLists.ts';
import { type MeasuredPlace, measureList, studyMeasureLists } from '../lists/viewportLists.ts';
import type { Mark } from '../shapes/mark.ts';
import { Ell3d } from './ellipsoid.ts';
import { ellText } from './ellipsoids.ts';
import { type Solid, sectionOf, solidOf } from './grownGeometry.ts';
import { outlinesMark, volumeLine } from './grownRegions.ts';

export type SpatialMeasurement = GrownRegion | Ellipsoid;
type Place = MeasuredPlace & Pick<Viewport, 'obl'>;

/** The regions grown on the study's other series and planes, then its ellipsoids. */
export function spatialMeasures(place: Place): SpatialMeasurement[] {
  const study = studyOf(place.series);
  if (!study) return [];
  const regions = studyMeasureLists(study).flatMap(([, list]) => list.filter((one) => one.type === 'grow3d'));
  const plane = oblKey(place);
  const own = regions.length ? measureList(place).filter((one) => onPlane(one, plane)) : [];
  const elsewhere = regions.filter((region) => !own.some((one) => savedMeasure(one) === region));
  return [...elsewhere, ...studyList(study, 'ell3d')].filter(({ findingHidden }) => !findingHidden);
}

/** By the outlines, which are replaced when they change. */
const cuts = new WeakMap<GrownRegion['cs'], { solid: Solid | null; byImage: WeakMap<ImageRecord, SliceContour[]> }>();

function g3Section(region: GrownRegion, image: PlacedImage): SliceContour[] {
  const known = cuts.get(region.cs) ?? { solid: solidOf(region), byImage: new WeakMap<ImageRecord, SliceContour[]>() };
  cuts.set(region.cs, known);
  const outlines = known.byImage.get(image) ?? (known.solid ? sectionOf(known.solid, image) : []);
  known.byImage.set(image, outlines);
  return outlines;
}

/** Null when the image doesn't cut it. A region's mean belongs to its own series, so only its volume is told. */
export function sectionMark(
  view: Pick<Viewport, 'series' | 'orientation'>,
  one: SpatialMeasurement,
  image: ImageRecord,
): Mark | null {
  if (!hasPatientPlane(image) || !inFrameOf(one, image)) return null;
  if (one.type === 'grow3d')
    return outlinesMark(one, g3Section(one, image), one.res ? volumeLine(one, one.res.mm3) : '');
  const cut = Ell3d.section(one, image);
  return (
    cut && { type: one.type, pts: cut.pts, grips: cut.handles, ellText: ellText(view, one, image), labelOwner: one }
  );
}

export function sectionsHere(viewport: Viewport): { measurement: SpatialMeasurement; mark: Mark }[] {
  const { image } = viewport;
  return spatialMeasures(viewport).flatMap((measurement) => {
    const mark = image && sectionMark(viewport, measurement, image);
    return mark ? [{ measurement, mark }] : [];
  });
}
