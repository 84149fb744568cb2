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
  orderTraits,
  placeOfTrait,
  type SpokenWord,
  spokenWords,
  type Usual,
  wordTraits,
} from './orderTraits.ts';

const weights = lazily(() => bytesIn(learned.weights));
const usualWords = lazily(() => bytesIn(learned.usual));
const usual: Usual = (words) => usualWords()[placeOf(words)]!;
/** How usual a word is in reports, from 0 to 3. */
export const usualness = (word: string): number => usual(low(word));

/** Above 0 for a rather sure yes. */
function answer(question: string, traits: readonly string[]): number {
  const known = weights();
  let sum = 0;
  for (const place of new Set(traits.map((trait) => placeOfTrait(question + trait)))) sum += known[place]!;
  return sum * learned.step;
}

/** What it costs to turn from the report to the program within a breath, and back. */
const TURN = 1.5;

/** Which words are said to the program, by how much tells so of each: the likeliest row of answers, by the Viterbi algorithm. */
function areOrders(told: readonly number[]): boolean[] {
  let ways = [false, true].map((isOrder) => ({ isOrder, score: 0, answers: [] as boolean[] }));
  for (const [at, own] of told.entries())
    ways = ways.map(({ isOrder, ...stays }, i) => {
      const turns = { ...ways[1 - i]!, score: ways[1 - i]!.score - (at ? TURN : 0) };
      const { score, answers } = turns.score > stays.score ? turns : stays;
      return { isOrder, score: score + (isOrder ? own : 0), answers: [...answers, isOrder] };
    });
  return ways[Number(ways[1]!.score > ways[0]!.score)]!.answers;
}

export interface SpokenOrder {
  asks: Asked;
  said: string;
  /** What it is about: «почкам», «кисту». */
  names: string;
  start: number;
  end: number;
}

/** So surely each of its words has to be told, on average, and what they ask for. */
const SURE = 1;
/** «Нейрохирургу позвони» and «УЗИ пусть сделают» sound alike. */
const SURE_TALK = 2;

interface OrderWord extends SpokenWord {
  isName: boolean;
  /** How much tells that it is said to the program. */
  told: number;
}

/** What these words ask for; undefined where they are rather words of the report. */
function orderIn(text: string, words: readonly OrderWord[]): SpokenOrder | undefined {
  // «А в левой камень»
  if (words.every(({ word }) => isPreposition(word))) return undefined;
  const traits = orderTraits(words.map(({ word, isName }) => (isName ? '<' : word)));
  const answers = ASKED.map((asks) => ({ asks, score: answer(asks, traits) }));
  const { asks, score } = answers.reduce((best, one) => (one.score > best.score ? one : best));
  // Names are words of the report.
  const own = words.some(({ isName }) => !isName) ? words.filter(({ isName }) => !isName) : words;
  const told = own.reduce((sum, one) => sum + one.told, 0) / own.length;
  if (told + Math.min(0, score) < (asks === 'talk' ? SURE_TALK : SURE)) return undefined;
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
  const traits = said.map((_, at) => wordTraits(said, at, usual));
  // «Kellgren», «Modic»: nobody orders anything in Latin letters.
  const told = traits.map((own, at) => (/^[a-z]{2,}$/.test(said[at]!) ? -Infinity : answer('order', own)));
  const isOrder = areOrders(told);
  const found: OrderWord[][] = [];
  for (const [at, word] of words.entries()) {
    // «Переходит на шейку и межвертельную область»
    if (isOrder[at] && !isOrder[at - 1] && AWAITS_MORE.test(said[at - 1] ?? '')) isOrder[at] = false;
    if (!isOrder[at]) continue;
    if (!isOrder[at - 1] || answer('begin', traits[at]!) > 0) found.push([]);
    found.at(-1)!.push({ ...word, told: told[at]!, isName: answer('name', traits[at]!) > 0 });
  }
  return found.flatMap((own) => orderIn(text, own) ?? []);
}

/** Whether a phrase asks for something, and says nothing else. */
export function isOrder(phrase: string): boolean {
  const orders = ordersIn(phrase);
  const isWithin = ({ start }: SpokenWord) => orders.some((one) => one.start <= start && start < one.end);
  return orders.length > 0 && spokenWords(phrase).every(isWithin);
}
