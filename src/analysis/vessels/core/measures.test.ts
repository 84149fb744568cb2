/*
 * Checks the measuring of vessels from end to end on artificial ones, where the right figure can
 * be worked out by hand. A vessel comes either from a computed image, whose line is outlined by a
 * real `LumenJob`, or straight from a table of diameters, which skips the image and gives exact
 * contours. Both kinds have sections one millimetre apart, so a section's number is also its
 * distance in millimetres from the start. The later tests take the helpers apart: outlining,
 * corrected contours, changed lines and the comparison of studies. Many of them compare the
 * Russian wording itself, so a changed phrase or decimal comma fails them as a wrong figure does.
 */
import { describe, expect, test } from 'vitest';
import { narrowedTube, occludedTube } from '../../../../test/studies/vessels.ts';
import { volumeOf, within } from '../../../../test/studies/volumes.ts';
import type { PatientPoint } from '../../../base/records/points.ts';
import type { Bridge } from '../../../base/records/vessels.ts';
import type { Volume } from '../../../base/records/volumes.ts';
import { everyNth } from '../../../volumes/curvedStack.ts';
import { sampleCurve } from '../../../volumes/curveSamples.ts';
import { lumenShape } from '../../../volumes/vessels/lumenSection.ts';
import { vesselTrack } from '../../../volumes/vessels/vesselTrack.ts';
import { entersAtStart, leavesMidline } from './bloodFlow.ts';
import { carriedMeasure, carriedPoints, carrier, isSameVessel } from './carriedMeasures.ts';
import { compareRows, patientKey, sameAsOf } from './comparison.ts';
import { applyEdits, ContourStroke, editsOf } from './contour.ts';
import { frameOf, framesOf, type Lumen, leastBy, pointOf, runsThrough, type VesselLine } from './line.ts';
import { emptyPart, extended, nearerEnd, shortened, straightPath } from './lineEdits.ts';
import { LumenJob } from './lumenJob.ts';
import { measure, remeasure } from './measures.ts';
import { REGIONS } from './names.ts';
import { outlineLumen } from './outlineLumen.ts';
import type { MeasuredVessel } from './part.ts';
import { quickLevels } from './stenosis.ts';
import { madeAgain, stentSizes } from './stent.ts';
import { tubeAround } from './tube.ts';

/**
 * With an empty `flow` the region says nothing about where the blood comes from. Tests of the
 * direction replace it.
 */
const FREE = { description: '', reference: 'both', flow: {} } as const;
const onZ = (...levels: number[]) => levels.map((z): PatientPoint => [0, 0, z]);
/**
 * The outlines of no earlier line. `Q` is empty, so a `LumenJob` finds nothing to keep and
 * outlines every section that has a frame.
 */
const NOTHING = { frames: [], Q: [], own: [] };

/**
 * Samples lie half a millimetre apart and every second one bears a section. Tests rely on this
 * when they use a section's number as millimetres, so another step here would shift their expected
 * levels.
 */
function lineThrough(points: PatientPoint[]): VesselLine {
  const curve = sampleCurve(points, [0, 1, 0], 0.5);
  return { ...curve, idx: everyNth(curve.C.length, 2) };
}

/**
 * `turn()` without a limit works to the end, so `Q` holds a lumen or null for each section and no
 * undefined is left.
 */
function outlined(volume: Volume, points: PatientPoint[], bridges: Bridge[] = []): MeasuredVessel {
  const line = lineThrough(points);
  const job = new LumenJob(volume, true, framesOf(line, bridges), NOTHING, 0);
  job.turn();
  return { line, Q: job.Q, frames: job.frames, volume, key: 'k', ...FREE };
}

/** A straight vessel with a round section at every millimetre; a diameter of 0 is a section without a lumen. */
function made(
  mm: number,
  diameterAt: (s: number) => number,
  more: Partial<MeasuredVessel> = {},
  way = 1,
): MeasuredVessel {
  // With `way` -1 the line runs down the z axis instead of up, while section 0 stays its start.
  const line = lineThrough(onZ(0, way * mm));
  const Q = line.idx.map((_, s) => {
    // The 72 rays must match the `RAY_COUNT` of real contours. The lumen is then a polygon of 72
    // corners, slightly smaller than the circle, which shows in volumes.
    const { c, u, v } = frameOf(line, s);
    const radii = { centre: c, u, v, R: new Float32Array(72).fill(diameterAt(s) / 2) };
    return diameterAt(s) ? ({ ...radii, ...lumenShape(radii) } as Lumen) : null;
  });
  // The volume is an empty object, so these vessels suit only measures that read no voxels. Every
  // section gets a frame, even one without a lumen: that makes it a section not outlined, as
  // opposed to one occluded by a bridge. `more` comes last to override the defaults.
  return { line, Q, frames: framesOf(line, []), volume: {} as Volume, key: 'k', ...FREE, ...more };
}

