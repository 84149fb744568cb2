// no-i18n-file: spoken Russian
/** One form for the many ways to say a size or a spinal level. */
import { low } from '../../base/wordEdges.ts';
import { allMatches, withDecimalPoints } from './forms.ts';
import { withFractions } from './fractions.ts';
import { areNeighbours, withLevelsWritten } from './levels.ts';
import { inDigits } from './numberWords.ts';
import { withShortUnits } from './units.ts';

/** «l45», «l4–5» and «l4/5» */
const DENSE_PAIR = /\b(?<![clst]\d\d?-)(?:([lc])([1-6])(\d)|([clst])(\d\d?)\s*[–—/-][\s–—-]*(\d\d?))(?!\.?\d)/g;

/** «На уровне эль четыре пять, 12 на 8 миллиметров» gives «l4-l5, 12 × 8 мм». */
export const factText = (text: string): string =>
  low(withShortUnits(withFractions(withLevelsWritten(inDigits(withDecimalPoints(text).replace(/\r?\n/g, '; '))), '.')))
    .replace(/\s+/g, ' ')
    .replace(/\b[mc]m\b/g, (unit) => (unit === 'mm' ? 'мм' : 'см'))
    .replace(/\bth(?=\d)|(?<=\d-)th(?=\d)/g, 't')
    .replace(/\b([clst]\d\d?)\s*[–—/-]?\s*([clst]\d\d?)\b/g, '$1-$2')
    .replace(DENSE_PAIR, (whole, ...[l, n, k, letter = l, upper = n, lower = k]) =>
      areNeighbours(upper, lower) ? `${letter}${upper}-${letter}${lower}` : whole,
    )
    .replace(/(?:(?:на уровне|сегмент[ае]?)\s+)+(?=[clst]\d)/g, '')
    .replace(/(?<=\d)\s*(?:[×хx]|на)\s*(?=\d)/g, ' × ');

/** A vertebra or a pair of them in a text that went through `factText`. */
export const FACT_LEVEL = /\b[clst]\d\d?(?:-[clst]\d\d?)?\b/g;

export const factLevels = (facts: string): string[] => allMatches(facts, FACT_LEVEL);

/** A pair of vertebrae as written, as source for a pattern that ignores case. */
export const D_LEVEL = '(?:th|[ctls])\\d\\d?\\s*[-–—]\\s*(?:th|[ctls])?\\d\\d?';
