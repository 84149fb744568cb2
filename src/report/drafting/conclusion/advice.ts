/** What in a dictated conclusion is advice: «холецистолитиаз · консультация хирурга». */
import { memoizeByText } from '../../../base/memoizeByText.ts';
import { placeOf, qualityFeatures } from '../../placing/features.ts';
import { isFinding, isNoun, scorer } from '../../placing/learned.ts';
import { plainWords } from '../../placing/words.ts';

const adviceScore = scorer('advice');
/** Above 0 for advice, below for a diagnosis. */
const advises = memoizeByText((text): number => adviceScore(qualityFeatures(plainWords(text)).map(placeOf)));
export const isAdvice = (text: string): boolean => advises(text) > 0;

/** So much of what tells that one is advice and the other none tells that these are two sentences. */
const COUNTS = 2;
/** «Холедохолитиаз · конкремент»: a diagnosis begins right behind another. */
const ANOTHER = 3;
/** How surely two stretches of words are two sentences: two diagnoses, or one and advice. */
export function areApart(before: readonly string[], behind: readonly string[]): number {
  const [one, other] = [before, behind].map((words) => advises(words.join(' '))) as [number, number];
  if (one * other < 0) return COUNTS * Math.min(Math.abs(one), Math.abs(other));
  return isNoun(before.at(-1)!) && isFinding(behind[0]!) ? ANOTHER : 0;
}

/** «Камень почки», but not «сопоставление с уровнем ПСА», which may be either. */
const DIAGNOSIS = -4;
export const isDiagnosis = (text: string): boolean => advises(text) < DIAGNOSIS;

/** «Узел щитовидной железы, рекомендовано УЗИ» is a diagnosis, with what is to be done about it. */
export const isOnlyAdvice = (sentence: string): boolean =>
  isAdvice(sentence) && !isDiagnosis(sentence.split(',', 1)[0]!);