test.each([
  [0, 0],
  [30, 0],
  [30, 40],
])('a tube narrowed by half, leaning %d° with noise of ±%d HU, is traced and measured', (degrees, noise) => {
  // Noise that is the same in every run. The remainder keeps the sign of the sine, so the values
  // spread to both sides of zero, up to `noise`.
  const grain = (x: number, y: number, z: number) =>
    ((Math.sin(x * 12.99 + y * 78.23 + z * 37.72) * 43758.55) % 1) * noise;
  const field = narrowedTube(degrees);
  const volume = volumeOf([70, 40, 70], 0.5, (x, y, z) => field(x, y, z) + grain(x, y, z));
  const onAxis = (mm: number): PatientPoint => [mm * Math.sin(degrees / 57.3), 0, mm * Math.cos(degrees / 57.3)];
  const vessel = outlined(volume, vesselTrack(volume, onAxis(-18), 4, true)!);
  // The traced line may run either way and has its own length, so the levels 20 mm to each side of
  // the narrowing are looked up by height and then put in ascending order.
  const [a, b] = [-20, 20]
    .map((mm) => leastBy([...vessel.Q.keys()], (s) => Math.abs(pointOf(vessel.line, s)[2] - onAxis(mm)[2]))!)
    .sort((s, t) => s - t) as [number, number];
  // The count is checked first, because the loop below would pass on an empty list. Each
  // percentage has its own reference, and all must come near 50, since the tube is equally wide on
  // both sides.
  const percents = [...measure(vessel, 'stenosis', a, b)!.line.matchAll(/(\d+)% с опорой/g)].map(([, n]) => Number(n));
  expect(percents).toHaveLength(3);
  for (const percent of percents) expect(Math.abs(percent - 50)).toBeLessThanOrEqual(5);
  expect(measure(vessel, 'length', a, b)!.line).toContain('извитость 1,00');
  expect(measure(vessel, 'angle', a, b)!.line).toContain(
    `уровнях: 0°; отрезок между ними отклонён от вертикали на ${degrees}°`,
  );
});

