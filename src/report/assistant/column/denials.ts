/** Which finding a phrase denies or changes: the open one, or one that was described before. */
import type { ReportLogEntry, ReportSection } from '../../../base/records/report.ts';
import { change } from '../../document/changes.ts';
import { changedBy } from '../../editor/amends.ts';
import { htmlOf, textOf } from '../../editor/markup.ts';
import { sectionFor } from '../../editor/sections.ts';
import { panel, shownReport } from '../../editor/state.ts';
import { asPhrase } from '../../language/forms.ts';
import { normalize } from '../../language/numbers.ts';
import { kwParse } from '../kwParse.ts';
import { deniesFinding, namesSaid, saysMany } from '../naming.ts';
import { assistant, type Finding } from './liveDraft.ts';

/** «Полипа нет», perhaps with more behind it. */
const firstOf = (phrase: string): string => phrase.split(/[,;.]\s/)[0]!;

/** «Печень не увеличена» after «печень увеличена» */
const isOpposite = (phrase: string, told: string): boolean =>
  / не /.test(` ${asPhrase(phrase)}`) && ` ${asPhrase(phrase)}`.replace(' не ', ' ').trim() === asPhrase(told);

export const denies = ({ pathology, choices }: Finding, phrase: string): boolean =>
  deniesFinding(pathology, choices.sel, firstOf(phrase), shownReport()!.sections[panel.active]?.t ?? '') ||
  choices.said.some(({ t }) => isOpposite(firstOf(phrase), t));

/**
 * What the card of an earlier finding gave the report, when the phrase denies that one: «кисты нет», where the section that the
 * doctor is in has no cysts of its own. «Кист нет» is of that section in any case.
 */
export function deniedEarlier(phrase: string): ReportLogEntry | undefined {
  const { sections, log } = shownReport()!;
  // Not every study has cards.
  const pathologies = assistant.region?.pathologies ?? [];
  const first = firstOf(phrase);
  const title = (section: number) => sections[section]?.t ?? '';
  const isOfHere = pathologies.some(
    (one) => sectionFor([one.section]) === panel.active && deniesFinding(one, {}, first, title(panel.active)),
  );
  const isDenied = ({ sec, ins }: ReportLogEntry) =>
    !saysMany(first) &&
    pathologies.some(
      (one) =>
        namesSaid(one, normalize(ins), title(sec)).length > 0 &&
        deniesFinding(one, kwParse(one, ins).set, first, title(sec)),
    );
  return log.findLast(
    (entry) =>
      entry.concl?.text &&
      (entry.sec === panel.active || !isOfHere) &&
      textOf(sections[entry.sec]?.said ?? '').includes(entry.ins) &&
      (isOpposite(first, entry.ins) || isDenied(entry)),
  );
}

/** «Замени 2 степени на 3 степени», said of a finding whose card is closed. False where it isn't plain that it is meant. */
export function changeEarlier(order: string): boolean {
  const { sections, log } = shownReport()!;
  const told = log.filter(({ text, ins }) => !`${text}${ins}`.includes('\n'));
  const now = changedBy(told.map(({ text, ins, concl }) => (concl?.text ? ins : text)).join('\n'), order)?.split('\n');
  const at = told.findIndex(({ ins, concl }, i) => concl?.text && now?.length === told.length && now[i] !== ins);
  const { sec, ins, concl } = told[at] ?? {};
  // One with a measured size follows its line.
  if (sec === undefined || !sections[sec]!.said.includes(htmlOf([ins!]))) return false;
  const concluded = changedBy(concl!.text, order);
  change(panel.shown!, (report) => {
    const put = (section: ReportSection | undefined, was: string, text: string) =>
      section && Object.assign(section, { said: section.said.replace(htmlOf([was]), () => htmlOf([text])) });
    put(report.sections[sec], ins!, now![at]!);
    if (concluded)
      put(
        report.sections.find(({ k }) => k === 'concl'),
        concl!.text,
        concluded,
      );
    // Without a wording that says it, the finding is concluded on in its own words.
    const entry = report.log[log.indexOf(told[at]!)]!;
    Object.assign(entry, { text: now![at], ins: now![at], concl: concluded && { ...concl, text: concluded } });
  });
  return true;
}
