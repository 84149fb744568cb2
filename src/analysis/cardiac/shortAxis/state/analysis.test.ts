/*
 * Checks the numbers and doubts drawn from a short-axis heart analysis: ventricular volumes from
 * cine series, scar from late enhancement, and the placing of slices and long axes. A made study
 * is grouped, a candidate series is picked from it, createAnalysis turns that into an analysis
 * without contours, and restoreFrom lays a stored record over it. The tests then alter the record
 * or the analysis and compare results, warnings and the Russian report lines. The stored record
 * outlines phases 0 and 9. Slices count from 0 in the code and from 1 in the report texts.
 */
import { beforeAll, describe, expect, test } from 'vitest';
import {
  DIASTOLE,
  heartCine,
  heartLabel,
  heartRecord,
  heartStudy,
  labelVolume,
  lateEnhancement,
  SYSTOLE,
} from '../../../../../test/studies/heart.ts';
import { readStudy } from '../../../../../test/studies/images.ts';
import type { SeriesDescription } from '../../../../../test/studies/study.ts';
import type { StudyRecord } from '../../../../base/records/series.ts';
import { groupImages } from '../../../../dicom/grouping/groupImages.ts';
import { cineCandidates, lgeCandidates } from '../../series/shortAxisSeries.ts';
import type { Point } from '../../shared/view.ts';
import { gridToPatient } from '../core/gridSpace.ts';
import { putSlice, sliceOf } from '../core/labels.ts';
import { carryContours } from '../enhancement/carryContours.ts';
import { lgeFinds, lgeLines } from '../enhancement/lgeLines.ts';
import { lgeResult, lgeSegments } from '../enhancement/lgeResults.ts';
import type { LgeSettings } from '../enhancement/settings.ts';
import { longAxisStacks } from '../panes/longAxisStacks.ts';
import { cutAt } from '../panes/paneGeometry.ts';
import {
  type Analysis,
  apexDirection,
  areaOf,
  createAnalysis,
  firstImage,
  imageAt,
  levelOf,
  marksAt,
  upTo,
} from './analysis.ts';
import { doubtfulSlices, peakRates, results, warnings } from './functionResults.ts';
import { functionLines } from './reportLines.ts';
import { recordOf, restoreFrom } from './savedRecord.ts';
import { wallMaps } from './wallMaps.ts';

const studyWith = async (...series: SeriesDescription[]) => groupImages(await readStudy(heartStudy(...series)))[0]!;
let study: StudyRecord;
const stored = heartRecord();
// Read at the top level and not inside the first group, because the late enhancement tests take
// their contours from outlined too.
beforeAll(async () => {
  study = await studyWith(heartCine({ phantom: 0 }));
});

/** Its axial slices rise towards the head, so the last one is the base. */
function outlined(changes: object = {}): Analysis {
  const a = createAnalysis(cineCandidates([study])[0]!);
  // putSlice writes into a volume in place, so the volumes of the shared record are copied for
  // each analysis. The changes are spread last: labels passed in them replace these copies and
  // come in as they are.
  restoreFrom(a, { ...stored, labels: stored.labels.map((labels) => labels?.slice() ?? null), ...changes });
  return a;
}
/**
 * Keeps the right cavity (1) and the left one (3) and clears the wall (2), which makes a diastolic
 * slice without muscle.
 */
const withoutWall = labelVolume(1, (x, y) => [0, 1, 0, 3][heartLabel(DIASTOLE, x, y)]!);

