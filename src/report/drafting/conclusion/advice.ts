// no-i18n-file: spoken Russian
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
const isOnlyAdvice = (sentence: string): boolean => isAdvice(sentence) && !isDiagnosis(sentence.split(',', 1)[0]!);

const NAMES_NO_ORGAN = /^(?:\p{L}+ )?(?:[Кк]онтроль|\p{Lu}{2,})(?: (?:с контраст\p{L}+|через (?:\d+ )?\p{L}+))*\.?$/u;
/** By itself it doesn't tell what is to be looked at: «рекомендовано УЗИ», «контроль через 3 месяца», but not «КТ лёгких». */
export const namesNoOrgan = (advice: string): boolean => NAMES_NO_ORGAN.test(advice);
/** «По нему рекомендовано УЗИ» */
const POINTS_BACK = /(?<![а-яё])(?:н?(?:его|ему|ими?|их|е[ейё])|н[её]м)(?![а-яё])/i;

/** «Первое обследование» may as well tell what the study was made for. */
const SURELY = 3;
export const isSurelyAdvice = (sentence: string): boolean => isOnlyAdvice(sentence) && advises(sentence) > SURELY;
/** «Неврологу сообщил по телефону» and «врачу сообщено» rather tell what was done already. */
const isDone = (sentence: string): boolean =>
  plainWords(sentence).some((word) => /^(?:сообщ|переда|извещ|оповещ)ен/.test(word)) ||
  (!isSurelyAdvice(sentence) && plainWords(sentence).some((word) => /[аеияу]л[аи]?$/.test(word) && !isNoun(word)));

/** What of a conclusion is told under the advice: what ends it, and between diagnoses what isn't only for the one before it. */
export function advisedIn(sentences: readonly string[]): string[] {
  const diagnosed = Math.max(
    0,
    sentences.findLastIndex((one) => !isOnlyAdvice(one) && !isDone(one)),
  );
  const isForAll = (one: string) => isSurelyAdvice(one) && !namesNoOrgan(one) && !POINTS_BACK.test(one);
  return sentences.filter((one, i) => (i > diagnosed ? !isDone(one) : i < diagnosed && isForAll(one)));
}
