/** The vertebra labels of a viewport, and the one under the mouse. */
import type { VertebraLabel } from '../../../base/records/measurements.ts';
import type { SeriesRecord, StudyRecord } from '../../../base/records/series.ts';
import { app } from '../../display/app.ts';
import { studyOf } from '../../display/openStudies.ts';
import { sameSpaceStrict } from '../../display/spaces.ts';
import type { Viewport } from '../../display/viewport.ts';
import { studyList } from '../lists/studyLists.ts';
import { type Plate, vertLayout, vertOnImage } from './plates.ts';

const POINT_REACH = 14;

export const vertList = (study: StudyRecord | undefined): VertebraLabel[] => studyList(study, 'vert');

/** In another frame of reference, as after the patient was repositioned, the same point lies at another level. */
function fitsSpace(label: VertebraLabel, study: StudyRecord, { images: [shown] }: SeriesRecord): boolean {
  const own = study.series.find(({ uid }) => uid === label.series)?.images[0];
  return !own || !shown || sameSpaceStrict(own, shown);
}

/** Those of its series and the shared ones, on whatever slice they lie. */
export function vertShown({ series }: Pick<Viewport, 'series'>): VertebraLabel[] {
  const study = studyOf(series);
  if (!series || !study) return [];
  return vertList(study).filter(
    (label) => !label.series || label.series === series.uid || (label.all && fitsSpace(label, study, series)),
  );
}

export const visibleVertebrae = (viewport: Pick<Viewport, 'series'>): VertebraLabel[] =>
  app.annotations === 'none' || app.aids.vert === '0' ? [] : vertShown(viewport);

/** The viewport's slice reaches the label's point. */
export const isOnSlice = ({ image }: Viewport, { pos }: VertebraLabel): boolean => !!image && !!vertOnImage(image, pos);

function platesOf(viewport: Viewport): Plate[] {
  const { image, ctx } = viewport;
  const labels = vertShown(viewport);
  if (!image || !labels.length) return [];
  ctx.save();
  const plates = vertLayout(ctx, labels, image, viewport.transform(image));
  ctx.restore();
  return plates;
}

const plateUnder = (plates: readonly Plate[], x: number, y: number) =>
  plates.find(({ px, py, w, h }) => x >= px && x <= px + w && Math.abs(y - py) <= h / 2);

export function vertPlateAt(viewport: Viewport, x: number, y: number): VertebraLabel | null {
  return app.annotations === 'none' ? null : (plateUnder(platesOf(viewport), x, y)?.label ?? null);
}

/** The label whose plate lies under a point of the canvas, else the one whose point is nearest. */
export function vertAt(viewport: Viewport, x: number, y: number): VertebraLabel | null {
  const plates = platesOf(viewport);
  const away = (plate: Plate) => Math.hypot(plate.x - x, plate.y - y);
  const [nearest] = plates.filter((plate) => away(plate) < POINT_REACH).sort((a, b) => away(a) - away(b));
  return (plateUnder(plates, x, y) ?? nearest)?.label ?? null;
}
