/**
 * The search line of the study list: finds a study also when it was typed in the wrong keyboard layout, in another
 * alphabet or with an error, and says so, since a similar name may be another person's. Who is most likely meant comes first.
 */

import { type Fields, fieldsOf, fieldsOfAll, type SearchedStudy } from './fields.ts';
import { swappedWords, typedWords, withInitials } from './typedLine.ts';
import { BEGINNING, STORED_INITIAL, TypedWord } from './typedWord.ts';
import { allNames, allWords } from './words.ts';

/** As typed; in the other layout or alphabet; spelled similarly. */
const WAYS = ['exact', 'layout', 'similar'] as const;
export type Found = (typeof WAYS)[number] | 'none';

/** One way to read the line, from the longest word on, so that an initial takes no name that a whole word fits. */
interface Reading {
  words: TypedWord[];
  /** The first and the last way to look for it. */
  from: number;
  to: number;
}

function readingsOf(text: string): Reading[] {
  const typed = typedWords(text);
  const lines = [typed, ...withInitials(typed), swappedWords(text)];
  return lines
    .map((line, i) => ({
      words: line.map((word) => new TypedWord(word)).sort((a, b) => b.text.length - a.text.length),
      from: i === lines.length - 1 ? 1 : 0,
      // Numbers and dates are never guessed.
      to: line.some((word) => /\p{L}/u.test(word)) ? WAYS.length : 0,
    }))
    .filter(({ words }) => words.length);
}

/** People are mostly asked for by their surname, and write initials in their order. */
const SURNAME = 4;
const IN_ORDER = 1;
/** More than a word can fit. */
const FOUND = 100;
const SHORTEST_SURNAME = 3;

/** The place of the name that a word fits best, among those that no other word has taken; -1 when it fits none. */
function placeOf(word: TypedWord, names: number[], taken: number): number {
  let place = -1;
  let best = 0;
  for (let i = 0; i < names.length; i++) {
    const fit = word.names[names[i]!]!;
    if (fit > best && !(taken & (1 << i))) {
      place = i;
      best = fit;
    }
  }
  return place;
}

/**
 * How well a study fits, 0 when it doesn't. Every word needs a name of its own, or is found in the other texts. With
 * `mayLack`, the surname is enough.
 */
function pointsOf(words: TypedWord[], fields: Fields, mayLack: boolean): number {
  const { names, surnames } = fields;
  let points = 0;
  let taken = 0;
  let latest = -1;
  let surest = 0;
  let storedInitials = 0;
  let hasSurname = false;
  for (const word of words) {
    const place = placeOf(word, names, taken);
    const fit = place < 0 ? word.elsewhere(fields) : word.names[names[place]!]!;
    if (!fit && !mayLack) return 0;
    if (fit) points += FOUND + fit;
    if (place < 0) continue;
    const bit = 1 << place;
    if (surnames & bit) {
      // Of two names that are near, rather the surname is right.
      points += SURNAME + (fit >> 2);
      hasSurname ||= word.text.length >= SHORTEST_SURNAME;
    }
    if (place > latest) points += IN_ORDER;
    surest = Math.max(surest, fit);
    storedInitials += Number(fit === STORED_INITIAL);
    latest = place;
    taken |= bit;
  }
  if (mayLack && !hasSurname) return 0;
  // Beside a doubtful name, an initial that the scanner wrote tells nothing.
  if (!storedInitials || surest >= BEGINNING) return points;
  return mayLack ? points - storedInitials * (FOUND + STORED_INITIAL) : 0;
}

/** The best come first; those that fit alike keep their order. */
function bestFirst<S>(studies: S[], points: Uint16Array): S[] {
  const byPoints = new Map<number, S[]>();
  for (let i = 0; i < studies.length; i++) {
    const own = points[i]!;
    if (!own) continue;
    const alike = byPoints.get(own);
    if (alike) alike.push(studies[i]!);
    else byPoints.set(own, [studies[i]!]);
  }
  return [...byPoints].sort(([a], [b]) => b - a).flatMap(([, alike]) => alike);
}

/** The points of each study, in whichever reading it fits best. */
function pointsOfAll(readings: Reading[], fields: Fields[], mayLack = false): Uint16Array {
  const points = new Uint16Array(fields.length);
  for (const { words } of readings) {
    if (!mayLack && words.some(({ isFound }) => !isFound)) continue;
    for (let i = 0; i < fields.length; i++) points[i] = Math.max(points[i]!, pointsOf(words, fields[i]!, mayLack));
  }
  return points;
}

/** Of a line of several words, some may say nothing of the patient, or «Наташа» for «Наталья»: who has most of them. */
function withMostWords(readings: Reading[], fields: Fields[]): Uint16Array {
  const several = readings.filter(({ words }) => words.length > 1);
  const points = pointsOfAll(several, fields, true);
  const most = points.reduce((most, own) => Math.max(most, own), 0);
  return points.map((own) => (own < most - (most % FOUND) ? 0 : own));
}

/**
 * Whether the longest word was meant so. For «Иванов» somebody's son of an Ivan is a poor answer, and hides no IVANOV.
 */
function isLikely([longest]: TypedWord[], { names, surnames }: Fields): boolean {
  const place = placeOf(longest!, names, 0);
  return (
    place < 0 ||
    longest!.text.length < SHORTEST_SURNAME ||
    Boolean(surnames & (1 << place)) ||
    longest!.names[names[place]!]! > BEGINNING
  );
}

/** Surer finds hide all others; without `fuzzy`, similar spellings don't count. */
export function search<S extends SearchedStudy>(text: string, studies: S[], fuzzy = true): { list: S[]; how: Found } {
  const fields = fieldsOfAll(studies);
  const readings = readingsOf(text);
  if (!readings.length) return { list: studies, how: 'exact' };
  let surest: { list: S[]; how: Found } | undefined;
  for (const [way, how] of WAYS.entries()) {
    if (how === 'similar' && !fuzzy) break;
    const now = readings.filter(({ from, to }) => from <= way && way <= to);
    for (const { words, from } of now) for (const word of words) word.look(way - from);
    const found = () => bestFirst(studies, pointsOfAll(now, fields));
    const list = found();
    if (!list.length) continue;
    surest ??= { list, how };
    if (!isLikely(readings[0]!.words, fieldsOf(list[0]!))) continue;
    // Scanners write the same patient in different alphabets, and some with initials.
    for (const { words } of now) for (const word of words) word.lookForOtherSpellings();
    return { list: found(), how };
  }
  if (surest) return surest;
  const list = fuzzy ? bestFirst(studies, withMostWords(readings, fields)) : [];
  return { list, how: list.length ? 'similar' : 'none' };
}

/** How surely a text is found in one study, from 1 to 3, or 0. */
export function level(text: string, study: SearchedStudy, fuzzy = true): number {
  const { how } = search(text, [study], fuzzy);
  return how === 'none' ? 0 : WAYS.indexOf(how) + 1;
}

/**
 * Reads a new list while the doctor does something else, so that the first letter typed is found as fast as the last.
 * Searching needs no waiting for it.
 */
export async function prepare(studies: SearchedStudy[]): Promise<void> {
  const pause = () => new Promise((resolve) => setTimeout(resolve));
  for (const [i, study] of studies.entries()) {
    fieldsOf(study);
    if (i % 200 === 0) await pause();
  }
  for (const table of [allWords, allNames]) for (const _ of table.prepare()) await pause();
}
