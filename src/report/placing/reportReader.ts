// no-i18n-file: section titles
/** Reads a dictation for a report: which remarks it has, and in which of the report's sections each belongs. */
import { memoizeByText } from '../../base/memoizeByText.ts';
import { inOneGo, type Steps } from '../../base/yielding.ts';
import { takesBack } from '../language/corrections.ts';
import { withCommas } from './commas.ts';
import { gapFeatures, isLevel, placeOf, relianceFeatures, type Token, tokensOf } from './features.ts';
import { clauseScore, isFinding, isSaidAbsent, isStructure, reliance } from './learned.ts';
import { saysNormal } from './normal.ts';
import type { Part } from './parts.ts';
import { type Before, pathReader, type SaidWord, sumOfLogs } from './path.ts';
import {
  ALL,
  isNamedIn,
  isPartOfName,
  type KnownSection,
  namesAllLevels,
  OF_LEVEL,
  OTHERS,
  subjectsOf,
  UNTOLD,
  WHOLE_STUDY,
} from './reportSubjects.ts';
import { pairsIn, plainWords, spineOf } from './spine.ts';
import { isAdjective, isOblique, isPredicate, isSideOfPair } from './wordForms.ts';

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

/** «Под ним киста», «там отёк» and «фракция выброса его 52 %» make sense only beside what they speak of. */
const speaksOfLast = (remark: string, isAtLevel = false, least = 0): boolean =>
  /^(?:он[аои]?|его|е[её]|их) /i.test(remark) || reliance(relianceFeatures(plainWords(remark), isAtLevel)) > least;

/** «Связки тоже» and «в перикарде тоже нет» lack what is said of them. */
export const refersBack = (remark: string): boolean => speaksOfLast(remark) || /\sтоже(?: нет)?[.,]?$/i.test(remark);

/** «Остальные диски не изменены» makes no sense before the one that is. */
const OF_THE_REST = /^(?:(?:на|во?) )?(?:остальн|проч)[а-яё]+ /i;

interface Last extends Before {
  to: number;
  /** Only the section was named, and what is there comes next. */
  isName?: boolean;
  /** Something was found at a level of the spine. */
  isAtLevel?: boolean;
  /** The section of that level, if it has one. */
  level?: number;
}

/** So little tells it already, where a remark would stand before the last one, and of what was found at a level. */
const LITTLE = -1;
const AT_LEVEL = -4.5;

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

const isAfterComma = (said: string, words: readonly Token[], at: number): boolean =>
  at > 0 && /^\s*,[^\n]*$/.test(said.slice(words[at - 1]!.end, words[at]!.start));

/** What was said, in one line and with commas. */
export const inOneLine = (said: string): string => textOf(withCommas(said));

/** Rather two sentences than one too long, unless all was said in one breath. */
const SURELY = 3;
/** «Печень не увеличена, контуры ровные» is one sentence. */
const isClause = (words: readonly HeardWord[], at: number): boolean =>
  !words[at]!.begins &&
  clauseScore(
    gapFeatures(
      words.map(({ word }) => word),
      at,
    ).map(placeOf),
  ) > (words[at]!.paused ? SURELY : 0);

/** «Печень, жёлчный пузырь» by itself says nothing of them, but «контуры ровные» does. */
const onlyNames = (words: readonly HeardWord[]): boolean =>
  isStructure(words.at(-1)!.word) && words.every(({ word }) => isStructure(word) || isAdjective(word));

/** Names that were said in one breath with the next remark begin that. */
function withListsWhole(parts: readonly Part[], words: readonly HeardWord[]): Part[] {
  const whole: Part[] = [];
  for (const { from, to } of parts) {
    const last = whole.at(-1);
    if (last && !words[from]!.paused && onlyNames(words.slice(last.from, last.to))) last.to = to;
    else whole.push({ from, to });
  }
  return whole;
}

/** So many words a title has at most. */
const LONGEST_TITLE = 8;

