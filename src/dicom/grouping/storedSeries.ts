/** Images as their files tell where they belong: by study and by series. */
import { type ImageRecord, UNKNOWN_UID } from '../../base/records/images.ts';
import type { SeriesRecord } from '../../base/records/series.ts';
import { studyKey } from '../recognising/samePatient.ts';
import { groupBy } from './lists.ts';

/** The series of one study by their numbers. */
export function storedSeries(images: ImageRecord[]): SeriesRecord[] {
  const whole: SeriesRecord[] = [];
  const divided: SeriesRecord[] = [];
  for (const [uid, own] of groupBy(images, seriesKey)) {
    // Removing the identity may give all series of a study one UID; their numbers still tell them apart.
    const numbers = groupBy(own, (image) => image.seriesNumber);
    if (numbers.size === 1) whole.push(recordOf(uid, own));
    else for (const [number, part] of numbers) divided.push(recordOf(`${uid}@${number}`, part));
  }
  return [...whole, ...divided].sort((a, b) => a.number - b.number);
}

/** What is drawn on a series is found by its UID, so series of two studies must not share one. */
function seriesKey(image: ImageRecord): string {
  if (image.seriesUid !== UNKNOWN_UID) return image.seriesUid;
  // The three signs divide the parts of longer keys.
  return `${UNKNOWN_UID} ${studyKey(image).replace(/[|#@]/g, ' ')}`;
}

function recordOf(uid: string, images: ImageRecord[]): SeriesRecord {
  const { seriesDesc, seriesNumber, modality } = images[0]!;
  return { uid, desc: seriesDesc, number: seriesNumber, modality, images };
}
