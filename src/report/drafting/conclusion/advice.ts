/** What in a dictated conclusion is advice: «холецистолитиаз · консультация хирурга». */
import { memoizeByText } from '../../../base/memoizeByText.ts';
import { placeOf, qualityFeatures, tokensOf } from '../../placing/features.ts';
import { scorer } from '../../placing/learned.ts';

const adviceScore = scorer('advice');
/** Above 0 for advice, below for a diagnosis. */
const advises = memoizeByText((text): number =>
  adviceScore(qualityFeatures(tokensOf(text).map(({ word }) => word)).map(placeOf)),
);
export const isAdvice = (text: string): boolean => advises(text) > 0;

/** So much of what tells that one is advice and the other none tells that these are two sentences. */
const COUNTS = 2;
/** How surely one of two stretches of words is advice, and the other none. */
export function areApart(before: readonly string[], behind: readonly string[]): number {
  const [one, other] = [before, behind].map((words) => advises(words.join(' '))) as [number, number];
  return one * other < 0 ? COUNTS * Math.min(Math.abs(one), Math.abs(other)) : 0;
}
