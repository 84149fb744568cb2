// no-i18n-file: spoken Russian
/** The remarks that were said, whatever they speak of and wherever the doctor drew breath. */
import { inOneGo, type Steps } from '../../base/yielding.ts';
import { withCommas } from './commas.ts';
import { sideIn } from './contextTraits.ts';
import { cutIntoRemarks, type Gap, type Part } from './cuts.ts';
import { gapFeatures, placeOf, type Token, tokensOf } from './features.ts';
import { isNoun, isStructure, scorer } from './learned.ts';
import { isTitle, namesOrgan } from './organNames.ts';
import { tellsWhere } from './places.ts';
import { isAdjective, isPredicate, isPreposition } from './wordForms.ts';

export interface Remark {
  words: readonly string[];
  start: number;
  /** Where the next one begins. */
  end: number;
  isAfterComma: boolean;
  isAfterBreath: boolean;
  /** It goes on with the sentence before, if that speaks of the same: «печень не увеличена, контуры ровные». */
  isClause: boolean;
}

interface SaidWord extends Token {
  paused: boolean;
  /** A later part of «импинджмент-синдром» or «T3b». */
  isJoined: boolean;
  /** A remark begins here, whatever the words tell. */
  begins: boolean;
}

/** How often someone draws breath between two remarks and within one. */
interface Habit {
  between: number;
  within: number;
}
/** Nobody knows it: the words alone tell. */
const UNKNOWN: Habit = { between: 0.5, within: 0.5 };
/** A doctor's, which counts as much as so many gaps. A recogniser may cut anywhere. */
const USUAL: Habit = { between: 0.5, within: 0.2 };
const AS_MANY: Habit = { between: 1, within: 4 };

/** What the words tell is surer of itself than it is right. */
const PAUSES_COUNT = 1.15;

/** So much less tells of a beginning one and two words from a pause, where one begins more probably. */
const NEAR_PAUSE = [1.3, 0.4];

/** How much tells that a remark begins at a gap, and above 0 that it is a clause of the sentence before. */
const [gapScore, clauseScore] = [scorer('gaps'), scorer('clauses')];
/** What tells of the end of a remark tells so much of the end of its sentence. */
const ENDS_COUNT = 0.4;
/** Rather a comma than a sentence torn in two. */
const RATHER = 0.8;

/** «Печень:» in a line of its own */
const HEADING = /^[^\n:]*:(?=\n|$)/;

/** A line is what was said in one breath. Full stops end remarks, and so do headings. */
function wordsSaid(said: string): SaidWord[] {
  const tokens = tokensOf(said);
  return tokens.map((token, i) => {
    const between = said.slice(tokens[i - 1]?.end ?? 0, token.start);
    const isHeading = (!i || between.includes('\n')) && HEADING.test(said.slice(token.start));
    // «Справа переломы рёбер · слева рёбра целы»
    const side = between.includes('\n') && said[token.end] === ' ' && /^с(?:лева|права)$/.test(token.word);
    const last = side && tokens.findLast(({ word }, at) => at < i && sideIn(word));
    const next = tokens[i + 1]?.word ?? '';
    const isOther = last && sideIn(last.word) !== sideIn(token.word) && (isNoun(next) || isAdjective(next));
    const begins = isHeading || isOther || /[.!?;](?=\s)|:\n|\n\n/.test(between);
    return { ...token, begins, isJoined: i > 0 && /^-?$/.test(between), paused: begins || between.includes('\n') };
  });
}

function gapsFor(tokens: readonly SaidWord[], { between, within }: Habit): Gap[] {
  return tokens.map(({ paused, begins, isJoined }, i) => {
    if (!i) return { begins: 0, goesOn: 0 };
    const isBetween = paused ? between : isJoined ? 0 : 1 - between;
    const isWithin = begins ? 0 : paused ? within : 1 - within;
    const isNear = (_: number, n: number) => tokens[i - n - 1]?.paused || tokens[i + n + 1]?.paused;
    const less = paused ? 0 : (NEAR_PAUSE.find(isNear) ?? 0);
    return { begins: PAUSES_COUNT * Math.log(isBetween) - less, goesOn: PAUSES_COUNT * Math.log(isWithin) };
  });
}

function habitOf(tokens: readonly SaidWord[], parts: readonly Part[]): Habit {
  const starts = new Set(parts.map(({ from }) => from));
  const shareOf = (kind: keyof Habit) => {
    const gaps = tokens.filter(({ begins }, i) => i && !begins && starts.has(i) === (kind === 'between'));
    const pauses = gaps.filter(({ paused }) => paused).length;
    return (pauses + AS_MANY[kind] * USUAL[kind]) / (gaps.length + AS_MANY[kind]);
  };
  return { between: shareOf('between'), within: shareOf('within') };
}

/** «Кожа соски · лимфоузлы не изменены» says nothing of the first by itself. Before a breath one name may be a heading. */
function saysNothingYet(words: readonly string[], next: string, isBreath: boolean): boolean {
  // «Печень, поджелудочная», but «ось прямая» may be over.
  const isName = (word: string) =>
    isBreath ? namesOrgan(word) && !isAdjective(word) : namesOrgan(word) || isStructure(word);
  const isListed = (word: string) => isName(word) || isAdjective(word) || word === 'и';
  const names = words.filter((word, i) => isName(word) && (!isAdjective(word) || i === words.length - 1));
  // «Печень и селезёнка · ферритин», «желудок и кишечник · сигмовидная кишка без дивертикулов»
  const isOver = ![isListed, isPredicate, isPreposition].some((goesOn) => goesOn(next));
  if (isOver || (isTitle(words) && (isBreath || words.includes('и')))) return false;
  return names.length > Number(isBreath) && isName(words.at(-1)!) && words.every(isListed);
}

