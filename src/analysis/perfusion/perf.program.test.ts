// @vitest-environment jsdom
import { expect, test, vi } from 'vitest';
import { grouped } from '../../../test/studies/grouped.ts';
import type { StudyRecord } from '../../base/records/series.ts';

// Hoisted above the imports, so that it is in place while the program's modules load: jsdom has no
// `matchMedia` of its own.
vi.hoisted(() => vi.stubGlobal('matchMedia', () => new EventTarget()));

import { program } from './perf.program.ts';

test.each([
  ['by its name', { description: 'ep2d_perf' }],
  [
    'by its contrast agent',
    { description: 'ep2d', tags: { ContrastBolusAgent: 'Gd', RepetitionTime: 1500, EchoTime: 30 } },
  ],
])('perfusion is known %s beside an fMRI with more slices', async (_, perfusion) => {
  const tags = { RepetitionTime: 1500, EchoTime: 30 };
  // The fMRI has 25 × 4 = 100 images and the perfusion 25 × 2 = 50, so a choice by image count
  // alone would fail. The spread comes last, so the second case replaces the shared tags.
  const series = await grouped([
    { description: 'rest', phases: 25, slices: 4, tags },
    { phases: 25, slices: 2, tags, ...perfusion },
  ]);
  expect(program.pickSeries!({ series } as StudyRecord)?.desc).toContain(perfusion.description);
});
