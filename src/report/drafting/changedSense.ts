import { distinct, dWords } from '../language/forms.ts';
import { answersOf, QUESTIONS } from '../language/opposites.ts';
import { standsFor } from './ordinaryWords.ts';

/**
 * The written words that answer a question otherwise than the heard ones, or in another order. An answer may be left out
 * here. `names` and `around` hold what the doctor need not repeat: the section's title, and the sentence before.
 */
export function changedSense(heard: string, written: string, names = '', around = ''): string[] {
  const put = dWords(written);
  // A misheard word tells what it was written for.
  const said = dWords(heard).map(
    (word) => (put.includes(word) ? word : put.find((one) => standsFor(word, one))) ?? word,
  );
  const [title, near] = [dWords(names), dWords(around)];
  return QUESTIONS.flatMap(({ mayBeImplied }, question) => {
    const answerOf = (word: string) => answersOf(word)[question]!;
    const answersIn = (words: string[]) => words.map(answerOf).filter((answer) => answer >= 0);
    const before = answersIn(said);
    if (mayBeImplied && before.length === 0) return [];
    // A title such as «Передняя и задняя связки» gives neither to a finding.
    const named = distinct(answersIn(title));
    const given = [...(named.length === 1 ? named : []), ...(before.length === 0 ? answersIn(near) : [])];
    const after = answersIn(put).filter((answer) => before.includes(answer) || !given.includes(answer));
    const inOrder = before.reduce((count, answer) => count + Number(answer === after[count]), 0);
    return inOrder < after.length ? put.filter((word) => answerOf(word) >= 0) : [];
  });
}
