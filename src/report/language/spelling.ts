// no-i18n-file: spoken Russian
/** How a report writes what a recogniser gives in small letters. The words stand in `spelling.json`. */
import { low, wholeWord } from '../../base/wordEdges.ts';
import { VESSEL, withNumbersWritten } from './belonging.ts';
import { withDatesWritten } from './dates.ts';
import { withNamesWritten } from './eponyms.ts';
import { withFractions } from './fractions.ts';
import { withGradesWritten } from './grades.ts';
import { withLevelsWritten } from './levels.ts';
import { afterIllness, sequences } from './names.json';
import { inCyrillic, withoutEnding } from './nearWords.ts';
import spelling from './spelling.json';
import { withUnitsWritten } from './units.ts';
import written from './written-words.json';

const upper = (word: string): string => word.toUpperCase();

/** No word has so many consonants and no vowel, or ends like «адк». */
const ABBREVIATIONS = wholeWord(
  `${spelling.abbreviations.join('|')}|э?[бвгджзклмнпрстфхцчшщ]{3,}|[а-яё]{1,2}[бвгд](?!дд)[бвгкптсфхцчшщ]`,
  'gi',
);
/** As reports mostly write them: «МРХПГ», «B27», «Kellgren». «Севера» is a name only behind an illness. */
const KNOWN = new Map(written.filter((word) => !afterIllness.includes(word)).map((word) => [low(word), word]));
/** «Сви» and «свай» are SWI, read as a word. */
const READ = new Map(Object.values(sequences).map((word) => [inCyrillic(low(word)), word]));
const LOWER_CASE = /(?<![А-Яа-яЁёA-Za-z-])[а-яё]{3,}(?![А-Яа-яЁё-])/g;
const withKnownWords = (text: string): string =>
  text
    .replace(/[a-zа-яё]{2,}\d*|[a-z]\d\d/gi, (word) => KNOWN.get(low(word)) ?? word)
    // «Эпи- и субдуральная»
    .replace(LOWER_CASE, (word) => READ.get(word.replace('э', 'е').replace('ай', 'и')) ?? word);

const nameOf: Record<string, string> = spelling.spelled;
const SHORT = written.filter((word) => /^(?![IVX]+$)(?:[A-Z]{3,}|[А-ЯЁ]{3,})$/.test(word)).reverse();
/** «Эс ви ай» and «мр хпг», each in its place among `SHORT` */
const SPELLED = SHORT.map((word) => {
  const letters = [...word].map((letter) => `(?:${nameOf[letter] ?? letter})`);
  return `(${letters.join('[ -]')}|${word.replace(/(?<=..)(?=..)/g, '[ -]?')})`;
});
const ANY_SPELLED = wholeWord(SPELLED.join('|'), 'gi');
const withShortWritten = (text: string): string =>
  text.replace(ANY_SPELLED, (_, ...found) => SHORT[found.findIndex(Boolean)]!);

/** «Лор-врач», «внутри- и внепеченочн», «таранно-» */
const HYPHENATED = new Set(written.filter((word) => word.includes('-')));
const APART = /(?<![а-яёa-z-])([а-яёa-z]+) (и )?(?=(?!то есть)([а-яёa-z]+))/gi;
const isFirstPart = (word: string): boolean => HYPHENATED.has(`${word}-`);
/** «Малоберцовая», but not the «изменённая» of «кистозно изменённая» */
const ADJECTIVE = /(?<!нн|щ)(?:[ыиое][йемх]|ая|ую|[ое](?:го|му)|[ыи]ми)$/;
const isHyphenated = (word: string, link: string, next: string): boolean =>
  HYPHENATED.has(`${word}-${link}${withoutEnding(next)}`) ||
  (!link && isFirstPart(word) && (isFirstPart(next) || ADJECTIVE.test(next)));

/** «На тэ два», «в сегменте м один» */
const LETTER_AND_NUMBER = new RegExp(
  `(?<![а-яё])(?:(т)[эе]?|э([мн])|([амп])(?<=${VESSEL}))[\\s-]+([0-4])(?!\\d|[.,]\\d)`,
  'gi',
);

/** What stands at such a place: «М1 сегмент», «масс-эффект», «мостомозжечковый». */
const WRITTEN = spelling.written.map(({ find, as }) => ({
  find: new RegExp(find, 'gi'),
  write: as === 'capitals' ? upper : () => as,
}));

/** No report has them. */
const HESITATIONS = /(?<![а-яё])(?:э{2,}м*|м{3,}|ну|вот)(?![а-яё])[ ,]*/gi;

/** A recogniser leaves a blank inside «таранно-малоберцовая». */
export const withHyphens = (text: string): string =>
  text.replace(APART, (apart, word: string, and = '', next: string) => {
    const link = and && ' и ';
    return isHyphenated(low(word), link, low(next)) ? `${word}-${link}` : apart;
  });

/** A doctor may type English or Georgian; «mm» by itself is no word of it. */
const FOREIGN = /^(?=.*(?:[a-z]{3}|[ა-ჰ]))[^а-яё]*$/is;

/** With the capitals of names, abbreviations and spinal levels, and sizes in digits. `sections` are those of its report. */
export function asWritten(text: string, sections: readonly { t: string; x?: string }[] = []): string {
  const graded = withGradesWritten(
    withNumbersWritten(withDatesWritten(withNamesWritten(withShortWritten(text.replace(HESITATIONS, ''))))),
  );
  const withFigures = withLevelsWritten(graded, sections.map(({ t, x = '' }) => `${t} ${x}`).join(' '))
    .replace(LETTER_AND_NUMBER, '$1$2$3$4')
    // A pause within a size.
    .replace(/(?<=\d)\s+на\s+(?=\d)/g, ' на ');
  const measured = FOREIGN.test(text) ? withFigures : withUnitsWritten(withFractions(withFigures));
  const withSizes = withKnownWords(measured.replace(ABBREVIATIONS, upper));
  return WRITTEN.reduce((written, { find, write }) => written.replace(find, write), withHyphens(withSizes));
}
