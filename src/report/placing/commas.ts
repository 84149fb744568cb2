/** Where the commas of a remark belong. */
import { gapFeatures, placeOf, tokensOf } from './features.ts';
import { commaScore } from './learned.ts';

/** So surely a comma has to stand there, and where the doctor drew breath. */
const SURELY = 2;
const AT_PAUSE = -2;

/** Speech has no commas. What was typed with marks keeps its own. */
export function withCommas(text: string, surely = SURELY): string {
  if (/[,;:](?!\d|\s*$)/.test(text)) return text;
  const tokens = tokensOf(text);
  const words = tokens.map(({ word }) => word);
  const withComma = (piece: string, next: number) => {
    const least = piece.includes('\n') ? AT_PAUSE : surely;
    // «Миома · 4 см»
    const isEnd =
      next < words.length && !/^\d/.test(words[next]!) && commaScore(gapFeatures(words, next).map(placeOf)) > least;
    return isEnd ? piece.replace(/\s+$/, ', ') : piece;
  };
  return tokens.map(({ start }, i) => withComma(text.slice(i ? start : 0, tokens[i + 1]?.start), i + 1)).join('');
}
