// no-i18n-file: spoken Russian
/** What tells which words of a breath are said to the program, and what they ask for. `npm run learn orders` learns from it. */
import { low } from '../../base/wordEdges.ts';
import { NUMBER_WORDS } from '../language/numberWords.ts';
import { PLACES, placeOf } from '../placing/features.ts';
import { isAdjective, isPredicate } from '../placing/wordForms.ts';

export const ASKED = [
  ...(['next', 'prev', 'turn', 'put', 'line', 'undo', 'clear', 'norm', 'drop'] as const),
  ...(['size', 'count', 'auto', 'stop', 'wait', 'edit', 'talk'] as const),
] as const;
export type Asked = (typeof ASKED)[number];

export interface SpokenWord {
  /** In small letters; «9» for any number, for a vertebra, and for its letter. */
  word: string;
  start: number;
  end: number;
}

const NUMBER = new RegExp(`^(?:\\d.*|(?:[lcs]|th)\\d+|эль|цэ|це|тэ|эс|аш|${NUMBER_WORDS})$`);

export const spokenWords = (text: string): SpokenWord[] =>
  Array.from(low(text).matchAll(/[а-яa-z\d]+/g), ({ 0: word, index: start }) => ({
    word: NUMBER.test(word) ? '9' : word,
    start,
    end: start + word.length,
  }));

/** How usual in reports a word or a pair of them is, from 0 to 3. */
export type Usual = (words: string) => number;

const USUAL_TABLES = [0, 1, 2, 3];
const placeIn = (table: number, words: string): number => placeOf(words + '.'.repeat(table));

/** Each byte has room for four tables. Words that share a place in one of them rarely do so in all. */
export function usualIn(tables: Int8Array, words: string): number {
  let level = 3;
  for (const table of USUAL_TABLES) {
    level = Math.min(level, (tables[placeIn(table, words)]! >> (2 * table)) & 3);
    if (!level) break;
  }
  return level;
}

/** @public Only `npm run learn orders` writes them. */
export function keepUsual(tables: Int8Array, words: string, level: number): void {
  for (const table of USUAL_TABLES) {
    const place = placeIn(table, words);
    const known = (tables[place]! >> (2 * table)) & 3;
    if (level > known) tables[place]! += (level - known) << (2 * table);
  }
}

export const pairOf = (word: string, next: string): string => `${word.slice(0, 6)} ${next.slice(0, 6)}`;

/** What nobody writes in reports is rather said to the program or to a colleague. */
function usualTraits(words: readonly string[], at: number, usual: Usual): string[] {
  const isSaid = (i: number) => words[at + i] !== undefined;
  const word = (i: number) => (isSaid(i) ? usual(words[at + i]!) : '-');
  const pair = (i: number) => (isSaid(i) && isSaid(i + 1) ? usual(pairOf(words[at + i]!, words[at + i + 1]!)) : '-');
  const pairs = [-2, -1, 0, 1].map(pair).join('');
  return [
    ...[-3, -2, -1, 0, 1, 2, 3].map((i) => `${i}u${word(i)}`),
    ...[-2, -1, 0, 1].map((i) => `${i}p${pair(i)}`),
    ...[`u${word(-1)}${word(0)}${word(1)}`, `p${pairs}`, `p${pairs.slice(1, 3)}`, `${word(0)}p${pairs.slice(1, 3)}`],
  ];
}

/** «Допиши», «вычеркните»: what ends so and stands in no report asks for something. */
export const asksForSomething = (word: string, usual: Usual): boolean =>
  /(?:[иь]|[аяе]й)(?:те)?$/.test(word) && usual(word.replace(/те$/, '')) === 0;

const FAR = 4;
/** How far the nearest word is that asks for something, on either side. */
function orderingTraits(words: readonly string[], at: number, usual: Usual): string[] {
  const asks = words.map((word) => asksForSomething(word, usual));
  const [before, behind] = [at - asks.lastIndexOf(true, at), asks.indexOf(true, at) - at];
  const far = [before > at ? '-' : Math.min(before, FAR), behind < 0 ? '-' : Math.min(behind, FAR)];
  const level = usual(words[at]!);
  return [
    `o${far[0]}`,
    `o>${far[1]}`,
    `o${far.join('')}`,
    `o${far.join('')}${level}`,
    `o${far.join('')}${formOf(words[at]!)}`,
  ];
}

const formOf = (word: string): string => (isAdjective(word) ? 'a' : '') + (isPredicate(word) ? 'p' : '');

/** What tells whether the word at some place is said to the program. */
export function wordTraits(words: readonly string[], at: number, usual: Usual): string[] {
  const word = (i: number) => words[at + i] ?? (at + i < 0 ? '^' : '$');
  const form = (i: number) => formOf(word(i)) || word(i).slice(-2);
  const single = [-3, -2, -1, 0, 1, 2, 3].flatMap((i) => [
    `${i}=${word(i)}`,
    `${i}${word(i).slice(0, 4)}`,
    `${i}-${word(i).slice(-2)}`,
    `${i}:${formOf(word(i))}`,
  ]);
  const pairs = [-2, -1, 0, 1].flatMap((i) => [
    `${i}=${word(i)} ${word(i + 1)}`,
    `${i}:${form(i)} ${form(i + 1)}`,
    `${i}=${word(i)} ${form(i + 1)}`,
    `${i}:${form(i)} ${word(i + 1)}`,
  ]);
  const around = words.flatMap((one, i) => (Math.abs(i - at) > 1 ? `${i < at ? '<' : '>'}${one.slice(0, 5)}` : []));
  const place = [`@${Math.min(at, 3)}`, `@${Math.max(at - words.length, -3)}`, `#${Math.min(words.length, 6)}`];
  return [
    ...['', `-${word(0).slice(-3)}`, ...single, ...pairs, ...around, ...place, ...place.map((one) => one + word(0))],
    ...usualTraits(words, at, usual),
    ...orderingTraits(words, at, usual),
  ];
}

