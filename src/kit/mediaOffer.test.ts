/*
 * Checks the sentence that sums up a copy: zero skipped or failed counts go unmentioned, and so
 * does the database when every file failed.
 */
import { expect, test } from 'vitest';
import { copySummary } from './mediaOffer.ts';

test.each([
  [{ copied: 12, skipped: 0, failed: 0 }, 'Скопировано: 12. Исследования — в базе.'],
  [
    { copied: 0, skipped: 3, failed: 1 },
    'Скопировано: 0, уже было: 3, не удалось скопировать: 1. Исследования — в базе.',
  ],
  [{ copied: 0, skipped: 0, failed: 5 }, 'Скопировано: 0, не удалось скопировать: 5.'],
])('tells what the copy came to: %o', (result, text) => {
  expect(copySummary(result)).toBe(text);
});
