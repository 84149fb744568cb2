// no-i18n-file
/** The words of a search line, which may have been copied from a referral: «Борисова С.А., 1963 г.р.». */
import { norm, swap } from '../../base/spelling.ts';
import { dateOf, joinDates } from '../../base/typedDates.ts';
import { fold, WORD } from '../../dicom/patient/nameParts.ts';

/** What stands behind a year or a date of birth. */
const BORN = /(?<=\d)(?:-?го)? ?г(?:од[ау]?)?(?![а-я])[. ]*(?:р(?:ожд[а-я]*)?(?![а-я])\.?)?/g;
const LETTERS_AND_DATE = /^(\D*\.)(\d.*)$/;

function wordsOfPiece(piece: string): string[] {
  if (!/\d/.test(piece)) return (piece.match(WORD) ?? []).map(fold);
  const word = piece.replace(/^[^\p{L}\d]+|[^\p{L}\d./-]+$/gu, '');
  // A number may end a sentence, but a date may also be on its way.
  const ended = word.replace(/\.$/, '');
  if (dateOf(ended)) return [ended];
  const [, letters, date = ''] = LETTERS_AND_DATE.exec(word) ?? [];
  return letters && dateOf(date) ? [...wordsOfPiece(letters), date] : [word];
}

export const typedWords = (text: string): string[] =>
  norm(joinDates(text)).replace(BORN, ' ').split(' ').filter(Boolean).flatMap(wordsOfPiece);

/** The line with one word of two letters taken for initials, «Борисова СА», for each such word. */
export const withInitials = (words: string[]): string[][] =>
  words.length < 2
    ? []
    : words.flatMap((word, i) =>
        /^\p{L}{2}$/u.test(word) ? [[...words.slice(0, i), ...word, ...words.slice(i + 1)]] : [],
      );

const onOtherLayout = (text: string): string[] => typedWords(swap(text.toLowerCase()).replaceAll('/', '.'));

/**
 * The line as the other layout has it. Signs are letters there, so it is taken as a whole; nothing when it has none, since
 * every word is tried by itself, nor for dates.
 */
export const swappedWords = (text: string): string[] =>
  /[^\p{L}\d\s]/u.test(text) && /[^\d\s./-]/.test(text) ? onOtherLayout(text) : [];

const SHORTEST_NAME = 3;

/** The names of a line without initials and dates, as far as it has names; and the same on the other layout. */
export function typedNames(text: string): [typed: string[], swapped: string[]] {
  const namesAmong = (words: string[]) => {
    const names = words.filter((word) => word.length >= SHORTEST_NAME && !/\d/.test(word));
    return names.length ? names : words;
  };
  return [namesAmong(typedWords(text)), namesAmong(onOtherLayout(text))];
}
