// no-i18n-file: Russian endings
/** Physicians whose names diseases, signs, structures and scales bear: in a report they are terms. */
import { low } from '../../base/wordEdges.ts';
import stems from './names-in-terms.json';

/** Without their endings. */
const STEMS = new Set(stems.flatMap((line) => line.split(' ')));

const LONGEST_ENDING = 4;
const ENDING = /^(?:[аяуюеыиой]|ом|ем|ой|ей|ий|ая|[оеи]в(?:[аоыу]|ой|ым|ых|ого)?|ого|ому|ых)?$/;

export function isEponym(word: string): boolean {
  const one = low(word);
  return Array.from({ length: LONGEST_ENDING + 1 }, (_, cut) => one.length - cut).some(
    (end) => STEMS.has(one.slice(0, end)) && ENDING.test(one.slice(end)),
  );
}
