/** Questions that wait for an answer, each with what cancels it. */
const open = new Set<() => void>();

export const questionOpens = (cancel: () => void): void => void open.add(cancel);
export const questionCloses = (cancel: () => void): void => void open.delete(cancel);

/** An answer must not be given with another patient in view than the one that was asked about. */
export function cancelQuestions(): void {
  for (const cancel of [...open]) cancel();
}
