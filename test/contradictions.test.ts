/*
 * Fails if the digest stored with the learned contradictions differs from the current one, or if
 * either figure reaches its limit, 6.7 or 1.1.
 */
import { expect, test } from 'vitest';
import { contradictionsDigest, figures } from '../scripts/learning/contradictions.mjs';
import learned from '../src/report/templates/contradictions.json';

test('it knows what findings contradict that it has not learned from; else run `npm run learn ready`', async () => {
  expect(learned.of).toBe(await contradictionsDigest());
  const { untrueStay, trueGo } = await figures();
  expect(untrueStay).toBeLessThan(6.7);
  expect(trueGo).toBeLessThan(1.1);
});
