import { expect, test } from 'vitest';
import { sourcesDigest } from '../scripts/learning/sources.mjs';
import learned from '../src/report/placing/learned.json';

test('the report has learned from all that it reads now; else run `npm run learn`', async () => {
  expect(learned.of).toBe(await sourcesDigest());
});
