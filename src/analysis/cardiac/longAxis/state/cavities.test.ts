// @vitest-environment jsdom
import { afterEach, expect, test, vi } from 'vitest';
import { emptyPhase, type LaxPhaseRecord, type LongAxisCine } from '../../series/preparedCine.ts';
import type { Point } from '../../shared/view.ts';
import { CELLS, decode, invert, prepare } from '../core/landmarkGrid.ts';
import { excursion } from '../core/measure.ts';
import { countOf } from '../core/pool.ts';
import { measureCavity, proposeEs, regrow, regrowBoth } from './cavities.ts';
import { assign } from './marking.ts';
import { compute } from './results.ts';
import { LaxSession, NOT_SAVED } from './session.ts';

afterEach(() => void vi.unstubAllGlobals());

const SIZE = 160;
type Box = [left: number, top: number, width: number, height: number, value?: number];

/**
 * The first box that holds a pixel decides its value, so a hole must be listed before the cavity
 * around it. Boxes are 1 unless told otherwise, and the background is 0.
 */
const paint = (...boxes: Box[]) =>
  new Float32Array(SIZE * SIZE).map((_, at) => {
    const [x, y] = [at % SIZE, Math.floor(at / SIZE)];
    const box = boxes.find(([left, top, w, h]) => x >= left && x < left + w && y >= top && y < top + h);
    return box ? (box[4] ?? 1) : 0;
  });

/**
 * As wide as the painted cavities. Rows count downwards, so the ventricle's seeds lie at a larger
 * y than the annulus and the atrium's at a smaller one.
 */
const annulusAt = (y: number): Point[] => [
  [60, y],
  [100, y],
];
const marksOf = (more: Partial<LaxPhaseRecord>) => ({ ...emptyPhase(), ann: annulusAt(60), ...more });

/**
 * Pixels are 1 mm square, so a count of pixels is an area in square millimetres. The cast hides
 * fields that are left out, such as `top`, which `traceLandmarks` would need.
 */
function cineOf(more: Partial<LongAxisCine>): LongAxisCine {
  const images = [{ patientSex: 'F', patientAge: '045Y' }];
  const ph = { ed: emptyPhase(), es: emptyPhase() };
  return { w: SIZE, h: SIZE, rs: 1, cs: 1, nt: 20, view: '4ch', edT: 0, esT: 8, images, ph, ...more } as LongAxisCine;
}

// Each cavity is 40 by 70, or 2800 pixels. The grey leak makes 11,000, above the ventricle's limit
// of 9000, so the threshold climbs past 0.62 to 65 %. The neighbour brings the pool to only 4010,
// which is within the limit; there the cut leaves 2800 / 4010 = 0.70, below 0.85, and therefore
// counts.
test.each<[string, Box[], object, number]>([
  [
    'a papillary muscle is part of the cavity',
    [
      [70, 80, 5, 5, 0],
      [60, 30, 40, 100],
    ],
    { raised: 0, trimmed: false },
    2800,
  ],
  [
    'a leak raises the threshold',
    [
      [60, 60, 40, 70],
      [25, 60, 110, 100, 0.62],
    ],
    { raised: 65 },
    2800,
  ],
  [
    'a neighbour behind a neck is cut off',
    [
      [60, 60, 40, 70],
      [100, 90, 10, 1],
      [110, 70, 30, 40],
    ],
    { trimmed: true },
    2800,
  ],
])('%s', (_name, boxes, outcome, pixels) => {
  const found = regrow(cineOf({ pixels: [paint(...boxes)] }), marksOf({ lvSeed: [80, 90] }), 'lv', 0)!;
  expect(found).toMatchObject(outcome);
  expect(Math.abs(countOf(found.mask) - pixels)).toBeLessThan(15);
});

// With the neighbour included, the frames hold 4010, 4048, 4122, 4232 and 4122 pixels, so the
// wanted frame would look the largest. The ventricle alone goes 2800, 2520, 2240, 1960 and 2240.
test('the proposed systole is that of the ventricle, also when it leaks into a neighbour', () => {
  // It is smallest in the fourth frame, and the neighbour grows meanwhile.
  const pixels = [0, 1, 2, 3, 2].map((squeeze) =>
    paint(
      [60, 60, 40, 70 - 7 * squeeze],
      [100, 90, 10, 1],
      [110, 70 - 3 * squeeze, 30 + 3 * squeeze, 40 + 6 * squeeze],
    ),
  );
  const cine = cineOf({ pixels, esT: null });
  Object.assign(cine.ph.ed, marksOf({ lvSeed: [80, 90] }));
  // `proposeEs` does nothing without a diastolic ventricle, and it starts from the mask found
  // here.
  regrow(cine, cine.ph.ed, 'lv', 0);
  proposeEs(cine);
  expect(cine.esT).toBe(3);
});

// biome-ignore format: one case a line
test.each<[string, Box[], number]>([
  ['a closed atrium stays whole', [], 15],
  ['a grey septum keeps the right atrium out', [[57, 20, 3, 40, 0.75], [15, 20, 42, 40]], 130],
  ['a wide vein is cut at its mouth', [[100, 24, 45, 16]], 130],
])('%s', (_name, beside, tolerance) => {
  // The bright box runs across the annulus at y = 60. The 40 rows above it are the atrium, 1600
  // pixels; the half-plane shuts out the ventricle below.
  const cine = cineOf({ pixels: [paint([60, 20, 40, 110], ...beside)] });
  const found = regrow(cine, marksOf({ laSeed: [75, 45] }), 'la', 0)!;
  expect(found.raised).toBe(0);
  expect(Math.abs(countOf(found.mask) - 1600)).toBeLessThan(tolerance);
});

