/** Text from elsewhere may be another patient's report. */
// no-i18n-file
import { escapePattern, WORD_START } from '../../base/wordEdges.ts';
import { patientWords } from '../drafting/patientWords.ts';
import { scrubWithAge } from '../drafting/personalData.ts';
import { capitalised } from '../language/finishSentence.ts';

const CONCLUSION = /^\s*(?:заключение|выводы?)(?![а-яё])/i;

export interface ForeignText {
  text: string;
  /** What told who the patient is. */
  removed: string[];
  /** It had the conclusion about somebody else. */
  concluded: boolean;
}

function scrubLine(line: string, patient: string) {
  const { removed } = scrubWithAge(line, patient);
  if (!removed.length) return { text: line, removed };
  // «У Ивановой И. И. киста»
  const bare = removed.reduce(
    (rest, name) => rest.replace(new RegExp(`${WORD_START}у\\s+(?=${escapePattern(name)})`, 'i'), ''),
    line,
  );
  return { text: capitalised(scrubWithAge(bare, patient).text), removed };
}

/** `patient` is what the open study's files call the patient. */
export function withoutPerson(text: string, patient: string): ForeignText {
  const lines = text.split('\n').map((line) => scrubLine(line, patient));
  const removed = lines.flatMap((line) => line.removed);
  if (!removed.length) return { text, removed, concluded: false };
  const isOwn = patientWords(patient)(text).length > 0;
  const end = isOwn ? -1 : lines.findIndex((line) => CONCLUSION.test(line.text));
  const kept = (end < 0 ? lines : lines.slice(0, end)).filter((line) => line.text || !line.removed.length);
  return { text: kept.map((line) => line.text).join('\n'), removed, concluded: end >= 0 };
}
