// no-i18n-file: spoken Russian
/** What the doctor says to the program and not into the report. */
import { WORD_END, wholeWord } from '../../base/wordEdges.ts';
import { withCorrectionsJoined } from '../language/corrections.ts';
import { wordStart } from '../language/forms.ts';
import { withAnswers } from './calculated.ts';

const INDEX_NAME = '(?:селез[её]ночн(?:ый|ого)\\s+индекса?|индекса?\\s+селез[её]нки)';
/** Behind the spleen's sizes nobody says whose it is. */
const ITS_INDEX = `(?:${INDEX_NAME}|индекс(?=\\s*(?:[.,\\n]|$)))`;
const COMPUTE = '(?:(?:(?:по|под|пере|рас)?счита|рассчитыва)(?:йте|й|ть)|вычисли(?:те|ть)?)';
const REFUSAL = '(не(?:\\s+(?:надо|нужно|следует))?\\s+)?';

/** Its three groups are the refusals: before the verb in either order of words, and at the end. */
const INDEX_ORDER = wholeWord(
  `(?:и\\s+)?(?:сам[аи]?\\s+)?(?:${REFUSAL}${COMPUTE}(?:[,\\s]+пожалуйста[,\\s]+|\\s+)${ITS_INDEX}|${INDEX_NAME}\\s+${REFUSAL}${COMPUTE})(\\s+не\\s+(?:надо|нужно))?`,
  'gi',
);
const NARRATIVE = /(?:не удалось|невозможно|если|можно ли|не могу|не нужно будет)$/i;

const SUMMARY_ORDER = wholeWord(
  [
    'в\\s+заключени[ие][:,]?\\s+(?:выведи|напиши|сформулируй|подведи)(?:те)?\\s+(?:краткий\\s+)?(?:итог|вывод)',
    '(?:сформулируй|составь|выведи)(?:те)?\\s+(?:кратк(?:ое|ий)\\s+)?(?:заключение|вывод|итог)',
    'заключение[:,]?\\s+(?:сформулируй|составь)(?:те)?(?:\\s+по\\s+описанию)?',
  ].join('|'),
  'gi',
);

/** The spleen index named, and the rest of its clause. */
export const INDEX_CLAIM = wordStart(`${INDEX_NAME}${WORD_END}(?:куб\\.\\s*|(?<=\\d)[.,](?=\\d)|[^.;,!?\\n])*`, 'gi');

/** A trimmed sentence that begins as a question to the doctor. */
export const CLARIFICATION = new RegExp(
  `^(?:пожалуйста[,\\s]+)?(?:(?:уточни|укажи)т[еь]|сообщите|подскажите|(?:нужно|требуется|необходимо)\\s+уточнить|каков[а-яё]*|каки[емх]|какой|какая|сколько)${WORD_END}`,
  'i',
);

/** Closes the gaps that cutting words out of a text leaves before and between its marks, and at the end of a line. */
export const withoutStrayMarks = (text: string): string =>
  text
    .replace(/([.!?;])(?:\s*[.!?;])+/g, '$1')
    .replace(/^[\s,.:;!?]+/, '')
    .replace(/[,;:]\s*(?=[.!?]|$)/g, '')
    .replace(/ +(?=[\n.,:;!?])/g, '')
    .trim();

export interface Speech {
  /** The dictation without the orders, each correction in one sentence with what it corrects. */
  text: string;
  /** The doctor asked for the spleen index. */
  calculate: boolean;
}

/** `answers`: whether what the doctor asked to be worked out is answered here. */
export function draftSpeech(dictation: string, answers = true): Speech {
  let calculate = false;
  const said = answers ? withAnswers(dictation, true) : dictation;
  const text = said
    .replace(INDEX_ORDER, (order, before, between, after, at: number) => {
      if (NARRATIVE.test(said.slice(0, at).trimEnd())) return order;
      calculate = !before && !between && !after;
      return '';
    })
    .replace(SUMMARY_ORDER, '');
  return { text: withCorrectionsJoined(text === said ? said.trim() : withoutStrayMarks(text)), calculate };
}

/** Stands between two other transcripts in the text that the model gets. */
export const THIRD_TRANSCRIPT = 'ТРЕТЬЕ РАСПОЗНАВАНИЕ:';

/** The other transcripts that `alt` holds, each without its orders. */
export const otherTranscripts = (alt = ''): string[] =>
  alt
    .split(THIRD_TRANSCRIPT)
    .map((transcript) => draftSpeech(transcript).text)
    .filter(Boolean);
