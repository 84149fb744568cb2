// no-i18n-file: spoken Russian
/** Cuts dictation into the phrases that are placed one by one, never between a negation and what it negates. */
import { wholeWord } from '../../../base/wordEdges.ts';
import { wholePhrases } from '../../language/breaths.ts';
import { factLevels, factText } from '../../language/factText.ts';
import { distinct, sentencesOf, trimmedPieces, wordStart } from '../../language/forms.ts';

const NOT_BEFORE_WORD = wordStart('(не)\\s+(?=[а-яё])', 'gi');

/** `isHeading` tells the lines that name a section. */
export const splitSentences = (text: string, isHeading?: (line: string) => boolean): string[] =>
  wholePhrases(
    text
      .replace(NOT_BEFORE_WORD, '$1 ')
      .replace(/,\s*\n\s*/g, ', ')
      .replace(/[ \t]+/g, ' '),
    isHeading,
  ).flatMap(sentencesOf);

const ENDS_IN_NEGATION = wordStart('(?:не|без)[.!?…;,]*$', 'i');
const ENDS_IN_HERNIA = /(?:грыжи|протрузии|экструзии)[.!?…;,]*$/i;
const NEGATIVE = wholeWord('не|нет|отсутствуют', 'i');

/** A pause has cut a negation from its finding, and each line alone would say the opposite. */
export const isDetachedNegative = (line: string, next: string): boolean =>
  ENDS_IN_NEGATION.test(line) || (ENDS_IN_HERNIA.test(line) && NEGATIVE.test(next));

const SHARED_NEGATIVE = wholeWord('не|нет|отсутству[ею]т', 'i');
const BEFORE_LEVEL_PAIR = /,\s+(?=(?:на уровне\s+)?(?:th|[clst])\d\d?\s*[-–—]?\s*(?:th|[clst])\d)/i;
const SHARED_WORD = wholeWord('не|нет|обе|обоих', 'i');
const RESTART = '(?:Определяется|Выявляется|Сегмент\\s+[CLST]\\d|(?:[Сс][еи]гмент\\s+)?Я записываю)';
const BEFORE_RESTART = new RegExp(`(?:,\\s+|(?<=[^\\s,.])(?<![Нн]е)\\s+)(?=${RESTART})`);

/** «Справа диск смещён, слева расположен обычно» */
const OTHER_SIDE = /(?<=^справа (?!и слева).+?),? (?=слева )|(?<=^слева (?!и справа).+?),? (?=справа )/i;

/** For a template with a section for each side. */
export const sidesOf = (phrase: string): string[] => {
  const sides = phrase.split(OTHER_SIDE);
  return sides.length === 2 ? sides : [phrase];
};

export function chunksOf(line: string, inSegment: (piece: string) => boolean): string[] {
  if (SHARED_NEGATIVE.test(line) && distinct(factLevels(factText(line))).length > 1) return [line];
  const discs = line.split(BEFORE_LEVEL_PAIR);
  const isComplete = (piece: string) =>
    !SHARED_WORD.test(piece) && /\d\s*[мс]м/.test(factText(piece)) && inSegment(piece);
  return discs.length > 1 && discs.every(isComplete) ? discs : trimmedPieces(line, BEFORE_RESTART);
}
