const MOST_ANSWERS = 10_000;
/** A text that is being typed comes anew with each key. */
const MOST_CHARACTERS = 2_000_000;

/** Remembers what `work` made of each text. The answers are shared, so nobody may change them. */
export function memoizeByText<R>(work: (text: string) => R): (text: string) => R {
  const answers = new Map<string, R>();
  let characters = 0;
  return (text) => {
    if (answers.has(text)) return answers.get(text)!;
    if (answers.size >= MOST_ANSWERS || characters > MOST_CHARACTERS) {
      answers.clear();
      characters = 0;
    }
    const answer = work(text);
    characters += text.length;
    answers.set(text, answer);
    return answer;
  };
}
