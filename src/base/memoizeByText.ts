const MOST_ANSWERS = 10_000;
/** A text that is being typed comes anew with each key. */
const MOST_CHARACTERS = 2_000_000;

interface Memoized<R> {
  (text: string): R;
  /** An answer that is known without any work. */
  learn(text: string, answer: R): R;
}

/** Remembers what `work` made of each text. The answers are shared, so nobody may change them. */
export function memoizeByText<R>(work: (text: string) => R, mostCharacters = MOST_CHARACTERS): Memoized<R> {
  const answers = new Map<string, R>();
  let characters = 0;
  function learn(text: string, answer: R): R {
    if (answers.size >= MOST_ANSWERS || characters > mostCharacters) {
      answers.clear();
      characters = 0;
    }
    characters += text.length;
    answers.set(text, answer);
    return answer;
  }
  return Object.assign((text: string) => (answers.has(text) ? answers.get(text)! : learn(text, work(text))), { learn });
}