describe('function', () => {
  // Eight equal slices of 12.5 ml make 100 ml. Slice z lies at level 35 - 10z, growing towards the
  // apex, so a base at -20 drops slices 6 (-25) and 7 (-35): 6 × 12.5 = 75. The basal rule and the
  // bounds act on the left ventricle alone, whereas the doctor's false takes the right one away
  // too. In the last case the rule and the base at -30 both drop slice 7, and the doctor's true
  // brings it back.
  test.each([
    ['as outlined', {}, 100, 100],
    ['without a slice that the doctor left out', { over: { 0: [[2, false]] } }, 87.5, 87.5],
    ['without a slice above the valve', { auto: { 0: [7] } }, 87.5, 100],
    ['below the base line', { bounds: { 0: { base: -20, apex: 40 } } }, 75, 100],
    [
      'with the doctor’s word over both',
      { auto: { 0: [7] }, bounds: { 0: { base: -30, apex: 40 } }, over: { 0: [[7, true]] } },
      100,
      100,
    ],
  ])('diastolic volumes %s', (_name, changes, edv, rvedv) => {
    // The changes touch phase 0 alone, so the systolic volume stays at 40 throughout.
    expect(results(outlined(changes))).toMatchObject({ edv, rvedv, esv: 40 });
  });

  // Phase 0 holds 100 ml and phase 9 holds 40, so the first lock would eject 40 - 100 and the
  // second 100 - 100. Neither may come out as a number.
  test.each([
    ['the wrong way round', { ed: 9, es: 0, rved: 9, rves: 0 }, 'КСО не меньше КДО'],
    ['on one phase', { ed: 0, es: 0, rved: 0, rves: 0 }, 'пришлись на одну фазу'],
  ])('phases assigned %s eject nothing, and the report says why', (_name, lock, reason) => {
    const a = outlined({ lock });
    expect(results(a)).toMatchObject({ sv: Number.NaN, ef: Number.NaN, rvsv: Number.NaN, rvef: Number.NaN });
    expect(functionLines(a, results(a)!).join()).toContain(reason);
  });

  test('a lock holds against the volumes, unless it names a phase without contours', () => {
    // Phase 9 stays the diastole with its 40 ml, although phase 0 is larger.
    expect(results(outlined({ lock: { ed: 9, es: 0, rved: 0, rves: 9 } }))).toMatchObject({ ed: 9, edv: 40 });
    // Phase 5 has no contours, so the whole lock is dropped on restoring, not just its systole,
    // and systole is found in phase 9 again.
    const a = outlined({ lock: { ed: 0, es: 5, rved: 0, rves: 9 } });
    expect([a.lock, results(a)!.es]).toEqual([null, 9]);
  });

  test('a right cavity that loses a part from one phase to the next is doubtful', () => {
    const whole = stored.labels[0]!;
    // Fills the empty phases, diastolic before 9 and systolic after it, because a loss between
    // neighbouring phases can be seen only where both are outlined. The same volume is passed for
    // many phases, so it must not be written to directly.
    const a = outlined({ labels: stored.labels.map((labels, t) => labels ?? (t < 9 ? whole : stored.labels[9]!)) });
    const told = () => [warnings(a, results(a)!).join(), functionLines(a, results(a)!).join()];
    expect(told().join()).not.toContain('сомнительны');
    const slice = sliceOf(whole, 3);
    // Clears the right cavity in odd cells, which takes about half of its area; the wall and the
    // left cavity stay.
    const half = slice.map((label, cell) => (label === 1 && cell % 2 ? 0 : label));
    // Each call starts from the whole volume again, so the second change does not keep the emptied
    // slice 7 of the first.
    function changeSlice(z: number, changed: typeof slice) {
      for (const t of [4, 5]) {
        a.labels[t] = whole.slice();
        putSlice(a.labels[t], z, changed);
      }
    }
    // The base has moved past the last slice.
    changeSlice(7, new Uint8Array(slice.length));
    expect(told().join()).not.toContain('сомнительны');
    // Slice 3 lies in the middle of the stack, where a moving base cannot explain the loss as it
    // does in slice 7.
    changeSlice(3, half);
    for (const text of told()) expect(text).toContain('ФВ ПЖ сомнительны');
    expect(doubtfulSlices(a, results(a)!)).toContain(3);
  });

  // The functions relabel the contours of all phases: the right cavity becomes left cavity,
  // nothing changes, or the left cavity becomes wall in odd phases.
  test.each([
    ['hold the right ventricle', (label: number) => (label === 1 ? 3 : label), 'правый желудочек почти не'],
    // The made heart's wall is as thin in systole as in diastole.
    ['lose muscle in systole', (label: number) => label, 'миокарда ЛЖ'],
    [
      'change from phase to phase',
      (label: number, t: number) => (t % 2 && label === 3 ? 2 : label),
      'скачет от фазы к фазе',
    ],
  ])(
    'automatic contours that %s give no ejection fraction, and after a correction one that is told as doubtful',
    (_name, change, reason) => {
      const labels = heartRecord({ everyPhase: true }).labels.map((phase, t) =>
        phase!.map((label) => change(label, t)),
      );
      const a = outlined({ labels, lock: null, draft: true });
      const told = () => functionLines(a, results(a)!).join();
      expect(results(a)!.ef).toBeNaN();
      expect(told()).toContain(reason);
      a.untouched = false;
      expect(told()).toContain(reason);
      // After a correction there are two valid outcomes: a number that is called doubtful, or
      // still NaN without that sentence. The check ties the sentence to the number, whichever
      // outcome the case has.
      expect(told().includes('Фракция выброса сомнительна')).toBe(!Number.isNaN(results(a)!.ef));
      // Nobody draws every wall by hand.
      a.draft = false;
      expect(told()).not.toContain(reason);
    },
  );

  test('automatic contours that hold the atrium in systole give no ejection fraction', () => {
    // In systole the basal slice gets a cavity of 35 × 50 mm, 17.5 ml instead of 5. With the other
    // seven that makes 7 × 5 + 17.5 = 52.5 ml, hence 47.5% of 100 ml, which is withheld while the
    // contours are untouched.
    const atrium = { ...SYSTOLE, lv: [50, 30, 35, 50] } as typeof SYSTOLE;
    const systole = labelVolume(8, (x, y, z) => heartLabel(z === 7 ? atrium : SYSTOLE, x, y));
    const a = outlined({ labels: stored.labels.with(9, systole), untouched: true });
    expect(results(a)!.ef).toBeNaN();
    expect(functionLines(a, results(a)!).join()).toContain('начинается на разных уровнях');
    a.untouched = false;
    expect(results(a)!.ef).toBeCloseTo(47.5);
  });

  // Both shapes still give a positive ejection fraction: 6 × 11.25 = 67.5 ml leaves 32.5%, and 7 ×
  // 6 + 8 = 50 ml leaves 50%. The doubt is therefore a warning beside a number, not a refusal.
  test.each([
    [
      'lacks in systole',
      // Six slices that hardly contract.
      (x: number, y: number, z: number) =>
        z < 6 ? heartLabel({ lv: [60, 30, 25, 45], rv: SYSTOLE.rv, wall: 8 }, x, y) : 0,
      'который в систоле не считается',
    ],
    [
      'holds in systole too',
      (x: number, y: number, z: number) =>
        heartLabel({ lv: [60, 30, z === 7 ? 20 : 25, z === 7 ? 40 : 24], rv: SYSTOLE.rv, wall: 8 }, x, y),
      'который считается и в систоле',
    ],
  ])(
    'an ejection fraction that hangs on a slice at the base, which it %s, is doubtful until the doctor has judged it',
    (_name, label, reason) => {
      const told = (changes: object) => {
        const a = outlined({ labels: stored.labels.with(9, labelVolume(8, label)), draft: true, ...changes });
        expect(results(a)!.ef).toBeGreaterThan(0);
        return warnings(a, results(a)!).some((text) => text.includes(reason));
      };
      // A correction elsewhere, which clears untouched, does not settle the doubt. The doctor's
      // word on slice 7 of phase 9 does, even though it leaves the slice out.
      expect([told({}), told({ untouched: false }), told({ over: { 9: [[7, false]] } })]).toEqual([true, true, false]);
    },
  );

  test('an automatic right ventricle that ejects much less than the left one is doubtful', () => {
    // A right cavity of 25 × 45 mm on eight slices holds about 90 ml in systole, so it ejects
    // about 10% while the left ventricle ejects 60%.
    const still = labelVolume(8, (x, y) => heartLabel({ lv: SYSTOLE.lv, rv: [25, 30, 25, 45], wall: 7 }, x, y));
    const told = (untouched: boolean) => {
      const a = outlined({ labels: stored.labels.with(9, still), untouched });
      return warnings(a, results(a)!).some((text) => text.includes('больше чем вдвое'));
    };
    expect([told(true), told(false)]).toEqual([true, false]);
  });

  test('one phase has no ejection fraction, and a threshold hides the reference', () => {
    // One frame in thresh is enough to turn the reference to null, since papillary muscles moved
    // into the wall change what the volumes hold. The volume of the remaining phase still stands.
    const a = outlined({ labels: stored.labels.with(9, null), thresh: ['0|1'] });
    expect(results(a)).toMatchObject({ edv: 100, ef: Number.NaN, co: Number.NaN, ref: null });
    expect(warnings(a, results(a)!)).toEqual([expect.stringContaining('Обведена одна фаза')]);
  });

  test('systole is sought among phases that count like slices, and without one there is no ejection fraction', () => {
    const every = heartRecord({ everyPhase: true });
    // Keeps four of every eight neighbouring cells, so phase 3 holds 20 ml, less than phase 9. The
    // search still passes it over, which gives (100 - 40) / 100 = 60%. When a lock names it, its
    // 20 ml are shown, but no ejection fraction is made from them.
    const upTo4 = (labels: Uint8Array) => labels.map((label, i) => (i % 8 < 4 ? label : 0));
    const broken = { ...every, labels: every.labels.with(3, upTo4(stored.labels[9]!)), lock: null };
    expect(results(outlined(broken))).toMatchObject({ es: 9, esv: 40, ef: 60 });
    const a = outlined({ ...broken, lock: { ...stored.lock!, es: 3 } });
    expect(results(a)).toMatchObject({ esv: 20, sv: Number.NaN, ef: Number.NaN });
    expect(warnings(a, results(a)!).at(-1)).toContain('Фракция выброса не посчитана');
    expect(functionLines(a, results(a)!)[3]).toContain('Фракция выброса не посчитана');
  });

  // The untouched flag decides the wording, not draft: a draft that the doctor has corrected
  // counts as checked. A record that sets draft without untouched is restored as untouched.
  test.each([
    [{ untouched: true }, 'черновик: автоматические контуры врачом не проверены'],
    [{ draft: true }, 'черновик: автоматические контуры врачом не проверены'],
    [{ draft: true, untouched: false }, 'по контурам, проверенным врачом'],
    [{}, 'по контурам, проверенным врачом'],
  ])('the report of %j says what was measured', (changes, basis) => {
    const a = outlined(changes);
    expect(functionLines(a, results(a)!)[0]).toContain(basis);
  });

  test('peak rates need every phase', () => {
    const [some, all] = [outlined(), outlined(heartRecord({ everyPhase: true }))];
    expect([some, all].map((a) => peakRates(a, results(a)!))).toEqual([null, { per: 1000, pfr: 1000 }]);
  });

  test('the two basal slices are flagged, and one that does not contract', () => {
    // Slice 2 keeps its diastolic shape while the others shrink. The muscle rectangle fills only
    // cells that heartLabel left at 0, so it never covers a cavity. Slices 6 and 7 do contract and
    // are expected in the list for their place at the base.
    const a = outlined({
      labels: stored.labels.with(
        9,
        labelVolume(8, (x, y, z) =>
          z === 2
            ? heartLabel(DIASTOLE, x, y)
            : heartLabel({ lv: [60, 35, 15, 40], rv: DIASTOLE.rv }, x, y) ||
              (x > 70 && x < 90 && y > 30 && y < 80 ? 2 : 0),
        ),
      ),
    });
    expect([...doubtfulSlices(a, results(a)!)].sort()).toEqual([2, 6, 7]);
  });

  test('a reopened analysis has the numbers that it was closed with', () => {
    const a = outlined({ over: { 9: [[1, false]] }, patient: { hr: '61.5', sex: 'F' } });
    // Writing the slice does not run the basal rule, so this cavity without a wall still counts.
    // The saved auto carries that state over. Without auto the rule is applied on restoring and
    // slice 3 goes: 100 - 12.5 = 87.5.
    putSlice(a.labels[0]!, 3, withoutWall);
    expect(JSON.stringify(results(outlined(recordOf(a))))).toBe(JSON.stringify(results(a)));
    expect(results(outlined({ ...recordOf(a), auto: undefined }))!.edv).toBe(87.5);
  });

  // The title shows the index of the case, as the third would print a whole array. The cases are a
  // wrong slice count, a corner that is no number and a volume of the wrong length.
  test.each([{ nz: 7 }, { cx0: 'left' }, { labels: stored.labels.with(0, new Uint8Array(5)) }])(
    'a record that does not fit is told (%#)',
    (changes) => expect(restoreFrom(outlined(), { ...stored, ...changes }).failed).toBe(true),
  );

  test('the basal ring thickens only once the base is marked in both phases', () => {
    const maps = (a: Analysis) => wallMaps(a, results(a)!, 120)!;
    const unmarked = maps(outlined());
    // Index 1 lies in the basal ring and index 7 in the middle one. Unmarked, the basal ring has a
    // thickness in diastole but NaN in systole, while the middle ring has both.
    expect([unmarked.thickD[1], unmarked.thickS[1], unmarked.thickS[7]]).toEqual([
      expect.closeTo(5, 0),
      Number.NaN,
      expect.closeTo(5, 0),
    ]);
    // The shift is the way of the base line between the phases: -28 - (-40) = 12 mm towards the
    // apex.
    const marked = maps(
      outlined({ bounds: { 0: { base: -40, apex: 40, baseSet: true }, 9: { base: -28, apex: 40, baseSet: true } } }),
    );
    expect([marked.shift, marked.thickS[1], marked.motion[1]! > 5]).toEqual([12, expect.closeTo(5, 0), true]);
  });
});

