// no-i18n-file: Russian letters
/** The words that findings are written with; many surnames are such words too, as «Белая» and "Long". */
import { adjectiveForms } from '../../base/russianCases.ts';
import { low } from '../../base/wordEdges.ts';
import words from './findingWords.json';

const PLURAL_GENITIVE = /[ое]в$/;

/** «Зубов» and «Рогов» are surnames and «удаление зубов», too. */
export const isLikePlural = (word: string): boolean => PLURAL_GENITIVE.test(low(word));

/**
 * Adjectives count in every form, and nouns in the plural that surnames are made of. Of other words only those that
 * findings have: «болезнь Крона», but no «Крон».
 */
export function isFindingWord(word: string): boolean {
  const one = low(word);
  if (!/^[a-zа-яა-ჰ]+$/.test(one)) return false;
  const forms = adjectiveForms(one) ?? (isLikePlural(one) ? `${one}|${one.replace(PLURAL_GENITIVE, '')}` : one);
  // Few words are ever asked for, so a table of all would cost more than it saves.
  return new RegExp(`(?<![a-zа-яა-ჰ])(?:${forms})(?![a-zа-яა-ჰ])`).test(words);
}
