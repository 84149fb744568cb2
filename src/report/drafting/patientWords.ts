/** Finds the patient of the open study in a text: the name in any case, order and alphabet, and the numbers. */
import { skeleton } from '../../database/search/spelling.ts';
import { allMatches } from '../language/forms.ts';
import { isOrdinary } from './ordinaryWords.ts';

const WORDS = /[\p{L}\d]+/gu;
const LONGEST_ENDING = 3;

/** `patient` holds whatever names the patient, as the files spell it. An ordinary word of reports is no name. */
export function patientWords(patient: string): (text: string) => string[] {
  const words = allMatches(patient, WORDS).filter((word) => word.length > 2 && !isOrdinary(word));
  const numbers = new Set(words.filter((word) => /\d{3}/.test(word)));
  const stems = words
    .filter((word) => !/\d/.test(word))
    .map((word) => skeleton(word).replace(/(?<=..)[aeiou]+$/, ''))
    .filter(({ length }) => length > 2);
  const isPatients = (word: string): boolean => {
    if (numbers.has(word)) return true;
    if (/\d/.test(word) || word.length < 3 || isOrdinary(word)) return false;
    const bones = skeleton(word);
    return stems.some((stem) => bones.startsWith(stem) && bones.length - stem.length <= LONGEST_ENDING);
  };
  return (text) => (numbers.size + stems.length > 0 ? allMatches(text, WORDS).filter(isPatients) : []);
}