export function reportReader(sections: readonly KnownSection[]): ReportReader {
  const others = [OTHERS, ALL].map((name) => sections.findIndex(({ t }) => t === name)).find((at) => at >= 0) ?? -1;
  const { segments, speaksOfLevels, sectionOf, mayGoOn } = spineOf(sections);
  const subjects = subjectsOf(sections, others);
  const path = pathReader(subjects);
  const names = new Map(
    sections.flatMap(({ t, aliases = [] }, to) =>
      segments[to]
        ? []
        : [...aliases, t].map((name) => [plainWords(name).join(' '), { to, isTitle: name === t }] as const),
    ),
  );

  /** «Контуры ровные», but neither «слегка увеличена» nor «верхушки истончён», which goes on with «миокард». */
  const isAspect = (word: string, next = ''): boolean =>
    isStructure(word) &&
    !isOblique(word) &&
    !/(?:о|ью)$|^с(?:легка|права|лева)$/.test(word) &&
    !(/[ыи]$/.test(word) && !/^не$|..[ыие]$/.test(next)) &&
    !isPartOfName(sections, word);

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
      // «Печень контуры ровные» speaks of the liver's, «печень селезёнка не увеличены» of both.
      const behind = text.slice(words[length - 1]!.end - words[0]!.start);
      const saysWhere =
        length === plain.length
          ? named.isTitle || isStructure(plain.at(-1)!)
          : named.isTitle &&
            (behind.startsWith(':') || isThing(next ?? '') || isAspect(plain[length]!, plain[length + 1]));
      return { to: named.to, length: saysWhere ? length : 0 };
    }
    return undefined;
  }

  const subjectOf = ({ to }: Context): number =>
    subjects.findIndex((subject) => subject.to === (segments[to] ? OF_LEVEL : to));

  const beforeIn = (before?: Context): Last | undefined =>
    before && { to: before.to, words: [], subject: subjectOf(before) };

  function suits(remark: string, before?: Context) {
    const words = plainWords(remark);
    const last = beforeIn(before);
    const shares = new Map<number, number>();
    path.shares(words, last).forEach((share, s) => {
      const to = sectionOf(subjects[s]!.to, remark, before?.segment);
      shares.set(to, (shares.get(to) ?? 0) + Math.exp(share));
    });
    return [...shares].map(([to, share]) => ({ to, share })).sort((a, b) => b.share - a.share);
  }

  /** The subject of a remark, and its section. */
  function placed(words: readonly string[], text: string, last: Last | undefined, segment: string) {
    // «Правый сустав не изменён» tells of a part of the study, though its words suit no section well.
    const isOfPart = words.some((word) => isSideOfPair(word) || /^с(?:права|лева)$/.test(word) || isStructure(word));
    const shares = path
      .shares(words, last)
      .map((share, s) => (isOfPart && subjects[s]!.to === WHOLE_STUDY ? -Infinity : share));
    const subject = shares.indexOf(Math.max(...shares));
    const ofSame = shares.filter((_, s) => subjects[s]!.to === subjects[subject]!.to);
    const isTold = Math.exp(sumOfLogs(ofSame)) > PROBABLE || saysNormal(text);
    return { subject, to: isTold ? sectionOf(subjects[subject]!.to, text, segment) : UNTOLD };
  }

  /** What follows a section's name stands there, unless it names another. Advice and conclusions resemble no description. */
  const isHeldBy = ({ to, isName }: Last, text: string): boolean =>
    sections[to]?.k !== undefined || (isName === true && !namedIn(text).some((at) => at !== to));

  /** Whether a remark makes sense only behind another one. `isAhead`: by itself it would stand before that. */
  function isBeside(last: Last, own: readonly string[], text: string, isAhead: boolean): boolean {
    const { to, words, isAtLevel } = last;
    if (to < 0) return false;
    const least = isAtLevel && mayGoOn(own, text) ? AT_LEVEL : isAhead ? LITTLE : 0;
    // What «прорастает в синус» is a finding, and not an organ.
    return (
      (least < 0 ? speaksOfLast(text, isAtLevel, least) : refersBack(text)) &&
      (!isPredicate(own[0]!) || words.some(isFinding))
    );
  }

  /** «Жёлтые связки утолщены» tells of the level, «в их полости жидкость» of what was told there. */
  function homeBeside(last: Last, own: readonly string[], text: string): Pick<Last, 'to' | 'subject'> {
    const isOfLevel = last.level !== undefined && (own.includes('уровне') || !speaksOfLast(text));
    return isOfLevel ? { to: last.level!, subject: subjectOf({ to: last.level! }) } : last;
  }

  /** At which level something was found. A section that was named keeps what is said there. */
  function levelOf(own: readonly string[], text: string, beside?: Last): Pick<Last, 'isAtLevel' | 'level'> {
    if (saysNormal(text) || !(own.some(isLevel) || beside?.isAtLevel)) return {};
    const [pair, ...others] = pairsIn(text);
    const at = pair ? segments.indexOf(others.length ? '-' : pair) : (beside?.level ?? -1);
    return { isAtLevel: true, ...(at >= 0 && !beside?.isName && { level: at }) };
  }

  /** Of the levels that were told of, the one that stands last in the report. */
  function lastLevelOf(remarks: readonly PlacedRemark[]): Pick<Last, 'to' | 'subject'> | undefined {
    const to = Math.max(...remarks.map((remark) => (segments[remark.to] ? remark.to : -1)));
    return to >= 0 ? { to, subject: subjectOf({ to }) } : undefined;
  }

  function* reading(said: string, before?: Context): Steps<PlacedRemark[]> {
    const words = wordsSaid(said);
    const remarks: PlacedRemark[] = [];
    let last = beforeIn(before);
    let spokenOf = last;
    let segment = before?.segment || segments[before?.to ?? -1] || '';
    for (const { from, to: end } of withListsWhole(yield* path.cut(words), words)) {
      yield;
      const own = words.slice(from, end);
      const plain = own.map(({ word }) => word);
      const whole = said.slice(own[0]!.start, own.at(-1)!.end);
      const heading = headingOf(own, whole);
      // «Позвоночный канал сужен» behind a protrusion tells of its level.
      const isOfLast =
        last &&
        !(heading && speaksOfLevels(plain)) &&
        speaksOfLast(whole, last.isAtLevel, last.isAtLevel && !heading?.length && mayGoOn(plain, whole) ? AT_LEVEL : 0);
      const named = isOfLast ? undefined : heading;
      if (named) {
        segment = segments[named.to] || segment;
        last = { to: named.to, words: plain, subject: subjectOf(named), isName: named.length > 0 };
        spokenOf = last;
        if (named.length === own.length) continue;
      }
      const text = inOneLine(said.slice(words[from + (named?.length ?? 0)]!.start, words[end]?.start));
      const alone = placed(plain, text, last, segment);
      const isHeld = last && (named || isHeldBy(last, text));
      const isAhead = alone.to >= 0 && alone.to < (spokenOf?.to ?? -1) && !remarks.some(({ to }) => to === alone.to);
      const beside = isHeld ? last : spokenOf && isBeside(spokenOf, plain, text, isAhead) ? spokenOf : undefined;
      const ofRest = isAhead && OF_THE_REST.test(text) ? lastLevelOf(remarks) : undefined;
      const { subject, to } = ofRest ?? (beside ? homeBeside(beside, plain, text) : alone);
      const levels = pairsIn(text);
      const isOfSame = subject === last?.subject;
      last = { to, words: plain, subject, ...levelOf(plain, text, beside) };
      // «На этом уровне» speaks of the last finding, not of all other levels, which are normal.
      if ((levels.length < 2 && !speaksOfLevels(plain)) || !saysNormal(text)) {
        segment = levels.at(-1) || segments[to] || segment;
        spokenOf = last;
      }
      const before = remarks.at(-1);
      if (
        before?.to === to &&
        (isAfterComma(said, words, from) || (isOfSame && isClause(words, from) && !takesBack(text)))
      )
        before.text += `, ${text}`;
      else remarks.push({ text, to, segment });
    }
    return remarks;
  }

  function cut(said: string): string[] {
    const words = wordsSaid(said);
    const starts = inOneGo(path.cut(words)).flatMap(({ from }) => (isAfterComma(said, words, from) ? [] : [from]));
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
