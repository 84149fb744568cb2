/** Where one typed word is found in a study, and how well it fits: as typed, in another layout or alphabet, or nearly. */
import { nominativesOf } from '../../base/russianCases.ts';
import { norm, skeleton, swap } from '../../base/spelling.ts';
import { dateFits, dateOf } from '../../base/typedDates.ts';
import { alphabetOf } from '../../dicom/patient/nameParts.ts';
import { findArea } from '../../dicom/recognising/bodyAreas.ts';
import { farness } from './distance.ts';
import type { Fields } from './fields.ts';
import { allNames, allWords, type Word } from './words.ts';

/* no-i18n */ const MODALITIES = new Map<string, string>(
  Object.entries({
    MR: 'мрт мр mri mr',
    CT: 'кт ct мскт',
    US: 'узи us',
    CR: 'рентген рг cr',
    DX: 'dx',
    MG: 'маммография маммо mg',
    PT: 'пэт pet pt',
    XA: 'ангиография xa',
  }).flatMap(([modality, words]) => words.split(' ').map((word): [string, string] => [word, modality])),
);

/** Kazakh and Tatar have more letters: «Қасымова» is «Касымова», too. */
const isRussian = (word: string) => /^[а-я]+$/.test(word);

/** How short a sound may be, and how long it must be to be looked for in texts other than names with errors. */
const SHORTEST_SOUND = 2;
const SHORTEST_UNSURE_SOUND = 5;

/** How well a word fits a name: the whole of it, its beginning, or as an initial. */
interface Fit {
  whole: number;
  beginning: number;
  initial: number;
}
/** Only whole words fit better. */
export const BEGINNING = 6;
const AS_TYPED: Fit = { whole: 12, beginning: BEGINNING, initial: 3 };
const ELSEWHERE: Fit = { whole: 10, beginning: 5, initial: 2 };
/** «Кравцовой», as a letter says it: only the whole name tells. */
const IN_CASE: Fit = { whole: 9, beginning: 0, initial: 0 };
/** `farness` takes from it. Names without an error have been found by then. */
const NEAR = 11;
const ONE_ERROR = 2;
/** «Светлана», where the scanner wrote "S": that alone tells nothing. */
export const STORED_INITIAL = 1;
const WHOLE_ID = 7;
const BIRTH = 6;
const OTHER_TEXT = 3;

type Points = (fields: Fields) => number;

export class TypedWord {
  readonly text: string;
  /** How well it fits each name, by the name's number; 0 when it doesn't. */
  readonly names = new Uint8Array(allNames.size);
  readonly #elsewhere: Points[] = [];
  readonly #ways = [this.#lookAsTyped, this.#lookElsewhere, this.#lookForSimilar];

  constructor(text: string) {
    this.text = text;
  }

  /** Each way finds more than those before it. Numbers and dates are never guessed. */
  look(way: number): void {
    if (way === 0 || /\p{L}/u.test(this.text)) this.#ways[way]!.call(this);
  }

  /** «Иван» is "IVAN", too, and «И.» */
  lookForOtherSpellings(): void {
    this.#findStoredInitials();
    const sound = skeleton(this.text);
    const isOther = ({ text }: Word) =>
      alphabetOf(text) !== alphabetOf(this.text) || isRussian(text) !== isRussian(this.text);
    if (sound) this.#findNames(allNames.soundingLike(sound).filter(isOther), sound, 'sound', ELSEWHERE);
  }

  /** Whether any study may have it. */
  get isFound(): boolean {
    return this.#elsewhere.length > 0 || this.names.some(Boolean);
  }

  /** How well it fits the study's other texts, dates and modalities. */
  elsewhere(fields: Fields): number {
    for (const points of this.#elsewhere) {
      const found = points(fields);
      if (found) return found;
    }
    return 0;
  }

