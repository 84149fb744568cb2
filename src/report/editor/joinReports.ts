/** Joins what two windows wrote into one report at the same time. */
import type { ReportResult } from '../../base/records/report.ts';
import { joinText, withNumbersOf } from './joinText.ts';
import type { OpenReport, OpenSection } from './openReport.ts';
import { asBefore, asTaken } from './savedDraft.ts';

const isSame = (one: unknown, other: unknown) => JSON.stringify(one) === JSON.stringify(other);

/** `own`, unless only the other window changed it. */
const changed = <T>(base: T, own: T, other: T): T => (isSame(own, base) ? other : own);

/** The other window's section may stand elsewhere, or be gone. */
export const matching = <S extends { t: string }>(sections: readonly S[], { t }: { t: string }, i: number) =>
  sections[i]?.t === t ? sections[i] : sections.find((section) => section.t === t);

function joinFields<T extends object>(base: T, own: T, other: T): T {
  const names = Object.keys({ ...own, ...other }) as (keyof T)[];
  return Object.fromEntries(names.map((name) => [name, changed(base[name], own[name], other[name])])) as T;
}

/** What one window writes where the other has a draft stands in that, and in what comes back without it. */
function joinSection(base: OpenSection, own: OpenSection, other: OpenSection): OpenSection {
  const [wasReady, ready] = [base, own].map(({ tpl }) => withNumbersOf(other.tpl, tpl));
  const joined = {
    ...joinFields(base, own, other),
    said: joinText(base.said, own.said, other.said),
    tpl: changed(wasReady!, ready!, other.tpl),
  };
  const said = joinText(asBefore(base).said, asBefore(own).said, asBefore(other).said);
  return joined.before ? { ...joined, before: { ...joined.before, said } } : joined;
}

/** Each source has one result. */
function joinResults(base: ReportResult[], own: ReportResult[], other: ReportResult[]) {
  const from = (results: ReportResult[], { source }: ReportResult) => results.find((one) => one.source === source);
  const joined = own.map((one) => changed(from(base, one) ?? one, one, from(other, one) ?? one));
  return [...other.filter((one) => !from(joined, one)), ...joined];
}

/** `base` is what this window last read or saved, `own` what it made of it, `other` what another one saved meanwhile. */
export function joinReports(base: OpenReport, own: OpenReport, other: OpenReport): OpenReport {
  const titles = ({ sections }: OpenReport) => sections.map(({ t }) => t);
  const isOwnOrder = !isSame(titles(own), titles(base));
  const [shown, rest] = isOwnOrder ? [own.sections, other.sections] : [other.sections, own.sections];
  const sections = shown.map((section, i) => {
    const match = matching(rest, section, i);
    if (!match) return section;
    const pair = isOwnOrder ? ([section, match] as const) : ([match, section] as const);
    return joinSection(matching(base.sections, section, i) ?? { ...section, said: '' }, ...pair);
  });
  const wroteMore = (section: OpenSection, i: number) =>
    !matching(shown, section, i) && section.said !== (matching(base.sections, section, i)?.said ?? '');
  const asm = sections.some(({ before }) => before) ? changed(base.asm, own.asm, other.asm) : null;
  return {
    ...joinFields(base, own, other),
    // One window removed a section while the other wrote there.
    sections: [...sections.map((section) => (asm ? section : asTaken(section))), ...rest.filter(wroteMore)],
    asm,
    log: [...other.log, ...own.log.filter((entry) => !other.log.some((known) => isSame(known, entry)))].toSorted(
      (a, b) => a.at - b.at,
    ),
    results: joinResults(base.results, own.results, other.results),
    raw: joinText(base.raw, own.raw, other.raw),
  };
}
