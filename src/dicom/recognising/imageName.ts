import type { ImageRecord } from '../../base/records/images.ts';

/** Finds an image again in whatever series and order it is shown. Empty when the file has no UID. */
export function imageName({ sopUid, frameIndex }: Pick<ImageRecord, 'sopUid' | 'frameIndex'>): string {
  return sopUid && frameIndex ? `${sopUid}#${frameIndex}` : sopUid;
}