  #lookAsTyped(): void {
    const { text } = this;
    this.#findNames(allNames.beginningWith(text), text, 'text', AS_TYPED);
    this.#findText(text);
    const date = dateOf(text);
    const isYear = /^\d\d$/.test(text);
    if (date || isYear)
      this.#elsewhere.unshift(({ birth }) =>
        (date ? dateFits(date, birth) : birth.length === 8 && birth.slice(2, 4) === text) ? BIRTH : 0,
      );
    if (/\d/.test(text)) this.#elsewhere.unshift(({ ids }) => (ids.includes(text) ? WHOLE_ID : 0));
    if (date) this.#elsewhere.push((fields) => (dateFits(date, fields.date) ? OTHER_TEXT : 0));
    if (/^\d[\d./-]*$/.test(text) && /[./-]/.test(text)) {
      const begun = text.replace(/[/-]/g, '.');
      this.#elsewhere.push(({ dates }) => (dates.includes(begun) ? OTHER_TEXT : 0));
    }
  }

  #lookElsewhere(): void {
    const other = norm(swap(this.text));
    if (other) {
      this.#findNames(allNames.beginningWith(other), other, 'text', ELSEWHERE);
      this.#findText(other);
    }
    const isInitial = this.text.length === 1;
    const sounds = this.#sounds(isInitial ? 1 : SHORTEST_SOUND);
    for (const sound of sounds) this.#findNames(allNames.soundingLike(sound), sound, 'sound', ELSEWHERE);
    if (!isInitial) this.#findWords(sounds.flatMap((sound) => allWords.soundingLike(sound)));
  }

  #lookForSimilar(): void {
    const sounds = this.#sounds(SHORTEST_SOUND);
    const typed = [this.text, norm(swap(this.text))];
    for (const form of nominativesOf(this.text)) this.#findNames(allNames.beginningWith(form), form, 'text', IN_CASE);
    this.#findStoredInitials();
    for (const { number, text, sound } of allNames.all()) {
      for (const own of sounds) this.#fitsNearly(number, own, sound);
      for (const own of typed) this.#fitsNearly(number, own, text);
    }
    const long = this.#sounds(SHORTEST_UNSURE_SOUND);
    const isNear = ({ sound }: Word) => long.some((own) => farness(own, sound) !== undefined);
    const area = findArea(this.text);
    const isMeant = (word: Word) => (area && word.area === area) || (long.length && isNear(word));
    if (area || long.length) this.#findWords([...allWords.all()].filter(isMeant));
  }

  #findStoredInitials(): void {
    const [typed] = this.#sounds(SHORTEST_SOUND);
    for (const { number, text, sound } of allNames.all())
      if (text.length === 1 && typed?.startsWith(sound)) this.#fits(number, STORED_INITIAL);
  }

  /** Of the word and of what its keys write on the other layout. */
  #sounds(shortest: number): string[] {
    const sounds = [this.text, norm(swap(this.text))].map(skeleton);
    return [...new Set(sounds)].filter((sound) => sound.length >= shortest);
  }

  #fits(name: number, points: number): void {
    if (points > this.names[name]!) this.names[name] = points;
  }

  #fitsNearly(name: number, own: string, stored: string): void {
    const far = farness(own, stored);
    if (far !== undefined && far >= ONE_ERROR) this.#fits(name, NEAR - 2 * far);
  }

  #findNames(found: Word[], typed: string, by: 'text' | 'sound', { whole, beginning, initial }: Fit): void {
    const begun = this.text.length === 1 ? initial : beginning;
    for (const name of found) this.#fits(name.number, name[by] === typed ? whole : begun);
  }

  /** Numbers are found inside others, words by their beginning; one letter is an initial. */
  #findText(word: string): void {
    const modality = MODALITIES.get(word);
    if (modality) this.#elsewhere.push(({ modalities }) => (modalities.includes(modality) ? OTHER_TEXT : 0));
    if (/\d/.test(word)) this.#elsewhere.push(({ text }) => (text.includes(word) ? OTHER_TEXT : 0));
    else if (word.length > 1) this.#findWords(allWords.beginningWith(word));
  }

  #findWords(words: Word[]): void {
    if (!words.length) return;
    const found: boolean[] = [];
    for (const { studies } of words) for (const study of studies) found[study] = true;
    this.#elsewhere.push(({ number }) => (found[number] ? OTHER_TEXT : 0));
  }
}
