/** The one scroll that axial blocks are joined into. */

import type { ImageRecord } from '../../../base/records/images.ts';
import type { SeriesRecord, StudyRecord } from '../../../base/records/series.ts';
import { seriesTitle } from '../../display/names.ts';

/** Blocks and their images in scroll order. */
export interface JoinedBlocks {
  blocks: SeriesRecord[];
  images: ImageRecord[];
}

const FNV_START = 14695981039346656037n;
const FNV_PRIME = 1099511628211n;

function identity({ seriesUid, sopUid, instanceNumber, position, frameIndex }: ImageRecord): string {
  return JSON.stringify([seriesUid, sopUid || [instanceNumber, position ?? null], frameIndex]);
}

/** Another sequence of images gives another UID, so nothing measured on one scroll appears on another. */
function axialBlockUid(images: readonly ImageRecord[]): string {
  let hash = FNV_START;
  for (const image of images) {
    const text = identity(image);
    for (let i = 0; i < text.length; i++) hash = BigInt.asUintN(64, (hash ^ BigInt(text.charCodeAt(i))) * FNV_PRIME);
  }
  return `${images[0]!.seriesUid}#blocks-${hash.toString(16)}`;
}

export function joinedScroll({ blocks, images }: JoinedBlocks, nativeBlockOrder: boolean): SeriesRecord {
  const first = blocks[0]!;
  return {
    uid: axialBlockUid(images),
    desc: seriesTitle(first),
    number: first.number,
    modality: first.modality,
    images,
    blocks,
    nativeBlockOrder,
    // Blocks are tilted against each other: they never make one volume.
    geometry: null,
  };
}

export function attachBlocks(study: StudyRecord, scroll: SeriesRecord): void {
  for (const block of scroll.blocks!) block.blockOf = scroll;
  const first = study.series.findIndex((series) => scroll.blocks!.includes(series));
  study.series.splice(first, 0, scroll);
}
