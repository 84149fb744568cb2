// no-i18n-file: Russian endings
/** A new word in the form of the one whose place it takes: «вместо чашечки лоханка» in «в чашечке» becomes «в лоханке». */
import { ordinalIn, sideOf, type Word } from '../placing/changedWords.ts';
import { isWritten } from '../placing/likeWords.ts';
import { usual } from './orders.ts';
import { pairOf } from './orderTraits.ts';

/** The endings that words in one form may have. */
const ALIKE = [
  'ый ий ой',
  'ого его',
  'ому ему',
  'ым им',
  'ом ем',
  'ая яя',
  'ую юю',
  'ой ей',
  'ое ее',
  'ые ие',
  'ых их',
  'ыми ими',
  'а я',
  'у ю',
  'ы и',
  'е и',
  'ов ев ей',
  'ами ями',
  'ах ях',
  'ам ям',
  'о е',
  ' ь й',
].map((row) => row.split(' '));
const ENDINGS = [...new Set(ALIKE.flat())];
/** All that may be its endings, and none: «гемангиом-ому» and «гемангиомо-му» */
const endingsOf = (word: string): string[] => ENDINGS.filter((ending) => word.endsWith(ending));

/** `before` and `behind` stand around the place. What reports write there most often reads best. */
export function inFormOf(now: Word, was: Word, before: string, behind: string): string {
  const not = now.text === now.bare ? '' : 'не ';
  const [side, other] = [sideOf(now.bare), sideOf(was.bare)];
  if (side && other) return not + was.bare.replace(other, side);
  if (now.kind === 'ordinal' && was.kind === 'number') return String(ordinalIn(now.bare));
  if (!/^[а-я]{3}/.test(now.bare) || !/^[а-я]{3}/.test(was.bare)) return now.text;
  const endings = endingsOf(was.bare);
  const alike = ALIKE.filter((row) => endings.some((ending) => row.includes(ending))).flat();
  const stems = endingsOf(now.bare).map((ending) => now.bare.slice(0, now.bare.length - ending.length));
  const forms = new Set(stems.flatMap((stem) => alike.map((ending) => stem + ending)));
  const isSameEnd = (word: string) => word.slice(-2) === was.bare.slice(-2);
  const fits = (word: string) =>
    usual(word) + usual(pairOf(before, word)) + usual(pairOf(word, behind)) + Number(isSameEnd(word)) / 2;
  const [first, ...others] = [...forms].filter(isWritten);
  return not + (first ? others.reduce((best, form) => (fits(form) > fits(best) ? form : best), first) : now.bare);
}
