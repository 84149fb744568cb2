// @vitest-environment jsdom
import { beforeEach, expect, test } from 'vitest';
import { tendPage } from './pageTending.ts';

/**
 * The observer's callback is a microtask, so it has run by the time this timer fires.
 */
const settled = () => new Promise((resolve) => setTimeout(resolve));
beforeEach(() => document.body.replaceChildren());

test('tenders see what changed, in order, and never wake each other or themselves', async () => {
  const seen: string[] = [];
  tendPage((parts) => {
    for (const part of parts) {
      if (part.tagName !== 'HTML') seen.push(`first ${part.id}`);
      // Changes the part while the round is still going: the second tender already sees the child,
      // and takeRecords at the end of the round discards the record.
      if (part.id === 'a') part.append(document.createElement('i'));
    }
  });
  tendPage((parts) => {
    for (const part of parts) if (part.tagName !== 'HTML') seen.push(`second ${part.id} ${part.childElementCount}`);
  });
  document.body.insertAdjacentHTML('beforeend', '<p id="a">text</p>');
  await settled();
  expect(seen).toEqual(['first a', 'second a 1']);
});

test('image windows are left alone', async () => {
  document.body.insertAdjacentHTML('beforeend', '<div class="viewport"><span id="corner"></span></div>');
  await settled();
  let calls = 0;
  tendPage(() => calls++);
  document.getElementById('corner')?.append('W 400');
  await settled();
  // Counts just the call made on joining; the corner's change is filtered out because of its
  // viewport ancestor.
  expect(calls).toBe(1);
});
