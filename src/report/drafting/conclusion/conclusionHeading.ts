// no-i18n-file: spoken Russian
/** Where the conclusion begins: with the word «заключение», where that is not only spoken of, or without it. */
import { memoizeByText } from '../../../base/memoizeByText.ts';
import { low } from '../../../base/wordEdges.ts';
import { inOneGo } from '../../../base/yielding.ts';
import { wordStart } from '../../language/forms.ts';
import { dNum } from '../../language/numbers.ts';
import { sideOf } from '../../placing/changedWords.ts';
import { conclusiveness } from '../../placing/context.ts';
import { withNameLeading } from '../../placing/nameAhead.ts';
import { remarksIn } from '../../placing/remarks.ts';
import { isAdvice } from './advice.ts';

/** «В заключение» begins one, too, as a breath of its own. */
const HEADING = /(?<=^|[.!?;\s])(?:(?<=(?:^|\n)\s*)в )?заключение(?=[\s:.,;!?–—-]|$)/gi;
const REFERENCE = wordStart('(?:см|ср)\\.$');
const GOVERNING = wordStart(
  '(?:по|во?|на|из|для|ко?|от|до|со?|без|см|согласно|смотри|смотрите|предыдущее|прежнее|старое|коллег[а-я]*|это|его|ее|их|наше|ваше?|данное|первичное|итоговое)$',
);

/** «см. заключение» and «предыдущее заключение» speak of another one; «2 см. Заключение» does not. */
function isHeading(said: string, at: number): boolean {
  const before = said.slice(0, at).trimEnd();
  const lastWords = low(before.slice(-60));
  if (REFERENCE.test(lastWords)) return /\d\s*см\.$/.test(dNum(lastWords));
  return said.slice(before.length, at).includes('\n') || !GOVERNING.test(lastWords);
}

/** No single remark tells more. */
const MOST = 6;
/** So much has to tell of a conclusion, and so much of that does advice behind it. */
const SURELY = 1;
const ADVICE_TELLS = 3;
/** More has to tell of one that begins within a breath, and of a single remark. */
const IN_BREATH = 1;
const ALONE = 3;

/** So much of that tells that it is a remark of its own: «печень бугристая · картина цирроза» speaks of one thing. */
const ENDS_LAST = 4;
const concludesBehind = (before: readonly string[], behind: readonly string[]): number =>
  ENDS_LAST * Math.max(0, Math.min(MOST, conclusiveness([before], behind)));

/** Where a conclusion begins that nobody called so; -1 for none. */
const unannounced = memoizeByText((said): number => {
  const remarks = inOneGo(remarksIn(said, concludesBehind));
  const all = remarks.map(({ words }) => words);
  // What a section was named for describes.
  const described = /^.*:\n+[^\n]*/s.exec(said)?.[0].length ?? 0;
  let told = isAdvice(all.at(-1)?.join(' ') ?? '') ? ADVICE_TELLS : 0;
  let best = { start: -1, told: SURELY };
  for (const [at, { start, words, isAfterBreath }] of [...remarks.entries()].slice(1).reverse()) {
    if (start < described) break;
    if (isAdvice(words.join(' '))) continue;
    told += Math.max(-MOST, Math.min(MOST, conclusiveness(all.slice(0, at), words)));
    // «Справа вывих · слева вывих с репозицией» goes on.
    const [other, side] = [all[at - 1]!, words].map(([first]) => sideOf(first!));
    const goesOn = other && side && other !== side;
    // «Шейный отдел позвоночника остеохондроз» describes.
    if (at === all.length - 1 && withNameLeading(words.join(' ')).includes(':')) break;
    const surely = told - (isAfterBreath ? 0 : IN_BREATH) - (at === all.length - 1 ? ALONE : 0);
    if (surely > best.told && !goesOn) best = { start, told: surely };
  }
  return best.start;
});

/** The last heading, with the place where it ends. `isNamed`: only one with its word. */
export function conclusionHeading(said: string, isNamed = false): { start: number; end: number } | undefined {
  const heading = [...said.matchAll(HEADING)].findLast(({ index }) => isHeading(said, index));
  if (heading) return { start: heading.index, end: heading.index + heading[0].length };
  const start = isNamed ? -1 : unannounced(said);
  return start < 0 ? undefined : { start, end: start };
}
