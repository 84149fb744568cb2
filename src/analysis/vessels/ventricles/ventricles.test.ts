/*
 * Checks the ventricle lines on a synthetic heart of known size and tilt, and the chord helpers on
 * bare brightness profiles. `measured` takes the whole path: it samples the tilted heart into a
 * volume, labels a coarse grid by the same geometry, and passes both through `cavities`,
 * `fourChamber` and `ventricleLines`.
 */
import { expect, test } from 'vitest';
import { heart } from '../../../../test/studies/vessels.ts';
import { type Field, volumeOf } from '../../../../test/studies/volumes.ts';
import { cellOf, gridOf, worldOf } from '../model/rasGrid.ts';
import { cavities, fourChamber, hasVentricles } from './cavities.ts';
import { bestChord, type ChamberChord, chordAt } from './chords.ts';
import { ventricleLines } from './ventricleLines.ts';

/**
 * A cell's label is the place of its value in this list plus one, and 0 for a value that isn't
 * listed. The order therefore matters, and a shortened list leaves its last classes unlabelled.
 */
const LABELLED = [320, 400, 100, 440, 280];

/** The heart is turned 40° to the left and tilted 25° downwards, as in a chest. */
function measured(shown: Field, classes = LABELLED) {
  const placed =
    (field: Field): Field =>
    (x, y, z) => {
      // The sampled point is turned into the heart's own axes, first about z and then about the
      // across axis, so the field itself can stay upright.
      const [across, along] = [x * Math.cos(0.7) + y * Math.sin(0.7), y * Math.cos(0.7) - x * Math.sin(0.7)];
      return field(across, along * Math.cos(0.44) + z * Math.sin(0.44), z * Math.cos(0.44) - along * Math.sin(0.44));
    };
  const volume = volumeOf([140, 140, 90], 1.25, placed(shown));
  // The labels come from the default heart, whatever `shown` is: a cavity without contrast is
  // still labelled, and only its edge on the image is gone.
  const [grid, truth] = [gridOf(volume, 3), placed(heart())];
  const labels = Uint8Array.from({ length: grid.m[0] * grid.m[1] * grid.m[2] }, (_, at) => {
    const [x, y, z] = worldOf(volume, grid, cellOf(grid.m, at));
    return classes.indexOf(truth(x, y, z)) + 1;
  });
  const found = cavities(volume, grid, labels);
  const plane = fourChamber(found);
  return { found, plane, lines: ventricleLines(volume, found, plane, 3)!.lines };
}

test.each([
  ['by its valves', LABELLED],
  ['without its atria', LABELLED.slice(0, 3)],
])('a tilted heart is laid into its plane %s, and measured on the image', (_name, classes) => {
  const { found, plane, lines } = measured(heart(), classes);
  // Without the last two classes the plane has no axis, and `ventricleLines` falls back on the
  // long axis of the labelled cells.
  expect([hasVentricles(found), !!plane.axis]).toEqual([true, classes === LABELLED]);
  expect(plane.n[2]).toBeCloseTo(Math.cos(0.44), 1);
  expect([plane.u[0] > 0.9, plane.v[1] > 0.9]).toEqual([true, true]);
  expect([Math.abs(lines!.RV.mm - 44) < 1.5, Math.abs(lines!.LV.mm - 40) < 1.5]).toEqual([true, true]);
  // No end was left where the coarse model put it: all four were found on the image.
  expect([...lines!.RV.model, ...lines!.LV.model]).not.toContain(true);
});

test("a cavity without contrast keeps the model's ends, and two such get no lines", () => {
  // One bright ventricle is enough for both lines to be given.
  expect(measured(heart({ lv: 159 })).lines).toMatchObject({
    RV: { model: [false, false] },
    LV: { model: [true, true] },
  });
  expect(measured(heart({ lv: 159, rv: 159 })).lines).toBeNull();
});

const chord = (b1: number, model: ChamberChord['model'] = [true, true]): ChamberChord => ({ a: 0, b0: 0, b1, model });

// The model's end is at 40 and the threshold of 250 lies midway between 400 and 100. An edge at 44
// is found at 43.875, while one at 46 is too far out and the end stays at 40.
test.each([
  ['4 mm out is taken', (b: number) => b < 44, 43.875],
  ['6 mm out is not', (b: number) => b < 46, 40],
  ['a dip of 1.5 mm is none', (b: number) => b < 36 || (b >= 37.5 && b < 42), 41.875],
])('an edge: %s', (_name, bright, end) => {
  // Each profile is bright for all negative `b`, so the lower end meets no edge and stays the
  // model's.
  expect(chordAt((_, b) => (bright(b) ? 400 : 100), chord(40), 250)).toMatchObject({
    b1: end,
    model: [true, end === 40],
  });
});

test('of chords of about one length the one on real edges is chosen', () => {
  // The 41 mm chord is the longest but has one end from the model. Of the two with both ends on
  // edges, 39 mm wins over 37 mm.
  const all = [chord(41, [true, false]), chord(39, [false, false]), chord(37, [false, false])];
  expect(bestChord(all)).toBe(all[1]);
});
