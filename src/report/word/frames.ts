/** Key images as a Word document takes them. */
import type { KeyImage } from '../../base/records/notes.ts';
import type { WordFrame } from '../../base/records/report.ts';
import type { Orientation } from '../../base/records/volumes.ts';
import { T } from '../../i18n/language.ts';
import { isJpegAddress } from './frameLimits.ts';

const PLANES: Partial<Record<Orientation, string>> = {
  axial: 'Аксиальная',
  coronal: 'Корональная',
  sagittal: 'Сагиттальная',
  oblique: 'Косая',
  curved: 'Криволинейная',
  section: 'Поперечная',
};

function captionOf({ number, desc, index, count, orientation, slab }: KeyImage): string {
  const plane = PLANES[orientation];
  const parts = [
    number ? `№${number}` : '',
    desc || (number ? '' : T('Серия')),
    `${T('Срез')} ${index + 1} / ${count}`,
    plane && T(plane),
    slab.mode !== 'none' && slab.mode.toUpperCase(),
  ];
  return parts.filter(Boolean).join(' · ');
}

/** Those that have a usable picture, in their order. */
export function wordFrames(keys: readonly KeyImage[]): (WordFrame & { id: string })[] {
  return keys.flatMap((key) => {
    const image = key.reportImage || key.thumb;
    return isJpegAddress(image) ? [{ id: key.id, image, caption: captionOf(key) }] : [];
  });
}
