/** A thread for what would hold up the main process: codecs, and headers of any length. */
import { readFile } from 'node:fs/promises';
import type { DecodableImage, FileImages, FrameInfo } from '../../base/records/images.ts';
import { serveTasks } from './serveTasks.ts';
import type { SeriesFacts } from './tags/readProtocol.ts';
import type { Tasks } from './workerPool.ts';

// Most threads only ever decode, so each part is loaded when it is first needed.
const tasks = {
  async decodeFrame(syntax: string, frame: Uint8Array, info: FrameInfo) {
    const { decodeFrame } = await import('./frames/decodeFrame.ts');
    return decodeFrame(syntax, frame, info);
  },
  async imageHeaders(files: string[]) {
    const { imageHeaders } = await import('./imageHeaders.ts');
    const found: FileImages[] = [];
    for (const file of files) found.push(await imageHeaders(file));
    return found;
  },
  async imagePixels(file: string, image: DecodableImage) {
    const { imagePixels } = await import('./imagePixels.ts');
    return imagePixels(file, image);
  },
  async listElements(file: string) {
    const { listElements } = await import('./tags/listElements.ts');
    return listElements(await readFile(file));
  },
  async readProtocol(file: string, series: SeriesFacts) {
    const { readProtocol } = await import('./tags/readProtocol.ts');
    return readProtocol(await readFile(file), series);
  },
} satisfies Tasks;
export type DicomTasks = typeof tasks;

serveTasks(tasks, (value) => {
  const { pixels = undefined, rgb = pixels } = (value ?? {}) as Partial<Record<'pixels' | 'rgb', Uint8Array>>;
  return rgb ? [rgb.buffer as ArrayBuffer] : [];
});