type Apart = (before: readonly string[], behind: readonly string[]) => number;
/** So much of what tells that two stretches of words speak of different things tells that a remark begins between them. */
const APART_COUNTS = 0.35;
/** Where the words by themselves told of a beginning already. */
const APART_AGAIN = 0.1;

/** `apart`: how surely the words before and behind a gap speak of different things, where that is known. */
export function* remarksIn(said: string, apart: Apart = () => 0): Steps<Remark[]> {
  const tokens = wordsSaid(said);
  const words = tokens.map(({ word }) => word);
  const first = yield* cutIntoRemarks(words, gapsFor(tokens, UNKNOWN));
  const pauses = gapsFor(tokens, habitOf(tokens, first));
  const gaps = pauses.map((gap) => ({ ...gap }));
  for (const [n, { from, to }] of first.entries()) {
    yield;
    const last = first[n - 1];
    if (last) gaps[from]!.begins += APART_AGAIN * apart(words.slice(last.from, from), words.slice(from, to));
    for (let i = from + 1; i < to; i++)
      gaps[i]!.begins += APART_COUNTS * apart(words.slice(from, i), words.slice(i, to));
  }
  const cut = yield* cutIntoRemarks(words, gaps);
  /** How much tells of a beginning before a word. */
  const begins = (at: number): number =>
    at && tokens[at]?.begins === false
      ? gapScore(gapFeatures(words, at).map(placeOf)) + pauses[at]!.begins - pauses[at]!.goesOn
      : Number.POSITIVE_INFINITY;
  const isOnlyWhere = ({ from, to }: Part) => tellsWhere(words.slice(from, to));
  const parts: Part[] = [];
  let isBegun = false;
  for (const part of cut) {
    const last = parts.at(-1);
    const [before, behind] = isOnlyWhere(part) ? [begins(part.from), begins(part.to)] : [1, 0];
    if (last && (isBegun || before < behind)) last.to = part.to;
    else parts.push({ ...part });
    const { from, to } = parts.at(-1)!;
    isBegun =
      saysNothingYet(words.slice(from, to), words[to] ?? '', tokens[to]?.paused ?? true) ||
      (isOnlyWhere(part) && (isBegun || behind <= before));
  }
  return parts.map(({ from, to }) => {
    const first = tokens[from]!;
    const end = tokens[to]?.start ?? said.length;
    const isAfterComma = from > 0 && /^\s*,[^\n]*$/.test(said.slice(tokens[from - 1]!.end, first.start));
    // A breath tells of two sentences rather than of two clauses, as it does of two remarks.
    const pause = pauses[from]!;
    const places = gapFeatures(words, from).map(placeOf);
    const isClause = clauseScore(places) + RATHER - ENDS_COUNT * gapScore(places) > pause.begins - pause.goesOn;
    return {
      words: words.slice(from, to),
      start: first.start,
      end,
      isAfterComma,
      isAfterBreath: first.paused,
      isClause: isAfterComma || isClause,
    };
  });
}

/** «И киста Бейкера», «так, лёгкие» */
const LINK = /^(?:и|а(?! также)|но|ну|итак|так(?! же| как)),? (?=[а-яё]{2}|[a-z])/i;

/** As the doctor said it, in one line and without what stands between remarks. */
const inOneLine = (said: string): string =>
  said
    .replace(/\s*\n\s*/g, ' ')
    .replace(/^(?:[\s,.;:]|[–—-]\s)+|[\s,;:–—-]+$/g, '')
    .replace(LINK, '');

/** The text of a remark, with its commas. */
export const textOf = (said: string, surely?: number, clause?: number): string =>
  inOneLine(withCommas(said, surely, clause));

/**
 * Two remarks that make one sentence. All of it tells where the commas stand, which may be a word beside: «щель чуть сужена · сверху,
 * справа нормальная».
 */
export function inOneSentence(first: string, next: string): string {
  if (/[:;]/.test(first + next)) return `${first}, ${next}`;
  const [before, behind] = [first, next].map((text) => text.replace(/,(?!\d)/g, ''));
  return textOf(`${before} ${behind}`, undefined, before!.length + 1);
}

/** The pieces of a text that are remarks, as they stand in it. */
export function piecesOf(text: string, apart?: Apart): string[] {
  const remarks = inOneGo(remarksIn(text, apart)).filter(({ isAfterComma }) => !isAfterComma);
  return remarks.map(({ start }, i) => text.slice(i ? start : 0, remarks[i + 1]?.start).trimEnd());
}
export const remarksOf = (text: string): string[] => piecesOf(text).map(inOneLine);

/** Whether what was said a breath later goes on with the last remark. */
export const goesOnWith = (remark: string, next: string): boolean =>
  !inOneGo(remarksIn(`${remark}\n${next}`)).some(({ start }) => start > remark.length);
