// no-i18n-file: section titles
/** Reads a dictation for a report: which remarks it has, and in which of the report's sections each belongs. */
import type { ReportTemplate, SectionHeading } from '../../base/records/report.ts';
import { low } from '../../base/wordEdges.ts';
import { isOfOneSide, namesSide, sectionAgrees } from '../drafting/sections.ts';
import { factLevels, factText, oneLevel } from '../language/factText.ts';
import { distinct, sentencesOf } from '../language/forms.ts';
import { isSegmentTitle, segmentLevel } from '../language/segments.ts';
import templates from '../templates/templates.json';
import { groupsOf, type Token, tokensOf } from './features.ts';
import { isNoun, titles } from './learned.ts';
import { saysNormal } from './normal.ts';
import { readPath, type SaidWord, type Subject, scoresOf } from './path.ts';
import { byLevels, withSameFinding } from './sameFinding.ts';
import { joined, LINK_AT_END } from './sentence.ts';
import { plainOfTemplate, SEGMENT, titleKey } from './titles.ts';

/** A section with its ready text, where the caller knows it. */
export type KnownSection = SectionHeading & { x?: string };

/** The ready text of the whole report says the same. */
export const WHOLE_STUDY = -2;
/** Several sections suit it alike, or none tells of it: «киста» by itself. */
export const UNTOLD = -3;
/** The segment of the spine that the remark names. */
const OF_LEVEL = -4;

/** The title that speaks of the study as a whole. */
const STUDY = 'Исследование';
/** The title that names the study: «МРТ коленного сустава». */
export const NAME = 'Область исследования';
/** Whatever has no section of its own. */
const OTHERS = 'Дополнительно';
/** How the study was made. */
const METHOD = 'Методика';
/** The only section of a report without ready text. */
const ALL = 'Описание';
/** What a report has no section for. */
const ELSEWHERE = titles.indexOf('');

/** What was said in one breath. */
interface Breath {
  text: string;
  /** It is one remark, or a part of one. */
  whole?: boolean;
}

export interface PlacedRemark {
  text: string;
  /** -1 for none that the report has, `WHOLE_STUDY` or `UNTOLD`. */
  to: number;
  /** The pair of vertebrae that was spoken of last. */
  segment: string;
}

/** What was spoken of before. */
export interface Context {
  to: number;
  segment?: string;
  /** The doctor turned to it, and it holds what follows as far as that suits it. */
  chosen?: boolean;
}

const NOTHING: Context = { to: -1 };

export interface ReportReader {
  read(breaths: readonly Breath[], before?: Context): PlacedRemark[];
  /** How probable each section is for a remark, the best first. */
  suits(remark: string, before?: Context): { to: number; share: number }[];
  /** The section that takes what no other one describes; -1 for none. */
  others: number;
  /** For each section the pair of vertebrae that it describes. */
  segments: readonly string[];
}

const HOLDS = 2;
/** A remark of which no section is so probable is left to the doctor. */
const PROBABLE = 0.4;
/** So probable it has to be that a remark belongs into no section. */
const FOREIGN = 0.5;
const BEGINS_AFTER_STOP = 6;
/** One sentence for two is a smaller fault than half a remark under another organ. */
const IN_ONE_BREATH = -1;

const stemsOf = (title: string): string[] => (low(title).match(/[а-яa-z]{3,}/g) ?? []).map((word) => word.slice(0, 5));

/** What was learned of a section: under its own title, else under those that its names hold, or that hold one of them. */
function titlesFor({ t, aliases = [] }: SectionHeading): number[] {
  const own = titles.indexOf(titleKey(t));
  if (own >= 0) return [own];
  const names = [t, ...aliases].map(stemsOf);
  const holds = (one: string[], other: string[]) => other.length > 0 && other.every((stem) => one.includes(stem));
  return titles.flatMap((title, at) => {
    const stems = stemsOf(title);
    return names.some((name) => holds(name, stems) || holds(stems, name)) ? [at] : [];
  });
}

interface ReportSubject extends Subject {
  to: number;
}

function subjectsOf(sections: readonly KnownSection[], others: number): ReportSubject[] {
  const own = sections.flatMap((section, to): ReportSubject[] => {
    const { t, k, aliases = [], x = '' } = section;
    if (k || t === OTHERS) return [];
    if (segmentLevel(t)) return [{ title: titles.indexOf(SEGMENT), to: OF_LEVEL }];
    const known = titlesFor(section);
    if (known.length) return known.map((title) => ({ title, to }));
    const words = tokensOf([t, ...aliases, plainOfTemplate(x)].join(' ')).map(({ word }) => word);
    return [{ title: ELSEWHERE, to, own: new Set(words.flatMap(groupsOf)) }];
  });
  const names = new Set(sections.map(({ t }) => t));
  const isBuiltIn = (templates as ReportTemplate[]).some((template) =>
    template.sections.every(({ t }) => names.has(t)),
  );
  return [
    ...new Map(own.map((subject) => [`${subject.title} ${subject.to}`, subject])).values(),
    { title: titles.indexOf(OTHERS), to: others },
    { title: titles.indexOf(STUDY), to: WHOLE_STUDY },
    ...(names.has(NAME) ? [] : [{ title: titles.indexOf(NAME), to: sections.findIndex(({ t }) => t === METHOD) }]),
    // The built-in templates have a place for whatever is said of their studies.
    ...(isBuiltIn && !names.has(ALL) ? [] : [{ title: ELSEWHERE, to: others }]),
  ];
}

