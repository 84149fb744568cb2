/** The results as a text for the report. */

import type { ResultFinding } from '../../../base/records/report.ts';
import type { VesselsHistoryEntry } from '../../../base/records/vessels.ts';
import { T } from '../../../i18n/language.ts';
import { showStatus } from '../../../kit/status/status.ts';
import { Cpr } from '../../../reformat/curved/state.ts';
import { addToReport, followInReport, LEFT_IN_REPORT, type ProgramResult } from '../../../report/addToReport.ts';
import { report } from '../../../report/report.ts';
import { app } from '../../../viewer/display/app.ts';
import { sectionAt } from '../core/carriedMeasures.ts';
import { dateText } from '../core/comparison.ts';
import { cmAt, isOutlined, type Lumen, num, pointOf } from '../core/line.ts';
import type { MeasuredVessel } from '../core/part.ts';
import { comparison, isLaterStudy } from './history.ts';
import { finishedVessel } from './outlining.ts';
import { saveSoon, seriesMeta } from './saving.ts';
import { current, shownVessel, state, type VesselEntry, vesselEvents } from './state.ts';

const headOf = (name: string) =>
  `Анализ сосуда «${name}» (справочный расчёт по контурам просвета на полувысоте яркости, проверьте на сечениях):`;

function sectionLine({ line, Q }: MeasuredVessel, section: number): string[] {
  const lumen = Q[section];
  if (!isOutlined(lumen)) return [];
  const { area, dmean, dmin, dmax, small, doubtful } = lumen;
  const parts = [
    `Сечение на ${cmAt(line, section)} см: S ${num(area)} мм², Dср ${num(dmean)} мм, Dmin ${num(dmin)} мм, Dmax ${num(dmax)} мм`,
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

function resultLines(vessel: MeasuredVessel | null, section: number | undefined): string[] {
  const ofSection = vessel && section !== undefined ? sectionLine(vessel, section) : [];
  const lines = [...current().measures.map(({ line }) => T(line)), ...ofSection];
  if (!lines.length) return [];
  // Each vessel is a result by itself, and a corrected one changes no other.
  const rows = comparison(current());
  return [
    T(headOf(current().name)),
    ...lines,
    ...(rows.length ? [comparedWith(state.history[state.histI]!), ...rows] : []),
  ];
}

/** The diameter from which even an aorta is wide. */
const WIDE_MM = { abdomen: 30, other: 40 };

/** What a doctor would say of these measures: the ready text of a report may not deny it. */
/* no-i18n */
function findsOf({ measures, group }: VesselEntry, vessel: string, section: Lumen | null | undefined): ResultFinding[] {
  const wide = WIDE_MM[state.region === 'aorta' ? 'abdomen' : 'other'];
  const isWide = group !== 'vein' && section && !section.small && !section.doubtful && section.dmean >= wide;
  const measured = measures.flatMap(({ kind, value }) => {
    if (kind === 'aneurysm' || kind === 'evar') return `Аневризма: ${vessel}`;
    if (kind === 'stenosis') return value === 0 ? [] : `Стеноз: ${vessel}`;
    return kind === 'wall' && value! >= wide ? `Расширение: ${vessel}` : [];
  });
  const said = isWide ? [...measured, `Расширение: ${vessel}`] : measured;
  return [...new Set(said)].map((says) => ({ says }));
}

/* no-i18n */
function resultOf(lines: string[], source: string, section: Lumen | null | undefined): ProgramResult {
  const { name, group } = current();
  // «Почечная справа» by itself might be a kidney.
  const vessel = `${name} ${group === 'vein' ? 'вена' : 'артерия'}`;
  const finds = findsOf(current(), vessel, section);
  return { source, about: finds[0]?.says ?? `Стеноз: ${vessel}`, lines, finds };
}

/** To the clipboard; a report that is open takes the lines at once. */
export async function copyResults(): Promise<void> {
  // First: finishing the contours may make measures again.
  const vessel = finishedVessel();
  const section = Cpr.sec?.index ?? 0;
  const lines = resultLines(vessel, section);
  if (!lines.length) {
    showStatus('Пока нечего копировать: проведите кривую и сделайте измерение');
    return;
  }
  const source = current().report?.source ?? `vessel-${crypto.randomUUID()}`;
  const adding = report.open && addToReport(seriesMeta().study, resultOf(lines, source, vessel?.Q[section]));
  if (adding) {
    // Before it stands there: the window may be closing.
    current().report = { source, place: vessel ? pointOf(vessel.line, section) : undefined };
    saveSoon();
  }
  await api.net.copy(lines.join('\n'));
  const added = await adding;
  showStatus(
    added ? 'Результаты добавлены в описание и скопированы' : 'Результаты скопированы: вставьте их в описание',
  );
}

const ownStudy = () => app.studies.find(({ uid }) => uid === Cpr.series?.images[0]?.studyUid);

/** Of a vessel that was removed, or whose line was. */
export function followRemoved({ report: reported }: VesselEntry): void {
  const study = ownStudy();
  if (!reported || !study) return;
  const none: ProgramResult = { source: reported.source, about: '', lines: [], finds: [] };
  followInReport(study, none, () => showStatus(LEFT_IN_REPORT));
}

/** A vessel that is being outlined has no measures of its new contours yet. */
function followMeasures(): void {
  if (!state.loading && !Cpr.pts.length) followRemoved(current());
  const { report: reported } = current();
  const [vessel, study] = [shownVessel(), ownStudy()];
  if (!reported || !vessel || !study || state.job) return;
  const section = reported.place ? sectionAt(vessel.line, reported.place) : reported.section;
  const lines = resultLines(vessel, section);
  if (!lines.length) return;
  followInReport(study, resultOf(lines, reported.source, vessel.Q[section ?? -1]), () =>
    showStatus('В описании стоит другой результат этого сосуда. «Скопировать в описание» заменит его'),
  );
}

// Its name and what it is compared with stand there, too.
for (const event of ['measures', 'renamed'] as const) vesselEvents.on(event, followMeasures);
