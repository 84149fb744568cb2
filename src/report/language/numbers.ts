// no-i18n-file: spoken Russian
import { low } from '../../base/wordEdges.ts';
import { allMatches } from './forms.ts';
import { numify, withWholeNumbers } from './numberWords.ts';

/** Oblique forms («до пятнадцати») and the forms that `numify` reads. */
const D_NUM = new Map(
  Object.entries({
    одного: 'один',
    одной: 'одна',
    двух: 'два',
    трех: 'три',
    четырех: 'четыре',
    восьми: 'восемь',
    сорока: 'сорок',
    пятидесяти: 'пятьдесят',
    шестидесяти: 'шестьдесят',
    семидесяти: 'семьдесят',
    восьмидесяти: 'восемьдесят',
    девяноста: 'девяносто',
    полтора: '1.5',
    полторы: '1.5',
    полутора: '1.5',
  }),
);
for (const stem of 'пят шест сем девят десят одиннадцат двенадцат тринадцат четырнадцат пятнадцат шестнадцат семнадцат восемнадцат девятнадцат двадцат тридцат'.split(
  ' ',
))
  D_NUM.set(`${stem}и`, `${stem}ь`);

/** Lower case with single blanks and numbers as digits: «двенадцати и пять мм» gives «12.5 мм». */
export const dNum = (text: string): string =>
  withWholeNumbers(numify(low(text).replace(/[а-я]+/g, (word) => D_NUM.get(word) ?? word)));

/** The stem of the ordinal n stands at n − 1. */
export const ORDINAL_STEMS = 'перв втор трет четверт пят шест седьм восьм девят десят одиннадцат двенадцат'.split(' ');
export const ordinalOf = (stem: string): number => ORDINAL_STEMS.indexOf(stem) + 1;

const D_ORD = new RegExp(`(?<=^|\\s)(${ORDINAL_STEMS.slice(0, 10).join('|')})[а-я]{1,3}(?=\\s|$)`, 'g');

/** The numbers of the ordinals said. */
export const dOrd = (text: string): number[] => [...low(text).matchAll(D_ORD)].map(([, stem]) => ordinalOf(stem!));

/** The numbers that a text holds in digits. */
export const numbersOf = (text: string): number[] =>
  allMatches(text, /\d+(?:[.,]\d+)?/g).map((number) => Number(number.replace(',', '.')));
