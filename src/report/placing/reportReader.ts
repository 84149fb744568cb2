// no-i18n-file: section titles
/** Reads a dictation for a report: which remarks it has, and in which of the report's sections each belongs. */
import { memoizeByText } from '../../base/memoizeByText.ts';
import { inOneGo, type Steps } from '../../base/yielding.ts';
import { factLevels, factText } from '../language/factText.ts';
import { distinct } from '../language/forms.ts';
import { oneLevel } from '../language/levels.ts';
import { segmentLevel } from '../language/segments.ts';
import { withCommas } from './commas.ts';
import { gapFeatures, placeOf, type Token, tokensOf } from './features.ts';
import { clauseScore, isFinding, isSaidAbsent, isStructure } from './learned.ts';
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
import { isAdjective, isPredicate, isSideOfPair, OF_PLACE } from './wordForms.ts';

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

/** A finding of which no section is so probable is left to the doctor. */
const PROBABLE = 0.35;

const HE = /^(?:он[аои]?|его|ее|их|н(?:им|ими|ей|ем|их|его|ее))$/;
const THIS = /^эт(?:ой|ом|ого|их|им|ими)$/;

/** «Под ним киста», «там отёк» and «фракция выброса его 52 %» make sense only beside what they speak of. */
function speaksOfLast(remark: string): boolean {
  const words = plainWords(remark);
  const [first = '', second = ''] = words;
  const he = words.findIndex((word) => HE.test(word));
  // «Желудочки равны, их рога заострены» speaks of what it names itself.
  const isOfLast = he > 0 && he < 4 && !words.slice(0, he).some((word) => word === 'и' || isPredicate(word));
  const isThere = /^(?:там|здесь|тут)$/.test(first) || (OF_PLACE.test(first) && (HE.test(second) || THIS.test(second)));
  return (isThere || isOfLast) && !pairsIn(remark).length;
}

/** «Связки тоже» lacks what is said of them. */
export const refersBack = (remark: string): boolean => speaksOfLast(remark) || /\sтоже[.,]?$/i.test(remark);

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

/** «Печень:» in a line of its own */
const HEADING = /^[^\n:]*:(?=\n|$)/;

/** A line is what was said in one breath. Full stops end remarks, and so do headings. */
function wordsSaid(said: string): HeardWord[] {
  const tokens = tokensOf(said);
  return tokens.map((token, i) => {
    const between = said.slice(tokens[i - 1]?.end ?? 0, token.start);
    const isHeading = (!i || between.includes('\n')) && HEADING.test(said.slice(token.start));
    const isStopped = isHeading || /[.!?;](?=\s)|:\n/.test(between);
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

/** «Выпот», and «жидкость», which is mostly said not to be there. */
const isThing = (word: string): boolean =>
  isFinding(word) || (word.endsWith('ь') && isSaidAbsent(word.replace(/ь$/, 'и')));

/** The section to which the first words of a remark turn. */
interface Heading {
  to: number;
  length: number;
}

const isAfterComma = (said: string, last: Token, next: Token): boolean =>
  /^\s*,[^\n]*$/.test(said.slice(last.end, next.start));

/** What was said, in one line and with commas. */
export const inOneLine = (said: string): string => textOf(withCommas(said));

/** Rather two sentences than one too long. */
const SURELY = 2;
/** «Печень не увеличена, контуры ровные» is one sentence. */
const isClause = (words: readonly HeardWord[], at: number): boolean =>
  !words[at]!.begins &&
  clauseScore(
    gapFeatures(
      words.map(({ word }) => word),
      at,
    ).map(placeOf),
  ) > SURELY;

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

  /** «Надпочечники · узел 12 мм» turns to them. «Надпочечники утолщены» says something of them, and keeps all its words. */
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
          ? named.isTitle || isStructure(plain.at(-1)!)
          : named.isTitle && (behind.startsWith(':') || isThing(next ?? ''));
      return { to: named.to, length: saysWhere ? length : 0 };
    }
    return undefined;
  }

  const subjectOf = ({ to }: Context): number =>
    subjects.findIndex((subject) => subject.to === (segments[to] ? OF_LEVEL : to));

  const beforeIn = (before?: Context): Last | undefined =>
    before && { to: before.to, words: [], subject: subjectOf(before) };

  const discs = sections.findIndex(({ t }) => t === DISCS);

  /** A finding on several levels stands under the first one. That there is none is told of the discs, unless of the others. */
  function sectionOf({ to }: ReportSubject, text: string, segment = ''): number {
    const spokenOf = segments.indexOf(segment || '-');
    if (spokenOf >= 0 && ON_THIS_LEVEL.test(text)) return spokenOf;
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
    // «Правый сустав не изменён» tells of a part of the study, though its words suit no section well.
    const isOfPart = words.some((word) => isSideOfPair(word) || /^с(?:права|лева)$/.test(word));
    const shares = path
      .shares(words, last)
      .map((share, s) => (isOfPart && subjects[s]!.to === WHOLE_STUDY ? -Infinity : share));
    const subject = shares.indexOf(Math.max(...shares));
    const ofSame = shares.filter((_, s) => subjects[s]!.to === subjects[subject]!.to);
    const isTold = Math.exp(sumOfLogs(ofSame)) > PROBABLE || saysNormal(text);
    return { subject, to: isTold ? sectionOf(subjects[subject]!, text, segment) : UNTOLD };
  }

  /** What follows a section's name stands there, unless it names another. Advice and conclusions resemble no description. */
  const isHeldBy = ({ to, isName }: Last, text: string): boolean =>
    sections[to]?.k !== undefined ||
    (isName && !namedIn(text).some((at) => at !== to)) ||
    (to >= 0 && refersBack(text));

  function* reading(said: string, before?: Context): Steps<PlacedRemark[]> {
    const words = wordsSaid(said);
    const remarks: PlacedRemark[] = [];
    let last = beforeIn(before);
    let segment = before?.segment || segments[before?.to ?? -1] || '';
    for (const { from, to: end } of yield* path.cut(words)) {
      yield;
      const own = words.slice(from, end);
      const plain = own.map(({ word }) => word);
      const whole = said.slice(own[0]!.start, own.at(-1)!.end);
      const isOfLast = ON_THIS_LEVEL.test(whole) || (last && speaksOfLast(whole));
      const named = isOfLast ? undefined : headingOf(own, whole);
      if (named) {
        segment = segments[named.to] || segment;
        last = { to: named.to, words: plain, subject: subjectOf(named), isName: named.length > 0 };
        if (named.length === own.length) continue;
      }
      const text = inOneLine(said.slice(words[from + (named?.length ?? 0)]!.start, words[end]?.start));
      const { subject, to } = last && (named || isHeldBy(last, text)) ? last : placed(plain, text, last, segment);
      // «На этом уровне» speaks of the last finding, not of others that are normal.
      const levels = pairsIn(text);
      if (levels.length < 2 || !saysNormal(text)) segment = levels.at(-1) || segments[to] || segment;
      last = { to, words: plain, subject };
      const before = remarks.at(-1);
      if (before?.to === to && isClause(words, from)) before.text += `, ${text}`;
      else remarks.push({ text, to, segment });
    }
    return remarks;
  }

  function cut(said: string): string[] {
    const words = wordsSaid(said);
    const starts = inOneGo(path.cut(words)).flatMap(({ from }) =>
      from && isAfterComma(said, words[from - 1]!, words[from]!) ? [] : [from],
    );
    return starts.map((from, n) =>
      said.slice(n ? words[from]!.start : 0, words[(starts[n + 1] ?? words.length) - 1]!.end),
    );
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