const pairsIn = (text: string): string[] => distinct(factLevels(factText(text)).filter(oneLevel));

export function reportReader(sections: readonly KnownSection[]): ReportReader {
  const others = [OTHERS, ALL].map((name) => sections.findIndex(({ t }) => t === name)).find((at) => at >= 0) ?? -1;
  const segments = sections.map(({ t }) => segmentLevel(t));
  const subjects = subjectsOf(sections, others);

  const subjectOf = ({ to }: Context): number =>
    subjects.findIndex((subject) => subject.to === (segments[to] ? OF_LEVEL : to));
  const subjectsAfter = (before?: Context): ReportSubject[] => {
    const chosen = before?.chosen ? subjectOf(before) : -1;
    return subjects.map((subject, s) => (s === chosen ? { ...subject, bonus: HOLDS } : subject));
  };

  /** «Правый сустав» and «Левый сустав», whose ready text is the same: only its side tells which one a remark means. */
  const areMirrored = (one = -1, other = -1): boolean =>
    one !== other &&
    [one, other].every((at) => isOfOneSide(sections[at]?.t ?? '')) &&
    Boolean(sections[one]!.x) &&
    sections[one]!.x === sections[other]!.x;

  /** Where a subject lies for this remark; undefined when it can't speak of that. */
  function sectionOf({ to }: ReportSubject, text: string, { segment, to: last }: Context): number | undefined {
    if (to !== OF_LEVEL)
      return to < 0 || (sectionAgrees(sections[to]!.t, text) && (namesSide(text) || !areMirrored(to, last)))
        ? to
        : undefined;
    const named = pairsIn(text);
    const at = named.length > 1 ? -1 : segments.indexOf(named[0] ?? (segment || '-'));
    return at >= 0 && sectionAgrees(sections[at]!.t, text) ? at : undefined;
  }

  function suits(remark: string, before?: Context) {
    const words = tokensIn(remark).map(({ word }) => word);
    const scores = scoresOf(words, subjectsAfter(before), before ? subjectOf(before) : -1);
    const most = Math.max(...scores);
    const shares = new Map<number, number>();
    subjects.forEach((subject, s) => {
      const to = sectionOf(subject, remark, before ?? NOTHING);
      if (to !== undefined) shares.set(to, (shares.get(to) ?? 0) + Math.exp(scores[s]! - most));
    });
    const all = [...shares.values()].reduce((sum, share) => sum + share, 0);
    return [...shares].map(([to, share]) => ({ to, share: share / all })).sort((a, b) => b.share - a.share);
  }

  /** «Гидронефроз» in a report on the womb. */
  function isForeign(text: string): boolean {
    const words = tokensIn(text).map(({ word }) => word);
    const scores = scoresOf(words, [...subjects, { title: ELSEWHERE }], -1);
    const most = scores.at(-1)!;
    return scores.reduce((sum, score) => sum + Math.exp(score - most), 0) < 1 / FOREIGN;
  }

  function placed(text: string, subject?: ReportSubject, before?: Context): PlacedRemark {
    const segment = pairsIn(text).at(-1) ?? before?.segment ?? '';
    const likely = suits(text, before);
    const [best] = likely;
    const suited = (subject && sectionOf(subject, text, { to: -1, ...before, segment })) ?? best?.to ?? others;
    // «Норма» is said of what the doctor turned to.
    const read = suited === WHOLE_STUDY && before?.chosen && !OF_REST.test(text) ? before.to : suited;
    const isProbable = (to: number) => likely.some((one) => one.to === to && one.share >= PROBABLE);
    // Where nothing was found, any section that says so will do.
    const isTold = read === before?.to || saysNormal(text) || isProbable(read);
    const to = isTold ? read : best && isProbable(best.to) ? best.to : isForeign(text) ? others : UNTOLD;
    return { text, to, segment: segments[to] || segment };
  }

  function read(breaths: readonly Breath[], before?: Context): PlacedRemark[] {
    const words = breaths.flatMap(({ text, whole }, breath) =>
      tokensIn(text).map((token, i) => ({ ...token, breath, isFirst: i === 0, whole })),
    );
    const isJoined = (at: number) => isSecondWith(words.slice(0, at + 1).map(({ word }) => word));
    const said = words.map(({ word, isFirst, breath, whole }, i): SaidWord => {
      const last = isFirst ? (breaths[breath - 1]?.text ?? '') : '';
      const isStopped = /[.!?;]\s*$/.test(last);
      return {
        word,
        paused: isFirst,
        ...(!isFirst && { bonus: IN_ONE_BREATH }),
        ...(((whole && !isFirst) || isJoined(i)) && { begins: false }),
        // A heading, and not the beginning of a sentence.
        ...(isStopped && (isTitle(last.replace(/[.!?;\s]+$/, '')) ? { begins: true } : { bonus: BEGINS_AFTER_STOP })),
      };
    });
    const path = readPath(said, subjectsAfter(before), before ? subjectOf(before) : -1);
    const heard = words.map((word, i) => ({ ...word, cut: path[i]!.cut }));
    const starts = path.flatMap(({ begins }, i) => (begins || i === 0 ? [i] : []));
    const followsComma = (at: number) =>
      at > 0 && !words[at]!.isFirst && breaths[words[at]!.breath]!.text.slice(words[at - 1]!.end).startsWith(',');
    const remarks: PlacedRemark[] = [];
    let context = before && { ...before, segment: before.segment || segments[before.to] };
    for (const [n, start] of starts.entries())
      for (const text of textsOf(breaths, heard, start, starts[n + 1] ?? words.length)) {
        const parts = byLevels(text);
        const subject = parts.length > 1 ? undefined : subjects[path[start]!.subject];
        for (const part of parts) {
          const last = remarks.at(-1);
          const remark = placed(withSameFinding(last?.text ?? '', part), subject, context);
          if (remark.to >= 0) context = remark;
          // «Воротная вена расширена, тромб в просвете» is one sentence.
          if (last?.to === remark.to && followsComma(start)) last.text += `, ${remark.text}`;
          else remarks.push(remark);
        }
      }
    return remarks;
  }
  return { read, suits, others, segments };
}

