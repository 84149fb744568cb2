/** Where the commas of a remark belong. */
import { MONTH } from '../language/dates.ts';
import { tokensOf } from './features.ts';
import { type Marks, marksBetween } from './heardDictation.ts';

/** Rather a comma too few than one too many, most where only the text itself tells. */
const SURELY = { alone: 0.4, heard: 0.2 };

const IS_MONTH = new RegExp(`^${MONTH}$`);

/** «L1, L2 и L3» was written so by the program. */
const TYPED = /[,;:](?!\d|\s*$| (?:Th|[CLS])\d)/;

/** «В таламусе, 6 мм, и в лучистом венце»: what a comma began, one ends. */
const OPENED = /(, (?:(?:до|около|был[аои]?) )?\d+(?: на \d+)* [мс]м)(\s+и\s)/g;

/**
 * Speech has no commas. What was typed with marks keeps its own. `surely`: how much has to tell of one. `heard`: the marks before its last
 * words, where more is known than the text itself tells.
 */
export function withCommas(text: string, surely?: number, heard?: readonly Marks[]): string {
  if (TYPED.test(text.replace(/^[^,;:]*: /, ''))) return text;
  const least = surely ?? (heard ? SURELY.heard : SURELY.alone);
  const tokens = tokensOf(text);
  const between = tokens.map(({ start }, i) => text.slice(tokens[i - 1]?.end ?? start, start));
  const marks =
    heard && heard.length >= tokens.length
      ? heard.slice(heard.length - tokens.length)
      : marksBetween(
          tokens.map(({ word }) => word),
          between.map((gap, i) => !i || /[\n:]/.test(gap)),
        );
  const isComma = ({ word }: { word: string }, i: number): boolean => {
    const last = tokens[i - 1];
    // «T3b» and «Т2-сигнал» are one word.
    if (!last || /^-?$|[,:]/.test(between[i]!)) return false;
    // «Переломы 5 6 и 7 рёбер», but not «52 × 40 мм»
    if (/^\d/.test(word) && /^\d/.test(last.word)) return !between[i]!.trim();
    // «18 сентября 2024 года»
    if (/^\d{4}$/.test(word) && IS_MONTH.test(last.word)) return false;
    return Math.log(marks[i]!.comma / marks[i]!.none) > least;
  };
  return tokens
    .map((token, i) => {
      const piece = text.slice(i ? token.start : 0, tokens[i + 1]?.start);
      return i + 1 < tokens.length && isComma(tokens[i + 1]!, i + 1) ? piece.replace(/\s+$/, ', ') : piece;
    })
    .join('')
    .replace(OPENED, '$1,$2');
}