describe('a stenosis', () => {
  const tapering = (s: number) => (s === 20 ? 3 : s < 40 ? 8 : 6);

  // The last case has no first click and no region, so nobody knows which side is upstream, and
  // the wish for `prox` gives way to both sides.
  test.each([
    ['both', 0, '60% · опора с обеих сторон'],
    ['prox', 0, '63% · опора выше по току крови'],
    ['prox', 80, '50% · опора выше по току крови'],
    ['dist', 0, '50% · опора ниже по току крови'],
    ['prox', undefined, '60% · опора с обеих сторон'],
  ] as const)('against %s, first clicked at %d', (reference, first, label) => {
    // Between 8 mm at level 0 and 6 mm at level 80 the normal width at level 20 is 8 - 2 · 20 / 80
    // = 7.5 mm, and 1 - 2.99 / 7.5 gives 60%. Against 8 mm it is 63%, against 6 mm 50%. The 2.99
    // instead of 3 keeps 1 - 3 / 8 = 62.5% off the edge of rounding.
    const vessel = made(80, (s) => (s === 20 ? 2.99 : tapering(s)), { reference });
    const stenosis = measure(vessel, 'stenosis', 0, 80, first)!;
    expect(stenosis).toMatchObject({ label, at: 20 });
    expect(stenosis.line).toContain('с опорой с обеих сторон (7,5 мм)');
    expect(remeasure(vessel, stenosis)).toEqual(stenosis);
  });

  // 4 mm left of 10 is a stenosis of 60%, of 5.334 one of 25%. Which of them counts as upstream
  // depends on the region and on the way the line was drawn, so turning either one swaps the
  // figures and turning both restores them.
  test.each([
    ['carotid', 1, 60, 25],
    ['legs', 1, 25, 60],
    ['carotid', -1, 25, 60],
    ['legs', -1, 60, 25],
  ] as const)('in the region %s, the line running %d along z', (region, way, prox, dist) => {
    // Towards the end the vessel narrows from 10 to 5,33 mm; 4 mm are left.
    const vessel = made(80, (s) => (s === 40 ? 4 : s < 40 ? 10 : 5.334), { flow: REGIONS[region].flow }, way);
    const sides = new RegExp(
      `${prox}% с опорой выше по току крови, как WASID.*${dist}% с опорой ниже по току крови, как NASCET`,
    );
    // Where the region tells the direction, the order of the clicks must not matter.
    for (const first of [undefined, 0, 80]) expect(measure(vessel, 'stenosis', 0, 80, first)!.line).toMatch(sides);
    // Also when the doctor takes the region back.
    for (const first of [0, 80])
      expect(remeasure({ ...vessel, flow: {} }, measure(vessel, 'stenosis', 0, 80, first)!)!.line).toMatch(sides);
  });

  // True means that the blood enters at the line's start, false at its end. From 12 to 40 the line
  // leads away from the middle, from -40 to -12 towards it. A line that comes within 2 mm of the
  // middle or crosses it gets no answer.
  test.each<[string, number, number, boolean | undefined]>([
    ['M1 on the left', 12, 40, true],
    ['M1 on the right, drawn towards the middle', -40, -12, false],
    ['A1, whose blood goes to the middle', 12, 2, undefined],
    ['both A1', -12, 12, undefined],
  ])('sideways vessels of the head: %s', (_, from, to, atStart) => {
    const line = lineThrough([from, to].map((x): PatientPoint => [x, 0, 0]));
    expect(
      leavesMidline(
        line,
        volumeOf([160, 4, 4], 2, () => 0),
        REGIONS.willis.flow,
      ),
    ).toBe(atStart);
  });

  // Two signs have to agree here: the way out from the middle and the way up. The M1 that descends
  // goes outwards but down, so they contradict each other and the answer is undefined; the one
  // that rises satisfies both. The carotid hardly moves sideways, so its height decides, and it
  // was drawn from the top.
  test.each<[string, keyof typeof REGIONS, number, [from: PatientPoint, to: PatientPoint], boolean | undefined]>([
    [
      'M1 that descends on its way out',
      'willis',
      200,
      [
        [-10, 0, 20],
        [-40, 0, -5],
      ],
      undefined,
    ],
    [
      'M1 that rises',
      'willis',
      200,
      [
        [-10, 0, -5],
        [-40, 0, 20],
      ],
      true,
    ],
    [
      'a carotid',
      'willis',
      200,
      [
        [-25, 0, 20],
        [-22, 0, -5],
      ],
      false,
    ],
    [
      'a renal artery in pictures of that kidney alone',
      'renal',
      160,
      [
        [-10, 0, 20],
        [-40, 0, 50],
      ],
      undefined,
    ],
    [
      'a renal artery that rises',
      'renal',
      300,
      [
        [-10, 0, 20],
        [-40, 0, 50],
      ],
      undefined,
    ],
  ])('leaning vessels: %s', (_, region, width, ends, atStart) => {
    // The image is blank: only its extent and the line's place in it can decide.
    const volume = volumeOf([width, 4, 4], 2, () => 0);
    expect(entersAtStart(lineThrough(ends), volume, REGIONS[region].flow)).toBe(atStart);
  });

  test('names what makes it unsure', () => {
    // Sections 30 and 31 have frames but no lumen, so they are counted as not outlined. The
    // warning about TOF comes from the description.
    const vessel = made(80, (s) => (s === 30 || s === 31 ? 0 : tapering(s)), { description: '3D Time-of-Flight' });
    expect(measure(vessel, 'stenosis', 0, 80)!.line).toMatch(
      /диаметру\)\. 2 сеч\. на участке не обведены — сужение может быть больше; на TOF сужение/,
    );
  });

  // From level 1 the first outlined section is 15 mm away, from level 0 it is 16 mm, and there the
  // measure is refused. A stretch of no length is refused too, and so is level 81, because the
  // last section is 80.
  test.each([
    [0, 80, false],
    [1, 80, true],
    [40, 40, false],
    [1, 81, false],
  ])('between %d and %d of a vessel outlined from 16 on: %s', (a, b, possible) => {
    expect(
      !!measure(
        made(80, (s) => (s < 16 ? 0 : 6)),
        'stenosis',
        a,
        b,
      ),
    ).toBe(possible);
  });

  // The vessel is 4 mm wide at 40 and reaches its full 8 mm at 32 and 48. The references are taken
  // 4 mm beyond that on each side. In the short vessel the narrowest section is the last one, so
  // no normal vessel follows it.
  test('finds its references from one click, but not without a normal vessel on both sides', () => {
    const diameterAt = (s: number) => Math.min(8, 4 + Math.abs(s - 40) / 2);
    expect(quickLevels(made(80, diameterAt), 30)).toEqual([28, 52]);
    expect(quickLevels(made(40, diameterAt), 35)).toBeNull();
  });

  // The sac of 18 mm begins 16 mm behind the narrowing. As the reference it would give 83% instead
  // of the 50% that 3 mm of 6 make.
  test('one click takes no sac beside the narrowing for the normal vessel', () => {
    const vessel = made(90, (s) => (Math.abs(s - 40) < 3 ? 3 : s > 55 && s < 68 ? 18 : s < 40 ? 10 : 6));
    expect(measure(vessel, 'stenosis', ...quickLevels(vessel, 42)!)!.line).toMatch(/70% с опорой .*50% с опорой/);
  });
});

