/** Where the commas of a remark belong. */
import { inOneGo } from '../../base/yielding.ts';
import { gapFeatures, placeOf, tokensOf } from './features.ts';
import { clauseShapeScore, commaScore } from './learned.ts';
import { gapsBetween } from './marks.ts';
import { bestParts } from './parts.ts';
import { LONGEST, shapeOf } from './shape.ts';
import { shapedWord } from './wordKinds.ts';

/** Rather a comma too few than one too many, but not where the doctor drew breath. */
const SURELY = 0.5;
const AT_PAUSE = -1.5;
const NEVER = { begins: -Infinity, goesOn: 0 };

/** How well the words from each one on suit being a clause, by its length. */
function clausesFrom(words: readonly string[]): Float64Array[] {
  const shaped = words.map(shapedWord);
  return words.map((_, from) => {
    const comma = from ? commaScore(gapFeatures(words, from).map(placeOf)) : 0;
    const length = Math.min(LONGEST, words.length - from);
    return Float64Array.from({ length }, (_, n) => comma + clauseShapeScore(shapeOf(shaped, from, from + n + 1)));
  });
}

/** Speech has no commas. What was typed with marks keeps its own. `surely`: how much has to tell of one. */
export function withCommas(text: string, surely = SURELY): string {
  if (/[,;:](?!\d|\s*$)/.test(text)) return text;
  const tokens = tokensOf(text);
  const words = tokens.map(({ word }) => word);
  const told = inOneGo(gapsBetween(words));
  const gaps = tokens.map(({ word, start }, i) => {
    if (!i) return { begins: 0, goesOn: 0 };
    const { word: last, end } = tokens[i - 1]!;
    const between = text.slice(end, start);
    const isNumber = /^\d/.test(word);
    // «Переломы 5 6 и 7 рёбер», but neither «52 × 40 мм» nor «миома · 4 см»
    if (isNumber && /^\d/.test(last)) return between.trim() ? NEVER : { begins: 0, goesOn: -Infinity };
    return { begins: told[i]!.mark - (between.includes('\n') && !isNumber ? AT_PAUSE : surely), goesOn: 0 };
  });
  const { parts } = bestParts(clausesFrom(words), gaps);
  const starts = new Set(parts.map(({ from }) => from));
  return tokens
    .map(({ start }, i) => {
      const piece = text.slice(i ? start : 0, tokens[i + 1]?.start);
      return starts.has(i + 1) ? piece.replace(/\s+$/, ', ') : piece;
    })
    .join('');
}
