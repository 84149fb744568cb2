import { heartKey, heartRecord } from '../studies/heart.ts';
import type { ViewerPage } from './viewerPage.ts';

/** Puts the contours of the made heart into the store, as if they had been drawn before. */
export async function storeHeart(viewer: ViewerPage): Promise<void> {
  const { labels, ...fields } = heartRecord();
  const packed = labels.map((volume) => volume && Buffer.from(volume).toString('base64'));
  await viewer.run(
    (_, key, record, texts) => {
      const grids = texts.map((text) => (text ? Uint8Array.from(atob(text), (sign) => sign.charCodeAt(0)) : null));
      return api.vurare.save(key, { ...record, labels: grids });
    },
    heartKey(),
    fields,
    packed,
  );
}
