// no-i18n-file: patterns for Russian text
/** The forms in which dictated and written text is compared, and the ways to cut it. */
import { low, WORD_START } from '../../base/wordEdges.ts';
import { capitalised } from './finishSentence.ts';

/** Finds a pattern only at the beginning of a word. */
export const wordStart = (pattern: string, flags = ''): RegExp => new RegExp(`${WORD_START}(?:${pattern})`, flags);

export const distinct = <T>(values: Iterable<T>): T[] => [...new Set(values)];

export const sameLists = <T>(a: T[], b: T[], same = (x: T, y: T) => x === y): boolean =>
  a.length === b.length && a.every((value, i) => same(value, b[i]!));

export const allMatches = (text: string, pattern: RegExp): string[] => text.match(pattern) ?? [];

/** The runs of Cyrillic letters. */
export const dWords = (text: string): string[] => allMatches(low(text), /[а-я]+/g);

export const withDecimalPoints = (text: string): string => text.replace(/(?<=\d),(?=\d)/g, '.');

/** Letters and numbers only, with single blanks between. */
export const dPlain = (text: string): string =>
  withDecimalPoints(low(text))
    .replace(/(?:[^a-zа-я0-9.]|(?<!\d)\.|\.(?!\d))+/g, ' ')
    .trim();

export const trimmedPieces = (text: string, cut: RegExp): string[] =>
  text
    .split(cut)
    .map((piece) => piece.trim())
    .filter(Boolean);

/** The sentences of a text, with their closing marks. */
export const sentencesOf = (text: string): string[] => trimmedPieces(text, /\n+|(?<=[.!?;])\s+/);

/** The same without these marks. */
export const phraseSplit = (text: string): string[] => trimmedPieces(text, /\n+|[.!?;]+(?:\s+|$)/);

/** What stands between the commas of a sentence. */
export const clausesOf = (sentence: string): string[] => trimmedPieces(sentence, /(?<!\d),|,(?!\d)/);

export const dSents = (text: string): string[] => sentencesOf(text).map(dPlain).filter(Boolean);

/** To tell whether two sentences say the same word for word: without the capital and the closing mark. */
export const asPhrase = (sentence: string): string =>
  low(sentence)
    .replace(/[.!?…;\s]+$/, '')
    .trim();

/** With a capital first letter, and a full stop unless it ends with one of `closingMarks`. */
export const asSentence = (text: string, closingMarks = '.!?…'): string =>
  text && capitalised(closingMarks.includes(text.at(-1)!) ? text : `${text.replace(/[,\s]+$/, '')}.`);

/** Words that every report is built with and that name no finding. */
export const D_GLUE =
  /^(?:характер|определя|отмеча|визуализир|выявля|выявлен|прослежива|имеет|имеют|наличи|признак|картин|данны|размер|уровн|област|толщин|диаметр|протяжен|виде|счет|котор|также|миллиметр|сантиметр|градус|(?:без|при|для|или|либо|как|что|эти|его|ее|их|над|под)$|это|между|около|примерно|приблизительно|заключени|рекомендац)/;

/** The verbs with which a finding is introduced. */
export const REPORTING_VERB = '(?:определяется|выявляется|визуализируется)';
