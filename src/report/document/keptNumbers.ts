/**
 * Drafts, conclusions and dictated sections are written anew as plain words. A number in them that was measured stays the one
 * that follows its line: it is found again by its sentence.
 */
import { escapePattern, low } from '../../base/wordEdges.ts';
import { exactText, isMeasured, type Piece } from '../editor/markup.ts';
import type { Slot } from '../editor/slot.ts';

/** A number as it stands in a text. One that was only said keeps its words from being taken for those of a measured one. */
interface Standing {
  at: number;
  /** Beginnings of the words around it. */
  words: ReadonlySet<string>;
  slot?: Slot;
}

/** Less in common tells of something else. */
const LEAST_SHARE = 0.5;

/** The sentence around a place. */
function wordsAround(text: string, from: number, to: number): ReadonlySet<string> {
  const before = text
    .slice(0, from)
    .split(/\n|[.!?;]\s/)
    .at(-1)!;
  const after = text.slice(to).split(/\n|[.!?;](?:\s|$)/, 1)[0]!;
  const words = low(`${before} ${after}`).match(/[а-яa-z]{3,}|[a-z]\d+/g) ?? [];
  return new Set(words.map((word) => word.slice(0, 5)));
}

/** «12 мм», and no part of «312 мм» or «12 мм²». */
export const standing = (number: string) => new RegExp(`(?<![\\d,.×])${escapePattern(number)}(?![\\p{L}\\d²³×])`, 'gu');

const placesOf = (text: string, number: string): Standing[] =>
  [...text.matchAll(standing(number))].map(({ index }) => ({
    at: index,
    words: wordsAround(text, index, index + number.length),
  }));

/** Each number of this wording in the pieces, with the measured ones known as such. */
function standingIn(pieces: readonly Piece[], number: string): Standing[] {
  const text = exactText(pieces);
  const measured = new Map<number, Slot>();
  let at = 0;
  for (const piece of pieces) {
    if (typeof piece !== 'string' && isMeasured(piece)) measured.set(at, piece as Slot);
    at += exactText([piece]).length;
  }
  return placesOf(text, number).map((one) => ({ ...one, slot: measured.get(one.at) }));
}

function share(one: ReadonlySet<string>, other: ReadonlySet<string>): number {
  const fewer = Math.min(one.size, other.size);
  return fewer ? [...one].filter((word) => other.has(word)).length / fewer : Number(one.size === other.size);
}

/** The measured numbers that stand in `text` again, by their places. Each stands there once. */
function matches(text: string, number: string, known: readonly Standing[]): [number, Slot][] {
  const pairs = placesOf(text, number)
    .flatMap((place) => known.map((one) => ({ place, one, share: share(place.words, one.words) })))
    .filter((pair) => pair.share >= LEAST_SHARE)
    .toSorted((a, b) => b.share - a.share || Number(Boolean(b.one.slot)) - Number(Boolean(a.one.slot)));
  const matched = new Set<Standing>();
  return pairs.flatMap(({ place, one }): [number, Slot][] => {
    if (matched.has(place) || matched.has(one)) return [];
    matched.add(place).add(one);
    return one.slot ? [[place.at, one.slot]] : [];
  });
}

/** The text with the measured numbers of the texts that it was made from. */
export function withKeptNumbers(text: string, sources: readonly (readonly Piece[])[]): Piece[] {
  const numbers = new Set(sources.flat().flatMap((piece) => (isMeasured(piece) ? exactText([piece]) : [])));
  const found = [...numbers].flatMap((number) =>
    matches(
      text,
      number,
      sources.flatMap((source) => standingIn(source, number)),
    ).map(([at, slot]) => ({ at, end: at + number.length, slot })),
  );
  let done = 0;
  const pieces: Piece[] = [];
  for (const { at, end, slot } of found.toSorted((a, b) => a.at - b.at)) {
    pieces.push(text.slice(done, at), { ...slot, target: undefined });
    done = end;
  }
  return [...pieces, text.slice(done)].filter((piece) => piece !== '');
}
