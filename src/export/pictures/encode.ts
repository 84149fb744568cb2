/** Canvases for exported pictures, and their files. */

export type PictureFormat = 'png' | 'jpeg';

/** Beyond this a browser's canvas stays empty, and says nothing. */
const LONGEST_SIDE = 16384;
const TOO_LARGE = 'Картинка слишком большая: выберите размер поменьше';
/**
 * Used where the caller names no quality. PNG is lossless and ignores it.
 */
const QUALITY = 0.92;

export interface EncodeJob {
  picture: ImageBitmap;
  type: string;
  quality: number;
  /** Gets the file's bytes, or null. */
  port: MessagePort;
}

/**
 * Started by the first picture and kept for those after it.
 */
let encoder: Worker | undefined;

/** Filled with a colour. */
export function newPicture(width: number, height: number, colour = '#000'): CanvasRenderingContext2D {
  if (Math.max(width, height) > LONGEST_SIDE) throw new Error(TOO_LARGE);
  const context = Object.assign(document.createElement('canvas'), { width, height }).getContext('2d')!;
  context.fillStyle = colour;
  context.fillRect(0, 0, width, height);
  return context;
}

/**
 * Sends a copy of the canvas to the worker and waits for the bytes on a port of its own, so
 * answers to several jobs can't be mixed up.
 */
export async function pictureBytes(
  picture: HTMLCanvasElement,
  format: PictureFormat,
  quality = QUALITY,
): Promise<Uint8Array> {
  const bitmap = await createImageBitmap(picture);
  encoder ??= new Worker('encode.worker.js');
  const { port1, port2 } = new MessageChannel();
  const job: EncodeJob = { picture: bitmap, type: `image/${format}`, quality, port: port2 };
  const bytes = await new Promise<ArrayBuffer | null>((resolve, reject) => {
    port1.onmessage = ({ data }) => resolve(data);
    encoder!.onerror = ({ message }) => reject(new Error(message || 'The encoder ended'));
    // Bitmap and port are moved, not copied: the page can't use them afterwards, and the worker
    // closes the bitmap.
    encoder!.postMessage(job, [bitmap, port2]);
  }).finally(() => port1.close());
  // The worker answers null for whatever went wrong while encoding.
  if (!bytes) throw new Error(TOO_LARGE);
  return new Uint8Array(bytes);
}

export function pictureAddress(picture: HTMLCanvasElement, format: PictureFormat): string {
  const address = picture.toDataURL(`image/${format}`, QUALITY);
  // A canvas that the browser can't encode gives the bare address "data:,".
  if (!address.startsWith('data:image/')) throw new Error(TOO_LARGE);
  return address;
}
