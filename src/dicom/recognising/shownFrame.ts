import type { ImageRecord } from '../../base/records/images.ts';
import { T } from '../../i18n/language.ts';

/** Of a film in one file only the first frame is shown, and must not pass for all of them. Empty for any other image. */
export const frameText = (image: Pick<ImageRecord, 'frames'> | null | undefined): string =>
  image && image.frames > 1 ? T(`кадр 1 из ${image.frames}`) : '';

/** The same for a series. */
export function filmText(images: readonly Pick<ImageRecord, 'frames'>[]): string {
  if (images.length === 1) return frameText(images[0]);
  return images.some(({ frames }) => frames > 1) ? T('у фильмов — первый кадр') : '';
}
