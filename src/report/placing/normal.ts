// no-i18n-file: spoken Russian
/** Whether a remark says only that things are normal, absent, or how large they are. */
import { memoizeByText } from '../../base/memoizeByText.ts';
import { takesBack } from '../language/corrections.ts';
import { sentencesOf, trimmedPieces } from '../language/forms.ts';
import { withCommas } from './commas.ts';
import { qualityFeatures, tokensOf } from './features.ts';
import { isFinding, normality, sizes } from './learned.ts';
import { sizeIn } from './sizeSaid.ts';
import { isAdjective } from './wordForms.ts';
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

/** «Тендинопатия сухожилия разрыва нет» may have a comma, and says two things. */
const PERHAPS = -1;

/** Not in «протрузии L4-L5, L5-S1 не выявлены» */
const CLAUSE_END = /,(?!\d| ?(?:th|[clst])\d)|;| но /i;

const DENIES = /^(?:не|отсутств[а-я]+)$/;
/** «Киста» and «кисты» */
const tellsFinding = (word: string): boolean =>
  isFinding(word) || (/[ыи]$/.test(word) && ['а', 'я', ''].some((ending) => isFinding(word.slice(0, -1) + ending)));

/** «Цирроз без асцита» is one, whatever isn't there, and so is «справа мелкие эрозии слева чисто». */
function namesFinding(sentence: string): boolean {
  const words = wordsOf(sentence);
  const named = words.find((word) => !isAdjective(word) && !/^с(?:права|лева)$/.test(word)) ?? '';
  // «Тендинопатия, разрыва нет» denies the tear, «кисты нет» the cyst.
  const isDenied = words.some((word) => DENIES.test(word) || (word === 'нет' && !isFinding(named)));
  return tellsFinding(named) && !isDenied;
}

const isSurelyNormal = (text: string): boolean => !namesFinding(text) && scoreOf(text) > CERTAIN;

/** «Цистерны прослеживаются, борозды не сглажены» is normal, for each clause is, whatever they resemble together. */
function isNormal(sentence: string): boolean {
  const size = hasNormalSize(sentence);
  if (size !== undefined) return size;
  const clauses = trimmedPieces(withCommas(sentence, PERHAPS), CLAUSE_END);
  return isSurelyNormal(sentence)
    ? !clauses.some(resemblesFinding)
    : clauses.length > 1 && clauses.every(isSurelyNormal);
}

/** «Печень не увеличена, контуры неровные» is none, and «селезёнка 110 мм» is one. */
export const saysNormal = memoizeByText((text): boolean =>
  sentencesOf(text).every((sentence) => {
    const said = sentence.replace(/[.!?;\s]+$/, '');
    // «Нет, справа 3 см» denies nothing.
    return !takesBack(said) && isNormal(said);
  }),
);
