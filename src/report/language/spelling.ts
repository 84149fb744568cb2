// no-i18n-file: spoken Russian
/** How a report writes what a recogniser gives in small letters. */
import { wholeWord } from '../../base/wordEdges.ts';
import { withNamesWritten } from './eponyms.ts';
import { withLevelLetters } from './segments.ts';
import { withSizesWritten } from './spokenSizes.ts';

const ABBREVIATIONS = wholeWord(
  [
    'мрт|кт|мскт|узи|пэт|мра|экг|икд|огк',
    'пкс|зкс|птфс|птмс|тфхк|акс|кпс|внчс|гкс',
    'ipmn|slap|вса|нса|пма|сма|зма|тэла|авм|онмк|чмн|члс|фв|кдр|кдо|ксо|лж|пж',
  ].join('|'),
  'gi',
);

/** With the capitals of names, abbreviations and spinal levels, and sizes in digits. */
export const asWritten = (text: string): string =>
  withSizesWritten(withNamesWritten(withLevelLetters(text))).replace(ABBREVIATIONS, (word) => word.toUpperCase());
