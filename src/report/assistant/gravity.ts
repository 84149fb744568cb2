// no-i18n-file: Russian endings
/** Which findings a conclusion tells first. `npm run gravity` has learned it from written ones. */
import { stem } from '../drafting/pieces/words.ts';
import { wordsOf } from '../placing/words.ts';
import learned from './gravity.json';

const known: Partial<Record<string, number>> = learned;

/** «Киста» and «кисты» are one finding, too; `scripts/gravity.mjs` writes them so. */
const rootOf = (word: string): string => stem(word).replace(/(?<=^[а-я]{3,4})[аяыиуюоеьй]$/, '');

/** «Образование печени, вероятнее всего гемангиома» is a haemangioma. */
const UNTIL_MEANT = /^.*вероятнее всего/s;

/** That of the gravest finding in the text. */
export function gravityOf(text: string): number {
  const all = wordsOf(text.replace(UNTIL_MEANT, '')).flatMap((word) => known[rootOf(word)] ?? []);
  return all.length ? Math.max(...all) : 0;
}
