/** Finds the patient of the open study in a text: the name in any case, order and alphabet, and the numbers. */
import { fold, isFormOf, partsOf, soundOf } from '../../dicom/patient/nameParts.ts';
import { allMatches } from '../language/forms.ts';
import { isOrdinary } from './ordinaryWords.ts';

const WORDS = /[\p{L}\d]+/gu;
const LONGEST_ENDING = 3;

/** `patient` holds whatever names the patient, as the files spell it. An ordinary word of reports is no name. */
export function patientWords(patient: string): (text: string) => string[] {
  const numbers = new Set(allMatches(patient, WORDS).filter((word) => /\d{3}/.test(word)));
  const names = partsOf(patient)
    .filter(({ word }) => word.length > 2 && !isOrdinary(word))
    .map((part) => ({ part, stem: part.sound.replace(/(?<=..)[aeiou]+$/, '') }));
  const isPatients = (word: string): boolean => {
    if (numbers.has(word)) return true;
    if (/\d/.test(word) || word.length < 3 || isOrdinary(word)) return false;
    const sound = soundOf(fold(word));
    // «Шевченке», though it has no other cases
    const isLonger = (stem: string) =>
      stem.length > 2 && sound.startsWith(stem) && sound.length - stem.length <= LONGEST_ENDING;
    return names.some(({ part, stem }) => isFormOf(part, fold(word)) || isLonger(stem));
  };
  return (text) => (numbers.size + names.length > 0 ? allMatches(text, WORDS).filter(isPatients) : []);
}