describe('an occlusion', () => {
  // The line runs straight through the gap, and section 40 lies in the middle of it.
  const vesselWith = (mm: number, bridges: Bridge[]) =>
    outlined(volumeOf([30, 30, 90], 0.5, occludedTube(mm)), onZ(-40, 40), bridges);

  test.each([8, 20])('of %d mm that is bridged is one of 100 %% and holds no lumen', (mm) => {
    const vessel = vesselWith(mm, [onZ(-mm / 2, mm / 2) as Bridge]);
    const whole = { value: 100, label: '100% · окклюзия', at: 40 };
    expect(measure(vessel, 'stenosis', 10, 70, 10)).toMatchObject(whole);
    // One click beside it.
    expect(measure(vessel, 'stenosis', ...quickLevels(vessel, 44 + mm / 2)!)).toMatchObject(whole);
    const { line } = measure(vessel, 'length', 10, 70)!;
    // The bridge also blanks the sections within 1.5 mm of its ends. For 8 mm these are -5 to 5,
    // so the nearest outlined ones stand at -6 and 6, which is 12 mm apart: the 4 in the expected
    // volume. With 49.3 mm² of lumen, 48 mm hold about 2.37 ml. The comma has to become a point
    // before `Number` can read it.
    const ml = Number(/просвета (\S+) мл\. На участке окклюзия/.exec(line)![1]!.replace(',', '.'));
    expect(ml).toBeCloseTo(((60 - mm - 4) * 49.3) / 1000, 1);
  });

  test('without a bridge gets no percentage from the rest of the vessel', () => {
    const vessel = vesselWith(12, []);
    // Both ways of choosing the levels, one click and two, must end in the same question without a
    // figure.
    for (const [a, b] of [quickLevels(vessel, 42)!, [10, 70] as const]) {
      const found = measure(vessel, 'stenosis', a, b)!;
      expect(found).toMatchObject({ label: 'просвет прерван: окклюзия?', at: 40 });
      expect([found.value, found.line]).toEqual([undefined, expect.stringMatching(/от 3,\d до 4,\d см/)]);
      expect(found.line).not.toContain('%');
    }
  });

  test('reaches as far as there is no contrast, wherever the doctor clicked beyond it', () => {
    const filled = ([, , z]: PatientPoint) => Math.abs(z) > 10;
    // The click lies 12 mm beyond the gap, yet the bridge ends at its rim. The points at exactly
    // 10 and -10 count as empty and become the ends, in the order of the way.
    const [from, to] = emptyPart([0, 0, 14], [0, 0, -22], filled)!;
    expect([from[2], to[2]]).toEqual([10, -10]);
    expect(emptyPart([0, 0, 30], [0, 0, 14], filled)).toBeNull();
  });
});

