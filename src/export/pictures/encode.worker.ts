/** Encodes pictures beside the page, whose own canvases do it only while the browser is idle. */
import type { EncodeJob } from './encode.ts';

addEventListener('message', async ({ data: { picture, type, quality, port } }: MessageEvent<EncodeJob>) => {
  try {
    const canvas = new OffscreenCanvas(picture.width, picture.height);
    canvas.getContext('2d')!.drawImage(picture, 0, 0);
    picture.close();
    const bytes = await (await canvas.convertToBlob({ type, quality })).arrayBuffer();
    port.postMessage(bytes, [bytes]);
  } catch {
    port.postMessage(null);
  }
});
