/*
 * Holds the learned data of the report to its sources and to fixed marks. Each learned JSON file
 * carries a digest in `of`, which must equal one worked out from today's sources. The other two
 * tests plan the held-back dictations through one shared cache and compare the results with the
 * stored figures, the lowest marks allowed and an empty list of lost words.
 */
import { expect, test } from 'vitest';
import { carriedDigest } from '../scripts/learning/carried.mjs';
import { contextDigest } from '../scripts/learning/context.mjs';
import figures from '../scripts/learning/figures.json';
import { figuresOf, lostWords, marksBy, readBy } from '../scripts/learning/heldBack.mjs';
import { readingDigest } from '../scripts/learning/reading.mjs';
import { sourcesDigest } from '../scripts/learning/sources.mjs';
import { plan as planAnew } from '../src/report/drafting/local/plan.ts';
import { asWritten } from '../src/report/language/spelling.ts';
import learned from '../src/report/placing/learned.json';

import carried from '../src/report/placing/learned-carried.json';
import context from '../src/report/placing/learned-context.json';
import reading from '../src/report/placing/learned-reading.json';
import { saysNormal } from '../src/report/placing/normal.ts';

const plans = new Map<string, ReturnType<typeof planAnew>>();

/** Planning the report of a dictation takes long, and both tests below read the same ones. */
const plan: typeof planAnew = (sections, said) => {
  // The key is the content of both arguments, so equal sections in a new array still find the plan
  // made before.
  const key = JSON.stringify([sections, said]);
  // Callers share one plan object for equal input, so a caller that changed it would change what
  // the next test reads.
  const planned = plans.get(key) ?? planAnew(sections, said);
  plans.set(key, planned);
  return planned;
};

test('the report has learned from all that it reads now; else run `npm run learn`', async () => {
  expect(learned.of).toBe(await sourcesDigest());
  expect(context.of).toBe(await contextDigest());
  expect(carried.of).toBe(await carriedDigest());
  expect(reading.of).toBe(await readingDigest());
});

/** Raise these with the figures. */
const LEAST = {
  reports: { section: 94, sentence: 97, normal: 97.5 },
  spoken: { section: 92, sentence: 93, normal: 94.5 },
  edited: { section: 93.5, sentence: 94.5, normal: 83 },
  dictations: { section: 90.5, sentence: 92, normal: 98.5 },
};

test('it reads dictations that it has not learned from as well as the figures tell; else run `npm run learn measure`', () => {
  const marks = marksBy({ plan });
  // The comparison is exact: better results fail as well until the figures are measured anew.
  expect({ ...figuresOf(readBy({ plan, saysNormal })), marks }).toEqual(figures);
  expect(marks.faultless).toBeGreaterThan(63);
  // The stored figures equal the fresh ones by now, so these floors stop a worse result from being
  // accepted just by storing it.
  for (const [kind, least] of Object.entries(LEAST))
    for (const [question, percent] of Object.entries(least))
      expect(figures[kind as keyof typeof LEAST][question as 'section'], `${kind}, ${question}`).toBeGreaterThan(
        percent,
      );
});

test('no word of a finding is lost between a dictation and its report', () => {
  expect(lostWords({ plan, saysNormal, asWritten })).toEqual([]);
});