test('aneurysm, length and stent sizes of a vessel with a sac', () => {
  // Sections 40 to 59 are equally wide, and the first of them is the one reported.
  const vessel = made(100, (s) => (s >= 40 && s < 60 ? 40 : 20));
  expect(measure(vessel, 'aneurysm', 10, 90)).toMatchObject({
    at: 40,
    line: expect.stringContaining('шире в 2,0 раза'),
  });
  // A full circle of 20 mm would hold 9.42 ml over 30 mm. The polygon of 72 corners has 313.8 mm²
  // instead of 314.2, hence 9.41.
  expect(measure(vessel, 'length', 0, 30)!.line).toContain('3,00 см, извитость 1,00; объём просвета 9,41 мл');
  // The renal level alone is not enough for any sizes.
  expect(stentSizes(vessel, { renal: 10 })).toBeNull();
  // This line was drawn from the bifurcation upwards, so levels fall along the aorta. The neck
  // runs from 70 to 59, which is 11 mm, and 15 mm below the renal artery is section 55, already
  // inside the sac.
  expect(stentSizes(vessel, { renal: 70, start: 59, bif: 0 })!.line).toContain(
    'Dср 20,0 мм; через 15 мм: Dср 40,0 мм; длина шейки 11,0 мм; от нижней почечной до бифуркации 7,0 см; просвет в самом широком месте Dср 40,0 мм, Dmax 40,0 мм; угол шейки 0°',
  );
});

test('sizes for a stent follow a corrected contour: one section has one diameter', () => {
  const vessel = made(100, () => 20);
  const points = { renal: 10, bif: 90 };
  const sizes = stentSizes(vessel, points)!;
  // Only the contour is replaced after the sizes were made, so the new figure proves that
  // `madeAgain` reads the vessel again and does not repeat the stored text.
  vessel.Q[10] = made(100, () => 24).Q[10];
  expect(madeAgain(vessel, sizes, points)!.line).toContain('Шейка у нижней почечной: Dср 24,0 мм');
});

test('the wall is told by density, with the arc of its calcium', () => {
  // Calcium fills the wall where x exceeds |y|, a quarter of the circle, hence the expected arc of
  // 90°. It lies within 3 mm of z = 0, which is section 10.
  const wall = (x: number, y: number, z: number) => (Math.abs(z) < 3 && x > Math.abs(y) ? 1100 : 60);
  const field = (x: number, y: number, z: number) =>
    Math.hypot(x, y) < 4 ? 400 : Math.hypot(x, y) < 7 ? wall(x, y, z) : 60;
  const vessel = outlined(volumeOf([40, 40, 30], 0.5, field), onZ(-10, 10));
  const { value, at } = measure(vessel, 'plaque', 0, 20)!;
  expect([Math.abs(value! - 90) <= 10, Math.abs(at! - 10) <= 3]).toEqual([true, true]);
  // Sections 0 to 4 stand at z from -10 to -6, clear of the calcium.
  expect(measure(vessel, 'plaque', 0, 4)).toMatchObject({ label: 'без кальция', at: undefined });
});

test.each([
  ['an aorta', 34, () => 40],
  ['an aneurysm', 56, () => 40],
  ['an aorta beside the lung', 22, (x: number, y: number) => (x > -5 && Math.hypot(x, y) > 13 ? -850 : 40)],
  ['an aorta that touches a chamber', 30, (x: number, y: number) => (x > 0 && Math.abs(y) < 5 ? 400 : 40)],
])('%s is outlined, also from a line beside its middle', (_name, diameter, around) => {
  // The share from `within` blends the contrast of 400 into whatever surrounds the vessel, so the
  // lung and the chamber change only the outside.
  const field = (x: number, y: number) => around(x, y) + (400 - around(x, y)) * within(Math.hypot(x, y), diameter / 2);
  const volume = volumeOf([120, 120, 4], 0.5, field);
  const { dmin, dmax } = outlineLumen(volume, { c: [2, -3, 0], u: [1, 0, 0], v: [0, 1, 0] }, true, 400)!;
  // Both diameters are compared, because a contour that leaks into the chamber or stops short on
  // one side would spoil one of them while the other could still fit.
  expect([dmin, dmax]).toEqual([expect.closeTo(diameter, 0), expect.closeTo(diameter, 0)]);
});

test('a wide vessel that is clotted has no lumen', () => {
  // The middle reaches only 170 where a contrast level of 400 is expected.
  const volume = volumeOf([80, 80, 4], 0.5, (x, y) => 40 + 130 * within(Math.hypot(x, y), 15));
  expect(outlineLumen(volume, { c: [0, 0, 0], u: [1, 0, 0], v: [0, 1, 0] }, true, 400)).toBeNull();
});

