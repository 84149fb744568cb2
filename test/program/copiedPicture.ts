/** What the program put on the clipboard or into a file, looked at in a page. */
import type { Page } from 'puppeteer-core';
import { expect, vi } from 'vitest';
import type { Program } from '../../src/shell/main/program.ts';
import { WAIT_MS } from '../limits.ts';

/** Red, green and blue at fractions of the picture's width and height. */
export const colourIn = (page: Page, picture: Uint8Array, at: [x: number, y: number]): Promise<number[]> =>
  page.evaluate(
    async (encoded, [x, y]) => {
      const bytes = Uint8Array.from(atob(encoded), (character) => character.charCodeAt(0));
      const bitmap = await createImageBitmap(new Blob([bytes]));
      const context = new OffscreenCanvas(bitmap.width, bitmap.height).getContext('2d')!;
      context.drawImage(bitmap, 0, 0);
      return [...context.getImageData(x * bitmap.width, y * bitmap.height, 1, 1).data.slice(0, 3)];
    },
    Buffer.from(picture).toString('base64'),
    at,
  );

/** The picture that an action copies. */
export async function copiedBy({ platform }: Program, action: () => Promise<unknown>): Promise<Uint8Array> {
  const copied = vi.spyOn(platform.clipboard, 'writePicture').mockResolvedValue(true);
  copied.mockClear();
  await action();
  await vi.waitFor(() => expect(copied).toHaveBeenCalled(), { timeout: WAIT_MS, interval: 30 });
  return copied.mock.calls[0]![0];
}
