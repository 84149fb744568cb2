/** Images of an open study were sent or copied again with other data: a corrected name, say, or another side. */
import type { ImageRecord } from '../../../base/records/images.ts';
import type { StudyRecord } from '../../../base/records/series.ts';
import { studyFields } from '../../../dicom/grouping/groupImages.ts';
import { imageName } from '../../../dicom/recognising/imageName.ts';
import { app } from '../../display/app.ts';
import { imagesOf } from '../../display/openStudies.ts';
import { forgetPixels } from '../../display/pixels/pixelCache.ts';
import { regroup } from '../../studies/regroup.ts';
import { differ, OWN, PERSONAL, wasCorrected } from './correctedImage.ts';

function forget(image: ImageRecord): void {
  // A read that is under way would bring the old ones back.
  void image.loading?.then(() => forgetPixels(image));
  forgetPixels(image);
}

/**
 * Whatever only tells another name leaves all records as they are, and with them maps, marks and programs at work. An
 * image that was only compressed otherwise is changed, but not corrected.
 */
export function renewImages(study: StudyRecord, read: readonly ImageRecord[]) {
  const fresh = new Map(read.map((image) => [imageName(image), image]));
  const taken = new Map<ImageRecord, ImageRecord>();
  const count = { changed: 0, corrected: 0 };
  for (const image of imagesOf(study)) {
    const next = fresh.get(imageName(image));
    if (!next || next.seriesUid !== image.seriesUid) continue;
    const isOther = differ(image, next, [...OWN, 'transferSyntax']);
    const isCorrected = wasCorrected(image, next);
    // Under the same path the pixels alone may be others.
    if (isOther || isCorrected || next.filePath === image.filePath) forget(image);
    // The stick that it was copied from may be pulled out.
    image.filePath = next.filePath;
    if (!isOther && !isCorrected) continue;
    count.changed++;
    if (isCorrected) count.corrected++;
    if (isOther) taken.set(image, next);
    else Object.assign(image, Object.fromEntries(PERSONAL.map((key) => [key, next[key]])));
  }
  if (!count.changed) return count;
  if (taken.size) {
    app.images = app.images.map((image) => taken.get(image) ?? image);
    // Its series are made anew.
    study.imageCount = undefined;
  } else Object.assign(study, studyFields(imagesOf(study)[0]!));
  regroup();
  return count;
}
