/**
 * Tells exact copies. Removing the identity from some spine studies doubles their images, and each copy gets
 * fresh UIDs of its own; everything else stays as it was.
 */
import type { ImageRecord } from '../../base/records/images.ts';
import { openDataSet } from '../file/dataSet.ts';
import { isOriginal } from './imageTypes.ts';

/** A slice that leans less than 45° is axial. */
const AXIAL = Math.SQRT1_2;
const SPINE = /SPIN|LUMB|CERVICAL|ПОЗВОН|ПОЯСНИЧ|ШЕЙНЫЙ ОТДЕЛ|ГРУДНОЙ ОТДЕЛ/i;
const TRANSFER_SYNTAX = 'x00020010';
/** What a copy gets anew. */
const FRESH_UIDS = ['x00080018', 'x00200052'];
const ELEMENT_HEAD = 10;

/** Empty for images that are no axial slice of a spine, and for files that can't be compared. */
export async function axialCopyDigest(bytes: Uint8Array, image: ImageRecord): Promise<string> {
  if (!mayBeCopied(image)) return '';
  try {
    const { elements, byteArray } = await openDataSet(bytes, 'whole');
    const compared = Object.values(elements).filter(
      ({ tag }) => (tag === TRANSFER_SYNTAX || !tag.startsWith('x0002')) && !FRESH_UIDS.includes(tag),
    );
    const length = compared.reduce((sum, element) => sum + ELEMENT_HEAD + element.length, 0);
    // Lengths that don't fit, one left open among them.
    if (length > byteArray.length * 2 + compared.length * ELEMENT_HEAD) return '';
    const content = new Uint8Array(length);
    const view = new DataView(content.buffer);
    let at = 0;
    for (const { tag, vr, dataOffset, length } of compared) {
      if (dataOffset + length > byteArray.length) return '';
      view.setUint32(at, Number.parseInt(tag.slice(1), 16));
      view.setUint8(at + 4, vr?.charCodeAt(0) ?? 0);
      view.setUint8(at + 5, vr?.charCodeAt(1) ?? 0);
      view.setUint32(at + 6, length);
      content.set(byteArray.subarray(dataOffset, dataOffset + length), at + ELEMENT_HEAD);
      at += ELEMENT_HEAD + length;
    }
    const digest = new Uint8Array(await crypto.subtle.digest('SHA-256', content));
    return Array.from(digest, (byte) => byte.toString(16).padStart(2, '0')).join('');
  } catch {
    // Without a digest the file is an image of its own.
    return '';
  }
}

export function mayBeCopied(image: ImageRecord): boolean {
  const { rowDir, colDir } = image;
  if (image.modality !== 'MR' || image.mrAcqType !== '2D' || image.frames !== 1 || !rowDir || !colDir) return false;
  const headwards = Math.abs(rowDir[0] * colDir[1] - rowDir[1] * colDir[0]);
  return headwards >= AXIAL && isOriginal(image) && SPINE.test(`${image.bodyPart} ${image.studyDesc}`);
}
