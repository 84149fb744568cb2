// no-i18n-file: spoken Russian
/** Reads the whole numbers of spoken text: «сто двадцать пять» is 125. */
import { low, WORD_END, WORD_START } from '../../base/wordEdges.ts';

type Values = Record<string, number>;

const counted = (words: string, first: number, step: number): Values =>
  Object.fromEntries(words.split(' ').map((word, i) => [word, first + step * i]));

const BELOW_HUNDRED: Values = {
  ...counted('ноль один два три четыре пять шесть семь восемь девять десять одиннадцать двенадцать', 0, 1),
  ...counted('тринадцать четырнадцать пятнадцать шестнадцать семнадцать восемнадцать девятнадцать', 13, 1),
  ...counted('двадцать тридцать сорок пятьдесят шестьдесят семьдесят восемьдесят девяносто', 20, 10),
  ...counted('одна две', 1, 1),
};
const LARGE: Values = {
  ...counted('сто двести триста четыреста пятьсот шестьсот семьсот восемьсот девятьсот', 100, 100),
  ...counted('ста двухсот трехсот', 100, 100),
  ...{ тысяча: 1000, тысячу: 1000, тысячи: 1000, тысяч: 1000, полтора: 1.5, полторы: 1.5, полутора: 1.5 },
};
/** «До пятнадцати» */
const OTHER_CASES: Values = {
  ...Object.fromEntries(Object.entries(BELOW_HUNDRED).map(([word, value]) => [word.replace(/ь$/, 'и'), value])),
  ...counted('ноля одного двух трех четырех', 0, 1),
  ...counted('двум трем четырем', 2, 1),
  ...counted('сорока пятидесяти шестидесяти семидесяти восьмидесяти девяноста', 40, 10),
  ...{ нуля: 0, одной: 1, восьми: 8 },
};
const ALL: Values = { ...BELOW_HUNDRED, ...OTHER_CASES, ...LARGE };

/** Finds the words of one number: «двадцать пять» are one, «пять двадцать» are two. */
function wordsOfNumber(values: Values): RegExp {
  const oneOf = (from: number, to: number) => {
    const words = Object.keys(values).filter((word) => values[word]! >= from && values[word]! < to);
    return `(?:${words.join('|').replaceAll('е', '[её]') || '(?!)'})${WORD_END}`;
  };
  const digits = '\\d\\d?(?![.,]?\\d)';
  const tens = `${oneOf(20, 100)}(?:\\s+${oneOf(0, 10)})?|${oneOf(0, 20)}`;
  const hundreds = `${oneOf(100, 1000)}(?:\\s+(?:${tens}|${digits}))?|${tens}`;
  const thousands = `(?:(?:${oneOf(1, 10)}|\\d)\\s+)?${oneOf(1000, 1001)}(?:\\s+(?:${hundreds}|${digits}))?`;
  return new RegExp(`${WORD_START}(?:${thousands}|${hundreds})`, 'gi');
}
const numberSaid = (said: string): number =>
  low(said)
    .split(/\s+/)
    .map((word) => ALL[word] ?? Number(word))
    .reduce((sum, value) => (value === 1000 ? (sum || 1) * value : sum + value), 0);

/** In the nominative, below a hundred, as the phrases of the assistant are written. */
export const SMALL_NUMBER = wordsOfNumber(BELOW_HUNDRED);
export const LARGE_NUMBER = wordsOfNumber(LARGE);
const ANY_NUMBER = wordsOfNumber(ALL);
/** A number in words, as source for a pattern that ignores case. */
export const NUMBER_WORDS = `(?:${ANY_NUMBER.source})`;

export const inDigits = (text: string, number = ANY_NUMBER): string =>
  text.replace(number, (said) => String(numberSaid(said)));

/** A number that was said in words, between what stands around it in digits. */
export interface SaidNumber {
  said: string;
  value: number;
  before: string;
  after: string;
}
/** How far what a number belongs to may lie. */
const NEAR = 80;

/** Puts those numbers in digits that a report writes so. */
export const withSomeDigits = (text: string, isWritten: (number: SaidNumber) => boolean): string =>
  text.replace(ANY_NUMBER, (said: string, at: number) => {
    const [value, end] = [numberSaid(said), at + said.length];
    const before = inDigits(text.slice(Math.max(0, at - NEAR), at));
    const after = inDigits(text.slice(end, end + NEAR));
    return isWritten({ said, value, before, after }) ? String(value).replace('.', ',') : said;
  });
