/* no-i18n-file */
import { transliterate } from '../../base/spelling.ts';
import { typedNames } from './typedLine.ts';

/** What the Latin spellings of a letter have in common, "*" for the rest. The other letters have one spelling. */
const SHARED: Record<string, string> = {
  е: '*',
  ж: 'z*',
  й: '*',
  х: '*h',
  ц: '*',
  ч: 'c*',
  ш: 's*',
  щ: 's*',
  ъ: '*',
  ь: '*',
  ю: '*u',
  я: '*a',
};
/** By their Latin spelling, those that it tells for sure. */
const SURE = new Map([...'абвгджзклмнопрстуфхцчшщ'].map((letter) => [transliterate(letter), letter]));
/** With fewer letters besides "*", half of all patients would fit. */
const LEAST_SURE = 2;

const isPlain = (word: string) => /^[a-zа-я-]+$/.test(word);
const isCyrillic = (word: string) => /[а-я]/.test(word);

function inCyrillic(word: string): string {
  // Where one writes «ё», others write «е».
  if (isCyrillic(word)) return word.replaceAll('е', '*');
  const letters = word.replace(/shch|sch|[szkc]h|t[sc]|[iyj]+[aou]?|./g, (sound) => SURE.get(sound) ?? '*');
  // Nobody writes a soft sign in Latin.
  return letters.replace(/[бвдзлмнпрстф](?=[^аоу]|$)/g, '$&*');
}

function inLatin(word: string): string {
  const letters = isCyrillic(word) ? word : inCyrillic(word);
  return (
    letters
      // A short name needs each letter that most people write.
      .replace(/^ц(?=.{0,3}$)/, 't*')
      .replaceAll('ий', 'й')
      // "J" or "Dzh".
      .replaceAll('дж', '*')
      // Some write "x".
      .replaceAll('кс', '*')
      .replace(/[а-я]/g, (letter) => SHARED[letter] ?? transliterate(letter))
  );
}

/** A word nearly without vowels was typed on the wrong layout. */
function hasFewVowels(word: string): boolean {
  const letters = word.match(/[a-zа-я]/g) ?? [];
  return letters.filter((letter) => 'aeiouyаеиоуыэюя'.includes(letter)).length < letters.length / 4;
}

function readingsOf(typed: string): string[][] {
  const [words, swapped] = typedNames(typed);
  const isMeant = words.every(hasFewVowels) && swapped.every((word) => isPlain(word) && !hasFewVowels(word));
  return isMeant ? [words, swapped] : [words];
}

const capital = (word: string) => word.replace(/(^|-)./g, (beginning) => beginning.toUpperCase());

/**
 * What to ask a PACS for in turn, in the typed alphabet first. It compares letter by letter, some also their case, so "*"
 * stands wherever people write a name differently. Whoever asks so gets other names, too.
 */
export function pacsNames(typed: string): string[] {
  const names = readingsOf(typed).flatMap((read) => {
    const words = read.map((word) => (isCyrillic(word) ? word : transliterate(word)));
    const both = [words.map(inCyrillic), words.map(inLatin)];
    return isCyrillic(words.join('')) ? both : both.reverse();
  });
  const sure = names.filter((words) => words.join('').replaceAll('*', '').length >= LEAST_SURE);
  // Not every archive keeps the parts of a name apart.
  const forms = sure.flatMap((words) => [words.map(capital).join('*'), words.join('*').toUpperCase()]);
  return [...new Set(forms.map((form) => form.replace(/\*+/g, '*')))];
}
