// no-i18n-file: spoken Russian
/** What the words beside an order to the program tell, as far as that decides what they are. */
import { dWords } from '../language/forms.ts';
import { isFormOf } from '../language/nearWords.ts';
import { dNum } from '../language/numbers.ts';
import { isFinding, isNoun, isSaidAbsent, isStructure } from '../placing/learned.ts';
import { namesOrgan } from '../placing/organNames.ts';
import { standsAlone } from '../placing/reportReader.ts';
import { isAdjective, isOblique, isPredicate, OF_PLACE } from '../placing/wordForms.ts';
import { withoutTalk } from './orders.ts';

export const isPlace = (word: string): boolean => isStructure(word) || isAdjective(word);
export const hasNumber = (text: string): boolean => /\d/.test(dNum(text));
export const tellsOfFinding = (text: string): boolean => hasNumber(text) || dWords(text).some(isFinding);
export const tellsOfImages = (text: string): boolean =>
  tellsOfFinding(text) || dWords(withoutTalk(text)).some((word) => isPlace(word) || isNoun(word) || isSaidAbsent(word));

/** «Левая артерия сужена» and «в левой доле киста», but neither «увеличена» nor «надколенника цела». */
export function beginsAnew(text: string): boolean {
  const words = dWords(text).filter((word) => !/^с(?:права|лева)$/.test(word));
  const noun = words.find((word) => !isAdjective(word)) ?? '';
  const isNamed = (isNoun(noun) || namesOrgan(noun)) && !isOblique(noun);
  return standsAlone(words) || isNamed || (noun !== words[0] && /^[а-яё]{3}/.test(noun) && !isPredicate(noun));
}

/** Whether something is said of a thing: «артерия сужена», «в левой доле киста». */
export const says = (text: string): boolean =>
  hasNumber(text) ||
  /(?<![а-яё])(?:нет|без)(?![а-яё])/i.test(text) ||
  dWords(text).some((word, _, words) => isPredicate(word) || (isFinding(word) && OF_PLACE.test(words[0]!)));

export const tells = (text: string): boolean => tellsOfImages(text) || says(text);

export const lastOf = (text: string, end: RegExp): string => text.split(end).at(-1)!;
export const tellsOf = (text: string, word: string): boolean => dWords(text).some((one) => isFormOf(one, word));
