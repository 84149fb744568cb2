// no-i18n-file: spoken Russian
/** Finds the stretch of a dictation that a written sentence was made from. */
import { low } from '../../../base/wordEdges.ts';
import { FIX } from '../../language/corrections.ts';
import { factText } from '../../language/factText.ts';
import { dNum } from '../../language/numbers.ts';
import { FILLER, GLUE } from '../pieces/words.ts';

export interface Token {
  word: string;
  /** The same for the forms of one word, side, level or number; empty for a word that names nothing. */
  key: string;
  kind: 'word' | 'place' | 'number' | 'glue';
  start: number;
  end: number;
  /** Counted through the whole text. */
  sentence: number;
  clause: number;
}

/** The first and the last of its tokens. */
export type Span = [first: number, last: number];

interface Search {
  /** The names of the sentence's section. */
  heading: string;
  /** The keys of all written text. */
  elsewhere: Set<string>;
  /** Decides between like findings: added to the score of a stretch that begins with this token. */
  prior(token: Token): number;
}

const TOKEN = /(?:эль|эс|це|тэ) [а-я\d]+|[a-z]+\d\d?|\d+(?:[.,]\d+)?|[a-zа-я]+/g;
const SIDE = /^с?(лев|прав)(?!ильн)/;
/** Where four letters are only a prefix: «перелом» is nothing «переднее». */
const KEY = /^(?:пере|гема|мета|эндо|внут).{1,2}|^.{1,4}/;
const NAMES_NOTHING = /^(?:выявлен|обнаружен|отсутств|признак|есть$)/;
const WEIGHTS = { word: 1, place: 1, number: 0.5, glue: 0 };

function meaningOf(word: string): Pick<Token, 'key' | 'kind'> {
  const side = SIDE.exec(word)?.[1];
  if (side) return { key: side, kind: 'place' };
  if (/^[a-z]+\d| /.test(word)) return { key: factText(word), kind: 'place' };
  if (/^\d/.test(dNum(word))) return { key: factText(word), kind: 'number' };
  const isGlue = word.length < 3 || word === 'без' || [FILLER, FIX, GLUE, NAMES_NOTHING].some((one) => one.test(word));
  return isGlue
    ? { key: '', kind: 'glue' }
    : { key: word.replace(/(?<=...)[аеиоуыюяьй]+$/, '').match(KEY)![0], kind: 'word' };
}

export function tokensOf(text: string): Token[] {
  let [sentence, clause, end] = [0, 0, 0];
  return [...low(text).matchAll(TOKEN)].map(({ 0: word, index: start }) => {
    const gap = text.slice(end, start);
    if (/[.!?;\n]/.test(gap)) sentence++;
    if (/[.!?;\n,]/.test(gap)) clause++;
    end = start + word.length;
    return { word, ...meaningOf(word), start, end, sentence, clause };
  });
}

export function partsOf(tokens: Token[], unit: 'sentence' | 'clause'): Token[][] {
  const parts: Token[][] = [];
  for (const [i, token] of tokens.entries()) {
    if (token[unit] === tokens[i - 1]?.[unit]) parts.at(-1)!.push(token);
    else parts.push([token]);
  }
  return parts;
}

export const keysOf = (text: string): Set<string> => new Set(tokensOf(text).flatMap(({ key }) => key || []));

/** The stretch with the most of `keys` and the least else. Each key counts once, so a like finding next door adds nothing. */
function bestMatch(said: Token[], keys: Set<string>, own: Set<string>, prior: Search['prior']): Span | null {
  let best: { span: Span; score: number } | null = null;
  for (let first = 0; first < said.length; first++) {
    if (!keys.has(said[first]!.key)) continue;
    const found = new Set<string>();
    let [score, anchored] = [prior(said[first]!), false];
    for (let last = first; last < said.length && score > -2; last++) {
      const { key, kind, sentence } = said[last]!;
      if (last > first && sentence !== said[last - 1]!.sentence) score -= 1.25;
      if (!keys.has(key) || found.has(key)) {
        score -= WEIGHTS[kind] * 0.4;
        continue;
      }
      found.add(key);
      score += WEIGHTS[kind] * (own.has(key) ? 1 : 0.45);
      anchored ||= kind === 'word' && own.has(key);
      if (anchored && score > (best?.score ?? 0)) best = { span: [first, last], score };
    }
  }
  return best?.span ?? null;
}

/** Out to the ends of its clauses, and over the values and corrections after them, but not into another finding. */
function widened(said: Token[], [from, to]: Span, isForeign: (token: Token) => boolean): Span {
  let [first, last] = [from, to];
  while (first > 0 && said[first - 1]!.clause === said[from]!.clause && !isForeign(said[first - 1]!)) first--;
  if (said[first - 1]?.clause === said[from]!.clause) {
    // The size that follows another finding is that finding's.
    const values = said.slice(first, from).findLastIndex(({ kind, word }) => kind === 'number' || /^[мс]м$/.test(word));
    first += values + 1;
  }

  const namesNothing = (clause: number) => said.every((token) => token.clause !== clause || token.kind !== 'word');
  for (let next = said[last + 1]; next && !isForeign(next); next = said[last + 1]) {
    const { clause, sentence, word } = said[last]!;
    const goesOn =
      next.sentence === sentence && (namesNothing(next.clause) || (FIX.test(word) && namesNothing(clause)));
    if (next.clause !== clause && !goesOn) return [first, last];
    last++;
  }
  // «не», «без» and «в правой» belong to the finding that they stand before.
  const leadsOn = ({ kind, word }: Token) => kind === 'place' || /^(?:не|без|в|на|и|а|с)$/.test(word);
  if (said[last + 1]?.clause === said[last]!.clause) while (last > to && leadsOn(said[last]!)) last--;
  return [first, last];
}

/** Null when no word of the sentence was said. */
export function sourceSpan(said: Token[], sentence: string, { heading, elsewhere, prior }: Search): Span | null {
  const own = keysOf(sentence);
  const keys = new Set([...own, ...keysOf(heading)]);
  const match = bestMatch(said, keys, own, prior);
  return match && widened(said, match, ({ key, kind }) => kind === 'word' && !keys.has(key) && elsewhere.has(key));
}

/** The doctor's own characters, with the sign before a number and the unit after it. */
export function spanText(text: string, said: Token[], [first, last]: Span): string {
  const [{ start }, { end }] = [said[first]!, said[last]!];
  const sign = /(?:^|\s)([-−+<>≤≥])$/.exec(text.slice(Math.max(0, start - 2), start))?.[1] ?? '';
  return sign + text.slice(start, end) + (/^(?:\s?[%°²³)»?])*/.exec(text.slice(end, end + 4))?.[0] ?? '');
}