describe('the lumen job', () => {
  const volume = volumeOf([36, 36, 70], 0.5, narrowedTube());
  // Section 30 is the one on the screen, so a job works outwards from there.
  const start = (points: PatientPoint[], before: LumenJob | typeof NOTHING = NOTHING, bridges: PatientPoint[][] = []) =>
    new LumenJob(volume, true, framesOf(lineThrough(points), bridges as never), before, 30);

  test('gives a section out of turn the contour it would get in its turn, and none on a bridge', () => {
    const [hurried, steady] = [start(onZ(-30, 30)), start(onZ(-30, 30), NOTHING, [onZ(10, 20)])];
    // This must first measure the brightness of all sections within reach of section 2, or its
    // contrast level would differ from the one it gets in turn. The bridge of the other job is
    // farther away than that reach and cannot influence the comparison.
    hurried.outlineNow(2);
    expect(hurried.Q.flatMap((lumen, s) => (lumen ? s : []))).toEqual([2]);
    // A limit of 0 still completes at least one section per call, so the loop ends.
    while (!steady.done) steady.turn(0);
    expect(hurried.Q[2]).toEqual(steady.Q[2]);
    // The bridge covers sections 40 to 50, and its reach of 1.5 mm takes one more at each end: 39
    // to 51, thirteen in all.
    expect(steady.Q.flatMap((lumen, s) => (lumen ? [] : s))).toEqual(Array.from({ length: 13 }, (_, i) => 39 + i));
  });

  test('keeps the contours that stand where they stood', () => {
    const before = start(onZ(-30, 20));
    before.turn();
    // The new line begins 2 mm earlier, so each old section is found two places further on, the
    // farthest shift that is tried. Of 63 sections 51 are kept; 0, 1 and the last ten are new.
    const longer = start(onZ(-32, 30), before);
    expect([longer.all, longer.fresh]).toEqual([12, false]);
    // The very same object, so a correction by hand stays with it.
    expect(longer.Q[2]).toBe(before.Q[0]);
    // A line shifted 1 mm sideways has moved beyond the tolerance everywhere and keeps nothing.
    expect(
      start(
        [
          [1, 0, -30],
          [1, 0, 20],
        ],
        before,
      ).fresh,
    ).toBe(true);
  });

  test('a line is told from one with the same ends', () => {
    const bent = (x: number) =>
      lineThrough([
        [0, 0, 0],
        [x, 0, 350],
        [0, 0, 700],
      ]);
    // Both lines have the same ends, and only the bend differs by a millimetre. Comparing each
    // section's centre reveals it.
    expect([2, 3].map((x) => runsThrough(bent(x), framesOf(bent(2), [])))).toEqual([true, false]);
  });
});

describe('a contour', () => {
  const round = () => made(2, () => 8).Q[0]!;
  // The centre of section 0 is the origin, so a point in its plane needs no offset.
  const at = ({ u, v }: Lumen, degrees: number, mm: number) =>
    u.map((_, i) => mm * (u[i]! * Math.cos(degrees / 57.2958) + v[i]! * Math.sin(degrees / 57.2958))) as PatientPoint;
  const movedRays = ({ R }: Lumen) => [...R.keys()].filter((k) => Math.abs(R[k]! - 4) > 1e-4);

  test('follows the mouse from where it was grabbed, across ray 0, and never to the opposite wall', () => {
    const lumen = round();
    // The contour is grabbed 0.5 mm outside its radius of 4. That gap is kept throughout the drag,
    // so a move to the same place changes nothing, and 6.5 mm on the mouse means a radius of 6.
    const stroke = new ContourStroke(lumen, at(lumen, -10, 4.5));
    stroke.moveTo(at(lumen, -10, 4.5));
    expect(movedRays(lumen)).toEqual([]);
    stroke.moveTo(at(lumen, 10, 6.5));
    // The first move comes nearer to the centre than 0.5 mm. The second jumps half a turn, 36 rays
    // where 18 are allowed. Neither may alter the contour.
    expect([stroke.moveTo(at(lumen, 10, 0.2)), stroke.moveTo(at(lumen, 190, 3))]).toEqual([false, false]);
    // The drag goes from ray 70 to ray 2 in four steps, over 71, 0, 1 and 2. The brush moves two
    // rays to each side, so the changed ones reach from 69 to 4.
    expect(movedRays(lumen)).toEqual([0, 1, 2, 3, 4, 69, 70, 71]);
    // The dragged ray of 6 mm and the untouched 4 mm opposite it make 10.
    expect(lumen).toMatchObject({ edited: true, dmax: expect.closeTo(10, 3) });
    // The stroke changes the radii in place, so undoing works only because it copied them at the
    // start.
    stroke.undo();
    expect(lumen).toEqual({ ...round(), edited: false });
  });

  test('comes back where it was drawn, however the view is turned, and not onto another level', () => {
    const lumen = round();
    new ContourStroke(lumen, at(lumen, 0, 4)).moveTo(at(lumen, 0, 6));
    // With the axes swapped, the same radii would draw another shape. The contours agree only
    // because an edit stores its plane along with its radii.
    const turned = { ...round(), u: lumen.v, v: lumen.u };
    const elsewhere = made(9, () => 8).Q[5]!;
    // Each edit is addressed to section 0, and the second lumen stands there too, but 5 mm out of
    // the stored plane, so it stays as it was.
    for (const one of [turned, elsewhere]) applyEdits([one], editsOf([lumen]));
    expect([turned.contour, elsewhere.edited]).toEqual([lumen.contour, undefined]);
  });
});

