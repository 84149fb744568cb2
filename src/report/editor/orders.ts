// no-i18n-file: spoken Russian
/** The orders in a breath: which of its words are said to the program, and what they ask for, as `npm run learn` has learned it. */
import { lazily } from '../../base/lazily.ts';
import { low } from '../../base/wordEdges.ts';
import { bytesIn, isFinding } from '../placing/learned.ts';
import learned from './learned-orders.json';
import {
  ASKED,
  type Asked,
  asksForSomething,
  orderTraits,
  PARTS,
  placeFor,
  placeOfTrait,
  restTraits,
  type SpokenWord,
  spokenWords,
  turnTraits,
  type Usual,
  usualIn,
  wordTraits,
} from './orderTraits.ts';

const [weights, answers] = [learned.weights, learned.answers].map((text) => lazily(() => bytesIn(text)));
const usualWords = lazily(() => bytesIn(learned.usual));
export const usual: Usual = (words) => usualIn(usualWords(), words);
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

/** What these words ask for. */
function orderIn(text: string, words: readonly OrderWord[]): SpokenOrder {
  const traits = orderTraits(words.map(({ word, isName }) => (isName ? '<' : word)));
  const found = ASKED.map((asks) => ({ asks, score: answer(asks, traits) }));
  const { asks } = found.reduce((best, one) => (one.score > best.score ? one : best));
  // «Миому тоже внеси в заключение» names the place last.
  const last = words.findLastIndex(({ isName }) => isName);
  const isOfPlace = ({ isName }: OrderWord, i: number) => isName && words.slice(i, last).every((word) => word.isName);
  const ofPlace = asks === 'put' ? words.filter(isOfPlace) : [];
  const named = ofPlace.length ? ofPlace : words.filter(({ isName }) => isName);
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

/** Where another finding begins, which no order may take along: «убери это · в желудке язва». */
function findingFrom(words: readonly string[]): number {
  const at = Math.max(0, words.length - 3);
  const [preposition = '', place = '', found = ''] = words.slice(at);
  return /^(?:во?|на)$/.test(preposition) && /[еи]$/.test(place) && isFinding(found) ? at : words.length;
}

export function ordersIn(text: string): SpokenOrder[] {
  const words = spokenWords(text);
  const said = words.map(({ word }) => word);
  const parts = partsIn(said);
  const found: OrderWord[][] = [];
  for (const [at, word] of words.entries()) {
    if (!parts[at]) continue;
    if (!parts[at - 1] || answer('begin', wordTraits(said, at, usual)) > 0) found.push([]);
    found.at(-1)!.push({ ...word, isName: parts[at] === 2 });
  }
  return withRests(
    text,
    words,
    found.map((own) => orderIn(text, own.slice(0, findingFrom(own.map(({ word }) => word)) || undefined))),
  );
}

/** How the verbs begin that add something. */
export const ADDING = 'доп[иео]|доб[ао]|доки|приба|припи';
/** What is added stands behind the order: «допиши», «добавьте», but neither «допишу» nor «дописать». */
export const ADDS = new RegExp(`(?:^| )(?:${ADDING})[а-яё]*(?:[ийм]|[^т]ь)(?:те)?(?= |$)`, 'i');

/** So sure it has to be that words between the orders are none of the report. */
const SURELY = 1;
/** Who says more between two orders rather describes. */
const MOST_WORDS = 6;

/** «Сотри кисту, это · жидкость в сумке» and «скажи, что там · камень» go on with what looks like the report. */
function withRests(text: string, words: readonly SpokenWord[], orders: readonly SpokenOrder[]): SpokenOrder[] {
  const whole = orders.map((order) => ({ ...order }));
  const wordsIn = (from: number, to: number) => words.filter(({ start }) => from <= start && start < to);
  const plain = (some: readonly SpokenWord[]) => some.map(({ word }) => word);
  for (let at = 0; at <= orders.length && orders.length; at++) {
    const [before, next] = [orders[at - 1], orders[at]];
    const rest = wordsIn(before?.end ?? 0, next?.start ?? text.length);
    const around = [before, next].map((order) => (order ? plain(wordsIn(order.start, order.end)) : []));
    const { asks, said } = (before ?? next)!;
    // «8 мм · сотри, что очагов нет» tells a size.
    const mayGoOn = /talk|edit/.test(asks) || (/undo|norm/.test(asks) && !plain(rest).includes('9'));
    if (!rest.length || rest.length > MOST_WORDS || !mayGoOn || ADDS.test(said) || !findingFrom(plain(rest))) continue;
    if (answer('', restTraits(around[0]!, plain(rest), around[1]!, usual)) <= SURELY) continue;
    if (before) whole[at - 1]!.end = rest.at(-1)!.end;
    else whole[0]!.start = rest[0]!.start;
  }
  return whole.map((order) => ({ ...order, said: text.slice(order.start, order.end) }));
}

/** Whether a phrase asks for something, and says nothing else. */
export function isOrder(phrase: string): boolean {
  const orders = ordersIn(phrase);
  const isWithin = ({ start }: SpokenWord) => orders.some((one) => one.start <= start && start < one.end);
  return orders.length > 0 && spokenWords(phrase).every(isWithin);
}
