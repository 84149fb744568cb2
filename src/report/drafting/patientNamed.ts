// no-i18n-file: spoken Russian
/** What a dictation says of the patient's person belongs into no section: «пациентка Иванова Мария Петровна, 45 лет». */
import { low } from '../../base/wordEdges.ts';
import { isNoun } from '../placing/learned.ts';
import { wordsOf } from '../placing/words.ts';
import { hasRecordLabel, scrubWithAge } from './personalData.ts';
import { COUNT_WORD, END, START } from './personalNumbers.ts';

const PRESENTS = new RegExp(
  `${START}(?:пациент(?:ка|у|ки)?|больн(?:ой|ая)(?=\\s+[А-ЯЁа-яё]+\\s+[А-ЯЁа-яё]+)|фамилия|фио|отчество|зовут|рождения|г\\.\\s?р)${END}`,
  'i',
);
const ONLY_PERSON = new RegExp(
  `^(?:${START}(?:пациент(?:ка)?|больн(?:ой|ая)|мужчина|женщина|мальчик|девочка|фамилия|имя|отчество|фио|возраст|пол|мужской|женский|лет|года?|рождения|\\d{1,4}|${COUNT_WORD})${END}[\\s.,:;-]*)+$`,
);
const NAMES_PERSON = /пациент|больн|мужчина|женщина|мальчик|девочка|возраст|рождения|фамилия|фио|лет/;

/** Nothing else in it has a meaning, so that it can't be a finding in rare words. */
const isWholeName = (phrase: string, rest: string): boolean =>
  !rest && /\s/.test(phrase.trim()) && !wordsOf(phrase).some(isNoun);

const LABEL = /^(?:пациент(?:ка)?|больн(?:ой|ая))[\s,:]+/i;

/** «Больная Сорока миома 3 см» is no «больная миома». */
function withoutLabel(rest: string, phrase: string, removed: string[]): string {
  const named = low(phrase.replace(LABEL, ''));
  return removed.some((name) => named.startsWith(low(name))) ? rest.replace(LABEL, '') : rest;
}

/** Initials end no phrase. */
const PHRASE_END = /(\s*\n\s*|(?<=[а-яё\d]{2}[.!?])\s+)/i;

/** `patient` is what the study's files call the patient. Whatever was cut out is in `removed`, to be shown. */
export function withoutPatient(text: string, patient: string): { text: string; removed: string[] } {
  const removed: string[] = [];
  const phrases = text.split(PHRASE_END).map((phrase, i) => {
    if (i % 2 || !phrase) return phrase;
    const cut = scrubWithAge(phrase, patient);
    const isCut =
      cut.removed.length > 0 && (isWholeName(phrase, cut.text) || PRESENTS.test(phrase) || hasRecordLabel(phrase));
    const rest = isCut ? withoutLabel(cut.text, phrase, cut.removed) : phrase;
    if (isCut) removed.push(...cut.removed);
    if (!ONLY_PERSON.test(low(rest)) || !(isCut || NAMES_PERSON.test(low(rest)))) return rest;
    removed.push(rest);
    return '';
  });
  return removed.length > 0 ? { text: phrases.join('').trim(), removed } : { text, removed };
}
