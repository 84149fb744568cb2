/** The results as a text for the report. */

import type { VesselsHistoryEntry } from '../../../base/records/vessels.ts';
import { T } from '../../../i18n/language.ts';
import { showStatus } from '../../../kit/status/status.ts';
import { Cpr } from '../../../reformat/curved/state.ts';
import { addToReport } from '../../../report/addToReport.ts';
import { report } from '../../../report/report.ts';
import { dateText } from '../core/comparison.ts';
import { cmAt, num } from '../core/line.ts';
import { comparison, isLaterStudy } from './history.ts';
import { finishedVessel } from './outlining.ts';
import { seriesMeta } from './saving.ts';
import { current, shownLumen, state } from './state.ts';

const headOf = (name: string) =>
  `Анализ сосуда «${name}» (справочный расчёт по контурам просвета на полувысоте яркости, проверьте на сечениях):`;

function sectionLine(): string[] {
  const [vessel, lumen] = [finishedVessel(), shownLumen()];
  if (!vessel || !lumen) return [];
  const { area, dmean, dmin, dmax, small, doubtful } = lumen;
  const parts = [
    `Сечение на ${cmAt(vessel.line, Cpr.sec!.index)} см: S ${num(area)} мм², Dср ${num(dmean)} мм, Dmin ${num(dmin)} мм, Dmax ${num(dmax)} мм`,
    small && '(меньше 3 вокселей — ненадёжно)',
    doubtful && '(контур сомнителен)',
  ];
  return [parts.flatMap((part) => (part ? T(part) : [])).join(' ')];
}

function comparedWith(other: VesselsHistoryEntry): string {
  const date = dateText(other.meta.date);
  return T(
    isLaterStudy(other)
      ? `Сравнение с более поздним исследованием от ${date}:`
      : `Сравнение с исследованием от ${date}:`,
  );
}

function resultLines(): string[] {
  // First: finishing the contours may make measures again.
  const section = sectionLine();
  const lines = [...current().measures.map(({ line }) => T(line)), ...section];
  if (!lines.length) return [];
  const rows = comparison();
  return [
    T(headOf(current().name)),
    ...lines,
    ...(rows.length ? [comparedWith(state.history[state.histI]!), ...rows] : []),
  ];
}

/** To the clipboard; a report that is open takes the lines at once. */
export async function copyResults(): Promise<void> {
  const lines = resultLines();
  if (!lines.length) {
    showStatus('Пока нечего копировать: проведите кривую и сделайте измерение');
    return;
  }
  await api.net.copy(lines.join('\n'));
  const added = report.open && (await addToReport(seriesMeta().study, lines, current()));
  showStatus(
    added ? 'Результаты добавлены в описание и скопированы' : 'Результаты скопированы: вставьте их в описание',
  );
}
