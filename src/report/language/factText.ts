// no-i18n-file: spoken Russian
/** One form for the many ways to say a size or a spinal level. */
import { low } from '../../base/wordEdges.ts';
import { allMatches } from './forms.ts';
import { withLevelsWritten } from './levels.ts';
import { withWholeNumbers } from './numbers.ts';
import { inDigits } from './numberWords.ts';
import { withUnitsWritten } from './units.ts';

/** «На уровне эль четыре пять, 12 на 8 миллиметров» gives «l4-l5, 12 × 8 мм». */
export const factText = (text: string): string =>
  low(withUnitsWritten(withWholeNumbers(withLevelsWritten(inDigits(text.replace(/\r?\n/g, '; '))))))
    .replace(/\s+/g, ' ')
    .replace(/\bth(?=\d)/g, 't')
    .replace(/(?:(?:на уровне|сегмент[ае]?)\s+)+(?=[clst]\d)/g, '')
    .replace(/(?<=\d)\s*(?:[×хx]|на)\s*(?=\d)/g, ' × ');

/** A vertebra or a pair of them in a text that went through `factText`. */
export const FACT_LEVEL = /\b[clst]\d\d?(?:-[clst]\d\d?)?\b/g;

export const factLevels = (facts: string): string[] => allMatches(facts, FACT_LEVEL);