test('both cavities follow a moved annulus, but a corrected one is only clipped', () => {
  const cine = cineOf({ pixels: [paint([60, 20, 40, 110])] });
  const marks = marksOf({ lvSeed: [80, 90], laSeed: [80, 35] });
  // Dividing by the width of 40 gives the height in rows: the box ends at y = 130, so an annulus
  // at 60 leaves 70 and one at 50 leaves 80.
  function ventricleWithAnnulusAt(y: number): number {
    marks.ann = annulusAt(y);
    regrowBoth(cine, marks, 0);
    return countOf(marks.lv!) / 40;
  }
  expect([60, 50].map(ventricleWithAnnulusAt)).toEqual([70, 80]);
  marks.lvEdited = true;
  // Clipping at 70 leaves 60 rows. Going back to 50 does not return the lost ones, because an
  // edited mask is never grown again.
  expect([70, 50].map(ventricleWithAnnulusAt)).toEqual([60, 60]);
});

test('lengths and excursions are in millimetres on oblong pixels', () => {
  const cine = cineOf({ rs: 1.5 });
  // 60 columns by 28 rows of 1.5 mm are 25.2 square centimetres. The length runs from the annulus,
  // not from the mask's lower edge: 30 rows, or 4.5 cm.
  const atrium = measureCavity(cine, marksOf({ la: Uint8Array.from(paint([50, 30, 60, 28])) }), 'la')!;
  expect(atrium.area).toBeCloseTo(25.2);
  expect(atrium.length).toBeCloseTo(4.5, 1);
  // The second pair is listed right to left, yet each end is matched with its neighbour: 8 rows
  // give 12 mm and 10 rows give 15 mm.
  expect(
    excursion(
      annulusAt(60),
      [
        [100, 70],
        [60, 68],
      ],
      cine,
    ),
  ).toEqual([12, 15]);
});

test('a fraction never mixes volumes from different planes', () => {
  const outlined = (width: number, height: number) =>
    marksOf({ lv: Uint8Array.from(paint([80 - width / 2, 60, width, height])) });
  const [full, small, none] = [outlined(40, 70), outlined(30, 55), emptyPhase()];
  // A second four-chamber cine without marks, placed before the marked one, which must be chosen
  // in spite of it.
  const unmarkedRepeat = cineOf({});
  const ventricle = (four: LongAxisCine['ph'], two: LongAxisCine['ph']) =>
    compute([cineOf({ view: '2ch', ph: two }), unmarkedRepeat, cineOf({ ph: four })], Number.NaN)!.lv;
  const longer = outlined(40, 90);
  // The two-chamber view lacks a systole, so the diastole also falls back to the four-chamber
  // plane alone. Once both planes have both phases, the volume is biplane.
  expect(ventricle({ ed: full, es: small }, { ed: longer, es: none }).max).toEqual({
    v: expect.closeTo(92.3, 1),
    biplane: false,
  });
  expect(ventricle({ ed: full, es: small }, { ed: longer, es: small }).max).toEqual({
    v: expect.closeTo(118.7, 1),
    biplane: true,
  });
  // Each plane has only one phase here, so there is no common plane and no fraction.
  expect(ventricle({ ed: full, es: none }, { ed: none, es: small })).toMatchObject({
    paired: false,
    fraction: Number.NaN,
  });
});

test('a diastole assigned to the systole takes its place, and a failed save is told', async () => {
  vi.stubGlobal('api', { vurare: { save: () => Promise.reject(new Error('disk full')) } });
  const cine = cineOf({ ph: { ed: marksOf({}), es: marksOf({}) } });
  const session = new LaxSession([cine], cine, null);
  const note = vi.fn();
  session.events.on('note', note);
  session.showFrame(8);
  assign(session, 'ed');
  // Frame 8 was the systole. It becomes the diastole, the systole is left open, and the marks of
  // both are emptied.
  expect(cine).toMatchObject({ edT: 8, esT: null, ph: { ed: { ann: [] }, es: { ann: [] } } });
  await vi.waitFor(() => expect(note).toHaveBeenLastCalledWith(NOT_SAVED, true));
});

test('a spot goes to the model grid and comes back where it was', () => {
  const grid = { w: SIZE, h: SIZE, rs: 1, cs: 1.6 };
  const input = prepare(paint([30, 100, 3, 3]), grid);
  // All three channels carry the same spot, so any of the three points would do. Its centre is
  // (31, 101), the middle of a 3 by 3 square that starts at (30, 100).
  const logits = new Float32Array(3 * CELLS ** 2).map((_, cell) => (input[cell % CELLS ** 2]! > 0.5 ? 9 : -9));
  expect(invert(decode(logits).points[2]!, grid)).toEqual([expect.closeTo(31, 0), expect.closeTo(101, 0)]);
  expect(() => prepare(paint(), grid)).toThrow('Пустой снимок');
});
