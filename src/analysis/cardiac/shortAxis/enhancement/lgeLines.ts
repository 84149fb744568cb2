/** Late enhancement as lines of the report. */
/* no-i18n-file */
import type { ResultFinding } from '../../../../base/records/report.ts';
import { doubtLines } from '../../shared/doubts.ts';
import { fmt } from '../../shared/format.ts';
import { HEART_FINDINGS } from '../../shared/heartFindings.ts';
import type { Analysis } from '../state/analysis.ts';
import { basisText } from '../state/reportLines.ts';
import { automaticRemotes, coverageWarnings, type LgeSegmentValues, lgeSegments, methodText } from './lgeResults.ts';
import { extentClass, isRefused, isUndecided, type LgeStackResult, unjudged } from './quantify.ts';

/**
 * Indexed by `extentClass`. Entry 0 stays an empty string, so a segment without a usable depth
 * gets no depth text at all.
 */
const EXTENTS = ['', '1–25%', '26–50%', '51–75%', '76–100%'].map((extent) => extent && `, трансмуральность ${extent}`);

/**
 * The array index is printed as the AHA number unchanged, unlike slice indexes, which get 1 added.
 * A share of 30 with a depth of 40 falls in class 2 and reads "26–50%". Shares of 0.5% or less,
 * and NaN, are not listed.
 */
function segmentLines({ area, trans }: LgeSegmentValues): string[] {
  const enhanced = area.flatMap((share, segment) =>
    share > 0.5 ? `${segment} (${fmt(share)}% площади${EXTENTS[extentClass(trans[segment]!) ?? 0]})` : [],
  );
  return [
    enhanced.length ? `Сегменты AHA с усилением: ${enhanced.join('; ')}.` : 'По сегментам AHA усиление не найдено.',
    'Сегмент 17 (верхушка) по коротким осям не оценивается, его оценивают по длинной оси.',
  ];
}

/**
 * Refusal is tested first because `isUndecided` is also true for a refused result, and the more
 * general sentence would hide the reason.
 */
function zoneText(a: Analysis, result: LgeStackResult): string {
  if (isRefused(result))
    return 'Зону позднего усиления методом половины максимума (FWHM) на этой серии определить нельзя, нужен другой порог.';
  if (isUndecided(result)) return 'Зона позднего усиления не определена: порог не задан.';
  const outlined = result.per.length;
  // With 8 rows in a stack of 10 slices the text says that the mass covers 8 of 10; with a row for
  // every slice it says nothing.
  const place = outlined < a.nz ? ` на обведённых срезах (${outlined} из ${a.nz})` : '';
  const noReflow = result.mvoG > 0 ? `, в том числе no-reflow ${fmt(result.mvoG, 1)} г` : '';
  // These slices add myocardium to the total but no enhancement, so the sentence has to name them
  // beside the percentage.
  const skipped = unjudged(result).map(({ z }) => z + 1);
  const gaps = skipped.length ? ` На срезах ${skipped.join(', ')} порог не задан, усиление на них не оценено.` : '';
  const lost = result.per.filter(({ mvoLost }) => mvoLost > 0).map(({ z }) => z + 1);
  const uncounted = lost.length ? ` Обводка no-reflow не учтена на срезах ${lost.join(', ')}.` : '';
  return `Зона позднего усиления ${fmt(result.scarG, 1)} г, ${fmt(result.scarPct, 1)}% массы миокарда ЛЖ${place}${noReflow}.${gaps}${uncounted}`;
}

export function lgeLines(a: Analysis, result: LgeStackResult): string[] {
  const rows = result.per.length;
  const automatic = automaticRemotes(result, a.lge!);
  const remote = automatic ? ` (референс выбран автоматически на ${automatic} из ${rows} срезов)` : '';
  // Undefined when the slices can't be divided into segments or nothing was judged; the segment
  // lines are then left out rather than reporting no enhancement.
  const segments = lgeSegments(a, result);
  return [
    `МРТ сердца, позднее контрастирование (${basisText(a, 'контурам и порогу')}).`,
    `Масса миокарда ЛЖ на срезах ${fmt(result.myoG)} г. ${zoneText(a, result)}`,
    `Порог: ${methodText(a.lge!)}${remote}. Срезов по короткой оси: ${rows}, шаг ${fmt(a.spacing, 1)} мм.`,
    ...(segments ? segmentLines(segments) : []),
    ...doubtLines(coverageWarnings(a)),
  ];
}

/** What is enhanced, or was not looked at. */
export function lgeFinds(a: Analysis, result: LgeStackResult): ResultFinding[] {
  // Any measured enhancement is a finding, even when other slices were not judged. A refused half
  // maximum can't get here, because its infinite threshold leaves the mass at 0.
  if (result.scarG > 0) return [HEART_FINDINGS.enhancement];
  // An empty list, meaning nothing was found, needs a threshold on each outlined slice. The
  // refusal `none` passes this test: its threshold is infinite, not absent.
  const isJudged = !isUndecided(result) && !unjudged(result).length;
  // For 9 slices the limit is 4.5, so 5 rows suffice and 4 do not. A single coverage warning also
  // keeps the result from counting as negative.
  const isWhole = result.per.length >= a.nz / 2 && !coverageWarnings(a).length;
  return isJudged && isWhole ? [] : [HEART_FINDINGS.enhancementUnjudged];
}
