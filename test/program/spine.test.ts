/*
 * Checks in a viewer page that tilted axial slices are matched by the position of their centres,
 * both when a point on the sagittal image is located and when two studies are scrolled together.
 * The page script does both in turn and returns the slice numbers it reached.
 */
import { expect, test } from 'vitest';
import type { SeriesDescription } from '../studies/study.ts';
import { openViewer } from './openViewer.ts';

/** Axial slices through the discs, tilted as these are, and a sagittal series beside them. */
function spine(from: number, tilts: number[]): SeriesDescription[] {
  // Centres lie 30 mm apart whatever the tilt. At 14° the edge of the 192 mm image is about 96 ·
  // sin 14° ≈ 23 mm higher or lower than its centre, so corners are spaced unevenly.
  const place = (slice: number) => {
    const angle = (tilts[slice]! * Math.PI) / 180;
    const down: [number, number, number] = [0, Math.cos(angle), Math.sin(angle)];
    return { centre: [0, 0, from - 30 * slice], plane: [[1, 0, 0], down] } as ReturnType<
      NonNullable<SeriesDescription['place']>
    >;
  };
  const image = { rows: 64, spacing: 3, thickness: 4 };
  return [
    { ...image, description: 't2_tra', slices: tilts.length, place },
    { ...image, description: 't2_sag', slices: 9, plane: 'sagittal', centre: [0, 0, from - 60] },
  ];
}

test('tilted slices are found by their middles, not by their corners', async () => {
  const tags = { BodyPartExamined: 'LSPINE' };
  // The centres span 120 mm in both studies, but the opposite tilts spread one edge over about 166
  // mm in the first and 80 mm in the second.
  const run = await openViewer(
    { tags, patient: { id: '1' }, series: spine(60, [-14, -6, 0, 8, 14]) },
    { tags, patient: { id: '1' }, date: '20200101', series: spine(360, [10, 4, 0, -8, -14]) },
  );
  // Ten sagittal pixels of 3 mm are the 30 mm between two slices, and the image centre is at slice
  // 2. Both indexes return to 0 before linking, so the second list owes nothing to the first.
  expect(
    await run(`
      const named = (name) => viewports().filter((one) => one.series.images[0].seriesDesc === name);
      const [axial, other] = named('t2_tra');
      const [sagittal] = named('t2_sag').filter((one) => one.image.studyUid === axial.image.studyUid);
      const [x, y] = [sagittal.image.cols / 2, sagittal.image.rows / 2];
      const discs = [0, 1, 2, 3, 4];
      const found = discs.map((disc) => {
        sagittal.locateAt([x, y + (disc - 2) * 10]);
        return axial.index;
      });
      app.locate = null;
      axial.index = other.index = 0;
      setActive(axial);
      setLink('slices', true);
      const linked = discs.map((disc) => {
        axial.step(disc - axial.index);
        return other.index;
      });
      return [found, linked];
    `),
  ).toEqual([
    [0, 1, 2, 3, 4],
    [0, 1, 2, 3, 4],
  ]);
});
