/** What the report takes of a finished measurement. */
import type { MeasuredMark, ReportMeasure } from '../../base/records/report.ts';
import { studyOf } from '../../viewer/display/openStudies.ts';
import type { Viewport } from '../../viewer/display/viewport.ts';
import { angleOf, cobbOf } from '../../viewer/measurements/shapes/labelText.ts';
import type { Mark } from '../../viewer/measurements/shapes/mark.ts';
import { hasSpacing, mmDist, type Spaced } from '../../viewer/measurements/shapes/millimetres.ts';
import { kindOf } from '../../viewer/measurements/shapes/tools.ts';

/** Millimetres or degrees; none for a kind that has no size. */
export function valuesOf(image: Spaced, mark: Mark): number[] {
  const { pts } = mark;
  const from = (i: number) => (pts[i + 1] ? mmDist(image, pts[i]!, pts[i + 1]!) : Number.NaN);
  switch (kindOf(mark.type).value) {
    case 'length':
    case 'size':
      return [from(0)];
    case 'twoLengths':
      return [from(0), from(2)].sort((a, b) => b - a);
    case 'pathLength':
      return [pts.slice(2).reduce((sum, _, i) => sum + from(i + 1), from(0))];
    case 'angle':
      return [angleOf(image, mark)];
    case 'cobb':
      return [cobbOf(image, mark)];
    default:
      return [];
  }
}

const isAngle = ({ type }: Mark) => ['angle', 'cobb'].includes(kindOf(type).value);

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
  return { uid: study.uid, ref, vals, angle: isAngle(mark) };
}
