const MOST_ANSWERS = 10_000;

/** Remembers what `work` made of each text. The answers are shared, so nobody may change them. */
export function memoizeByText<R>(work: (text: string) => R): (text: string) => R {
  const answers = new Map<string, R>();
  return (text) => {
    if (answers.has(text)) return answers.get(text)!;
    if (answers.size >= MOST_ANSWERS) answers.clear();
    const answer = work(text);
    answers.set(text, answer);
    return answer;
  };
}
