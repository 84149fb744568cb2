// no-i18n-file: Russian endings
/** Which findings a conclusion tells first. `npm run gravity` has learned it from written ones. */
import { stem } from '../drafting/pieces/words.ts';
import { isStructure } from '../placing/learned.ts';
import { wordsOf } from '../placing/words.ts';
import learned from './gravity.json';

const known: Partial<Record<string, number>> = learned;

/** «Киста» and «кисты» are one finding, too; `scripts/gravity.mjs` writes them so. */
const rootOf = (word: string): string => stem(word).replace(/(?<=^[а-я]{3,4})[аяыиуюоеьй]$/, '');

/** «Образование печени, вероятнее всего гемангиома» is a haemangioma. */
const UNTIL_MEANT = /^.*(?:вероятнее всего|соответствующ[а-яё]+)/s;

/** What is said or recommended when a finding can't wait, or may be a cancer. It counts more than the finding's name. */
const URGENT = /срочн|экстренн|онко|биопси|метаста|злокачеств/i;
const COUNTS = 2.5;

/** That of the gravest finding in the text, with what is recommended for it. What was measured, in brackets, is none. */
export function gravityOf(text: string, advice = ''): number {
  const words = wordsOf(text.replace(UNTIL_MEANT, '').replace(/\([^)]*\)/g, '')).filter((word) => !isStructure(word));
  const all = words.flatMap((word) => known[rootOf(word)] ?? []);
  return (all.length ? Math.max(...all) : 0) + (URGENT.test(`${text} ${advice}`) ? COUNTS : 0);
}
