// no-i18n-file: spoken Russian
/** How a report writes what a recogniser gives in small letters. The words stand in `spelling.json`. */
import { wholeWord } from '../../base/wordEdges.ts';
import { withNumbersWritten, withSizesWritten } from './belonging.ts';
import { withNamesWritten } from './eponyms.ts';
import { withLevelsWritten } from './levels.ts';
import spelling from './spelling.json';

const upper = (word: string): string => word.toUpperCase();

const ABBREVIATIONS = wholeWord(spelling.abbreviations.join('|'), 'gi');
/** A recogniser leaves a blank inside «таранно-малоберцовая». None of these is ever an adverb. */
const HYPHENATED = new RegExp(
  `(?<=(?<![а-яё-])(?:${spelling.hyphenated.join('|')})) (?=[а-яё]{4,}(?:[ыи]й|ая|[ое]е|ые|ие|ого|его|[ыи]м|ому|ему|[ое]м|[ое]й|ую|юю|ых|их|[ыи]ми)(?![а-яё]))`,
  'gi',
);
const ONE_WORD = new RegExp(
  `(?<=(?<![а-яё])(?:${spelling.joined.before.join('|')}))[ -](?=${spelling.joined.after.join('|')})`,
  'gi',
);

/** «3 4 межплюсневый промежуток», «гонартроз 2 3 степени» */
const NEIGHBOURS = /(?<![\d.,-])(?:1 2|2 3|3 4|4 5)(?= (?:меж|промежут|степен|стади|ст(?![а-яё])))/gi;
/** «Отношение 1 2» */
const RATIO =
  /((?:отношени[ея]|индекс|кти|доза|нагрузка)(?: [а-яёa-z/]+){0,3} |(?:RV\/LV|Qp\/Qs|пса) )(\d)(?: и)? (\d\d?)(?![\d.,])/gi;

/** «На тэ два», «в сегменте м один» */
const LETTER_AND_NUMBER =
  /(?<![а-яё])(?:(т)[эе]?|э([мн])|(?<=сегмент[а-яё]* )([амвп]))[\s-]+([0-4])(?![а-яё\d]|[.,]\d|\s*[мс]м)/gi;

const LATIN: Record<string, string> = { т: 't', н: 'n', м: 'm', х: 'x', с: 'c', р: 'p', а: 'a', б: 'b', в: 'b' };
const latin = (text: string): string => text.toLowerCase().replace(/[а-я]/g, (letter) => LATIN[letter] ?? letter);

/** What becomes of the letters that stand at such a place: «М1 сегмент», «рак т3б н1 м0», «масс-эффект». */
const FORMS: Record<string, (found: string) => string> = {
  capitals: upper,
  latin: (found) => upper(latin(found.trim())),
  stage: (found) => latin(found).replace(/[tnm](?=[\dx])/, upper),
};
const WRITTEN = spelling.written.map(({ find, as }) => ({
  find: new RegExp(find, 'gi'),
  write: FORMS[as] ?? (() => as),
}));

/** «Таранно-малоберцовая», as one word. */
export const withHyphens = (text: string): string => text.replace(HYPHENATED, '-').replace(ONE_WORD, '');

/** With the capitals of names, abbreviations and spinal levels, and sizes in digits. */
export function asWritten(text: string): string {
  const withNumbers = withSizesWritten(
    withLevelsWritten(withNumbersWritten(withNamesWritten(text))).replace(LETTER_AND_NUMBER, '$1$2$3$4'),
  )
    .replace(RATIO, '$1$2,$3')
    .replace(/(?<=RECIST )1[ ,]1(?!\d)/g, '1.1')
    .replace(NEIGHBOURS, (pair) => pair.replace(' ', '-'))
    .replace(ABBREVIATIONS, upper);
  return withHyphens(WRITTEN.reduce((written, { find, write }) => written.replace(find, write), withNumbers));
}
