/** Key images point at slices, which are counted anew when more images of the study are opened. */

import type { KeyImage } from '../../base/records/notes.ts';
import type { StudyRecord } from '../../base/records/series.ts';
import { findImages } from '../measurements/lists/heldImages.ts';
import { planeOfKey } from '../measurements/lists/listKeys.ts';

type Place = Pick<KeyImage, 'seriesUid' | 'orientation' | 'slab' | 'index' | 'obl' | 'curve'>;

export function keyId(key: Place): string {
  const { seriesUid, orientation, slab, index } = key;
  const plane = planeOfKey(key);
  return [seriesUid, orientation, slab.mode, slab.mm || 0, index, ...(plane ? [plane] : [])].join('|');
}

/** Without its image it has no slice: −1. */
function placed(study: StudyRecord, key: KeyImage): KeyImage {
  if (!key.image) return key;
  const found = findImages(study, key.seriesUid, [key.image]);
  const { uid = key.seriesUid, images } = found?.series ?? {};
  const index = found?.slices[0] ?? -1;
  if (uid === key.seriesUid && index === key.index) return key;
  const place = { ...key, seriesUid: uid, index, count: images?.length ?? key.count };
  return { ...place, id: keyId(place) };
}

/** The same list when every key image is where it was. */
export function placeKeys(study: StudyRecord, keys: KeyImage[]): KeyImage[] {
  const now = keys.map((key) => placed(study, key));
  return now.some((key, i) => key !== keys[i]) ? now : keys;
}
