import { block, course } from './phantoms.ts';
import type { SeriesDescription } from './study.ts';

const STARTS = ['100000', '100130', '100230', '100330', '100530'];

/** Phases at −90, 0, 60, 120 and 240 s. The left half washes out, the right half goes on enhancing. */
export const dynamic = (description: string): SeriesDescription => ({
  description,
  slices: 3,
  rows: 64,
  cols: 64,
  spacing: 1,
  phases: STARTS.length,
  tags: ({ phase }) => ({ AcquisitionTime: STARTS[phase]! }),
  phantom: block([0, 0], [31, 63], {
    value: course(100, 180, 200, 195, 150),
    background: course(100, 110, 120, 130, 160),
  }),
});
