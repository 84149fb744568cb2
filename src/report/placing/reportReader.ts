// no-i18n-file: section titles
/** Reads a dictation for a report: which remarks it has, and in which of the report's sections each belongs. */
import { memoizeByText } from '../../base/memoizeByText.ts';
import { inOneGo, type Steps } from '../../base/yielding.ts';
import { factLevels, factText, oneLevel } from '../language/factText.ts';
import { distinct } from '../language/forms.ts';
import { segmentLevel } from '../language/segments.ts';
import { withCommas } from './commas.ts';
import { type Token, tokensOf } from './features.ts';
import { isFinding } from './learned.ts';
import { saysNormal } from './normal.ts';
import { type Before, pathReader, type SaidWord, sumOfLogs } from './path.ts';
import {
  ALL,
  DISCS,
  isNamedIn,
  type KnownSection,
  namesAllLevels,
  OF_LEVEL,
  OTHERS,
  type ReportSubject,
  subjectsOf,
  UNTOLD,
  WHOLE_STUDY,
} from './reportSubjects.ts';
import { isAdjective, isPredicate } from './wordForms.ts';

export interface PlacedRemark {
  text: string;
  /** -1 for none that the report has, `WHOLE_STUDY` or `UNTOLD`. */
  to: number;
  /** The pair of vertebrae that was spoken of last. */
  segment: string;
}

/** What was spoken of before. */
interface Context {
  to: number;
  segment?: string;
  /** The doctor turned to it, and it holds what follows as far as that suits it. */
  chosen?: boolean;
}

export interface ReportReader {
  read(said: string, before?: Context): PlacedRemark[];
  /** The same, for a long dictation. */
  reading(said: string, before?: Context): Steps<PlacedRemark[]>;
  /** The remarks of a text, each a piece of it as it stands. */
  cut(said: string): string[];
  /** Whether what was said a breath later goes on with the remark. */
  goesOn(remark: string, next: string): boolean;
  /** How probable each section is for a remark, the best first. */
  suits(remark: string, before?: Context): { to: number; share: number }[];
  /** The sections that a sentence names, or of whose vertebrae it speaks. */
  namedIn(sentence: string): readonly number[];
  /** For each section the pair of vertebrae that it describes. */
  segments: readonly string[];
}

const HOLDS = 3;
/** A finding of which no section is so probable is left to the doctor. */
const PROBABLE = 0.35;
/** Among the sections, where it may as well speak of the whole study. */
const CLEARLY = 0.5;

/** «Его», «на этом уровне» and «тоже» near the beginning of a remark speak of the one before. */
const BACK = /^(?:он[аои]?|его|е[ейю]|их|ими?|ему|н(?:ем|ей|его|ее|их|ему|ими?)|эт(?:от|ой|ом|ого|их|им|ими)|тоже)$/;
export const refersBack = (remark: string): boolean =>
  plainWords(remark)
    .slice(0, 3)
    .some((word) => BACK.test(word));
/** «Спинной мозг на этом уровне сдавлен» */
const ON_THIS_LEVEL = /(?<![а-я])этом (?:же )?уровне/i;
/** «Остальные диски», «на других уровнях»: all but what was spoken of. */
const isOther = (word: string): boolean => /^(?:остальн|проч|друг|(?:выше|ниже)лежащ)/.test(word);
/** «Диски», «верхние сегменты» */
const isOfLevels = (word: string): boolean => /^(?:диски|дисков|сегмент(?:ы|ов|ах)|уровн(?:и|ей|ях))$/.test(word);

interface Last extends Before {
  to: number;
  /** Only the section was named, and what is there comes next. */
  isName?: boolean;
}

/** The segments of the spine that a text names. */
const pairsIn = (text: string): string[] => distinct(factLevels(factText(text)).filter(oneLevel));

const plainWords = (text: string): string[] => tokensOf(text).map(({ word }) => word);

interface HeardWord extends SaidWord, Token {}

/** A line is what was said in one breath, and a full stop ends a remark. */
function wordsSaid(said: string): HeardWord[] {
  const tokens = tokensOf(said);
  return tokens.map((token, i) => {
    const between = said.slice(tokens[i - 1]?.end ?? 0, token.start);
    const isStopped = /[.!?;](?=\s)/.test(between);
    return { ...token, paused: between.includes('\n') || isStopped, ...(isStopped && { begins: true }) };
  });
}

/** «И киста Бейкера» */
const LINK = /^(?:и|а|но) (?=[а-яё]{2}|[a-z])/i;

/** As the doctor said it, without what stands between remarks. */
const textOf = (said: string): string =>
  said
    .replace(/[\s,]*\n\s*/g, ' ')
    .replace(/^(?:[\s,.;:]|[–—-]\s)+|[\s,;:–—-]+$/g, '')
    .replace(LINK, '');

/** The section whose name a remark begins with. */
interface Heading {
  to: number;
  /** So many words only say where: «надпочечники · узел 12 мм», but «надпочечники утолщены». */
  length: number;
}

