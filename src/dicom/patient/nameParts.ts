// no-i18n-file: Cyrillic letters
/** The words of a patient's name, and which words of a text are forms of them: in any case and alphabet. */
import { nominativesOf } from '../../base/russianCases.ts';
import { skeleton } from '../../base/spelling.ts';

/** One word of the name, or an initial. */
export interface NamePart {
  word: string;
  sound: string;
  isSurname: boolean;
}

export const WORD = /\p{L}(?:[\p{L}\p{M}]|['’ʼ](?=\p{L}))*/gu;
const CYRILLIC = /\p{Script=Cyrillic}/u;
const GEORGIAN_LETTERS = /[ა-ჰ]/;
const LATIN = /^[a-z]+$/;
/** Shorter Latin words often sound alike. */
const SHORTEST_SOUND = 4;

/** Without case and accents, so that "Straße" is "strasse" and «Ё» is «е»; but «й» is a letter of its own. */
export function fold(text: string): string {
  const low = text.toLowerCase();
  if (/^[a-zа-я]*$/.test(low)) return low;
  const plain = low.replaceAll('ß', 'ss').normalize('NFD');
  return plain.replace(/(?<!и)\p{M}|['’ʼ]s$|['’ʼ]/gu, '').normalize('NFC');
}

/** «Наталья» is «Наталия», too. */
const soften = (word: string): string => word.replace(/ь(?=[еюяи])/g, 'и');

/** Armenian surnames reach Russian by an older sound: "Hakobyan" is «Акопян», "Hambardzumyan" «Амбарцумян». */
const hardened = (sound: string): string =>
  sound.endsWith('ian')
    ? sound
        .replace(/^h/, '')
        .replaceAll('dz', 'c')
        .replaceAll('b', 'p')
        .replace(/(?<=.)g/g, 'k')
    : sound;

/** The same in every alphabet and transcription: "Müller" is "Mueller", «Юрьев» is "Yuryev", «ჯაფარიძე» "Japaridze". */
export const soundOf = (word: string): string => hardened(skeleton(soften(word)).replace(/(?<=[^aeiou])i(?=e)/g, ''));

/** An H may be lost there. */
const beginningOf = (sound: string): string | undefined => sound.replace(/^h(?=.)/, '')[0];

/** Of a name as DICOM writes it, with "=" between its alphabets; or as people do, the surname first. */
export function nameWords(name: string): Pick<NamePart, 'word' | 'isSurname'>[] {
  return name.split(/[=\\]/).flatMap((written) =>
    written.split('^').flatMap((component, i, { length }) =>
      (component.match(WORD) ?? []).map((text, k) => ({
        word: fold(text),
        isSurname: i === 0 && (length > 1 || k === 0),
      })),
    ),
  );
}

export const partsOf = (name: string): NamePart[] =>
  nameWords(name).map((part) => ({ ...part, sound: soundOf(part.word) }));

const firstSounds = new Map<string, string | undefined>();

/** Three letters tell how a word begins, and there are few of them; "dzh" is one sound. */
function firstSoundOf(word: string): string | undefined {
  const start = word.slice(0, word.startsWith('dzh') ? 4 : 3);
  if (!firstSounds.has(start)) firstSounds.set(start, beginningOf(soundOf(start)));
  return firstSounds.get(start);
}

const GEORGIAN_CASE = /(?:ის|ს)?(?:თვის|თან|გან)$|ის$|ით$|ად$|მა$|[სმდთ]$/;

/** What a word's nominative may be; the word itself comes first. */
function nominatives(word: string): string[] {
  if (CYRILLIC.test(word)) return nominativesOf(word);
  const stem = word.replace(GEORGIAN_CASE, '');
  return stem === word ? [word] : [word, ...['', 'ი', 'ე', 'ა'].map((vowel) => stem + vowel)];
}

const ALPHABETS = [CYRILLIC, GEORGIAN_LETTERS, LATIN];
export const alphabetOf = (word: string): number => ALPHABETS.findIndex((letters) => letters.test(word));

export function isFormOf({ word: part, sound }: NamePart, word: string): boolean {
  if (word === part) return true;
  const alphabet = alphabetOf(word);
  const isLatin = ALPHABETS[alphabet] === LATIN;
  if (alphabet < 0) return false;
  const isSame = alphabet === alphabetOf(part);
  if (isSame && !isLatin) return word[0] === part[0] && nominatives(word).some((form) => soften(form) === soften(part));
  // Cases only change the end, so most words are told apart by their first sound.
  if (sound.length < (isSame ? SHORTEST_SOUND : 2) || firstSoundOf(word) !== beginningOf(sound)) return false;
  return nominatives(word).some((form) => soundOf(form) === sound);
}
