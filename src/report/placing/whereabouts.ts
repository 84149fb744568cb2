// no-i18n-file: spoken Russian
/** Whether words only tell where something is: «в левой почке», «на уровне L4-L5», «в верхней доле правого лёгкого». */
import { oneOf, tellsFinding } from './agreement.ts';
import { isNoun, isStructure } from './learned.ts';
import { isOblique, isPredicate, isPreposition, OF_PLACE, OF_SIDE } from './wordForms.ts';

const AMOUNT = /^(?:(?:не)?много|ничего|\d.*)$/;

/** «Мозга», «железы», «печени»: part of a name. */
const isOfStructure = (word: string): boolean =>
  [word.slice(0, -1), `${word.slice(0, -1)}ь`, oneOf(word) ?? ''].some(isStructure);

/** A letter for what a word may be. */
function kindOf(word: string): string {
  if (OF_PLACE.test(word)) return 'p';
  if (OF_SIDE.test(word) || word.startsWith('§')) return 's';
  if (word === 'и') return '&';
  // «Немного», «без особенностей», «в норме», «отёк»
  if (
    AMOUNT.test(word) ||
    isPreposition(word) ||
    isPredicate(word) ||
    isNoun(word) ||
    word.endsWith('о') ||
    tellsFinding(word)
  )
    return '!';
  // «За маткой», but «в левой»
  if (isOblique(word) || /[а-я]{3}[оеё]м$/.test(word)) return isNoun(`${word.slice(0, -2)}а`) ? 'n' : 'a';
  return isOfStructure(word) ? 'g' : 'n';
}

const WHERE = /^(?:pa*[ng]?|s)(?:&?(?:pa*[ng]?|s|a|g)|&n)*$/;

export const onlySaysWhere = (words: readonly string[]): boolean => WHERE.test(words.map(kindOf).join(''));
