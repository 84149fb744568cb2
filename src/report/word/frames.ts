/** Key images as a Word document takes them. */
import type { KeyImage } from '../../base/records/notes.ts';
import type { WordFrame } from '../../base/records/report.ts';
import type { Orientation } from '../../base/records/volumes.ts';
import { frameText } from '../../dicom/recognising/shownFrame.ts';
import { newPicture } from '../../export/pictures/encode.ts';
import type { RenderOptions } from '../../export/pictures/renderSlice.ts';
import { keyPictures } from '../../export/viewer/keyPictures.ts';
import { T } from '../../i18n/language.ts';
import { overlayTag } from '../../viewer/display/viewport/header.ts';
import { SLAB_NAMES } from '../../viewer/display/viewport/slabTexts.ts';
import { sliceNumber } from '../../viewer/notes/placeKeys.ts';
import { FRAME_ROOM, isJpegAddress } from './frameLimits.ts';

/**
 * Makes frames, each a JPEG data address with a caption, out of key images. wordFrames works from
 * the stored pictures and decides which images count and in what order. framesAnew draws them
 * again through keyPictures and puts the fresh frames in their places, keeping the stored one
 * wherever no new picture came.
 */
const PLANES: Partial<Record<Orientation, string>> = {
  axial: 'Аксиальная',
  coronal: 'Корональная',
  sagittal: 'Сагиттальная',
  oblique: 'Косая',
  curved: 'Криволинейная',
  section: 'Поперечная',
};

function captionOf(key: KeyImage): string {
  const { number, desc, count, orientation, slab } = key;
  const plane = PLANES[orientation];
  // Empty parts are filtered out below. Number 3 without a description, axial, slice 12 of 40 and
  // no slab give "№3 · Срез 12 / 40 · Аксиальная". The word for a series appears only when both
  // number and description are missing.
  const parts = [
    number ? `№${number}` : '',
    desc || (number ? '' : T('Серия')),
    `${T('Срез')} ${sliceNumber(key)} / ${count}`,
    plane && T(plane),
    slab.mode !== 'none' && SLAB_NAMES[slab.mode],
  ];
  return parts.filter(Boolean).join(' · ');
}

const LONGEST_SIDE = 960;
const QUALITY = 0.85;
/**
 * FRAME_ROOM is in inches and the paper below in millimetres: 5.1 × 25.4 = 129.54 wide and 4.7 ×
 * 25.4 = 119.38 high.
 */
const MM_PER_INCH = 25.4;
/** The document bears the patient's name, too. */
const AS_SHOWN: RenderOptions = {
  measures: true,
  labels: true,
  named: true,
  paper: { width: FRAME_ROOM.width * MM_PER_INCH, height: FRAME_ROOM.height * MM_PER_INCH },
};

function jpegOf(picture: HTMLCanvasElement): string {
  // Capped at 1, so a small picture is not blown up. One of 1920 × 1440 gets k = 0.5 and becomes
  // 960 × 720.
  const k = Math.min(1, LONGEST_SIDE / Math.max(picture.width, picture.height));
  const context = newPicture(Math.round(picture.width * k), Math.round(picture.height * k));
  // Has to be set before drawImage, since it affects only what is drawn afterwards.
  context.imageSmoothingQuality = 'high';
  context.drawImage(picture, 0, 0, context.canvas.width, context.canvas.height);
  return context.canvas.toDataURL('image/jpeg', QUALITY);
}

/** The same, drawn anew where their images can be shown: marks may have been added or moved since. */
export async function framesAnew(keys: readonly KeyImage[]): Promise<WordFrame[]> {
  const anew = new Map<string, WordFrame>();
  for await (const { key, source, picture } of keyPictures(keys, AS_SHOWN, true)) {
    const overlay = source.shown?.copy.fusion;
    const film = frameText(source.stack.get(source.index));
    const caption = [captionOf(key), film, overlay && overlayTag(overlay)].filter(Boolean).join(' · ');
    // Without a picture the new caption is dropped too, and the stored frame stays with its own.
    if (picture) anew.set(key.id, { image: jpegOf(picture), caption });
  }
  // Going through wordFrames keeps the order of the keys, whatever order the drawing came in. It
  // also means that an image without a usable stored picture stays out even if it was drawn anew.
  return wordFrames(keys).map((frame) => anew.get(frame.id) ?? frame);
}

/** Those that have a usable picture, in their order. */
export function wordFrames(keys: readonly KeyImage[]): (WordFrame & { id: string })[] {
  return keys.flatMap((key) => {
    // An empty reportImage falls through to the thumb.
    const image = key.reportImage || key.thumb;
    return isJpegAddress(image) ? [{ id: key.id, image, caption: captionOf(key) }] : [];
  });
}
