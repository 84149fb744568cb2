/** What the doctor should know about the results, and the one thing to check first. */
import { T } from '../../i18n/language.ts';
import { decimals } from '../../kit/wording/numbers.ts';
import { plural } from '../../kit/wording/plural.ts';
import { areSeparate } from './candidates.ts';
import { motionLevel } from './core/motion.ts';
import type { SubtractionEntry } from './entry.ts';

/**
 * Only BH needs word boundaries, as two letters would also turn up inside longer words. The other
 * words match anywhere, in either case.
 */
const BREATH_HOLD = /* no-i18n */ /abdomen|liver|печен|живот|\bBH\b/i;

type Entry = Pick<SubtractionEntry, 'mask' | 'contrast' | 'check' | 'motion' | 'early'>;

interface Finding {
  line: string;
  /** For the status line. */
  note?: string;
}

/**
 * Needs at least one entry, since the means divide by `n`. Pairs and totals are rounded means,
 * while the skipped count is the largest of any entry, so the three needn't add up: 25 and 20
 * pairs out of 26 give 23 of 26, with 6 skipped.
 */
function matchLine(entries: readonly Entry[], separate: boolean): string {
  const n = entries.length;
  const mean = (count: (entry: Entry) => number) => Math.round(entries.reduce((sum, one) => sum + count(one), 0) / n);
  const paired = mean(({ check }) => check.pairs.length);
  const total = mean(({ check }) => check.total);
  const skipped = Math.max(...entries.map(({ check }) => check.skipped));
  const slices = T(`${paired} ${plural(paired, 'срез', 'среза', 'срезов')}`);
  const matched = skipped
    ? T(`Совпало ${slices} из ${total}, без пары пропущено: ${skipped}.`)
    : T(`Совпало ${slices} из ${total}.`);
  return n > 1 ? `${matched} ${T(separate ? `Вычтено серий: ${n}.` : `Вычтено фаз: ${n}.`)}` : matched;
}

function motionFinding(entries: readonly Entry[], namePhase: boolean): Finding | false {
  if (entries.every(({ motion }) => motionLevel(motion) === 'none')) return false;
  // An unmeasured motion counts as -1 and loses to any measured one, even 0 mm. On a tie the
  // earlier entry stays the worst.
  const mm = ({ motion }: Entry) => motion?.mm ?? -1;
  const { motion, contrast } = entries.reduce((worst, one) => (mm(one) > mm(worst) ? one : worst));
  const size = decimals(motion!.mm, 1);
  // `phaseIndex` counts from zero: index 2 is shown as phase 3.
  const where = namePhase && contrast.phases ? ` (${T(`фаза ${contrast.phaseIndex! + 1}`)})` : '';
  const shift = T(motion!.atLeast ? `не менее ${size} мм` : `около ${size} мм`) + where;
  return {
    line: `Смещение ${shift}. Края могут быть неточными, сверяйте с исходными сериями.`,
    note: `Проверьте края: смещение ${shift}`,
  };
}

const EARLY: Finding = {
  line: 'Усиления почти нет. Проверьте, что маска снята до контраста.',
  note: 'Проверьте маску: усиления почти нет',
};

/**
 * The line is the same for all separate series. A gain difference in a single entry is enough to
 * change the note for the status line.
 */
const scaleFinding = (entries: readonly Entry[]): Finding => ({
  line: 'Серии сняты отдельно, масштаб яркости может различаться. Величина усиления ориентировочная, проценты не считаются.',
  note: entries.some(({ check }) => check.gain)
    ? 'Проверьте усиление: серии сняты с разным коэффициентом усиления приёмника'
    : 'Проверьте усиление: серии сняты отдельно, масштаб яркости может различаться',
});

/**
 * A single result is counted as a series even when it comes from a dynamic. Phases are counted
 * only from two results of one acquisition up.
 */
function doneText(n: number, separate: boolean): string {
  const asSeries = separate || n === 1;
  const count = asSeries ? `${n} ${plural(n, 'серия', 'серии', 'серий')}` : `${n} ${plural(n, 'фаза', 'фазы', 'фаз')}`;
  return `Субтракция посчитана: ${T(count)}`;
}

/** For one entry or more. `dynamic`: they were chosen as the phases of a dynamic. */
export function reportOf(entries: readonly Entry[], dynamic: boolean): { lines: string[]; status: string } {
  // One separately acquired pair is enough to treat the whole report as separate: the scale
  // finding comes in, and the advice on percentages goes.
  const separate = entries.some(areSeparate);
  const { bodyPart, seriesDesc } = entries[0]!.contrast.images[0]!;
  // A set, so that a warning shared by several phases is told once.
  const warnings = new Set(entries.flatMap(({ check }) => check.warns));
  // The order matters twice: it is the order of the lines, and the first finding with a `note`
  // takes the status line. Motion therefore outranks missing enhancement, which outranks the
  // brightness scale. Conditions that don't hold leave `false` here, which the filter removes.
  const findings: Finding[] = [
    { line: matchLine(entries, separate) },
    motionFinding(entries, dynamic),
    BREATH_HOLD.test(`${bodyPart} ${seriesDesc}`) && {
      line: 'Задержки дыхания могут различаться: проверьте край печени и купол диафрагмы.',
    },
    ...[...warnings].map((warning) => ({ line: `${T(warning)}.` })),
    // The first phase after the mask is often too early for contrast to have arrived.
    entries.every(({ early }) => early) && EARLY,
    separate && scaleFinding(entries),
    { line: 'После контраста − маска, усл. ед., без сдвига снимков. Длины как на исходных срезах.' },
    !separate && { line: 'Проценты усиления считайте на исходной серии.' },
  ].filter((finding) => finding !== false);
  // Findings without a note, such as the breath-hold line or the warnings, never reach the status
  // line. If no finding has one, it only says how much was computed.
  const status = findings.find(({ note }) => note)?.note ?? doneText(entries.length, separate);
  return { lines: findings.map(({ line }) => line), status };
}