test('lines are bridged, extended at the nearer end and shortened', () => {
  const points = onZ(0, 4, 8, 12, 16);
  const end = nearerEnd(points, [0, 0, -10]);
  // `extended` recognises the end by identity, so it must be given the very point that `nearerEnd`
  // returned. Ten millimetres make 2.5 steps of 4, rounded to three of 3.33.
  expect(extended(points, end, straightPath(end, [0, 0, -10])).map(([, , z]) => Math.round(z))).toEqual([
    -10, -7, -3, 0, 4, 8, 12, 16,
  ]);
  // The points nearest to the new ends, 0 and 12, are replaced by them, and those between stay.
  expect(shortened(points, [0, 0, 1], [0, 0, 13])).toEqual(onZ(1, 4, 8, 13));
  expect(tubeAround(onZ(0, 2), [])).toEqual(onZ(0, 1, 2).map((p) => ({ p, r: 10.3 })));
});

describe('a comparison', () => {
  const one = (kind: 'stenosis' | 'aneurysm' | 'angle', value?: number, mm?: number) => {
    return { kind, value, mm, unit: kind === 'aneurysm' ? 'мм' : '%', a: 0, b: 1, key: '', label: '', line: '' };
  };

  test.each([
    ['20220131', 'было 45,0 мм, стало 50,0 мм (+5,0, +2,5 мм в год)'],
    ['20240110', 'было 45,0 мм, стало 50,0 мм (+5,0)'],
    ['20260131', 'здесь 50,0 мм, позже 45,0 мм (-5,0, -2,5 мм в год)'],
    ['', 'там 45,0 мм, здесь 50,0 мм (+5,0)'],
    ['20240131', 'там 45,0 мм, здесь 50,0 мм (+5,0)'],
  ])('with a study of %j sets each measure beside its like, in the order of time', (date, course) => {
    // The exact difference is 5.08 and would be shown as 5.1. The expected 5,0 is the difference
    // of the rounded 50,0 and 45,0. The angle has no value and gives no row.
    const now = [one('stenosis', 40), one('angle'), one('aneurysm', 50.04)];
    const before = [one('aneurysm', 44.96), one('stenosis', 45), one('angle')];
    const vessels = ['Аорта', 'ВБА'].map((name) => ({ name, sameAs: name, measures: now }));
    // The second vessel has no namesake in the other study, so two rows remain, in the order of
    // the present measures. The study of 10 January is only 21 days older, too near for a yearly
    // rate.
    const rows = compareRows(vessels, '20240131', { meta: { date }, vessels: [{ name: 'Аорта', measures: before }] });
    expect([rows.length, rows[1]]).toEqual([2, `Аорта · Аневризма: ${course}`]);
  });

  type Marks = [value: number, mm?: number][];

  // Sorted by distance, 20 goes with 50 and 80 with 112. The shifts of -30 and -32 differ by 2 mm,
  // within the 15 allowed, and the rows still follow the order of marking. With 150 instead of 112
  // they differ by 40, and nothing is paired.
  test.each<[string, Marks, Marks, string[]]>([
    [
      'marked in another order',
      [
        [70, 80],
        [40, 20],
      ],
      [
        [35, 50],
        [60, 112],
      ],
      ['60 %, стало 70 %', '35 %, стало 40 %'],
    ],
    [
      'of which one is new',
      [
        [70, 80],
        [40, 20],
      ],
      [[35, 50]],
      ['измерений здесь 2, там 1, места не сопоставлены'],
    ],
    [
      'at other distances',
      [
        [70, 80],
        [40, 20],
      ],
      [
        [35, 50],
        [60, 150],
      ],
      ['места не сопоставлены'],
    ],
    [
      'from files without places',
      [
        [70, 80],
        [40, 20],
      ],
      [[35], [60]],
      ['места не сопоставлены'],
    ],
  ])('pairs several stenoses of one vessel by their places: %s', (_, here, there, expected) => {
    const made = (marks: Marks) => marks.map(([value, mm]) => one('stenosis', value, mm));
    const vessels = [{ name: 'ВСА', sameAs: 'ВСА', measures: made(here) }];
    const rows = compareRows(vessels, '20240131', {
      meta: { date: '20220131' },
      vessels: [{ name: 'ВСА', measures: made(there) }],
    });
    expect(rows).toEqual(expected.map((text) => expect.stringContaining(text)));
  });

  // A number given by the program says nothing about which vessel it is, so an equal name is not
  // enough. A stored `sameAs` overrides this, and it also decides when the names differ.
  test.each([
    ['Сосуд 1', {}, false],
    ['Vessel 12', {}, false],
    ['Сосуд 1', { sameAs: 'Сосуд 1' }, true],
    ['Сосуд 2', { sameAs: 'Сосуд 1' }, true],
    ['Аорта', {}, true],
  ])('of %j with %j in its file takes place: %s', (name, more, compared) => {
    const there = {
      meta: {},
      vessels: ['Аорта', 'Сосуд 1', 'Vessel 12'].map((n) => ({ name: n, measures: [one('stenosis', 50)] })),
    };
    const vessel = { name, sameAs: sameAsOf({ name, ...more }), measures: [one('stenosis', 40)] };
    expect(compareRows([vessel], '', there)).toHaveLength(Number(compared));
    // Two present vessels that claim the same counterpart are both left out, since nobody can tell
    // which is meant.
    expect(compareRows([vessel, { ...vessel }], '', there)).toEqual([]);
  });
});

