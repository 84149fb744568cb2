// no-i18n-file: Russian spelling
/** Whether two words are one word, misheard or in another form. All words are lower case with е for ё. */
import { allMatches } from './forms.ts';
import { dNum } from './numbers.ts';

/** Insertions, deletions and substitutions, each counting 1. */
export function editDistance(a: string, b: string): number {
  const row = Array.from({ length: b.length + 1 }, (_, j) => j);
  for (let i = 1; i <= a.length; i++) {
    let diagonal = row[0]!;
    row[0] = i;
    for (let j = 1; j <= b.length; j++) {
      const above = row[j]!;
      row[j] = Math.min(above + 1, row[j - 1]! + 1, diagonal + (a[i - 1] === b[j - 1] ? 0 : 1));
      diagonal = above;
    }
  }
  return row[b.length]!;
}

export const isWithin = (a: string, b: string, edits: number): boolean =>
  Math.abs(a.length - b.length) <= edits && editDistance(a, b) <= edits;

const ENDING =
  '(?:иями|ями|ами|ого|его|ому|ему|ыми|ими|иях|иям|ией|ием|ый|ий|ой|ая|яя|ое|ее|ые|ие|ых|их|ым|им|ом|ем|ую|юю|ов|ев|ах|ях|ам|ям|ей|ии|ия|ию|ью|[аяыиуюоеьй]?|[еюия]тся)';
const SAME_STEM = new RegExp(`^(.{3,})${ENDING} \\1${ENDING}$`);
const LAST = new RegExp(`(?<=[а-яa-z]{3})${ENDING}$`);
/** «врач» of «врачом», «контрольн» of «контрольного» */
export const withoutEnding = (word: string): string => word.replace(LAST, '');

/** «почек» and «почках», «камень» and «камня» */
const FLEETING_VOWEL = /[ео](?=(?:[клр]|нь)(?: |$))/g;

/** Whether two words are forms of one: «кисты» and «кистой», «увеличены» and «увеличенные», not «полип» and «полипоз». */
export function isFormOf(a: string, b: string): boolean {
  if (a === b || a[0] !== b[0]) return a === b;
  const both = `${a} ${b}`.replaceAll('нн', 'н');
  return SAME_STEM.test(both) || SAME_STEM.test(both.replace(FLEETING_VOWEL, ''));
}

const C_LAT = 'а б к д е ф г х и дж к л м н о п к р с т у в в кс и з'.split(' ');

/** So that «Fazekas» compares with the «фазекас» that was heard. */
export const inCyrillic = (text: string): string =>
  text.replace(/[a-z]/g, (letter) => C_LAT[letter.charCodeAt(0) - 'a'.charCodeAt(0)]!);

const LEVEL_LETTER = /^(?:эль|эс|це|тэ|л|с|т|тх)$/;

/** The words of a text in one alphabet, without numbers and the letters of spinal levels. */
export const cWords = (text: string): string[] =>
  allMatches(inCyrillic(dNum(text).replace(/(?<=[a-z])-(?=[a-z])/g, '')), /[а-я]+/g).filter(
    (word) => !LEVEL_LETTER.test(word),
  );
