import { expect, test } from 'vitest';
import { contradictionsDigest, figuresOf } from '../scripts/learning/contradictions.mjs';
import { contradiction } from '../src/report/templates/contradiction.ts';
import learned from '../src/report/templates/contradictions.json';

test('it knows what findings contradict that it has not learned from; else run `npm run learn ready`', async () => {
  expect(learned.of).toBe(await contradictionsDigest());
  const { untrueStay, trueGo } = figuresOf(contradiction);
  expect(untrueStay).toBeLessThan(16);
  expect(trueGo).toBeLessThan(1.5);
});
