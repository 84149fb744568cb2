/** Where the commas of a remark belong. */
import { inOneGo } from '../../base/yielding.ts';
import { commaScores } from './commaScores.ts';
import { cutIntoClauses } from './cuts.ts';
import { tokensOf } from './features.ts';
import { isFinding, isNoun, isStructure } from './learned.ts';
import { namesOrgan } from './organNames.ts';
import { tellsWhere } from './places.ts';
import { isAdjective, isPredicate, isPreposition, OF_PLACE } from './wordForms.ts';

/** Rather a comma too few than one too many. */
const SURELY = 0.2;

/** Where several are named before anything is said of them, rather one too many: «печень, почки, селезёнка обычные». */
const IN_LIST = -1;

/** «Конус на уровне L1» waits for what is said of it, but «киста на уровне L1 5 мм» and «мышца, поднимающая …» may not. */
function onlyPlaces(words: readonly string[]): boolean {
  const saysMore = (word: string) =>
    /^\d|^(?:со?$|без|нет|котор)|щ(?:ий|ая|ее|ие)$/.test(word) || isPredicate(word) || isFinding(word);
  // «В антефлексио» tells how it lies.
  return OF_PLACE.test(words.findLast(isPreposition) ?? '') && !/ио$/.test(words.at(-1)!) && !words.some(saysMore);
}

const isName = (word: string): boolean => namesOrgan(word) || (isStructure(word) && isNoun(word));

/** Where the names end with which a remark begins. */
function endOfNames(words: readonly string[]): number {
  const end = words.findIndex((word) => !isName(word) && !isAdjective(word));
  return words.slice(0, end < 0 ? words.length : end).findLastIndex(isName);
}

/** So much tells that a clause begins where a remark does. */
const TELLS = 2;

/** Speech has no commas. What was typed with marks keeps its own. `surely`: how much has to tell of one. `clause`: where a remark begins. */
export function withCommas(text: string, surely = SURELY, clause = 0): string {
  if (/[,;:](?!\d|\s*$)/.test(text)) return text;
  const tokens = tokensOf(text);
  const words = tokens.map(({ word }) => word);
  const lastName = endOfNames(words);
  const scores = commaScores(words);
  const gaps = tokens.map(({ word, start }, i) => {
    if (!i) return { begins: 0, goesOn: 0 };
    const { word: last, end } = tokens[i - 1]!;
    const between = text.slice(end, start);
    // «T3b» and «Т2-сигнал» are one word.
    if (/^-?$/.test(between)) return { begins: -Infinity, goesOn: 0 };
    const isNumber = /^\d/.test(word);
    // «Переломы 5 6 и 7 рёбер», but neither «52 × 40 мм» nor «миома · 4 см»
    if (isNumber && /^\d/.test(last))
      return between.trim() ? { begins: -Infinity, goesOn: 0 } : { begins: 0, goesOn: -Infinity };
    const isThere = [isNoun, isAdjective, isPredicate].some((says) => says(word)) && tellsWhere(words.slice(0, i));
    if (isThere || (isPredicate(word) && text[tokens[i]!.end] !== '-' && onlyPlaces(words.slice(0, i))))
      return { begins: -Infinity, goesOn: 0 };
    const least = Math.min(surely, i > lastName ? surely : IN_LIST);
    // «Грыжа 9 мм сдавливает корешок», and «нет, частичный разрыв», which no report says
    const isFirstSaid = isPredicate(word) && !words.slice(0, i).some(isPredicate);
    const score = isFirstSaid || (i === 1 && last === 'нет') ? least : scores[i]!;
    // What the cutter has learned counts as much.
    const isClause = end <= clause && clause <= start;
    return { begins: score - 2 * least + (isClause ? TELLS : 0), goesOn: 0 };
  });
  const starts = new Set(inOneGo(cutIntoClauses(words, gaps)).map(({ from }) => from));
  return tokens
    .map(({ start }, i) => {
      const piece = text.slice(i ? start : 0, tokens[i + 1]?.start);
      return starts.has(i + 1) ? piece.replace(/\s+$/, ', ') : piece;
    })
    .join('');
}
