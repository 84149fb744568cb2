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

/** The same in every alphabet and transcription: "Müller" is "Mueller", «Юрьев» is "Yuryev". */
export const soundOf = (word: string): string =>
  skeleton(word.replace(/ь(?=[еюяи])/g, 'и').replace(/(?<=[aou])e/g, '')).replace(/(?<=[dt])er$/, 'r');

/** Of a name as DICOM writes it, with "=" between its alphabets; or as people do, the surname first. */
export function partsOf(name: string): NamePart[] {
  return name.split(/[=\\]/).flatMap((written) =>
    written.split('^').flatMap((component, i, { length }) =>
      (component.match(WORD) ?? []).map((text, k) => {
        const word = fold(text);
        return { word, sound: soundOf(word), isSurname: i === 0 && (length > 1 || k === 0) };
      }),
    ),
  );
}

const firstSounds = new Map<string, string | undefined>();

/** Three letters tell how a word begins, and there are few of them. */
function firstSoundOf(word: string): string | undefined {
  const start = word.slice(0, 3);
  if (!firstSounds.has(start)) firstSounds.set(start, soundOf(start)[0]);
  return firstSounds.get(start);
}

export function isFormOf({ word: part, sound }: NamePart, word: string): boolean {
  const [isCyrillic, isPartCyrillic] = [word, part].map((one) => CYRILLIC.test(one));
  if (isCyrillic && isPartCyrillic) return word[0] === part[0] && nominativesOf(word).includes(part);
  if (word === part) return true;
  const isLatin = LATIN.test(word);
  if (!isLatin && !isCyrillic) return false;
  const areLatin = isLatin && LATIN.test(part);
  if (!areLatin && isCyrillic === isPartCyrillic) return false;
  // Cases only change the end, so most words are told apart by their first sound.
  if (sound.length < (areLatin ? SHORTEST_SOUND : 2) || firstSoundOf(word) !== sound[0]) return false;
  return (isCyrillic ? nominativesOf(word) : [word]).some((form) => soundOf(form) === sound);
}
