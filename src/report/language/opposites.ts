/** Words that never stand for each other, however alike they sound: one list for every check of a changed text. */
import { memoizeByText } from '../../base/memoizeByText.ts';
import opposites from './opposites.json';

/**
 * Each line is one question, and "/" parts its answers: the beginnings of words, and "#" for a word's end. After a "?" the
 * answer may go without saying, as «диска» after «протрузия».
 */
export const QUESTIONS = opposites.map((question) => ({
  mayBeImplied: question.startsWith('?'),
  answers: question
    .replace(/^\? /, '')
    .split(' / ')
    .map((answer) => new RegExp(`^(?:${answer.replaceAll('#', '$')})`)),
}));

/** For each question the answer that a lower-case word with е for ё gives; −1 for none. */
export const answersOf = memoizeByText((word) =>
  QUESTIONS.map(({ answers }) => answers.findIndex((answer) => answer.test(word))),
);

/** Whether two words give different answers to one question. */
export function areOpposed(a: string, b: string): boolean {
  const other = answersOf(b);
  return answersOf(a).some((answer, i) => answer >= 0 && other[i]! >= 0 && answer !== other[i]);
}
