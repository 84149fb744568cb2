// no-i18n-file: spoken Russian
/** Whether a remark says only that things are normal or absent. */
import { memoizeByText } from '../../base/memoizeByText.ts';
import { takesBack } from '../language/corrections.ts';
import { sentencesOf } from '../language/forms.ts';
import { withCommas } from './commas.ts';
import { placeOf, qualityFeatures } from './features.ts';
import { isFinding, scorer } from './learned.ts';
import { plainWords, wordsOf } from './words.ts';

const normalScore = scorer('normal');
/** Above 0 for what is normal. */
const scoreOf = (text: string): number => normalScore(qualityFeatures(plainWords(text)).map(placeOf));

/** A remark in words that tell nothing may be a finding. */
const CERTAIN = 0.25;
/** So surely something was found. */
const SURELY = -4;

/** For parts of sentences, which may lack what they speak of. */
export const resemblesFinding = (text: string): boolean => scoreOf(text) < SURELY;

/** Not in «протрузии L4-L5, L5-S1 не выявлены» */
const CLAUSE_END = /,(?!\d| ?(?:th|[clst])\d)/i;

/** «Печень не увеличена, контуры неровные» is not normal. */
export const saysNormal = memoizeByText((text): boolean =>
  sentencesOf(text).every((sentence) => {
    const said = sentence.replace(/[.!?;\s]+$/, '');
    // «Нет, справа 3 см» denies nothing.
    return !takesBack(said) && scoreOf(said) > CERTAIN && !withCommas(said).split(CLAUSE_END).some(resemblesFinding);
  }),
);

const PROBABLY = -3;
/** «Конкремент 5 мм», but not «лимфоузлы до 7 мм», which may as well be normal. */
export const tellsOfFinding = (text: string): boolean =>
  !saysNormal(text) && (scoreOf(text) < PROBABLY || wordsOf(text).some(isFinding));
