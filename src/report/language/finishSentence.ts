export const capitalised = (text: string): string => text.charAt(0).toUpperCase() + text.slice(1);

/** A sentence that was put together from pieces: no stray blanks or doubled marks, a capital and a full stop. */
export function finishSentence(text: string): string {
  const sentence = text
    .replace(/\s+/g, ' ')
    .replace(/ (?=[,.;:])/g, '')
    .replace(/[,;:](?=[,.;:])/g, '')
    .trim();
  return sentence && capitalised(/[.!?]$/.test(sentence) ? sentence : `${sentence}.`);
}