test('measures keep their places on a changed line, and go with their part of it', () => {
  // The long line begins 15 mm earlier, so section s of the short one is section s + 15 of the
  // long one.
  const [short, long] = [lineThrough(onZ(0, 40)), lineThrough(onZ(-15, 0, 40))];
  const one = { kind: 'stenosis', a: 5, b: 30, at: 10, first: 30, key: 'k', label: '', line: '' } as const;
  expect(carriedMeasure(one, carrier(short, long))).toEqual({ ...one, a: 20, b: 45, at: 25, first: 45, key: '' });
  // Section 5 of the long line lies 10 mm before the start of the short one, beyond the 2 mm
  // allowed. One lost level discards the whole measure, while stent points are dropped singly.
  expect(carriedMeasure(one, carrier(long, short))).toBeNull();
  expect(carriedPoints({ renal: 5, bif: 20 }, carrier(long, short))).toEqual({ bif: 5 });

  const points = onZ(0, 20, 40);
  // The cut from 7 to 10 keeps none of the old points. It still counts as the same vessel because
  // both its ends lie on the samples of the line before.
  const cut = (from: number, to: number) => shortened(points, pointOf(short, from), pointOf(short, to));
  const isKept = (left: PatientPoint[]) => isSameVessel(left, points, short);
  expect([cut(5, 30), cut(7, 10), onZ(50, 90)].map(isKept)).toEqual([true, true, false]);
});

// A name without an ID identifies nobody, and an anonymous name cancels the ID. An ID alone is
// enough.
test.each([
  ['', '', ''],
  ['', 'Иванов', ''],
  ['7', 'ANONYMOUS', ''],
  ['7', '', '7|'],
])('the patient with ID %j and name %j has the key %j', (patientId, patientName, key) => {
  expect(patientKey({ patientId, patientName })).toBe(key);
});
