// no-i18n-file: words of Russian reports
/** Words that never stand for each other, however alike they sound: one list for every check of a changed text. */
import { editDistance } from './editDistance.ts';
import { factText } from './factText.ts';
import { distinct, dWords } from './forms.ts';
import opposites from './opposites.json';

/**
 * Each line is one question, and "/" parts its answers: the beginnings of words, and "#" for a word's end. After a "?" the
 * answer may go without saying, as «диска» after «протрузия».
 */
const QUESTIONS = opposites.map((question) => ({
  mayBeImplied: question.startsWith('?'),
  answers: question
    .replace(/^\? /, '')
    .split(' / ')
    .map((answer) => new RegExp(`^(?:${answer.replaceAll('#', '$')})`)),
}));

const answers = new Map<string, number[]>();

/** For each question the answer that a word gives; −1 for none. */
function answersOf(word: string): number[] {
  let known = answers.get(word);
  if (!known) {
    if (answers.size > 20_000) answers.clear();
    known = QUESTIONS.map((question) => question.answers.findIndex((answer) => answer.test(word)));
    answers.set(word, known);
  }
  return known;
}

/** «размером» and «седьмому» only end like a tumour. */
const DISEASE = /(?:оз|ит)(?=(?:а|ы|е|у|ой|ом|ов|ами|ах)?$)|ом(?=(?:а|ы|е|ой|ами|ах)$)/;

const isDisease = (word: string): boolean => (DISEASE.exec(word)?.index ?? 0) >= 2;

/** A tumour, an inflammation and a wear of one organ, or two tumours: «артрит» and «артроз», «миома» and «липома». */
function namesOtherDisease(a: string, b: string): boolean {
  const [one, other] = [DISEASE.exec(a), DISEASE.exec(b)];
  if (!one || !other || Math.min(one.index, other.index) < 2) return false;
  if (one[0] !== other[0]) return true;
  const [organ, second] = [a.slice(0, one.index), b.slice(0, other.index)];
  return one[0] === 'ом' && editDistance(organ, second) > (Math.min(organ.length, second.length) > 4 ? 1 : 0);
}

/** Whether two lower-case words with е for ё give different answers to one question. */
export function areOpposed(a: string, b: string): boolean {
  if (a === b) return false;
  const [one, other] = [answersOf(a), answersOf(b)];
  return one.some((answer, i) => answer >= 0 && other[i]! >= 0 && answer !== other[i]) || namesOtherDisease(a, b);
}

const answersIn = (words: string[], question: number): number[] =>
  words
    .map((word) => answersOf(word)[question]!)
    .filter((answer) => answer >= 0)
    .filter((answer, i, all) => answer !== all[i - 1]);

/** «до 6 мм» is the largest size, and «от 6 мм» the least. */
const [UP_TO, FROM] = [/(?<![а-я])до \d/, /(?<![а-я])от \d/];

/** A misheard word gives no answer by itself, and may be mended into one that does. */
const isMended = (word: string, garbled: string[], question: number): boolean =>
  garbled.some(
    (other) =>
      answersOf(other)[question]! < 0 && editDistance(other, word) <= 0.34 * Math.max(other.length, word.length),
  );

/**
 * The written words that say something else than what was heard. An answer may be left out here, if no other stands in its
 * place. `names` and `around` hold what the doctor need not repeat: the section's title, and the sentence before.
 */
export function changedSense(heardText: string, writtenText: string, names = '', around = ''): string[] {
  const [heard, written, named, near] = [heardText, writtenText, names, around].map(dWords) as [
    string[],
    string[],
    string[],
    string[],
  ];
  const garbled = heard.filter((word) => word.length > 3 && !written.includes(word));
  const changed = QUESTIONS.flatMap(({ mayBeImplied }, question) => {
    const after = answersIn(written, question);
    if (after.length === 0) return [];
    const before = answersIn(heard, question);
    if (mayBeImplied && before.length === 0) return [];
    // A title such as «Передняя и задняя связки» gives neither to a finding.
    const title = distinct(answersIn(named, question));
    const allowed = [
      ...before,
      ...(title.length === 1 ? title : []),
      ...(before.length ? [] : answersIn(near, question)),
    ];
    const invented = written.filter((word) => {
      const answer = answersOf(word)[question]!;
      return answer >= 0 && !allowed.includes(answer) && !isMended(word, garbled, question);
    });
    if (invented.length > 0) return invented;
    const kept = distinct(before).filter((one) => after.includes(one));
    const now = distinct(after).filter((one) => kept.includes(one));
    return kept.some((one, i) => one !== now[i])
      ? written.filter((word) => kept.includes(answersOf(word)[question]!))
      : [];
  });
  const becameLowest =
    UP_TO.test(factText(heardText)) && FROM.test(factText(writtenText)) && !FROM.test(factText(heardText));
  const diseases = [...heard, ...named].filter(isDisease);
  const otherDisease = (word: string) =>
    isDisease(word) && diseases.length > 0 && diseases.every((other) => namesOtherDisease(other, word));
  return distinct([...changed, ...(becameLowest ? ['от'] : []), ...written.filter(otherDisease)]);
}

/** Whether a text holds to an answer that the last words had taken back: «передней, нет, задней». */
export const keepsOldAnswer = (lastWords: string, written: string): boolean =>
  QUESTIONS.some((_, question) => {
    const [last, now] = [answersIn(dWords(lastWords), question), answersIn(dWords(written), question)];
    return last.length > 0 && now.length > 0 && !now.includes(last.at(-1)!);
  });
