// no-i18n-file: spoken Russian
/** The remarks that were said, whatever they speak of and wherever the doctor drew breath. */
import { inOneGo, type Steps } from '../../base/yielding.ts';
import { withCommas } from './commas.ts';
import { sideIn } from './contextTraits.ts';
import { cutIntoRemarks, type Gap, type Part } from './cuts.ts';
import { type Token, tokensOf } from './features.ts';
import { heard, type Marks, type Told } from './heardDictation.ts';
import { isNoun, isSaidAbsent } from './learned.ts';
import { namesOnly } from './organNames.ts';
import { isAdjective } from './wordForms.ts';
import { wordsOf } from './words.ts';

export interface Remark {
  words: readonly string[];
  start: number;
  /** Where the next one begins. */
  end: number;
  isAfterComma: boolean;
  isAfterBreath: boolean;
  /** It goes on with the sentence before, if that speaks of the same: «печень не увеличена, контуры ровные». */
  isClause: boolean;
  /** What it speaks of as it stands among the others. */
  told(): Told;
  /** Before each of its words. */
  marks: readonly Marks[];
}

interface SaidWord extends Token {
  paused: boolean;
  /** A later part of «импинджмент-синдром» or «T3b». */
  isJoined: boolean;
  /** A remark begins here, whatever the words tell. */
  begins: boolean;
  /** It tells the side of what follows. */
  leads: boolean;
}

/** So much of what the marks between words tell counts for the beginning of a remark. */
const MARKS_COUNT = 3;
/** A comma may stand between two remarks, but mostly stands within one. */
const COMMA_BEGINS = 0.12;
/** A comma between them must be so much more probable than a full stop, for two remarks to be clauses of one sentence. */
const RATHER = Math.exp(0.2);
const LEAST = 1e-3;

/** «Печень:», and what is told of it there or in the next line */
const HEADING = /^[^\n:]*:(?=\s|$)/;

/** «По сравнению с МРТ от 3 июня 2024 года миома выросла» speaks of the uterus. */
export const COMPARED = /^(?:по|в) сравнени[юи] .*?\d{4}(?: год[а-я]+)? /i;

/** «Мышца истончена · нет, частичный разрыв» takes something back, «жидкости в суставе · нет, связки целы» doesn't. */
const takesBackAt = (said: string, { word, start, end }: Token): boolean =>
  word === 'нет' &&
  said[end] === ' ' &&
  !wordsOf(said.slice(0, start).trimEnd().split('\n').at(-1)!).some(isSaidAbsent);

/** A line is what was said in one breath. Full stops end remarks, and so do headings. */
function wordsSaid(said: string): SaidWord[] {
  const tokens = tokensOf(said);
  return tokens.map((token, i) => {
    const between = said.slice(tokens[i - 1]?.end ?? 0, token.start);
    const isHeading = (!i || between.includes('\n')) && HEADING.test(said.slice(token.start));
    // «Справа переломы рёбер · слева рёбра целы»
    const isSided = between.includes('\n') && /^с(?:лева|права)$/.test(token.word);
    const last = isSided && tokens.findLast(({ word }, at) => at < i && sideIn(word));
    const next = tokens[i + 1]?.word ?? '';
    const leads = !!last && sideIn(last.word) !== sideIn(token.word) && (isNoun(next) || isAdjective(next));
    const isAnew = between.includes('\n') && takesBackAt(said, token);
    // «Меланома после удаления · в сравнении с мартом 2025 года без динамики»
    const isCompared = between.includes('\n') && COMPARED.test(said.slice(token.start));
    const begins = isHeading || leads || isAnew || isCompared || /[.!?;](?=\s)|:\n|\n\n/.test(between);
    return {
      ...token,
      begins,
      leads,
      // «Левый сустав: в головке участок некроза»
      isJoined: i > 0 && /^-?$|^: +$/.test(between),
      paused: begins || between.includes('\n'),
    };
  });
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
  const { marks, told } = heard(
    words,
    tokens.map(({ paused }) => paused),
  );
  const gaps = tokens.map(({ begins, isJoined }, i): Gap => {
    const { none, comma, stop } = marks[i]!;
    const tells = Math.log((stop + COMMA_BEGINS * comma + LEAST) / (none + (1 - COMMA_BEGINS) * comma + LEAST));
    return {
      begins: isJoined || tokens[i - 1]?.leads ? -Infinity : i && MARKS_COUNT * tells,
      goesOn: begins ? -Infinity : 0,
    };
  });
  const first = yield* cutIntoRemarks(words, gaps);
  for (const [n, { from, to }] of first.entries()) {
    yield;
    const last = first[n - 1];
    if (last) gaps[from]!.begins += APART_AGAIN * apart(words.slice(last.from, from), words.slice(from, to));
    for (let i = from + 1; i < to; i++)
      gaps[i]!.begins += APART_COUNTS * apart(words.slice(from, i), words.slice(i, to));
  }
  const parts: Part[] = [];
  for (const part of yield* cutIntoRemarks(words, gaps)) {
    const last = parts.at(-1);
    // «Печень, селезёнка и почки · не изменены»: a list of names says nothing yet.
    const { begins, paused } = tokens[part.from]!;
    if (last && !begins && namesOnly(words.slice(last.from, last.to)) > Number(paused)) last.to = part.to;
    else parts.push({ ...part });
  }
  return parts.map(({ from, to }) => {
    const first = tokens[from]!;
    const end = tokens[to]?.start ?? said.length;
    const isAfterComma = from > 0 && /^\s*,[^\n]*$/.test(said.slice(tokens[from - 1]!.end, first.start));
    return {
      words: words.slice(from, to),
      start: first.start,
      end,
      isAfterComma,
      isAfterBreath: first.paused,
      isClause: isAfterComma || (!first.begins && marks[from]!.comma > RATHER * marks[from]!.stop),
      told: () => told(from, to),
      marks: marks.slice(from, to),
    };
  });
}

/** «И в левой пазухе киста», «так, лёгкие» */
const LINK = /^(?:(и|а(?! также)|но)|ну|да|итак|так(?! же| как| что)),? (?=[a-zа-яё])/i;

/** In one line and without what stands between remarks. */
const inOneLine = (said: string): string =>
  said.replace(/\s*\n\s*/g, ' ').replace(/^(?:[\s,.;:]|[–—-]\s)+|[\s,;:–—-]+$/g, '');
/** As the doctor said it, for the beginning of a sentence. */
export const asSaid = (said: string): string => inOneLine(said).replace(LINK, '');

/** The text of a clause keeps its link: «24 очага, а было 23». */
export const withLink = (said: string, text: string): string => {
  const link = LINK.exec(inOneLine(said))?.[1];
  return link ? `${link} ${text}` : text;
};

/** The text of a remark, with its commas. */
export const textOf = (said: string): string => asSaid(withCommas(said));

/** The pieces of a text that are remarks, as they stand in it. */
export function piecesOf(text: string, apart?: Apart): string[] {
  const remarks = inOneGo(remarksIn(text, apart)).filter(({ isAfterComma }) => !isAfterComma);
  return remarks.map(({ start }, i) => text.slice(i ? start : 0, remarks[i + 1]?.start).trimEnd());
}
export const remarksOf = (text: string): string[] => piecesOf(text).map(asSaid);

/** Whether what was said a breath later goes on with the last remark. */
export const goesOnWith = (remark: string, next: string): boolean =>
  !inOneGo(remarksIn(`${remark}\n${next}`)).some(({ start }) => start > remark.length);
