// no-i18n-file: spoken Russian
/** How a report writes what a recogniser gives in small letters. */
import { wholeWord } from '../../base/wordEdges.ts';
import { withLevelLetters } from './segments.ts';

const ABBREVIATIONS = wholeWord(
  [
    'мрт|кт|мскт|узи|пэт|мра|экг|икд|огк',
    'пкс|зкс|птфс|птмс|тфхк|акс|кпс|внчс|гкс',
    'ipmn|slap|вса|нса|пма|сма|зма|тэла|авм|онмк|чмн|члс|фв|кдр|кдо|ксо|лж|пж',
  ].join('|'),
  'gi',
);

/** With the capitals of abbreviations and of spinal levels. */
export const asWritten = (text: string): string =>
  withLevelLetters(text).replace(ABBREVIATIONS, (word) => word.toUpperCase());
