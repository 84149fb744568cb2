import type { ImageRecord } from '../../base/records/images.ts';

/** As the scanner took it, not computed from other images. */
export function isOriginal({ imageType }: ImageRecord): boolean {
  return /^ORIGINAL\\PRIMARY(\\|$)/.test(imageType);
}
