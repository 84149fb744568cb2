/** The orders in a breath: which of its words are said to the program, and what they ask for, as `npm run learn` has learned it. */
import { lazily } from '../../base/lazily.ts';
import { low } from '../../base/wordEdges.ts';
import { placeOf } from '../placing/features.ts';
import { bytesIn } from '../placing/learned.ts';
import { isPreposition } from '../placing/wordForms.ts';
import learned from './learned-orders.json';
import {
  ASKED,
  type Asked,
  asksForSomething,
  orderTraits,
  PARTS,
  placeFor,
  placeOfTrait,
  type SpokenWord,
  spokenWords,
  turnTraits,
  type Usual,
  wordTraits,
} from './orderTraits.ts';

const [weights, answers] = [learned.weights, learned.answers].map((text) => lazily(() => bytesIn(text)));
const usualWords = lazily(() => bytesIn(learned.usual));
const usual: Usual = (words) => usualWords()[placeOf(words)]!;
/** How usual a word is in reports, from 0 to 3. */
export const usualness = (word: string): number => usual(low(word));

export const isOrdering = (word: string): boolean => asksForSomething(word, usual);

/** Above 0 for a rather sure yes. */
function answer(question: string, traits: readonly string[]): number {
  const known = answers!();
  let sum = 0;
  for (const place of new Set(traits.map((trait) => placeOfTrait(question + trait)))) sum += known[place]!;
  return sum * learned.step;
}

/** What each word is, by how well that suits it and what stands before: the likeliest row, by the Viterbi algorithm. */
function partsIn(words: readonly string[]): number[] {
  const known = weights!();
  const parts = Array.from({ length: PARTS }, (_, part) => part);
  let ways = [{ score: 0, is: [] as number[] }];
  for (const at of words.keys()) {
    const [own, turns] = [wordTraits, turnTraits].map((traits) => [
      ...new Set(traits(words, at, usual).map(placeOfTrait)),
    ]);
    const sum = (places: readonly number[], part: number, last?: number) =>
      places.reduce((all, place) => all + known[placeFor(place, part, last)]!, 0);
    ways = parts.map((part) => {
      const suits = part ? sum(own!, part) : 0;
      return ways
        .map(({ score, is }, last) => ({
          score: score + suits + (part ? sum(turns!, part, last) : 0),
          is: [...is, part],
        }))
        .reduce((best, one) => (one.score > best.score ? one : best));
    });
  }
  return ways.reduce((best, one) => (one.score > best.score ? one : best)).is;
}

export interface SpokenOrder {
  asks: Asked;
  said: string;
  /** What it is about: «почкам», «кисту». */
  names: string;
  start: number;
  end: number;
}

interface OrderWord extends SpokenWord {
  isName: boolean;
}

/** What these words ask for; undefined where they are rather words of the report. */
function orderIn(text: string, words: readonly OrderWord[]): SpokenOrder | undefined {
  // «А в левой камень»
  if (words.every(({ word }) => isPreposition(word))) return undefined;
  const traits = orderTraits(words.map(({ word, isName }) => (isName ? '<' : word)));
  const found = ASKED.map((asks) => ({ asks, score: answer(asks, traits) }));
  const { asks } = found.reduce((best, one) => (one.score > best.score ? one : best));
  const named = words.filter(({ isName }) => isName);
  // «L4-L5» is one name.
  const endOf = ({ end }: SpokenWord) => end + /^(?:-\S+)?/.exec(text.slice(end))![0].length;
  const [start, end] = [words[0]!.start, endOf(words.at(-1)!)];
  return {
    asks,
    said: text.slice(start, end),
    names: named.length ? text.slice(named[0]!.start, endOf(named.at(-1)!)) : '',
    start,
    end,
  };
}

/** Behind these a report goes on. */
const AWAITS_MORE = /^(?:и|во?|на|под?|над|у|от|до|из|со?|без|для)$/;

export function ordersIn(text: string): SpokenOrder[] {
  const words = spokenWords(text);
  const said = words.map(({ word }) => word);
  const parts = partsIn(said);
  // «Kellgren», «Modic»: nobody orders anything in Latin letters.
  const isOrder = parts.map((part, at) => part > 0 && !/^[a-z]{2,}$/.test(said[at]!));
  const found: OrderWord[][] = [];
  for (const [at, word] of words.entries()) {
    // «Переходит на шейку и межвертельную область»
    if (isOrder[at] && !isOrder[at - 1] && AWAITS_MORE.test(said[at - 1] ?? '')) isOrder[at] = false;
    if (!isOrder[at]) continue;
    if (!isOrder[at - 1] || answer('begin', wordTraits(said, at, usual)) > 0) found.push([]);
    found.at(-1)!.push({ ...word, isName: parts[at] === 2 });
  }
  return found.flatMap((own) => orderIn(text, own) ?? []);
}

/** Whether a phrase asks for something, and says nothing else. */
export function isOrder(phrase: string): boolean {
  const orders = ordersIn(phrase);
  const isWithin = ({ start }: SpokenWord) => orders.some((one) => one.start <= start && start < one.end);
  return orders.length > 0 && spokenWords(phrase).every(isWithin);
}
