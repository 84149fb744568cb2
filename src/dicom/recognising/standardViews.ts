/** Finds the projections that belong side by side: a front and a side view, and the four of a mammography. */
import type { ImageRecord, RadiographInfo, RadiographView } from '../../base/records/images.ts';
import type { SeriesRecord, StudyRecord } from '../../base/records/series.ts';
import { MG_PRESENTATION } from '../header/radiograph.ts';

/** An image by its place, which also tells two projections of one series apart. */
export interface ImagePlace {
  series: SeriesRecord;
  img: ImageRecord;
  index: number;
}

const FRONT: RadiographView[] = ['AP', 'PA'];
const SIDE: RadiographView[] = ['LAT', 'LL', 'RL'];
const MAMMOGRAPHY = ['R-CC', 'L-CC', 'R-MLO', 'L-MLO'] as const;

/** Nothing unless the study is just these two images of one part of the body, which has one side or none: a chest. */
export function xrayPair({ series }: StudyRecord): [front: ImagePlace, side: ImagePlace] | undefined {
  if (series.length > 2 || series.some(({ localizer }) => localizer)) return undefined;
  const places = series.flatMap(placesOf);
  const [first, second] = places.map(({ img }) => img);
  if (places.length !== 2 || !isPlainProjection(first!) || !isPlainProjection(second!)) return undefined;
  if (!first.bodyPart || first.bodyPart !== second.bodyPart) return undefined;
  if (first.radiograph.laterality !== second.radiograph.laterality) return undefined;
  const shows = (views: RadiographView[]) => places.find(({ img }) => views.includes(img.radiograph!.view));
  const front = shows(FRONT);
  const side = shows(SIDE);
  return front && side && [front, side];
}

/** Right and left from above, then right and left aslant. Nothing when one is missing or was taken twice. */
export function mammoViews(study: StudyRecord): Omit<ImagePlace, 'img'>[] | undefined {
  const found = new Map<string, ImagePlace>();
  for (const place of study.series.filter(({ localizer }) => !localizer).flatMap(placesOf)) {
    const { img } = place;
    if (img.sopClass !== MG_PRESENTATION || !isPlain(img) || !img.radiograph.mammo || !img.radiograph.view) continue;
    const view = `${img.radiograph.laterality}-${img.radiograph.view}`;
    if (found.has(view)) return undefined;
    found.set(view, place);
  }
  const views = MAMMOGRAPHY.flatMap((view) => found.get(view) ?? []);
  return views.length === MAMMOGRAPHY.length ? views.map(({ series, index }) => ({ series, index })) : undefined;
}

/** The radiograph of another study that shows the same side of the same part from the same direction. */
export const sameProjection = (image: ImageRecord, { series }: StudyRecord): ImagePlace | undefined =>
  series.flatMap(placesOf).find(({ img }) => showAlike(image, img));

function showAlike(one: ImageRecord, other: ImageRecord): boolean {
  const [a, b] = [one.radiograph, other.radiograph];
  if (!a?.view || !b || a.sideConflict || b.sideConflict) return false;
  const isAlike = (['mammography', 'laterality', 'partial', 'modified', 'forProcessing'] as const).every(
    (field) => a[field] === b[field],
  );
  const directions = [FRONT, SIDE].find((views) => views.includes(a.view)) ?? [a.view];
  return (
    isAlike && directions.includes(b.view) && (!one.bodyPart || !other.bodyPart || one.bodyPart === other.bodyPart)
  );
}

function placesOf(series: SeriesRecord): ImagePlace[] {
  return series.images.map((img, index) => ({ series, img, index }));
}

type Projection = ImageRecord & { radiograph: RadiographInfo };

function isPlainProjection(image: ImageRecord): image is Projection {
  return (image.modality === 'CR' || image.modality === 'DX') && isPlain(image);
}

/** One grey picture, made to be looked at, of a view that is what it says. */
function isPlain(image: ImageRecord): image is Projection {
  const { radiograph, supported, samples, frames } = image;
  if (!radiograph || !supported || samples !== 1 || frames !== 1) return false;
  return !radiograph.forProcessing && !radiograph.modified && !radiograph.sideConflict;
}
