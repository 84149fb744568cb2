// no-i18n-file: spoken Russian
/** A list of levels: «протрузия C4-C5 2 мм, C5-C6 3 мм». */
import { FACT_LEVEL, factText } from '../language/factText.ts';
import { gapFeatures, tokensOf } from './features.ts';
import { gapScore, isNoun } from './learned.ts';
import { LINK_AT_END } from './sentence.ts';

const LEVEL = 'уровень';
const LEVEL_AND_SIZE = /^(?:и )?уровень,? (?:до |около )?\d[\d. ×-]*(?:мм|см)?(?: с(?:прав|лев)а)?$/;

/** In «протрузия C4-C5 2 мм, C5-C6 3 мм» the second level has a protrusion, too. */
export function withSameFinding(remark: string, fragment: string): string {
  const plain = factText(fragment)
    .replace(FACT_LEVEL, LEVEL)
    .replace(/[.\s]+$/, '');
  const [, finding] = /^([^\d]{3,40}?)(?: на уровне| диска)? (?:Th|[CLST])\d/.exec(remark) ?? [];
  return finding && LEVEL_AND_SIZE.test(plain) ? `${finding} ${fragment.replace(/^и /, '')}` : fragment;
}

/** Between two levels of a list stands nothing of its own: «протрузии C4-C5 и C5-C6 по 2 мм». */
export const saysMore = (words: readonly string[]): boolean => words.some((word) => /^\d/.test(word) || isNoun(word));

/** «Протрузия L3-L4 3 мм определяется грыжа L5-S1»: one remark for each level, cut where another most likely begins. */
export function byLevels(remark: string): string[] {
  const tokens = tokensOf(remark);
  const words = tokens.map(({ word }) => word);
  const levels = words.flatMap((word, i) => (word === '§§' ? [i] : []));
  const starts = levels.slice(1).flatMap((at, n) => {
    const last = levels[n]! + 1;
    const isOther =
      remark.slice(tokens[at]!.start, tokens[at]!.end) !== remark.slice(tokens[last - 1]!.start, tokens[last - 1]!.end);
    if (!isOther || !saysMore(words.slice(last, at))) return [];
    const gaps = words.slice(last, at + 1).map((_, i) => gapScore(gapFeatures(words, [0], last + i)));
    return [last + gaps.indexOf(Math.max(...gaps))];
  });
  return [0, ...starts].map((start, n) =>
    remark
      .slice(n ? tokens[start]!.start : 0, starts[n] === undefined ? undefined : tokens[starts[n]!]!.start)
      .replace(starts[n] === undefined ? '' : LINK_AT_END, ''),
  );
}