const isAfterComma = (said: string, last: Token, next: Token): boolean =>
  /^\s*,[^\n]*$/.test(said.slice(last.end, next.start));

/** What was said, in one line and with commas. */
export const inOneLine = (said: string): string => textOf(withCommas(said));

/** So many words a title has at most. */
const LONGEST_TITLE = 8;

export function reportReader(sections: readonly KnownSection[]): ReportReader {
  const others = [OTHERS, ALL].map((name) => sections.findIndex(({ t }) => t === name)).find((at) => at >= 0) ?? -1;
  const segments = sections.map(({ t }) => segmentLevel(t));
  const subjects = subjectsOf(sections, others);
  const path = pathReader(subjects);
  const names = new Map(
    sections.flatMap(({ t, aliases = [] }, to) =>
      segments[to]
        ? []
        : [...aliases, t].map((name) => [plainWords(name).join(' '), { to, isTitle: name === t }] as const),
    ),
  );

  /**
   * The doctor turns to a section by saying its name in a breath of its own. «Медиальный мениск · цел» is one sentence all the
   * same, but not «мозжечок · в правой гемисфере очаг».
   */
  function heardWords(said: string): HeardWord[] {
    const words = wordsSaid(said);
    const starts = words.flatMap(({ paused }, i) => (paused || !i ? [i] : []));
    const begin = starts.flatMap((from, n) => {
      const next = starts[n + 1] ?? words.length;
      const breath = words.slice(from, next).map(({ word }) => word);
      const isTitle = names.get(breath.join(' '))?.isTitle || (breath[0] === 'сегмент' && breath.length === 2);
      return isTitle ? [from, ...(isPredicate(words[next]?.word ?? '') ? [] : [next])] : [];
    });
    // «Грыжа 8 мм · слева · конус не изменён»
    const isOfLast = (n: number) => {
      const [from, next] = [starts[n]!, starts[n + 1] ?? words.length];
      const isSide = next === from + 1 && /^с(?:права|лева)$/.test(words[from]!.word);
      return isSide && n > 0 && !saysNormal(said.slice(words[starts[n - 1]!]!.start, words[from - 1]!.end));
    };
    const goOn = starts.filter((_, n) => isOfLast(n));
    return words.map((word, i) =>
      begin.includes(i) ? { ...word, begins: true } : goOn.includes(i) ? { ...word, begins: false } : word,
    );
  }

  function headingOf(words: readonly HeardWord[], text: string): Heading | undefined {
    const segment = words[0]?.word === 'сегмент' ? segments.indexOf(pairsIn(text)[0] ?? '-') : -1;
    if (segment >= 0) return { to: segment, length: 2 };
    const plain = words.map(({ word }) => word);
    for (let length = Math.min(LONGEST_TITLE, plain.length); length > 0; length--) {
      const named = names.get(plain.slice(0, length).join(' '));
      if (!named) continue;
      const next = plain.slice(length).find((word) => !isAdjective(word));
      // Under another name the text keeps it: «холедох 9 мм», and «выпот» by itself says what is there.
      const behind = text.slice(words[length - 1]!.end - words[0]!.start);
      const saysWhere =
        length === plain.length
          ? named.isTitle || !isFinding(plain[0]!)
          : named.isTitle && (behind.startsWith(':') || isFinding(next ?? ''));
      return { to: named.to, length: saysWhere ? length : 0 };
    }
    return undefined;
  }

  const subjectOf = ({ to }: Context): number =>
    subjects.findIndex((subject) => subject.to === (segments[to] ? OF_LEVEL : to));

  const beforeIn = (before?: Context): Last | undefined =>
    before && { to: before.to, words: [], subject: subjectOf(before), bonus: before.chosen ? HOLDS : 0 };

  const discs = sections.findIndex(({ t }) => t === DISCS);

  /** A finding on several levels stands under the first one. That there is none is told of the discs, unless of the others. */
  function sectionOf({ to }: ReportSubject, text: string, segment = ''): number {
    if (to !== OF_LEVEL && (to !== discs || discs < 0)) return to;
    const named = pairsIn(text);
    const words = plainWords(text);
    const isOfOthers = words.some(isOther);
    const isOfAll = named.length > 1 ? saysNormal(text) : !named.length && words.some(isOfLevels) && !isOfOthers;
    if (discs >= 0 && (isOfAll || (to === discs && !isOfOthers))) return discs;
    const found = (named.length ? named : [segment]).map((pair) => segments.indexOf(pair || '-')).find((at) => at >= 0);
    return found ?? (to === discs ? discs : UNTOLD);
  }

  function suits(remark: string, before?: Context) {
    const words = plainWords(remark);
    const last = beforeIn(before);
    const shares = new Map<number, number>();
    path.shares(words, last).forEach((share, s) => {
      const to = sectionOf(subjects[s]!, remark, before?.segment);
      shares.set(to, (shares.get(to) ?? 0) + Math.exp(share));
    });
    return [...shares].map(([to, share]) => ({ to, share })).sort((a, b) => b.share - a.share);
  }

  /** The subject of a remark, and its section. */
  function placed(words: readonly string[], text: string, last: Last | undefined, segment: string) {
    const shares = path.shares(words, last);
    if (
      last &&
      last.to >= 0 &&
      (refersBack(text) || (segments[last.to] && (ON_THIS_LEVEL.test(text) || words.slice(0, 2).some(isOther))))
    )
      return { subject: last.subject, to: last.to };
    const bestOf = (some: readonly number[]) => shares.indexOf(Math.max(...some));
    const best = bestOf(shares);
    // «Слуховые проходы без особенностей» says little, but not of the whole study.
    const other = bestOf(shares.filter((_, s) => subjects[s]!.to !== WHOLE_STUDY));
    const isOfStudy = subjects[best]!.to === WHOLE_STUDY;
    const rest = 1 - Math.exp(sumOfLogs(shares.filter((_, s) => subjects[s]!.to === WHOLE_STUDY)));
    const subject = isOfStudy && !words.some(isOther) && Math.exp(shares[other]!) > CLEARLY * rest ? other : best;
    const isOfSame = (s: number) => subjects[s]!.to === subjects[subject]!.to;
    const isTold =
      Math.exp(sumOfLogs(shares.filter((_, s) => isOfSame(s)))) > PROBABLE ||
      subject !== best ||
      subject === last?.subject ||
      saysNormal(text);
    return { subject, to: isTold ? sectionOf(subjects[subject]!, text, segment) : UNTOLD };
  }

  function* reading(said: string, before?: Context): Steps<PlacedRemark[]> {
    const words = heardWords(said);
    const remarks: PlacedRemark[] = [];
    let last = beforeIn(before);
    let segment = before?.segment || segments[before?.to ?? -1] || '';
    let heading: Heading | undefined;
    for (const { from, to: end } of yield* path.cut(words)) {
      yield;
      const own = words.slice(from, end);
      const plain = own.map(({ word }) => word);
      const named = headingOf(own, said.slice(own[0]!.start, own.at(-1)!.end));
      if (named) {
        heading = named;
        segment = segments[named.to] || segment;
        last = { to: named.to, words: plain, subject: subjectOf(named), bonus: HOLDS, isName: true };
        if (named.length === own.length) continue;
      }
      const start = from + (named?.length ?? 0);
      const text = inOneLine(said.slice(start ? words[start]!.start : 0, words[end]?.start));
      // Advice and conclusions resemble no description.
      const isTurned = heading !== undefined && last?.to === heading.to && last.isName;
      const isHeld =
        named !== undefined ||
        (heading !== undefined && sections[heading.to]!.k !== undefined) ||
        (isTurned && !namedIn(text).some((at) => at !== heading!.to));
      const { subject, to } = isHeld
        ? { subject: subjectOf(heading!), to: heading!.to }
        : placed(plain, text, last, segment);
      segment = segments[to] || pairsIn(text).at(-1) || segment;
      // What the doctor turned to holds until something else is spoken of.
      last = { to, words: plain, subject, bonus: subject === last?.subject ? last.bonus : 0 };
      const before = remarks.at(-1);
      // What was said with a comma is one sentence, as far as it tells of one section.
      if (before?.to === to && from && isAfterComma(said, words[from - 1]!, own[0]!)) before.text += `, ${text}`;
      else remarks.push({ text, to, segment });
    }
    return remarks;
  }

  function cut(said: string): string[] {
    const words = heardWords(said);
    const starts = inOneGo(path.cut(words)).flatMap(({ from }) =>
      from && isAfterComma(said, words[from - 1]!, words[from]!) ? [] : [from],
    );
    return starts.map((from, n) => said.slice(words[from]!.start, words[(starts[n + 1] ?? words.length) - 1]!.end));
  }

  function goesOn(remark: string, next: string): boolean {
    const words = wordsSaid(`${remark}\n${next}`);
    const at = words.findIndex(({ start }) => start > remark.length);
    return !inOneGo(path.cut(words, true)).some(({ from }) => from === at);
  }

  const namedIn = memoizeByText((sentence) => {
    const levels = pairsIn(sentence);
    const isNamed = (at: number) =>
      segments[at] ? levels.includes(segments[at]) || namesAllLevels(sentence) : isNamedIn(sections[at]!, sentence);
    return sections.flatMap(({ k }, at) => (!k && isNamed(at) ? [at] : []));
  });
  return { read: (said, before) => inOneGo(reading(said, before)), reading, cut, goesOn, suits, namedIn, segments };
}

let latest: { key: string; reader: ReportReader } | undefined;

/** The reader of a report, made anew only for other sections. */
export function readerOf(sections: readonly KnownSection[]): ReportReader {
  const key = JSON.stringify(sections.map(({ t, k, aliases, x }) => [t, k, aliases, x]));
  if (latest?.key !== key) latest = { key, reader: reportReader(sections) };
  return latest.reader;
}

/** The remarks of a dictation, each whole, wherever the doctor drew breath. */
export const remarksOf = (text: string, sections: readonly KnownSection[]): string[] =>
  readerOf(sections).cut(text).map(textOf);
