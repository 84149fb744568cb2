import { expect, test } from 'vitest';
import { sourcesDigest } from '../scripts/learning/sources.mjs';
import learned from '../src/report/placing/learned.json';

test('the report knows all examples and dictations; else run `npm run learn`', () => {
  expect(learned.of).toBe(sourcesDigest());
});
