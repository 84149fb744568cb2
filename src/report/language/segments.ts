// no-i18n-file: section titles and spoken Russian
/** The sections of a spine's segments, by the level in their titles. */
import { memoizeByText } from '../../base/memoizeByText.ts';
import type { SectionHeading } from '../../base/records/report.ts';
import { WORD_END, WORD_START } from '../../base/wordEdges.ts';
import { factLevels, factText, oneLevel } from './factText.ts';
import { withLatinLevels } from './latinLevels.ts';

export const isSegmentTitle = (title: string): boolean => /^сегмент\s/i.test(title);

/** The level that a segment's title names, in the form of `factText`; empty for any other section. */
export const segmentLevel = memoizeByText((title): string =>
  isSegmentTitle(title) ? (factLevels(factText(title))[0] ?? '') : '',
);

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
const LETTERS: Record<string, string> = { эль: 'L', эл: 'L', л: 'L', эс: 'S', це: 'C', цэ: 'C', си: 'C', ц: 'C' };
/** How the letter of a vertebra is said. */
export const VERTEBRA_LETTER = `(?:${Object.keys(LETTERS).join('|')}|т[еэ](?:[ -]?(?:аш|ха))?|тх)`;
/** «эль пять эс один», «эль четыре пять», «тэ двенадцать»; «тэ два» is a sequence. */
const SPOKEN_LEVEL = new RegExp(
  `${WORD_START}(${Object.keys(LETTERS).join('|')}|т[еэ][\\s-]?(?:аш|ха)|тэ(?![\\s-]+(?:один|два|[12])${WORD_END}))[\\s-]+(${NUMBER})(?:[\\s-]+(${NUMBER})(?!\\s*(?:[мс]м|[мс]\\S*метр|на |[xх×%]|процент)))?`,
  'gi',
);
const numberOf = (word: string) => Number(word) || NUMBER_WORDS.indexOf(word.toLowerCase()) + 1;

function writtenLevel(whole: string, spoken: string, first: string, second?: string): string {
  const letter = LETTERS[spoken.toLowerCase()] ?? 'Th';
  const [upper, lower] = [numberOf(first), numberOf(second ?? '')];
  if (lower === upper + 1) return `${letter}${upper}-${letter}${lower}`;
  return `${letter}${upper}${second ? whole.slice(whole.lastIndexOf(second) - 1) : ''}`;
}

const LEVEL = '(?:Th|[CLST])\\d\\d?';
/** «L4 L5», «L5S1», «L4 L5 L5 S1» */
const RUN = new RegExp(`(?<!\\b${LEVEL}[\\s,-])\\b${LEVEL}(?:\\s?${LEVEL})+\\b(?!\\s?-?\\s?${LEVEL})`, 'g');

/** Neighbours that were said one after the other are a pair, three of them a stretch, and others may be a list. */
function withMarks(run: string): string {
  const levels = run.match(new RegExp(LEVEL, 'g'))!;
  const pairs = levels.flatMap((upper, i) => (i % 2 ? [] : [`${upper}-${levels[i + 1]}`]));
  const areNeighbours = levels.slice(1).every((lower, i) => oneLevel(`${levels[i]}-${lower}`));
  // «Th6 Th7 Th8 Th9» is all between them, too.
  if (pairs.every(oneLevel) && !(areNeighbours && levels.length > 2)) return pairs.join(', ');
  // «Остеофиты тел C4 C7» tells the ends of a stretch, three of them are a list.
  return areNeighbours || levels.length === 2 ? `${levels[0]}-${levels.at(-1)}` : levels.join(', ');
}

/** «l4-l5» and «эль четыре эль пять» as they are written: L4-L5, Th12. */
export const withLevelLetters = (text: string): string =>
  lettersRaised(withLatinLevels(text).replace(SPOKEN_LEVEL, writtenLevel)).replace(RUN, withMarks);

const lettersRaised = (text: string): string =>
  text
    .replace(/(?<=[sсc]5)[ -]*co ?1(?!\d)/gi, '-Co1')
    .replace(/(?<![A-Za-zА-Яа-яЁё\d-])[cс][oо]([1-5])(?!\d)/gi, 'Co$1')
    .replace(
      /(?<![A-Za-zА-Яа-яЁё\d])(?:th|[clst])(?=\d\d?(?!\d))|(?<=[clst]\d\d?[-–—]?)(?:th|[clst])(?=\d)/gi,
      (letter) => (letter.length > 1 ? 'Th' : letter.toUpperCase()),
    );
