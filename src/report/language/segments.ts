// no-i18n-file: section titles and spoken Russian
/** The sections of a spine's segments, by the level in their titles. */
import type { SectionHeading } from '../../base/records/report.ts';
import { WORD_END, WORD_START } from '../../base/wordEdges.ts';
import { factLevels, factText, oneLevel } from './factText.ts';

export const isSegmentTitle = (title: string): boolean => /^сегмент\s/i.test(title);

/** The level that a segment's title names, in the form of `factText`; empty for any other section. */
export const segmentLevel = (title: string): string =>
  isSegmentTitle(title) ? (factLevels(factText(title))[0] ?? '') : '';

const segmentKey = (text: string): string => factText(text.replace(/^сегмент\s+/i, '')).trim();

/** The index of the one section of a spoken segment, or −1. */
export function segmentSection(sections: SectionHeading[], spoken: string): number {
  const key = segmentKey(spoken);
  if (!oneLevel(key)) return -1;
  const found = sections.flatMap(({ t }, at) => (isSegmentTitle(t) && segmentKey(t) === key ? [at] : []));
  return found.length === 1 ? found[0]! : -1;
}

const NUMBER_WORDS = 'один два три четыре пять шесть семь восемь девять десять одиннадцать двенадцать'.split(' ');
const NUMBER = `(?:${[...NUMBER_WORDS].reverse().join('|')}|\\d\\d?)${WORD_END}`;
/** «эль пять эс один», «эль четыре пять» */
const SPOKEN_LEVEL = new RegExp(
  `${WORD_START}(эль|эс|цэ|це|л|ц|тэ[ -]?(?:аш|ха))[ -]+(${NUMBER})(?:[ -]+(${NUMBER})(?!\\s*(?:[мс]м|[мс]\\S*метр|на |[xх×%]|процент)))?`,
  'gi',
);
const LETTERS: Record<string, string> = { эль: 'L', л: 'L', эс: 'S', це: 'C', цэ: 'C', ц: 'C' };
const numberOf = (word: string) => Number(word) || NUMBER_WORDS.indexOf(word.toLowerCase()) + 1;

function writtenLevel(whole: string, spoken: string, first: string, second?: string): string {
  const letter = LETTERS[spoken.toLowerCase()] ?? 'Th';
  const [upper, lower] = [numberOf(first), numberOf(second ?? '')];
  if (lower === upper + 1) return `${letter}${upper}-${letter}${lower}`;
  return `${letter}${upper}${second ? whole.slice(whole.lastIndexOf(second) - 1) : ''}`;
}

/** Two neighbours that were said one after the other, but not three. */
const PAIR = /(?<![A-Za-z\d][ ,-])\b((?:Th|[CLST])\d\d?) ((?:Th|[CLST])\d\d?)\b(?! ?[,-]? ?(?:Th|[CLST])\d)/g;

/** «l4-l5» and «эль четыре эль пять» as they are written: L4-L5, Th12. */
export const withLevelLetters = (text: string): string =>
  lettersRaised(text.replace(SPOKEN_LEVEL, writtenLevel)).replace(PAIR, (whole, upper, lower) =>
    oneLevel(`${upper}-${lower}`) ? `${upper}-${lower}` : whole,
  );

const lettersRaised = (text: string): string =>
  text.replace(/(?<![A-Za-zА-Яа-яЁё\d])(?:th|[clst])(?=\d\d?(?!\d))|(?<=\d[-–—])(?:th|[clst])(?=\d)/gi, (letter) =>
    letter.length > 1 ? 'Th' : letter.toUpperCase(),
  );
