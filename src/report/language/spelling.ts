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
    'ipmn|slap|вса|нса|оса|пма|сма|зма|пса|зса|сак|бзо|впш|онмк|тэла|авм|чмн|члс|фв|кдр|кдо|ксо|лж|пж',
  ].join('|'),
  'gi',
);

/** «М1 сегмент», «сегмент V2» */
const VESSEL_SEGMENT =
  /(?<![a-zа-яё\d])[амрampv][1-4](?=\s+сегмент)|(?<=сегмент[а-яё]*\s+)[амрampv][1-4](?![a-zа-яё\d])/gi;

const upper = (word: string): string => word.toUpperCase();

/** With the capitals of names, abbreviations and spinal levels, and sizes in digits. */
export const asWritten = (text: string): string =>
  withSizesWritten(withNamesWritten(withLevelLetters(text)))
    .replace(ABBREVIATIONS, upper)
    .replace(VESSEL_SEGMENT, upper);
