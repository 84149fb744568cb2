import { expect, test } from 'vitest';
import { figuresOf } from '../scripts/learning/corrections.mjs';
import { withCorrectionsApplied } from '../src/report/placing/appliedCorrections.ts';

test('what a doctor takes back while speaking is put right, or left for him to decide', () => {
  const { right, wrong, kept } = figuresOf(withCorrectionsApplied);
  expect(right).toBeGreaterThan(38);
  expect(wrong).toBeLessThan(3.6);
  expect(kept).toBeGreaterThan(98.5);
});
