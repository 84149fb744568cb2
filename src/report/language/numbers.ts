// no-i18n-file: spoken Russian
import { low } from '../../base/wordEdges.ts';
import { allMatches, withDecimalPoints } from './forms.ts';
import { MAYBE_ONE, withFractions } from './fractions.ts';
import { inDigits, isOblique } from './numberWords.ts';
import { ordinals } from './spelling.json';

/** Numbers of several words as one, in a text that has digits for the most part: «0 8 см» is 0.8 cm. */
export function withWholeNumbers(text: string): string {
  const digits = inDigits(text, (said) => !isOblique(said));
  return withDecimalPoints(withFractions(digits, MAYBE_ONE));
}

/** Lower case with single blanks and numbers as digits: «двенадцати и пять мм» gives «12.5 мм». */
export const dNum = (text: string): string => withWholeNumbers(inDigits(low(text).replace(/\s+/g, ' ')));

/** A phrase as said, but for case, ё and white space. */
export const asSaid = (text: string): string => low(text).replace(/\s+/g, ' ').trim();

/** The one spelling in which the assistant compares phrases: «Тэ один, пять мм» becomes «т1, 5 мм». */
export const normalize = (text: string): string =>
  inDigits(asSaid(text), (said, value) => value < 100 && !isOblique(said)).replace(
    /(?<=^|[\s,(])(?:т[еэ]?|t)\s*(\d)(?=$|[\s,.;)])/g,
    'т$1',
  );

/** The stem of the ordinal n stands at n − 1. */
export const ORDINAL_STEMS = ordinals.split(' ');
export const ordinalOf = (stem: string): number => ORDINAL_STEMS.indexOf(stem) + 1;

const D_ORD = new RegExp(`(?<=^|\\s)(${ORDINAL_STEMS.join('|')})[а-я]{1,3}(?=\\s|$)`, 'g');

/** The numbers of the ordinals said. */
export const dOrd = (text: string): number[] => [...low(text).matchAll(D_ORD)].map(([, stem]) => ordinalOf(stem!));

/** The numbers that a text holds in digits. */
export const numbersOf = (text: string): number[] =>
  allMatches(text, /\d+(?:[.,]\d+)?/g).map((number) => Number(number.replace(',', '.')));