/** What tells whether an order begins or ends before the word at some place. */
export function turnTraits(words: readonly string[], at: number, usual: Usual): string[] {
  const word = (i: number) => words[at + i] ?? (at + i < 0 ? '^' : '$');
  const form = (i: number) => formOf(word(i)) || word(i).slice(-2);
  const level = (i: number) => usual(pairOf(word(i), word(i + 1)));
  return [
    '',
    ...[-2, -1, 0, 1].flatMap((i) => [`${i}=${word(i)}`, `${i}${word(i).slice(0, 4)}`, `${i}:${form(i)}`]),
    ...[-2, -1, 0].flatMap((i) => [`${i}=${word(i)} ${word(i + 1)}`, `${i}:${form(i)} ${form(i + 1)}`]),
    ...[`${word(-1)} ${form(0)}`, `${form(-1)} ${word(0)}`, `p${level(-1)}`, `p${level(-2)}${level(-1)}${level(0)}`],
    ...orderingTraits(words, at, usual),
  ].map((trait) => `|${trait}`);
}

/** What tells what an order asks for: its words, with `<` for one that names something. */
export function orderTraits(order: readonly string[]): string[] {
  const isNamed = order.includes('<');
  return [
    '',
    `#${Math.min(order.length, 5)}`,
    `${isNamed}`,
    `=${order.join(' ')}`,
    ...order.flatMap((word, i) => [
      word,
      `${isNamed}${word}`,
      `-${word.slice(-3)}`,
      ...Array.from({ length: Math.max(1, word.length - 3) }, (_, from) => `~${word.slice(from, from + 4)}`),
      ...[1, 2].map((far) => `${far}${(order[i - far] ?? '^').slice(0, 4)} ${word.slice(0, 4)}`),
    ]),
  ];
}

/**
 * What tells whether words between two orders, or between an order and the end of its breath, go on with what is said to
 * somebody: «сотри кисту, это · жидкость в сумке», «скажи, что там · камень».
 */
export function restTraits(before: readonly string[], rest: readonly string[], next: readonly string[], usual: Usual) {
  const [last, first] = [before.at(-1) ?? '^', rest[0]!];
  const second = rest[1] ?? '$';
  const ends = next.length > 0;
  const length = Math.min(rest.length, 7);
  const hasNumber = rest.includes('9');
  const hasPredicate = rest.some(isPredicate);
  const rarest = Math.min(...rest.map(usual));
  const pairs = rest.slice(1).map((word, i) => usual(pairOf(rest[i]!, word)));
  const kind = `${hasNumber}${hasPredicate}`;
  return [
    '',
    `#${length}`,
    `k${kind}`,
    `k${kind}#${length}`,
    `e${ends}`,
    `e${ends}k${kind}`,
    `r${rarest}`,
    `p${Math.min(3, ...pairs)}#${length}`,
    `p${before.length ? usual(pairOf(last, first)) : '-'}`,
    `-1=${last}`,
    `-1${last.slice(0, 4)}`,
    `-1-${last.slice(-2)}`,
    `-1=${last} ${formOf(first)}`,
    `-1=${last} k${kind}`,
    `-2=${before.at(-2) ?? '^'} ${last}`,
    `0=${first}`,
    `0${first.slice(0, 4)}`,
    `0:${formOf(first)}`,
    `0:${formOf(first)} ${formOf(second)}`,
    `0=${first} ${second}`,
    `0=${first} k${kind}`,
    `0=${last} ${first}`,
    `+=${next[0] ?? '$'}`,
    ...before.map((word) => `<${word.slice(0, 5)}`),
    ...before.map((word) => `<${word.slice(0, 5)}k${kind}`),
    ...next.map((word) => `>${word.slice(0, 5)}`),
    ...rest.map((word) => `=${word.slice(0, 5)}`),
    ...rest.map((word) => `:${formOf(word)}${usual(word)}`),
  ].map((trait) => `rest${trait}`);
}

/** A word belongs to the report, to an order, or to what the order names. */
export const PARTS = 3;

/** One table has no room for so many traits. */
const TABLES = 4;
export const TRAIT_PLACES = TABLES * PLACES;
export const placeOfTrait = (trait: string): number => placeOf(trait) + PLACES * (placeOf(`${trait}.`) % TABLES);
/** What a trait tells of a word that is a certain part, and comes behind another part, has a place for each of these pairs. */
export const placeFor = (place: number, part: number, behind = PARTS): number =>
  (place + (part * (PARTS + 1) + behind) * 104_729) % TRAIT_PLACES;
