/** Joins what two windows wrote into one report at the same time. */
import type { ReportFile, ReportResult, ReportSection } from '../../base/records/report.ts';
import { joinText } from './joinText.ts';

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

const joinSection = (base: ReportSection, own: ReportSection, other: ReportSection): ReportSection => ({
  ...joinFields(base, own, other),
  said: joinText(base.said, own.said, other.said),
});

function joinDrafts(base: ReportFile['asm'], own: ReportFile['asm'], other: ReportFile['asm']): ReportFile['asm'] {
  const draft = changed(base, own, other);
  if (!draft || !own || !other) return draft;
  const secs = Object.keys(draft.secs).map((i) => [
    i,
    joinText(base?.secs[+i] ?? '', own.secs[+i] ?? '', other.secs[+i] ?? ''),
  ]);
  return { ...draft, secs: Object.fromEntries(secs) };
}

/** Each source has one result. */
function joinResults({ results: base = [] }: ReportFile, own: ReportFile, { results: other = [] }: ReportFile) {
  const from = (results: ReportResult[], { source }: ReportResult) => results.find((one) => one.source === source);
  const joined = (own.results ?? []).map((one) => changed(from(base, one) ?? one, one, from(other, one) ?? one));
  return [...other.filter((one) => !from(joined, one)), ...joined];
}

/** `base` is what this window last read or saved, `own` what it made of it, `other` what another one saved meanwhile. */
export function joinReports(base: ReportFile, own: ReportFile, other: ReportFile): ReportFile {
  const titles = ({ sections }: ReportFile) => sections.map(({ t }) => t);
  const isOwnOrder = !isSame(titles(own), titles(base));
  const [shown, rest] = isOwnOrder ? [own.sections, other.sections] : [other.sections, own.sections];
  const sections = shown.map((section, i) => {
    const match = matching(rest, section, i);
    if (!match) return section;
    const pair = isOwnOrder ? ([section, match] as const) : ([match, section] as const);
    return joinSection(matching(base.sections, section, i) ?? { ...section, said: '' }, ...pair);
  });
  const wroteMore = (section: ReportSection, i: number) =>
    !matching(shown, section, i) && section.said !== (matching(base.sections, section, i)?.said ?? '');
  return {
    ...joinFields(base, own, other),
    // One window removed a section while the other wrote there.
    sections: [...sections, ...rest.filter(wroteMore)],
    log: [...other.log, ...own.log.filter((entry) => !other.log.some((known) => isSame(known, entry)))].toSorted(
      (a, b) => a.at - b.at,
    ),
    results: joinResults(base, own, other),
    raw: joinText(base.raw, own.raw, other.raw),
    asm: joinDrafts(base.asm, own.asm, other.asm),
    updated: other.updated,
  };
}
