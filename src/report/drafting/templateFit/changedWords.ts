// no-i18n-file: the labels of doubts
import { PLAIN_FIX } from '../../language/corrections.ts';
import { clausesOf, D_GLUE, dWords, phraseSplit } from '../../language/forms.ts';
import { isFormOf } from '../../language/nearWords.ts';
import { dNum, dOrd } from '../../language/numbers.ts';
import { isFinding } from '../../placing/learned.ts';
import { saysNormal } from '../../placing/normal.ts';
import { changedSense } from '../changedSense.ts';
import { changedCount } from '../howMany.ts';
import { isOrdinary, standsFor } from '../ordinaryWords.ts';
import { FILLER, GLUE, STRUCTURE } from '../pieces/words.ts';

/** Sides are compared as values, and «протрузия» is one of the disc. */
const SAYS_LITTLE =
  /^(?:расположен|толщин|участ|полост|количеств|област|размер|обычн|диск|позвон|сустав|связк|сочлен|с?лев|с?прав)/;

/** Compared as values too. */
const IS_NUMBER = /^\d|^(?:милли|санти)/;

const isIdle = (word: string): boolean =>
  word.length < 4 ||
  IS_NUMBER.test(dNum(word)) ||
  dOrd(word).length > 0 ||
  [FILLER, GLUE, D_GLUE].some((pattern) => pattern.test(word)) ||
  SAYS_LITTLE.test(word);

const withoutNumbers = (clause: string): string =>
  dWords(clause)
    .filter(({ length }) => length > 2)
    .join(' ');

/**
 * The labels of what a sentence of a fitted template says beyond the doctor's words, or otherwise. `around` is what was
 * said just before, `written` the words of the whole answer; `names` may always be repeated, and the template's words where they name no finding.
 */
export function changedWords(
  heard: string,
  fresh: string,
  { around, names, template, written }: { around: string; names: string; template: string; written: string[] },
): string[] {
  const isIn = (words: string[]) => (word: string) => words.some((other) => standsFor(other, word));
  const [wasHeard, isUsual] = [isIn(dWords(heard)), isIn(dWords(`${around} ${template}`))];
  // «Синовиальная оболочка», a name of the section, is no synovitis.
  const isNamed = (word: string) =>
    dWords(names).some((name) => (isFinding(word) ? isFormOf(name, word) : standsFor(name, word)));
  const isSaid = (word: string) => wasHeard(word) || isNamed(word);
  /** «Размер правой доли 160 мм», where the template has another number. */
  const filled = new Set(phraseSplit(template).flatMap(clausesOf).map(withoutNumbers));
  const hasExtra = phraseSplit(fresh)
    .flatMap(clausesOf)
    .some((clause) => {
      const extra = dWords(clause).filter((word) => !isIdle(word) && !isSaid(word));
      return (
        extra.some((word) => !isUsual(word)) ||
        (extra.length > 0 && !filled.has(withoutNumbers(clause)) && !saysNormal(clause))
      );
    });
  const [here, before] = [dWords(fresh), dWords(heard)];
  const isDisplaced = (word: string) => !isIdle(word) && isOrdinary(word) && !here.some((one) => standsFor(word, one));
  const isOther = here.some((word) => STRUCTURE.test(word) && !isSaid(word)) && before.some(isDisplaced);
  const isWritten = (word: string) => written.some((other) => standsFor(word, other));
  // Of a correction the last words are enough.
  const hasLost = dWords(heard.split(PLAIN_FIX).at(-1)!).some(
    (word) => !isIdle(word) && isOrdinary(word) && !isWritten(word),
  );
  return [
    ...(hasLost ? ['пропущено слово'] : []),
    ...(isOther || changedCount(heard, fresh) || changedSense(heard, fresh, names, around).length > 0 ? ['смысл'] : []),
    ...(hasExtra ? ['лишнее слово'] : []),
  ];
}
