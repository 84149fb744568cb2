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
  // «Менисков»
  if (/[а-я]{4}[ое]в$/.test(word)) return 'g';
  // «Немного», «без особенностей», «в норме», «отёк»
  if (
    AMOUNT.test(word) ||
    isPreposition(word) ||
    isPredicate(word) ||
    isNoun(word) ||
    /(?<!г)о$/.test(word) ||
    tellsFinding(word)
  )
    return '!';
  // «За маткой», but «в левой»
  if (isOblique(word) || /[а-я]{3}[оеё]м$/.test(word)) return isNoun(`${word.slice(0, -2)}а`) ? 'n' : 'a';
  return isOfStructure(word) ? 'g' : 'n';
}

const WHERE = /^(?:pa*[ng]?|s)(?:&?(?:pa*[ng]?|s|a|g)|&n)*$/;

/** «Правой почке», «почек»: the second place of something. */
export const isSecondPlace = (words: readonly string[]): boolean => /^(?:p?[ang]+)$/.test(words.map(kindOf).join(''));

export const onlySaysWhere = (words: readonly string[]): boolean => WHERE.test(words.map(kindOf).join(''));
