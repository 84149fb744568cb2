/*
 * Checks that contours saved for a heart of seven slices land on the right slices once the eighth
 * is there. Each test stubs the store so that it answers to the former key alone, which sends
 * `restore` past the current key to its search among smaller hearts. One test matches slices by
 * the image names in the record, the other by their number of frames.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { heartCine, heartRecord, heartStudy } from '../../../../../test/studies/heart.ts';
import { readStudy } from '../../../../../test/studies/images.ts';
import type { SeriesDescription } from '../../../../../test/studies/study.ts';
import { groupImages } from '../../../../dicom/grouping/groupImages.ts';
import { cineCandidates } from '../../series/shortAxisSeries.ts';
import { CELLS, putSlice } from '../core/labels.ts';
import { areaOf, createAnalysis, upTo } from './analysis.ts';
import { restore } from './restoring.ts';
import { recordOf, restoreFrom } from './savedRecord.ts';

/** Its slices lie 10 mm apart, the first at −35 mm. */
async function heart({ without = -1, ...more }: SeriesDescription & { without?: number } = {}) {
  const images = await readStudy(heartStudy(heartCine({ phantom: 0, rows: 10, cols: 10, ...more })));
  // The default of −1 stands for −45 mm, where no slice lies, so all stay.
  const arrived = images.filter(({ position }) => position![2] !== 10 * without - 35);
  return createAnalysis(cineCandidates(groupImages(arrived))[0]!);
}

// Otherwise the stubbed store of one case would still answer in the next.
afterEach(() => vi.unstubAllGlobals());

test.each([
  ['in the middle', 3, [0, 1, 2, 4, 6, 7]],
  ['at the beginning', 0, [1, 2, 3, 4, 6, 7]],
])('contours stay on their slices when one arrives later %s', async (_name, late, outlined) => {
  const before = await heart({ without: late });
  restoreFrom(before, heartRecord({ slices: 7 }));
  // Slice 5 has none, and the doctor has left out slice 6.
  putSlice(before.labels[0]!, 4, new Uint8Array(CELLS));
  // Indices here count the seven slices: with slice 3 or 0 absent, index 4 is slice 5 of the full
  // heart and index 5 is slice 6.
  before.over[0] = new Map([[5, false]]);
  const saved = { ...recordOf(before), saved: 1 };
  vi.stubGlobal('api', { vurare: { load: async (key: string) => (key === before.key ? saved : null) } });

  const after = await heart();
  expect(await restore(after)).toMatchObject({ failed: false, saved: 1, later: [late] });
  // Slice 6 is still listed: leaving a slice out keeps its contour, and only the `over` entry
  // moves from 5 to 6.
  expect(upTo(after.nz).filter((z) => areaOf(after, 0, z, 'lv'))).toEqual(outlined);
  expect([...after.over[0]!]).toEqual([[6, false]]);
});

test('contours of before slices were named are those of the slices with as many frames', async () => {
  // Slice 2 loses phases 7, 15 and 23 of 25, so the seven others form the largest group of like
  // slices.
  const after = await heart({ lacks: ({ slice, phase }) => slice === 2 && phase % 8 === 7 });
  const [first] = after.stacks[0]!.images;
  // Spelled out instead of built with `keyOf`, so that a change of the key's format, which would
  // orphan saved records, fails here.
  const key = [first!.studyUid, first!.seriesUid, first!.seriesNumber, 25, 7].join('|');
  const saved = { ...heartRecord({ slices: 7 }), saved: 1 };
  vi.stubGlobal('api', { vurare: { load: async (asked: string) => (asked === key ? saved : null) } });
  expect(await restore(after)).toMatchObject({ failed: false, later: [2] });
});
