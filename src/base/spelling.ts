/** One word in its many spellings: another keyboard layout, another alphabet, another transcription. */
/* no-i18n-file */

const LATIN_KEYS = "qwertyuiop[]asdfghjkl;'zxcvbnm,.`";
const CYRILLIC_KEYS = 'йцукенгшщзхъфывапролджэячсмитьбюё';
const toLatinKey = new Map([...CYRILLIC_KEYS].map((key, i) => [key, LATIN_KEYS[i]!]));
/** With Shift, as a name begins. */
const SHIFTED_KEYS = '{}:"<>~';
const toCyrillicKey = new Map([
  ...[...LATIN_KEYS].map((key, i): [string, string] => [key, CYRILLIC_KEYS[i]!]),
  ...[...SHIFTED_KEYS].map((key, i): [string, string] => [key, 'хъжэбюё'[i]!]),
]);

const LETTERS: Record<string, string> = {
  а: 'a',
  б: 'b',
  в: 'v',
  г: 'g',
  д: 'd',
  е: 'e',
  ё: 'e',
  ж: 'zh',
  з: 'z',
  и: 'i',
  й: 'i',
  к: 'k',
  л: 'l',
  м: 'm',
  н: 'n',
  о: 'o',
  п: 'p',
  р: 'r',
  с: 's',
  т: 't',
  у: 'u',
  ф: 'f',
  х: 'kh',
  ц: 'ts',
  ч: 'ch',
  ш: 'sh',
  щ: 'shch',
  ъ: '',
  ы: 'y',
  ь: '',
  э: 'e',
  ю: 'iu',
  я: 'ia',
};

/** Georgian, and the letters that the neighbours' Cyrillic alphabets have besides the Russian ones. */
const OTHERS = {
  აბგდევზთიკლმნოპჟრსტუფქღყშჩცძწჭხჯჰ: 'a b g d e v z t i k l m n o p zh r s t u p k g k sh ch ts dz ts ch kh j h',
  іїєґўәғқңөұүһҳҷӣӯ: 'i i e g u a g k n o u u h kh ch i u',
};
for (const [letters, sounds] of Object.entries(OTHERS))
  for (const [i, sound] of sounds.split(' ').entries()) LETTERS[letters[i]!] = sound;

/** What transcriptions disagree about, brought to one form. The order matters. */
const TRANSCRIPTIONS: [RegExp, string][] = [
  [/dzh/g, 'j'],
  [/gh/g, 'g'],
  [/shh/g, 'shch'],
  [/shch|sch|sh/g, 's'],
  [/zh/g, 'z'],
  [/kh/g, 'h'],
  [/tch|tc|ch|ts|tz/g, 'c'],
  [/x/g, 'ks'],
  [/w/g, 'v'],
  [/ck|q/g, 'k'],
  [/ph/g, 'f'],
  [/(?<![aeiou])[yj][eo]/g, 'e'],
  [/[yj]/g, 'i'],
  [/(?<=^|[aeiou])i(?=[aeiou])|i(?=u)/g, ''],
  [/(.)\1+/g, '$1'],
  [/(?<=[aou])e/g, ''],
  [/(?<=[dt])er$/g, 'r'],
];

/** The form in which texts are compared. */
export function norm(text: unknown): string {
  return String(text ?? '')
    .toLowerCase()
    .replaceAll('ё', 'е')
    .replace(/[\s^_,;|]+/g, ' ')
    .trim();
}

export const wordsOf = (text: string): string[] => norm(text).split(' ').filter(Boolean);

/** What the same keys write on the other keyboard layout. */
export function swap(text: string): string {
  return text.replace(/./gs, (key) => (/[а-я]/.test(key) ? toLatinKey : toCyrillicKey).get(key) ?? key);
}

export function transliterate(word: string): string {
  return word.replace(/[Ѐ-ӿა-ჰ]/g, (letter) => LETTERS[letter] ?? letter);
}

/** The same for a word and its usual Latin spellings. */
export function skeleton(word: string): string {
  const latin = transliterate(norm(word)).replace(/[^a-z0-9]/g, '');
  return TRANSCRIPTIONS.reduce((text, [pattern, form]) => text.replace(pattern, form), latin);
}
