import { norm, swap, transliterate, wordsOf } from '../../base/spelling.ts';

const isCyrillic = (word: string) => /^[а-яё-]+$/.test(word);

/** A Latin word nearly without vowels was typed on the wrong layout. */
function hasFewVowels(word: string): boolean {
  const letters = word.match(/[a-z]/g) ?? [];
  return letters.filter((letter) => 'aeiouy'.includes(letter)).length < letters.length / 4;
}

/** The forms of a typed name that a PACS may know it by, to be tried in turn. */
export function pacsNames(typed: string): string[] {
  const words = wordsOf(typed);
  if (!words.length) return [];
  const joined = (list: string[]) => list.join('^').toUpperCase();
  const forms = [typed.trim().replace(/[\s,]+/g, '^'), joined(words)];
  if (words.some((word) => /[а-я]/.test(word))) {
    forms.push(joined(words.map(transliterate)));
  } else {
    // From the line as it was typed: some Cyrillic letters share their keys with signs.
    const swapped = typed.toLowerCase().trim().split(/\s+/).map(swap);
    if (swapped.every(isCyrillic) && words.every(hasFewVowels)) forms.push(joined(swapped.map(norm)));
  }
  return [...new Set(forms)];
}
