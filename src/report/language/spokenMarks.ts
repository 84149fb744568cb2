// no-i18n-file: spoken Russian
/** Punctuation that is said: «печень не увеличена точка». */
import { low, wholeWord } from '../../base/wordEdges.ts';

const MARKS: Record<string, string> = { запятая: ',', двоеточие: ':', 'точка с запятой': ';' };

/** Each sentence finds its own section, so that a new paragraph is no more than a new sentence. */
const PARAGRAPH =
  '(?:(?:новый\\s+)?(?:абзац|параграф)|с\\s+нового\\s+абзаца|(?:с\\s+)?(?:нов|красн)(?:ой|ая)\\s+стро(?:к|чк)[аи])';

/** «Точка прикрепления» and «болевая точка» are places. */
const POINT =
  '(?<!(?:болев|триггерн|фиксированн|ярк|светл|опорн)ая\\s+)точка(?!\\s+(?:прикреп|фиксац|вход|выход|отхожд|росте|опоры|введени))';
const SAID = wholeWord(`(точка с запятой|${POINT}(?:[\\s,.]+${PARAGRAPH})?|запятая|двоеточие|${PARAGRAPH})`).source;
const AT_START = new RegExp(`^[\\s.,;:]*${SAID}[\\s.,;:]*`, 'i');
const INSIDE = new RegExp(`(?<=[^\\s,.;:])[\\s,.;:]+${SAID}[.,]*(\\s+.)?`, 'gi');

/** «2 запятая 5 см» */
const DECIMAL = /(?<=\d)\s+запятая\s+(?=\d)/gi;

const markOf = (spoken: string): string => MARKS[low(spoken).replace(/\s+/g, ' ')] ?? '.';

/** The mark with which a phrase begins, and what follows it. */
export function leadingMark(phrase: string): { mark: string; rest: string } | null {
  const found = AT_START.exec(phrase);
  return found && { mark: markOf(found[1]!), rest: phrase.slice(found[0].length) };
}

/** The marks that were said in one breath with the words: «не увеличена точка» ends with a full stop. */
export function writeMarks(phrase: string): string {
  // «Новый абзац» at the start is no «новый» with an «абзац» behind it.
  const start = AT_START.exec(phrase)?.[0] ?? '';
  const written = phrase
    .slice(start.length)
    .replace(DECIMAL, ',')
    .replace(INSIDE, (_, spoken: string, next = '') => {
      const mark = markOf(spoken);
      return mark + (mark === '.' ? next.toUpperCase() : next);
    });
  return start + written;
}

/** Of a whole text, which nothing stands before. */
export const withMarksWritten = (text: string): string => writeMarks(leadingMark(text)?.rest ?? text);
