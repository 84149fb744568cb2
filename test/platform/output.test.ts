/*
 * Checks the clipboard and the PDF printing of the shell against real browser pages. The clipboard
 * is used while another page is in front, and the PDF is judged by its raw bytes: its page size
 * and its drawing commands.
 */
import { inflateSync } from 'node:zlib';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { createClipboard } from '../../src/platform/browser/clipboard.ts';
import { createPrinting } from '../../src/platform/browser/printing.ts';
import { openShellStage } from './shellStage.ts';

let stage: Awaited<ReturnType<typeof openShellStage>>;
beforeAll(async () => {
  stage = await openShellStage();
});
afterAll(() => stage.close());

const PNG = Buffer.from(
  'iVBORw0KGgoAAAANSUhEUgAAAAIAAAABCAYAAAD0In+KAAAAEUlEQVQI12P8z8Dwn4GBgQEADQUCAPAWeDYAAAAASUVORK5CYII=',
  'base64',
);

test('copies from a window behind another one, and gives the page no lasting right to read', async () => {
  const { page } = await stage.show('');
  const { page: inFront } = await stage.show('');
  await inFront.bringToFront();
  const clipboard = createClipboard(stage.platform, undefined);

  await clipboard.writeText('Печень 12 мм', '<b>Печень</b> 12 мм');
  expect(await clipboard.readText()).toBe('Печень 12 мм');
  expect(await clipboard.writePicture(PNG)).toBe(true);
  // A picture cut off after 40 bytes must be refused with false and not with an exception.
  expect(await clipboard.writePicture(PNG.subarray(0, 40))).toBe(false);
  expect(
    await page.evaluate("navigator.permissions.query({ name: 'clipboard-read' }).then(({ state }) => state)"),
  ).toBe('prompt');
  expect(await page.evaluate('document.hasFocus()')).toBe(false);
  await Promise.all([page.close(), inFront.close()]);
});

test.each([true, false])('prints a page to an A4 PDF, backgrounds: %s', async (backgrounds) => {
  const { page, window } = await stage.show('<div style="width: 50px; height: 50px; background: rgb(0 255 0)"></div>');
  // Latin-1 maps each byte to one character, so the patterns below can search the file and the
  // parts found can be turned back into bytes.
  const pdf = Buffer.from(await createPrinting().toPdf(window, { backgrounds })).toString('latin1');
  expect(pdf).toMatch(/MediaBox \[0 0 59[45][.\d]* 84[12][.\d]*\]/);
  const drawn = [...pdf.matchAll(/stream\r?\n(.*?)\r?\nendstream/gs)].map(([, part]) => {
    // Streams that are not deflated make inflateSync throw; they count as empty.
    try {
      return inflateSync(Buffer.from(part!, 'latin1')).toString('latin1');
    } catch {
      return '';
    }
  });
  // This is the PDF command for a pure green fill, the colour of the square, so it may appear only
  // when backgrounds are printed.
  expect(drawn.some((part) => part.includes('0 1 0 rg'))).toBe(backgrounds);
  await page.close();
});
