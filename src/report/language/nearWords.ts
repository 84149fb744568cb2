// no-i18n-file: Russian spelling
/** Whether two words are one word, misheard or in another form. All words are lower case with е for ё. */
import { editDistance } from './editDistance.ts';
import { allMatches } from './forms.ts';
import { dNum } from './numbers.ts';
import { areOpposed } from './opposites.ts';

function commonStart(a: string, b: string): number {
  let length = 0;
  while (length < a.length && a[length] === b[length]) length++;
  return length;
}

/** What is left of both words once the letter at `at` is taken as wrong, as extra, or as missing. */
const restsAfterOneEdit = (a: string, b: string, at: number): [string, string][] => [
  [a.slice(at + 1), b.slice(at + 1)],
  [a.slice(at + 1), b.slice(at)],
  [a.slice(at), b.slice(at + 1)],
];

export const dEdit1 = (a: string, b: string): boolean =>
  Math.abs(a.length - b.length) <= 1 && restsAfterOneEdit(a, b, commonStart(a, b)).some(([x, y]) => x === y);

function sameStem(word: string, known: string): boolean {
  const shorter = Math.min(word.length, known.length);
  if (shorter < 3) return false;
  const needed = shorter <= 4 ? 3 : Math.max(4, Math.ceil(shorter * 0.6));
  const common = commonStart(word, known);
  if (common >= needed) return true;
  if (shorter < 7 || common < 3) return false;
  return restsAfterOneEdit(word, known, common).some(([x, y]) => common + commonStart(x, y) >= needed);
}

/** Whether a written word can be one of the vocabulary, in another case form or with a misheard letter mended. */
export function dKnown(word: string, vocabulary: ReadonlySet<string>): boolean {
  if (vocabulary.has(word)) return true;
  for (const known of vocabulary)
    if (
      (sameStem(word, known) || (word.length >= 6 && known.length >= 5 && dEdit1(word, known))) &&
      !areOpposed(word, known)
    )
      return true;
  return false;
}

/** Prefixes that turn a word into its opposite. «а» is not one: «обсцесс» to «абсцесс» is a fair mend. */
const C_PRE =
  'не гипер гипо изо интра экстра интер супра инфра над под суб пери пара ретро анте пре пост эпи эндо экзо моно поли би мульти нео'
    .split(' ')
    .sort((a, b) => b.length - a.length);

export const cPre = (word: string): string =>
  C_PRE.find((prefix) => word.startsWith(prefix) && word.length >= prefix.length + 4) ?? '';

function cNear0(a: string, b: string): boolean {
  if (a === b) return true;
  if (a.length >= 5 && b.length >= 5 && (a.startsWith(b.slice(0, -2)) || b.startsWith(a.slice(0, -2)))) return true;
  if (Math.abs(a.length - b.length) > 3) return false;
  return editDistance(a, b) <= Math.max(1, Math.floor(0.3 * Math.max(a.length, b.length)));
}

/** Near forms of one word with one sense: «гипертрофия» and «гипотрофия» are not. */
export function cNear(a: string, b: string): boolean {
  const [first, second] = [cPre(a), cPre(b)];
  return (
    cNear0(a, b) && !areOpposed(a, b) && (first === second || !cNear0(a.slice(first.length), b.slice(second.length)))
  );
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

const INFLECTION =
  /^(?:иями|ями|ами|ого|его|ому|ему|ыми|ими|иях|иям|ией|ием|ый|ий|ой|ая|яя|ое|ее|ые|ие|ых|их|ым|им|ом|ем|ую|юю|ов|ев|ах|ях|ам|ям|ей|ии|ия|ию|ью|[аяыиуюоеьй]?)$/;

/** Whether two words are forms of one: «кисты» and «кистой», «увеличены» and «увеличенные», not «полип» and «полипоз». */
export function isFormOf(a: string, b: string): boolean {
  if (a === b) return true;
  if (a[0] !== b[0]) return false;
  const [one, other] = [a.replaceAll('нн', 'н'), b.replaceAll('нн', 'н')];
  const common = commonStart(one, other);
  // The endings may begin alike, as in «желчном» and «желчного».
  return [common, common - 1, common - 2].some(
    (stem) => stem >= 3 && INFLECTION.test(one.slice(stem)) && INFLECTION.test(other.slice(stem)),
  );
}
