// no-i18n-file: spoken Russian
/** A list of levels: «протрузия C4-C5 2 мм, C5-C6 3 мм». */
import { D_LEVEL, FACT_LEVEL, factText } from '../language/factText.ts';
import { allMatches } from '../language/forms.ts';
import { singular } from './agreement.ts';
import { gapFeatures, tokensOf } from './features.ts';
import { gapScore, isNoun } from './learned.ts';
import { LINK_AT_END } from './sentence.ts';

const ENDS_WITH_LEVEL = new RegExp(`${D_LEVEL},?$`, 'i');
const BEGINS_WITH_LEVEL = new RegExp(`^(?:и )?${D_LEVEL}`, 'i');
const LEVEL = 'уровень';
const LEVEL_AND_SIZE = /^(?:и )?уровень,? (?:до |около )?\d[\d. ×-]*(?:мм|см)?(?: с(?:прав|лев)а)?$/;

const FINDING = /^([^\d]{3,40}?)(?: на уровне| дисков| диска)? (?=(?:Th|[CLST])\d)/;

const isLevelAndSize = (text: string): boolean =>
  LEVEL_AND_SIZE.test(
    factText(text)
      .replace(FACT_LEVEL, LEVEL)
      .replace(/[.\s]+$/, ''),
  );

/** In «протрузия C4-C5 2 мм, C5-C6 3 мм» the second level has a protrusion, too. */
export function withSameFinding(remark: string, fragment: string): string {
  const [, finding] = FINDING.exec(remark) ?? [];
  return finding && isLevelAndSize(fragment) ? `${singular(finding)} ${fragment.replace(/^и /, '')}` : fragment;
}

/** «Протрузии C4-C5» · «и C5-C6 по 2 мм», «протрузии C4-C5 2 мм» · «C5-C6 3 мм» */
export const goesOnWithList = (remark: string, next: string): boolean =>
  FINDING.test(remark) && (isLevelAndSize(next) || (ENDS_WITH_LEVEL.test(remark) && BEGINS_WITH_LEVEL.test(next)));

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
  const parts = [0, ...starts].map((start, n) =>
    remark
      .slice(n ? tokens[start]!.start : 0, starts[n] === undefined ? undefined : tokens[starts[n]!]!.start)
      .replace(starts[n] === undefined ? '' : LINK_AT_END, ''),
  );
  const [first = '', ...others] = parts;
  // «Протрузии дисков» of several levels, each of which has one.
  return others.length > 0
    ? [first.replace(FINDING, singular), ...others.map((part) => withSameFinding(first, part))]
    : parts;
}

/** Not «от 2 до 4 мм» */
const SAME_SIZE = /(?<!от \d[\d,]* )(?:по|до|около) \d[\d,. ]*[мс]м/;
const PAIR = new RegExp(D_LEVEL, 'gi');
const LIST = new RegExp(`^(.*?)(${D_LEVEL}(?:(?:,| и|, и)? ${D_LEVEL})+)(.*)$`, 'is');

/** «Протрузии C4-C5 и C5-C6 по 2 мм», told of each level where `isOfLevel` says that it belongs there. */
export function ofEachLevel(remark: string, isOfLevel: (text: string) => boolean): string[] {
  const [, before = '', list = '', behind = ''] = LIST.exec(remark) ?? [];
  if (allMatches(before + behind, PAIR).length > 0 || !SAME_SIZE.test(behind)) return [remark];
  const said = (text: string) => singular(text).replace(/(^| )по (?=\d)/, '$1');
  const each = allMatches(list, PAIR).map((level) => said(before) + level + said(behind));
  return each.length > 1 && each.every(isOfLevel) ? each : [remark];
}