describe('late enhancement', () => {
  // The prepare callback runs before carryContours, so a test can place drawings while the
  // analysis still has its first crop. The measure function writes its settings into a.lge, where
  // they stay, so a later call names only what it changes.
  async function carried(more: SeriesDescription = {}, prepare = (_a: Analysis) => {}) {
    const a = createAnalysis(lgeCandidates([await studyWith(lateEnhancement(more))])[0]!);
    prepare(a);
    const transfer = carryContours(outlined(), a);
    const measure = (settings: Partial<LgeSettings>) => {
      Object.assign(a.lge!, settings);
      return lgeResult(
        a,
        a.stacks[0]!.images.map(({ pixels }) => pixels),
      )!;
    };
    return { a, transfer, measure };
  }
  /** The healthy wall alternates around 200; `scar` gives the signal of the pixels that differ. */
  const wall = (scar: (x: number, y: number) => number): SeriesDescription => ({
    // A scar value of 0 means healthy, because || then falls through to 190 or 210, with a mean of
    // 200 and an SD of 10.
    phantom: ({ col, row }) => scar(col, row) || 190 + 20 * ((col + row) % 2),
  });
  // 17 rows across a wall 5 cells thick are 85 cells, a tenth of the 850 that the wall has in a
  // slice.
  const freeWall = (x: number, y: number) => x >= 85 && y >= 46 && y < 63;

  // For the healthy wall, 5 SD puts the threshold at 250, under the scar's 260, and 8 SD puts it
  // at 280, above it. Half of 900 is 450, which healthy muscle does not reach. The last three
  // cases have no usable maximum: they must give no scar and name the reason.
  test.each<[string, SeriesDescription, Partial<LgeSettings>, number, string?]>([
    ['5 SD', wall((x, y) => (freeWall(x, y) ? 260 : 0)), {}, 10],
    ['8 SD', wall((x, y) => (freeWall(x, y) ? 260 : 0)), { n: 8 }, 0],
    ['5 SD of a wall without noise', { phantom: ({ col, row }) => (freeWall(col, row) ? 60 : 0) }, {}, 10],
    ['half the maximum', wall((x, y) => (freeWall(x, y) ? 900 : 0)), { method: 'fwhm' }, 10],
    ['half of a low maximum', wall((x, y) => (freeWall(x, y) ? 400 : 0)), { method: 'fwhm' }, 0, 'weak'],
    ['half of a bright rim', wall((x, y) => (freeWall(x, y) && x > 87 ? 900 : 0)), { method: 'fwhm' }, 0, 'edge'],
    ['half of nothing', wall(() => 0), { method: 'fwhm' }, 0, 'none'],
  ])('by %s', async (_name, series, settings, share, refusal) => {
    const { scarPct, refusal: told } = (await carried(series)).measure(settings);
    expect([scarPct, told]).toEqual([expect.closeTo(share), refusal]);
  });

  test('an excluded artefact is no scar, and a dark core is one only under a threshold', async () => {
    const { a, measure } = await carried();
    // biome-ignore format: one list
    const rows = (top: number, bottom: number) => [[[85, top], [90, top], [90, bottom], [85, bottom]].map(([x, y]): Point => [x! - a.crop[0], y! - a.crop[1]])];
    // Drawings are stored relative to the crop, hence the subtraction in rows. The excluded strip
    // covers 5 × 4 = 20 cells and the dark core 5 × 10 = 50.
    const drawn = { exclude: { 0: rows(46, 50) }, mvo: { 0: rows(60, 70) } };
    expect(measure({ method: 'manual', manual: 300, ...drawn }).per[0]).toMatchObject({
      scar: 65,
      mvo: 35,
      excluded: 20,
      mvoLost: 0,
    });
    // The method and both drawings remain from the call before; only the threshold is taken away.
    // All 50 cells of the drawn core are then reported as lost.
    expect(measure({ manual: null }).per[0]).toMatchObject({ scar: 0, mvo: 0, mvoLost: 50 });
  });

  test('a wall without a threshold is not reported as free of scar', async () => {
    const { a, measure } = await carried(wall((x, y) => (freeWall(x, y) ? 260 : 0)));
    const untyped = lgeLines(a, measure({ method: 'manual', manual: null })).join(' ');
    expect(untyped).toContain('не определена: порог не задан');
    expect(untyped).not.toMatch(/0,0 г|усиление не найдено/);
    // The region lies off the wall and gives slice 2 no threshold; the report calls it slice 3.
    const offTheWall = measure({ method: 'nsd', roi: { 2: { x: 5, y: 5, r: 2 } } });
    expect(lgeLines(a, offTheWall)[1]).toContain('На срезах 3 порог не задан');
  });

  test('what was not outlined is named, and is not taken for free of scar', async () => {
    // The scar fills a tenth of the wall in slices 3 and 4 alone, so over eight equal slices it
    // makes 2 × 10 / 8 = 2.5%.
    const { a, measure } = await carried({
      phantom: ({ col, row, slice }) => (slice > 2 && slice < 5 && freeWall(col, row) ? 400 : 200),
    });
    // Emptied slices stay empty for the following calls: after 3 and 4, the last call leaves slice
    // 7 as the one outlined.
    const without = (...slices: number[]) => {
      for (const z of slices) putSlice(a.labels[0]!, z, new Uint8Array(192 * 192));
      const result = measure({ method: 'manual', manual: 300 });
      return [lgeLines(a, result).join(' '), ...lgeFinds(a, result).map(({ says }) => says)].join(' ');
    };
    expect(without()).toContain('2,5% массы миокарда ЛЖ. ');
    const [lines, finds] = [without(3, 4), 'Отсроченное накопление под вопросом'];
    for (const told of ['0,0% массы миокарда ЛЖ на обведённых срезах (6 из 8)', 'Не обведены срезы 4, 5', finds])
      expect(lines).toContain(told);
    expect(without(0, 1, 2, 5, 6)).toContain('на обведённых срезах (1 из 8)');
  });

  test('a scar in the front wall lies in the anterior segments, however the image is turned', async () => {
    // The scar is set in patient coordinates, where y grows towards the back, so it stays in front
    // while the planes swap or reverse the image axes. Segments 1, 7 and 13 are the anterior ones
    // of the basal, middle and apical rings.
    const phantom: SeriesDescription['phantom'] = ({ x, y }) => (y < -26 && Math.abs(x - 16.5) < 8 ? 400 : 200);
    // biome-ignore format: one list
    for (const plane of ['axial', [[0, 1, 0], [1, 0, 0]], [[-1, 0, 0], [0, -1, 0]]] as SeriesDescription['plane'][]) {
      const { a, measure } = await carried({ phantom, plane });
      const result = measure({ method: 'manual', manual: 300 });
      expect(lgeSegments(a, result)!.area.flatMap((share, segment) => (share > 0 ? segment : []))).toEqual([1, 7, 13]);
      expect(lgeLines(a, result)[3]).toMatch(/^Сегменты AHA с усилением: 1 \(\d+% площади, трансмуральность 51–75%\); 7 /);
    }
  });

  test('carried contours and earlier drawings keep their places in the patient', async () => {
    // biome-ignore format: two points
    const dots: [Point, Point] = [[90, 80], [90, 110]];
    let before: unknown;
    // The place has to be taken inside this callback: the points are relative to the crop, and
    // carrying the contours may move it.
    const { a, transfer } = await carried({ spacing: 1.5, centre: [7, -4, 15.9] }, (fresh) => {
      fresh.ins['0|0'] = dots;
      fresh.lge!.roi[0] = { x: 90, y: 80, r: 4 };
      before = gridToPatient(firstImage(fresh), fresh.crop, dots[0]);
    });
    const place = (point: Point) => gridToPatient(firstImage(a), a.crop, point);
    // Enhancement slices lie at -19.1, -9.1 and so on up to 50.9 mm, cine slices from -35 to 35.
    // Slice 6 at 40.9 is 5.9 mm from the last cine slice and still takes its contours; slice 7 is
    // 15.9 mm away and stays empty.
    expect(transfer).toMatchObject({ phase: 0, missing: [7], farthest: expect.closeTo(5.9) });
    // The area stays 1250 although the pixels are 1.5 mm wide, since the grid is in millimetres.
    expect(upTo(8).map((z) => areaOf(a, 0, z, 'lv'))).toEqual([...Array(7).fill(1250), 0]);
    expect(place(marksAt(a, 0, 0)!.c).slice(0, 2)).toEqual([expect.closeTo(16.5), expect.closeTo(-1)]);
    expect([place(a.ins['0|0']![0]), place([a.lge!.roi[0]!.x, a.lge!.roi[0]!.y])]).toEqual([before, before]);
  });
});

