// no-i18n-file: Russian endings
/** What a word may do in a sentence, as a number: all that tells whether words can stand by themselves as one. */
import { memoizeByText } from '../../base/memoizeByText.ts';
import { isFinding, isNoun, isSaidAbsent, isStructure } from './learned.ts';
import { COUNTED, type ShapedWord } from './shape.ts';
import { isAdjective, isOblique, isPredicate, isPreposition } from './wordForms.ts';

const DENIAL = /^(?:нет|не|без|ни|отсутству[а-я]+)$/;

const [ADJECTIVE, OBLIQUE, NOUN, SIDE] = [7, 8, 9, 10];
/** Behind these a word stands for itself, or for all with its ending. */
const OTHERS = 16;

const hashOf = (text: string): number => {
  let hash = 0x811c9dc5;
  for (let i = 0; i < text.length; i++) hash = Math.imul(hash ^ text.charCodeAt(i), 0x01000193);
  return (hash ^ (hash >>> 15)) & 0xffff;
};

const kindOf = (word: string): number => {
  if (/^[\d]/.test(word)) return COUNTED.number;
  if (DENIAL.test(word)) return COUNTED.denial;
  if (isPreposition(word)) return OTHERS + hashOf(word);
  if (/^с(?:права|лева)$/.test(word)) return SIDE;
  if (isFinding(word)) return COUNTED.finding;
  if (isPredicate(word)) return COUNTED.predicate;
  if (isStructure(word)) return COUNTED.structure;
  if (isSaidAbsent(word)) return COUNTED.absent;
  if (isNoun(word)) return NOUN;
  if (isAdjective(word)) return ADJECTIVE;
  return isOblique(word) ? OBLIQUE : OTHERS + hashOf(word.slice(-2));
};

export const shapedWord = memoizeByText((word): ShapedWord => ({ kind: kindOf(word), stem: hashOf(word.slice(0, 6)) }));
