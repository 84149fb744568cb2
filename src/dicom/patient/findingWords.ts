/** The words that findings are written with; many surnames are such words too, as «Белая» and "Long". */
import { adjectiveStem } from '../../base/russianCases.ts';
import { low } from '../../base/wordEdges.ts';
import text from './findingWords.json';

let words: Set<string> | undefined;
let adjectives: Set<string | undefined> | undefined;

/** Adjectives count in every form; of other words only those that findings have: «болезнь Крона», but no «Крон». */
export function isFindingWord(word: string): boolean {
  words ??= new Set(text.split(' '));
  adjectives ??= new Set([...words].map(adjectiveStem));
  const stem = adjectiveStem(low(word));
  return words.has(low(word)) || (!!stem && adjectives.has(stem));
}
