// no-i18n-file: section titles
/** How well a remark suits each section of a report: by similar examples, by the section's name, and by its level. */
import type { SectionHeading } from '../../base/records/report.ts';
import { low } from '../../base/wordEdges.ts';
import { sectionAgrees } from '../drafting/sections.ts';
import { factLevels, factText, oneLevel } from '../language/factText.ts';
import { distinct, sentencesOf } from '../language/forms.ts';
import { segmentLevel } from '../language/segments.ts';
import { knowledge, plainOfTemplate, SEGMENT, titleKey } from './knownExamples.ts';
import { Examples, groupsOf } from './resemblance.ts';

/** A section with its ready text, where the caller knows it. */
export type KnownSection = SectionHeading & { x?: string };

interface Fit {
  to: number;
  score: number;
  /** Its whole name was said, which is no everyday word. */
  isNamed: boolean;
}

interface Fits {
  /** The best first. Sections that a remark can't belong to are left out. */
  fits: Fit[];
  /** How well it suits what the report has no section for. */
  elsewhere: number;
  /** How well it suits the study as a whole: «патологии не вижу». */
  study: number;
}

const NAME = 0.5;
const LEVEL = 1;
/** «На этом уровне», or only «протрузия 5 мм» after it was named. */
const SAME_LEVEL = 0.3;

/** The title of the examples that speak of the study as a whole. */
const STUDY = 'Исследование';
/** Whatever has no section of its own. */
const OTHERS = 'Дополнительно';
/** The only section of a report without ready text. */
const ALL = 'Описание';

const wordsOf = (title: string): string[] => (low(title).match(/[а-яa-z]{3,}/g) ?? []).map((word) => word.slice(0, 5));

/** The titles of examples that speak of a section: its own, else those that its names hold, or that hold one of them. */
function titlesFor({ t, aliases = [] }: SectionHeading, known: readonly string[]): number[] {
  const own = known.indexOf(titleKey(t));
  if (own >= 0) return [own];
  const names = [t, ...aliases].map(wordsOf);
  const holds = (one: string[], other: string[]) => other.length > 0 && other.every((word) => one.includes(word));
  return known.flatMap((title, at) => {
    const words = wordsOf(title);
    return names.some((name) => holds(name, words) || holds(words, name)) ? [at] : [];
  });
}

/** How much of a name was said. */
function shareSaid(name: ReadonlySet<string>, groups: ReadonlySet<string>, known: Examples): number {
  let [said, all] = [0, 0];
  for (const group of name) {
    const weight = known.weightOf(group);
    all += weight;
    if (groups.has(group)) said += weight;
  }
  return all ? said / all : 0;
}

export interface SectionFits {
  /** `segment` is the pair of vertebrae that was spoken of last. */
  (remark: string, segment?: string): Fits;
  /** The section that takes what no other one describes; -1 for none. */
  others: number;
  /** For each section the pair of vertebrae that it describes. */
  segments: readonly string[];
}

export function sectionFits(sections: readonly KnownSection[]): SectionFits {
  const known = knowledge().examples;
  const own = new Examples();
  const parts = sections.flatMap((section, to) => {
    const { t, k, aliases = [], x = '' } = section;
    if (k || t === OTHERS || t === ALL) return [];
    const titles = titlesFor(section, known.titles);
    // What the doctor's own template says there is an example, too.
    if (!titles.length)
      for (const text of [t, ...aliases, ...sentencesOf(plainOfTemplate(x))]) own.add(t, groupsOf(text));
    return { to, t, titles, level: segmentLevel(t), names: [t, ...aliases].map(groupsOf) };
  });
  own.close();
  const taken = new Set(parts.flatMap(({ titles }) => titles));
  // «Связки» is no other section beside «Крестообразные связки».
  const named = new Set(sections.flatMap(({ t, aliases = [] }) => [t, ...aliases].flatMap(wordsOf)));
  const foreign = known.titles.flatMap((title, at) =>
    taken.has(at) || [SEGMENT, STUDY].includes(title) || wordsOf(title).every((word) => named.has(word)) ? [] : [at],
  );

  const fitsOf = (remark: string, segment = ''): Fits => {
    const groups = groupsOf(remark);
    const levels = distinct(factLevels(factText(remark)));
    const segments = levels.filter(oneLevel);
    const isOfLevel = (segment: string) =>
      segments.length === 1 &&
      segments[0] === segment &&
      levels.every((one) => one === segment || segment.split('-').includes(one));
    const [likeness, ownLikeness] = [known.likeness(groups), own.likeness(groups)];
    const fits = parts.flatMap(({ to, t, titles, level, names }) => {
      if ((level && !(levels.length > 0 ? isOfLevel(level) : level === segment)) || !sectionAgrees(t, remark))
        return [];
      const resembled = titles.length
        ? Math.max(...titles.map((title) => likeness[title]!))
        : (ownLikeness[own.titles.indexOf(t)] ?? 0);
      const named = level ? 0 : Math.max(...names.map((name) => shareSaid(name, groups, known)));
      const ofLevel = level ? (levels.length > 0 ? LEVEL : SAME_LEVEL) : 0;
      return [{ to, score: resembled + NAME * named + ofLevel, isNamed: named > 0.95 && t.includes(' ') }];
    });
    return {
      fits: fits.sort((a, b) => b.score - a.score),
      elsewhere: Math.max(0, ...foreign.map((title) => likeness[title]!)),
      study: likeness[known.titles.indexOf(STUDY)] ?? 0,
    };
  };
  const others = [OTHERS, ALL].map((name) => sections.findIndex(({ t }) => t === name)).find((at) => at >= 0);
  return Object.assign(fitsOf, { others: others ?? -1, segments: sections.map(({ t }) => segmentLevel(t)) });
}
