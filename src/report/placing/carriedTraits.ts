// no-i18n-file: spoken Russian
/** Which remarks may be told of the side or the level of one before them, and what they show of it. */
import { distinct } from '../language/forms.ts';
import { LEVELS } from '../language/levels.ts';
import { segmentLevel } from '../language/segments.ts';
import { TITLES } from '../plainReport.ts';
import { sideIn } from './contextTraits.ts';
import { PLACES, placeOf } from './features.ts';
import type { KnownSection } from './reportSubjects.ts';
import { DISCS } from './titles.ts';
import { plainWords } from './words.ts';

export interface Told {
  /** Empty where it describes no organ. */
  title: string;
  text: string;
}

/** A remark that names no place itself. */
export interface Unplaced {
  at: number;
  /** The one before it that names its place, and how: «слева», «на уровне L4-L5». */
  lead: number;
  place: string;
  /** Where the weights of all that it shows stand. */
  shows: number[];
}

/** A place said in vain misleads more than one that is missing. */
export const SURELY = 1;
/** Behind so many other remarks nobody means it any more. */
const FARTHEST = 3;

const OF_BOTH = /(?<![а-яё])(?:об(?:а|е|оих|еих)|двух сторон|двусторонн[а-яё]+)(?![а-яё])/i;
/** «Слева», or nothing for both sides; `undefined` where none is named. */
function sideOf({ text }: Told): string | undefined {
  const sides = distinct(plainWords(text).flatMap((word) => sideIn(word) ?? []));
  if (OF_BOTH.test(text) || sides.length > 1) return '';
  return sides[0] && (sides[0] === 'лев' ? 'слева' : 'справа');
}

const LIST = new Intl.ListFormat('ru');
/** «Диски от C4 до C7» */
const STRETCH = /(?<=(?:от|с) \S+) (?:до|по) (?=(?:Th|[CLS])\d)/g;
function levelOf({ title, text }: Told): string | undefined {
  const said = text.replace(STRETCH, '-').match(LEVELS);
  const levels = distinct(said ?? (segmentLevel(title) ? [title.replace(/^\S+ /, '')] : []));
  return levels.length ? `на уровн${levels.length > 1 ? 'ях' : 'е'} ${LIST.format(levels)}` : undefined;
}

/** «МРТ правого коленного сустава» */
export const OF_ONE_SIDE = /(?<![а-яё])(?:прав|лев)(?:ого|ой)⟩? (?:[а-яё-]+ )?(?:сустава|кисти|стопы)/i;

/** In reports on the spine levels count, and no sides; in those on one joint nothing does. */
export function unplacedIn(remarks: readonly Told[], sections: readonly KnownSection[]): Unplaced[] {
  const isLevel = sections.some(({ t }) => t === DISCS);
  const sides = distinct(remarks.flatMap(({ text }) => plainWords(text).flatMap((word) => sideIn(word) ?? [])));
  if (sides.length < 2 && sections.some(({ t, x = '' }) => t === TITLES.method && OF_ONE_SIDE.test(x))) return [];
  let lead = -1;
  let place = '';
  return remarks.flatMap((one, at): Unplaced | [] => {
    if (!one.title) return [];
    const own = (isLevel ? levelOf : sideOf)(one);
    if (own !== undefined) [lead, place] = [at, own];
    else if (place && at - lead <= FARTHEST && remarks[lead]!.title !== one.title)
      return { at, lead, place, shows: shownBy(remarks.slice(lead, at), one, isLevel) };
    return [];
  });
}

const stemsOf = (words: readonly string[]): string[] =>
  distinct(words.filter((word) => word.length > 3).map((word) => word.slice(0, 5)));

function shownBy(before: readonly Told[], { title, text }: Told, isLevel: boolean): number[] {
  const words = plainWords(text);
  const isDenied = /(?:^| )(?:не|нет|без) /.test(`${text} `);
  const traits = [
    'any',
    `${isLevel}`,
    `${isLevel} ${before.length}`,
    `${isDenied}`,
    `${isDenied} ${before.length}`,
    `to ${title}`,
    `${before[0]!.title} ${title}`,
    `length ${Math.min(words.length, 8)}`,
    ...stemsOf(words).flatMap((stem) => [stem, `${stem} ${title}`]),
    ...words.slice(0, 3).map((word, i) => `${i} ${word.slice(0, 5)}`),
    ...words.slice(1).map((word, i) => `${words[i]!.slice(0, 5)} ${word.slice(0, 5)}`),
    ...stemsOf(plainWords(before[0]!.text)).map((stem) => `first ${stem}`),
    ...stemsOf(plainWords(before.at(-1)!.text)).map((stem) => `last ${stem}`),
  ];
  return traits.map((trait) => placeOf(trait) % (PLACES / 4));
}