const readers = new WeakMap<readonly SectionHeading[], ReportReader>();

/** The remarks of a dictation, each whole, wherever the doctor drew breath. */
export function remarksOf(text: string, sections: readonly SectionHeading[]): string[] {
  const reader = readers.get(sections) ?? reportReader(sections);
  readers.set(sections, reader);
  return reader.read(sentencesOf(text).map((breath) => ({ text: breath }))).map((remark) => remark.text);
}

interface Word {
  start: number;
  end: number;
  breath: number;
  /** How much the words around it tell that a remark begins there. */
  cut: number;
}

/** «Киста 4 см» · «содержит перегородки» could nearly be two remarks, «киста» · «4 см» could not. */
const NEARLY_CUT = -6.2;
/** Where something was found and something else is normal, it takes less. */
const APART = -5.4;

/** «Грыжа с компрессией корешка и стенозом» */
const isSecondWith = (words: readonly string[]): boolean =>
  words.at(-2) === 'и' &&
  /(?:[оеё]м|[ая]ми|ью|[ео]й)$/.test(words.at(-1)!) &&
  !isNoun(words.at(-1)!) &&
  words.includes('с');

const isTitle = (text: string): boolean => isSegmentTitle(text) || titles.some((title) => low(title) === low(text));

/** Signs that no word was learned of are said all the same. */
const tokensIn = (text: string): Token[] => {
  const tokens = tokensOf(text);
  return tokens.length ? tokens : [{ word: '', start: 0, end: text.length }];
};

/** «В остальном без особенностей» speaks of what was not described. */
const OF_REST = /^(?:в )?(?:остальн|проч|вс[её] (?!сегмент|отдел)|(?:больше|другого) ничего)/i;

/** «Отёк в теле Th12» · «грыж нет», and «протрузия L4-L5» · «L5-S1 без грыж» */
const isApart = (text: string, next: string, cut: number): boolean =>
  (cut > APART && saysNormal(text) !== saysNormal(next)) ||
  (pairsIn(text).length > 0 && pairsIn(next).some((pair) => !pairsIn(text).includes(pair)));

/** What was said from one word to another, with all that stands between them: as a rule one sentence. */
function textsOf(breaths: readonly Breath[], words: readonly Word[], from: number, to: number): string[] {
  const texts: string[] = [];
  for (let i = from; i < to; ) {
    const { breath, cut } = words[i]!;
    const last = words.findLastIndex((word, at) => at < to && word.breath === breath);
    const start = words[i - 1]?.breath === breath ? words[i]!.start : 0;
    const next = words[last + 1];
    const isCutOff = next?.breath === breath;
    const said = breaths[breath]!.text.slice(start, isCutOff ? next.start : undefined).trim();
    const piece = isCutOff ? said.replace(LINK_AT_END, '') : said;
    const text = texts.at(-1);
    if (text === undefined || isApart(text, piece, cut)) texts.push(piece);
    else texts[texts.length - 1] = joined(text, isTitle(text) ? ': ' : cut > NEARLY_CUT ? ', ' : ' ', piece);
    i = last + 1;
  }
  return texts;
}
