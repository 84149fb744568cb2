/** Late enhancement as lines of the report. */
/* no-i18n-file */
import { fmt } from '../../shared/format.ts';
import type { Analysis } from '../state/analysis.ts';
import { basisText } from '../state/reportLines.ts';
import { automaticRemotes, type LgeSegmentValues, lgeSegments, methodText } from './lgeResults.ts';
import { extentClass, isRefused, isUndecided, type LgeStackResult, unjudged } from './quantify.ts';

const EXTENTS = ['—', '1–25%', '26–50%', '51–75%', '76–100%'];

function segmentLines({ area, trans }: LgeSegmentValues): string[] {
  const enhanced = area.flatMap((share, segment) =>
    share > 0.5
      ? `${segment} (${fmt(share)}% площади, трансмуральность ${EXTENTS[extentClass(trans[segment]!) ?? 0]})`
      : [],
  );
  return [
    enhanced.length ? `Сегменты AHA с усилением: ${enhanced.join('; ')}.` : 'По сегментам AHA усиление не найдено.',
    'Сегмент 17 (верхушка) по коротким осям не оценивается, его оценивают по длинной оси.',
  ];
}

function zoneText(result: LgeStackResult): string {
  if (isRefused(result))
    return 'Зону позднего усиления методом половины максимума (FWHM) на этой серии определить нельзя, нужен другой порог.';
  if (isUndecided(result)) return 'Зона позднего усиления не определена: порог не задан.';
  const noReflow = result.mvoG > 0 ? `, в том числе no-reflow ${fmt(result.mvoG, 1)} г` : '';
  const skipped = unjudged(result).map(({ z }) => z + 1);
  const gaps = skipped.length ? ` На срезах ${skipped.join(', ')} порог не задан, усиление на них не оценено.` : '';
  const lost = result.per.filter(({ mvoLost }) => mvoLost > 0).map(({ z }) => z + 1);
  const uncounted = lost.length ? ` Обводка no-reflow не учтена на срезах ${lost.join(', ')}.` : '';
  return `Зона позднего усиления ${fmt(result.scarG, 1)} г, ${fmt(result.scarPct, 1)}% массы миокарда ЛЖ${noReflow}.${gaps}${uncounted}`;
}

export function lgeLines(a: Analysis, result: LgeStackResult): string[] {
  const rows = result.per.length;
  const automatic = automaticRemotes(result, a.lge!);
  const remote = automatic ? ` (референс выбран автоматически на ${automatic} из ${rows} срезов)` : '';
  const segments = lgeSegments(a, result);
  return [
    `МРТ сердца, позднее контрастирование (${basisText(a, 'контурам и порогу')}).`,
    `Масса миокарда ЛЖ на срезах ${fmt(result.myoG)} г. ${zoneText(result)}`,
    `Порог: ${methodText(a.lge!)}${remote}. Срезов по короткой оси: ${rows}, шаг ${fmt(a.spacing, 1)} мм.`,
    ...(segments ? segmentLines(segments) : []),
  ];
}
