/** Whether a remark says only that things are normal, absent, or how large they are. */
import { memoizeByText } from '../../base/memoizeByText.ts';
import { takesBack } from '../language/corrections.ts';
import { sentencesOf, trimmedPieces } from '../language/forms.ts';
import { tellsFinding } from './agreement.ts';
import { gapFeatures, qualityFeatures, tokensOf } from './features.ts';
import { gapScore, isSaidAbsent, normality, sizes } from './learned.ts';
import { sizeIn } from './sizeSaid.ts';
import { isPredicate } from './wordForms.ts';
import { wordsOf } from './words.ts';

const scoreOf = (text: string): number => normality(qualityFeatures(tokensOf(text).map(({ word }) => word)));

/** A little more than any example is no finding yet. */
const MARGIN = 1.1;

/** Undefined when more is said than a size. */
function hasNormalSize(text: string): boolean | undefined {
  const size = sizeIn(text);
  return size && size.mm <= MARGIN * (sizes[size.of] ?? 0);
}

/** A remark in words that tell nothing may be a finding. */
const CERTAIN = 0.5;
/** So surely something was found. */
const SURELY = -4;

/** For parts of sentences, which may lack what they speak of. */
export const resemblesFinding = (text: string): boolean => scoreOf(text) < SURELY;

const states = (word: string): boolean => tellsFinding(word) || isPredicate(word);

/** «Менингиома без отёка» and «сигнал дисков снижен грыж нет» are findings, whatever is denied behind them. */
function isFound(clause: string): boolean {
  const words = wordsOf(clause);
  const denial = words.findIndex((word) => /^(?:не|нет|без)$/.test(word) || isSaidAbsent(word));
  const said = denial < 0 ? words : words.slice(0, denial);
  return said.some(states) && scoreOf(said.join(' ')) < SURELY;
}

/** Where one thing may end and another begin, without a mark: «почки с кистами» · «мочевой пузырь обычный». */
const LIKELY = -5;

function partsOf(clause: string): string[] {
  const tokens = tokensOf(clause);
  const words = tokens.map(({ word }) => word);
  const starts = tokens.flatMap(({ start }, i) =>
    i > 1 && i < words.length - 1 && gapScore(gapFeatures(words, [0], i)) > LIKELY ? [start] : [],
  );
  return [0, ...starts].map((start, i) => clause.slice(start, starts[i]));
}

/** So probably a part of a clause tells of a finding. */
const PROBABLY = -2;
const isFoundInPart = (part: string): boolean => !hasNormalSize(part) && scoreOf(part) < PROBABLY;

/** «МР-признаков стенозов и патологической извитости не выявлено», but not «киста, признаков воспаления нет» */
const DENIES_SIGNS = /^(?:[^\s,]+[- ])?признаков (?:(?! нет| не ).)+ (?:не [а-я]+о|нет)$/i;

const isNormal = (clause: string): boolean =>
  hasNormalSize(clause) ?? (scoreOf(clause) > CERTAIN && !isFound(clause) && !partsOf(clause).some(isFoundInPart));

/** «Печень не увеличена, контуры неровные» is none, and «селезёнка 110 мм» is one. */
export const saysNormal = memoizeByText((text): boolean =>
  sentencesOf(text).every((sentence) => {
    const said = sentence.replace(/[.!?;\s]+$/, '');
    // «Нет, справа 3 см» denies nothing.
    if (takesBack(said)) return false;
    if (DENIES_SIGNS.test(said)) return true;
    return trimmedPieces(said, /,(?!\d)|;| но /).every(isNormal);
  }),
);
