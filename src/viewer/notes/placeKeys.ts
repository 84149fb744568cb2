/** Key images point at slices, which are counted anew when more images of the study are opened. */

import type { KeyImage } from '../../base/records/notes.ts';
import type { SeriesRecord, StudyRecord } from '../../base/records/series.ts';
import { imageName } from '../../dicom/recognising/imageName.ts';
import { seriesOfMeasureKey } from '../../dicom/recognising/savedSeries.ts';
import { runsBackwards, slicesAsShown } from '../../volumes/volumeGeometry.ts';
import { findImages } from '../measurements/lists/heldImages.ts';
import { planeOfKey } from '../measurements/lists/listKeys.ts';

type Place = Pick<KeyImage, 'seriesUid' | 'orientation' | 'slab' | 'index' | 'obl' | 'curve'>;

export function keyId(key: Place): string {
  const { seriesUid, orientation, slab, index } = key;
  const plane = planeOfKey(key);
  return [seriesUid, orientation, slab.mode, slab.mm || 0, index, ...(plane ? [plane] : [])].join('|');
}

const isSlab = ({ orientation, slab }: Place) => orientation === 'native' && slab.mode !== 'none';

/** The image of the series that a key image shows, or that lies in the middle of its slab. */
export function imageOfKey(series: SeriesRecord, key: Place): string | undefined {
  if (key.orientation !== 'native') return undefined;
  const image = (isSlab(key) ? slicesAsShown(series) : series.images)?.[key.index];
  return (image && imageName(image)) || undefined;
}

/** Earlier versions counted slabs along the normal of the images, whichever way these are scrolled, and named no image. */
function turnedEarlier(study: StudyRecord, key: KeyImage): KeyImage {
  const series = isSlab(key) && study.series.find(({ uid }) => uid === key.seriesUid);
  if (!series || !runsBackwards(series)) return key;
  const place = { ...key, index: key.count - 1 - key.index };
  const image = imageOfKey(series, place);
  return image ? { ...place, id: keyId(place), image } : key;
}

/** In an open series without its image it has no slice: −1. One whose series is not open stays as it was. */
function placed(study: StudyRecord, key: KeyImage): KeyImage {
  if (!key.image) return turnedEarlier(study, key);
  const found = findImages(study, key.seriesUid, [key.image]);
  if (!found && !seriesOfMeasureKey(study, key.seriesUid)) return key;
  const { uid = key.seriesUid } = found?.series ?? {};
  const images = found && isSlab(key) ? slicesAsShown(found.series) : found?.series.images;
  const index = images?.findIndex((image) => imageName(image) === key.image) ?? -1;
  if (uid === key.seriesUid && index === key.index) return key;
  const place = { ...key, seriesUid: uid, index, count: images?.length ?? key.count };
  return { ...place, id: index < 0 ? `${keyId(place)}|${key.image}` : keyId(place) };
}

/** As the doctor counts. */
export const sliceNumber = ({ index }: Pick<KeyImage, 'index'>): string => (index < 0 ? '—' : String(index + 1));

/** The same list when every key image is where it was. */
export function placeKeys(study: StudyRecord, keys: KeyImage[]): KeyImage[] {
  const now = keys.map((key) => placed(study, key));
  return now.some((key, i) => key !== keys[i]) ? now : keys;
}
