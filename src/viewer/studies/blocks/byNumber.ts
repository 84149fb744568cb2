/**
 * Joins the blocks of one stored series by the scanner's numbering: some exports give every file a frame of reference
 * of its own, and then nothing else relates the images.
 */

import type { ImageRecord } from '../../../base/records/images.ts';
import type { SeriesRecord } from '../../../base/records/series.ts';
import { areDistinct } from '../../../dicom/grouping/lists.ts';
import { axialBlockKey } from './blockKey.ts';
import type { JoinedBlocks } from './scroll.ts';

function byNumber(a: ImageRecord, b: ImageRecord): number {
  if (a.instanceNumber !== b.instanceNumber) return a.instanceNumber - b.instanceNumber;
  return a.sopUid < b.sopUid ? -1 : a.sopUid > b.sopUid ? 1 : 0;
}

function areOneScan(images: ImageRecord[]): boolean {
  const first = images[0]!;
  const key = axialBlockKey(first, false);
  return (
    key !== '' &&
    first.mrAcqType === '2D' &&
    Number.isInteger(first.instanceNumber) &&
    first.instanceNumber >= 1 &&
    areDistinct(images.map(({ frameOfReference }) => frameOfReference || undefined)) &&
    areDistinct(images.map(({ sopUid }) => sopUid || undefined)) &&
    images.every((image) => image.acquisitionNumber === first.acquisitionNumber && axialBlockKey(image, false) === key)
  );
}

/** Without gaps; exact copies are left out, and anything else that repeats a number forbids the joining. */
function numbered(images: ImageRecord[]): ImageRecord[] | null {
  const taken: ImageRecord[] = [];
  for (const image of images) {
    const last = taken.at(-1);
    if (last?.instanceNumber === image.instanceNumber) {
      if (!image.axialCopyDigest || image.axialCopyDigest !== last.axialCopyDigest) return null;
    } else if (image.instanceNumber === images[0]!.instanceNumber + taken.length) taken.push(image);
    else return null;
  }
  return taken;
}

export function joinByNumber(blocks: SeriesRecord[]): JoinedBlocks | null {
  const images = blocks.flatMap((block) => block.images).sort(byNumber);
  const taken = images.length && areOneScan(images) ? numbered(images) : null;
  const start = (block: SeriesRecord) => block.images[0]!.instanceNumber;
  return taken && { images: taken, blocks: blocks.toSorted((a, b) => start(a) - start(b)) };
}
