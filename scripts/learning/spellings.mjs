// Which words reports write with capitals inside sentences: «МРХПГ», «B27», «Kellgren». A recogniser gives them in small letters.
import { reports } from './sources.mjs';

const TIMES = 2;
/** «Под» stands there now and then as an abbreviation. */
const MOSTLY = 0.9;
/** Levels and stages depend on what stands around them. */
const LETTER = /^.\d?$/;

/** What `src/report/language/written-words.json` holds. */
export function writtenWords() {
  const [counts, all] = [new Map(), new Map()];
  const count = (words, word) => words.set(word, (words.get(word) ?? 0) + 1);
  // A capital of the first one tells nothing.
  for (const sentence of reports().flatMap((line) => line.split(/^#.*|\[[^\]]*\]|(?<=[.!?])\s/)))
    for (const word of (sentence.match(/[A-Za-zА-ЯЁа-яё]+\d*/g) ?? []).slice(1)) {
      count(counts, word);
      count(all, word.toLowerCase());
    }
  const isKnown = ([word, times]) => times >= TIMES && times > MOSTLY * all.get(word.toLowerCase());
  return [...counts]
    .filter(isKnown)
    .flatMap(([word]) => (word === word.toLowerCase() || LETTER.test(word) ? [] : word))
    .sort();
}
