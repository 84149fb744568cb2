/** Text from elsewhere may be another patient's report. */
// no-i18n-file
import { patientWords } from '../drafting/patientWords.ts';
import { scrubWithAge } from '../drafting/personalData.ts';

const CONCLUSION = /^\s*(?:заключение|выводы?)(?![а-яё])/i;

export interface ForeignText {
  text: string;
  /** What told who the patient is. */
  removed: string[];
  /** It had the conclusion about somebody else. */
  concluded: boolean;
}

/** `patient` is what the open study's files call the patient. */
export function withoutPerson(text: string, patient: string): ForeignText {
  const lines = text.split('\n').map((line) => scrubWithAge(line, patient));
  const removed = lines.flatMap((line) => line.removed);
  if (!removed.length) return { text, removed, concluded: false };
  const isOwn = patientWords(patient)(text).length > 0;
  const end = isOwn ? -1 : lines.findIndex((line) => CONCLUSION.test(line.text));
  const kept = (end < 0 ? lines : lines.slice(0, end)).filter((line) => line.text || !line.removed.length);
  return { text: kept.map((line) => line.text).join('\n'), removed, concluded: end >= 0 };
}