test('where a phase lacks an image, its other slices keep their places', async () => {
  const images = await readStudy(heartStudy(heartCine({ phantom: 0, rows: 10, cols: 10 })));
  for (const missing of [3, 100]) {
    // The records are copied so that each round groups its own. The images run through eight
    // slices before the next phase, so index 100 is slice 4 of phase 12, and 100 % 8 + 1 = 5 is
    // the number in the warning.
    const [partly] = groupImages(images.map((image) => ({ ...image })).toSpliced(missing, 1));
    const a = createAnalysis(cineCandidates([partly!])[0]!);
    expect(upTo(a.nt).every((t) => upTo(8).every((z) => imageAt(a, t, z)!.position[2] === 10 * z - 35))).toBe(true);
    restoreFrom(a, stored);
    expect(warnings(a, results(a)!)[0]).toContain(`не хватает снимков (срезы: ${(missing % 8) + 1})`);
  }
});

test('long axes stand in the order of their views, and a slice cuts them at its level', async () => {
  const small = { rows: 10, cols: 10, spacing: 10, phantom: 0 };
  const axis = (description: string, plane: SeriesDescription['plane']) =>
    heartCine({ ...small, slices: 1, description, plane });
  const withAxes = await studyWith(
    heartCine(small),
    axis('2CH', 'sagittal'),
    axis('cine', 'coronal'),
    axis('4ch', 'coronal'),
    axis('4ch', 'axial'),
  );
  const a = createAnalysis(cineCandidates([withAxes])[0]!);
  const stacks = longAxisStacks(a.candidate, firstImage(a));
  // The axial series is left out in spite of its name, since it runs parallel to the short-axis
  // slices. The coronal one without a view in its description comes last and is told apart by its
  // series number.
  expect(stacks.map(({ name, planes }) => `${name}: ${planes.map(({ length }) => length)}`)).toEqual([
    '4ch: 25',
    '2CH: 25',
    'cine · №3: 25',
  ]);
  // The last slice lies 35 mm above the middle of an image of 100 mm.
  expect(cutAt(stacks[0]!.planes[0]![0]!, apexDirection(a), levelOf(a, 7))!.map(([, y]) => y)).toEqual([15, 15]);
});
