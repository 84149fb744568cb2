// @vitest-environment jsdom
import { beforeEach, expect, test, vi } from 'vitest';
import type { FoundMedia } from '../../base/records/program.ts';
import type { Api } from '../../bridge/contract.ts';
import { startMediaOffer } from './mediaOffer.ts';

const importPaths = vi.fn();
/**
 * The fake api hands over the listeners that startMediaOffer registers, so that a test can connect
 * and remove a volume by calling them.
 */
let found: (media: FoundMedia) => void;
let gone: (media: { id: number }) => void;

beforeEach(() => {
  document.body.replaceChildren();
  const media = {
    onFound: (listener: typeof found) => {
      found = listener;
    },
    onGone: (listener: typeof gone) => {
      gone = listener;
    },
    notify: async () => true,
  };
  // This must stand before startMediaOffer, which subscribes through the global api at once.
  globalThis.api = { media, db: { importPaths } } as unknown as Api;
  startMediaOffer();
});

test.each([
  [{ copied: 12, skipped: 0, failed: 0 }, 'Скопировано: 12. Исследования — в базе.'],
  [
    { copied: 0, skipped: 3, failed: 1 },
    'Скопировано: 0, уже было: 3, не удалось скопировать: 1. Исследования — в базе.',
  ],
  [{ copied: 0, skipped: 0, failed: 5 }, 'Скопировано: 0, не удалось скопировать: 5.'],
  [{ copied: 0, skipped: 0, failed: 0 }, 'Не удалось прочитать носитель'],
  [null, 'Не удалось прочитать носитель'],
])('copies the volume and tells what came of it: %j', async (result, text) => {
  importPaths.mockResolvedValue(result);
  found({ id: 4, name: 'DISC' });
  // The first button copies. Its handler marks the card as working before it waits for the import,
  // so the removal that follows can't hide the card, and the result still has a place to appear.
  document.querySelector<HTMLElement>('.media-choices button')!.click();
  // It was taken out too early.
  gone({ id: 4 });
  await vi.waitFor(() => expect(document.querySelector('.media-offer p')!.textContent).toBe(text));
  expect(importPaths).toHaveBeenCalledWith({ media: 4 });
});

test('the offer goes with its volume', () => {
  found({ id: 4, name: 'DISC' });
  // Another volume's removal leaves the card alone; only the id shown on it counts, and only while
  // no work has begun.
  gone({ id: 3 });
  expect(document.querySelector('.media-offer')).not.toBeNull();
  gone({ id: 4 });
  expect(document.querySelector('.media-offer')).toBeNull();
});
