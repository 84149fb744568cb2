/** What the report takes of a finished measurement. */
import type { ImageRecord } from '../../base/records/images.ts';
import type { ReportMeasure } from '../../base/records/report.ts';
import { studyOf } from '../../viewer/display/openStudies.ts';
import type { Viewport } from '../../viewer/display/viewport.ts';
import { labelText } from '../../viewer/measurements/shapes/labelText.ts';
import type { Mark } from '../../viewer/measurements/shapes/mark.ts';
import { hasSpacing, mmDist } from '../../viewer/measurements/shapes/millimetres.ts';

const ANGLES = ['angle', 'cobb'];

/** Millimetres or degrees; none for a kind that has no size. */
function valuesOf(image: ImageRecord, mark: Mark): number[] {
  const { type, pts } = mark;
  const from = (i: number) => (pts[i + 1] ? mmDist(image, pts[i]!, pts[i + 1]!) : Number.NaN);
  if (type === 'length' || type === 'diam') return [from(0)];
  if (type === 'perp' || type === 'axis') return [from(0), from(2)].sort((a, b) => b - a);
  if (type === 'polyline' || type === 'openCurve')
    return [pts.slice(2).reduce((sum, _, i) => sum + from(i + 1), from(0))];
  return ANGLES.includes(type) ? [Number.parseFloat(labelText(image, mark).replace(',', '.'))] : [];
}

export function measureOf({ series, image, orientation, slab, index }: Viewport, mark: Mark): ReportMeasure | null {
  const study = studyOf(series);
  if (!series || !study || !image || !hasSpacing(image)) return null;
  const vals = valuesOf(image, mark);
  if (!vals.length || !vals.every(Number.isFinite)) return null;
  const ref = { seriesUid: series.uid, orientation, slab: { ...slab }, index };
  return { uid: study.uid, ref, vals, angle: ANGLES.includes(mark.type) };
}
