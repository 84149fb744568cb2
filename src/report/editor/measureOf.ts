/** What the report takes of a finished measurement. */
import type { MeasuredMark, ReportMeasure } from '../../base/records/report.ts';
import { keyOfStudy } from '../../dicom/recognising/samePatient.ts';
import { studyOf } from '../../viewer/display/openStudies.ts';
import type { Viewport } from '../../viewer/display/viewport.ts';
import { angleOf, cobbOf } from '../../viewer/measurements/shapes/labelText.ts';
import type { Mark } from '../../viewer/measurements/shapes/mark.ts';
import { hasSpacing, mmDist, type Spaced } from '../../viewer/measurements/shapes/millimetres.ts';
import { kindOf, type MarkRow } from '../../viewer/measurements/shapes/tools.ts';

type SizesOf = (image: Spaced, mark: Mark) => number[];

const distance = (image: Spaced, { pts }: Mark, from: number) =>
  pts[from + 1] ? mmDist(image, pts[from]!, pts[from + 1]!) : Number.NaN;
const firstLine: SizesOf = (image, mark) => [distance(image, mark, 0)];

/** What fills the number slots of a report. A new kind is named by the compiler here, and says so if it has nothing. */
const SIZES: Record<MarkRow['value'], SizesOf | null> = {
  length: firstLine,
  size: firstLine,
  twoLengths: (image, mark) => [distance(image, mark, 0), distance(image, mark, 2)].sort((a, b) => b - a),
  pathLength: (image, mark) => [mark.pts.slice(1).reduce((sum, _, i) => sum + distance(image, mark, i), 0)],
  angle: (image, mark) => [angleOf(image, mark)],
  cobb: (image, mark) => [cobbOf(image, mark)],
  curveLength: null,
  cardiothoracic: null,
  ventricles: null,
  tttg: null,
  pixel: null,
  region: null,
  none: null,
};

/** Millimetres or degrees; none for a kind that has no size. */
export const valuesOf: SizesOf = (image, mark) => SIZES[kindOf(mark.type).value]?.(image, mark) ?? [];

/** Kept with the mark: copies of it have the same points. */
function idOf(mark: Mark & { id?: string }): string {
  mark.id ??= crypto.randomUUID();
  return mark.id;
}

export function measureOf({ series, image, orientation, slab, index }: Viewport, mark: Mark): ReportMeasure | null {
  const study = studyOf(series);
  if (!series || !study || !image || !hasSpacing(image)) return null;
  const vals = valuesOf(image, mark);
  if (!vals.length || !vals.every(Number.isFinite)) return null;
  const spacing: MeasuredMark['spacing'] = [image.colSpacing, image.rowSpacing];
  const marks = [{ id: idOf(mark), pts: mark.pts, count: vals.length, spacing }];
  const ref = { seriesUid: series.uid, orientation, slab: { ...slab }, index, marks };
  return { study: keyOfStudy(study), ref, vals, angle: ['angle', 'cobb'].includes(kindOf(mark.type).value) };
}
