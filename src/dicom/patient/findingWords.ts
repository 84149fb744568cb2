/** The words that findings are written with; many surnames are such words too, as «Белая» and "Long". */
import { adjectiveForms } from '../../base/russianCases.ts';
import { low } from '../../base/wordEdges.ts';
import words from './findingWords.json';

/** Adjectives count in every form; of other words only those that findings have: «болезнь Крона», but no «Крон». */
export function isFindingWord(word: string): boolean {
  if (!/^[a-zа-я]+$/.test(low(word))) return false;
  // Few words are ever asked for, so a table of all would cost more than it saves.
  return new RegExp(`(?<![a-zа-я])(?:${adjectiveForms(low(word)) ?? low(word)})(?![a-zа-я])`).test(words);
}
