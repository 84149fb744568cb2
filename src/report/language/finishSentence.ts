// no-i18n-file: endings of Russian words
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

/** «Увеличена», «размеров», «12 мм»: a whole word, and no abbreviation such as «прав.» or «см.» */
const WHOLE_WORD =
  '(?:[а-яё][аеёиоуыэюяьй]|[\\d)%»]|(?<![а-яё])нет|[а-яё]{3}(?:[аеё]н|[оеё]в|[аеиуюя]т|[аиоыя]х|[аеиоыя]м|ок)|\\d\\s*[мс][мл])';
const SENTENCE_START = new RegExp(`(?<=^\\s*|[!?]\\s+|${WHOLE_WORD}\\.\\s+)[а-яё]`, 'gi');

/** Text as it was typed, with a capital where a sentence begins. */
export const withCapitals = (text: string): string => text.replace(SENTENCE_START, (letter) => letter.toUpperCase());
