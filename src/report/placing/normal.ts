// no-i18n-file: spoken Russian
/** Whether a remark says only that things are normal or absent. */
import { memoizeByText } from '../../base/memoizeByText.ts';
import { takesBack } from '../language/corrections.ts';
import { sentencesOf, trimmedPieces } from '../language/forms.ts';
import { withCommas } from './commas.ts';
import { qualityFeatures } from './features.ts';
import { isFinding, normality } from './learned.ts';
import { plainWords, wordsOf } from './words.ts';

const scoreOf = (text: string): number => normality(qualityFeatures(plainWords(text)));

/** A remark in words that tell nothing may be a finding. */
const CERTAIN = 0.25;
/** So surely something was found. */
const SURELY = -4;

/** For parts of sentences, which may lack what they speak of. */
export const resemblesFinding = (text: string): boolean => scoreOf(text) < SURELY;
/** For a clause that holds no other. «Нет, справа 3 см» denies nothing. */
export const resemblesNormal = (text: string): boolean => !takesBack(text) && scoreOf(text) > CERTAIN;

/** «Тендинопатия сухожилия разрыва нет» may have a comma, and says two things. */
const PERHAPS = -1;
/** Not in «протрузии L4-L5, L5-S1 не выявлены» and «без отёка, атрофии» */
const CLAUSE_END = /(?<!(?<![а-яё])без [^,]*),(?!\d| ?(?:th|[clst])\d)|;| но /i;

/** «Печень не увеличена, контуры неровные» is not normal. */
export const saysNormal = memoizeByText((text): boolean =>
  sentencesOf(text).every((sentence) => {
    const said = sentence.replace(/[.!?;\s]+$/, '');
    const clauses = trimmedPieces(withCommas(said, PERHAPS), CLAUSE_END);
    return resemblesNormal(said) && !clauses.some(resemblesFinding);
  }),
);

const PROBABLY = -3;
/** «Конкремент 5 мм», but not «лимфоузлы до 7 мм», which may as well be normal. */
export const tellsOfFinding = (text: string): boolean =>
  !saysNormal(text) && (scoreOf(text) < PROBABLY || wordsOf(text).some(isFinding));
