// no-i18n-file: Russian endings
/** Finds for what a doctor says behind «ой» the words whose place it takes: a side for a side, a value for a value. */
import { low, WORD_END, WORD_START } from '../../base/wordEdges.ts';
import { VERTEBRA_LETTER } from '../language/levels.ts';
import { dNum, numbersOf, ORDINAL_STEMS } from '../language/numbers.ts';
import { NUMBER_WORDS } from '../language/numberWords.ts';
import { areOpposed } from '../language/opposites.ts';
import { isFinding } from './learned.ts';
import { isAdjective, isOblique, isPredicate } from './wordForms.ts';

const LINK = `(?:[вскиау]|во|со|на|по|до|от|из|за|под|над|при|для|без|около|через|между|вдоль|это|или|но)${WORD_END}`;
const NUMBER = `(?:\\d+(?:[.,]\\d+)?|${NUMBER_WORDS}${WORD_END})`;
const SIZE = `${NUMBER}(?:\\s*(?:на|[xх×*])?\\s*${NUMBER})*`;
const VERTEBRA = `(?:th|[clst]|${VERTEBRA_LETTER})\\s*${NUMBER}`;
const LEVEL = `${VERTEBRA}(?:\\s*[-–—]?\\s*${VERTEBRA}|[-–—]\\d\\d?)?`;
const SIDE = '[св]?(?:прав|лев)(?!ил)[а-я]+';
const ORDINAL = `(?:${ORDINAL_STEMS.join('|')})[а-я]{2,4}(?![а-яё-])`;
/** A word with what belongs to it: «в левой», «не расширен», «до 12 мм», «2 степени». */
const WORD = new RegExp(
  `${WORD_START}(?<link>${LINK}\\s+)?(?<not>не\\s+)?(?!${LINK}|не${WORD_END})` +
    `(?:(?<level>${LEVEL})|(?<number>${SIZE})(?<unit>\\s*(?:%|°|(?!${LINK}|${SIDE}|нет${WORD_END})[а-яё]+[²³]?))?|` +
    `(?<side>${SIDE})|(?<ordinal>${ORDINAL})|(?<other>[a-zа-яё]+(?:-[a-zа-яё]+|\\d+)*))`,
  'gi',
);

export interface Word {
  kind: string;
  /** In lower case and with its number in digits, without what belongs to it. */
  text: string;
  /** What a number counts. */
  unit: string;
  isDenied: boolean;
  isAdjective: boolean;
  start: number;
  end: number;
  /** Where it begins behind its preposition, and ends before its unit. */
  from: number;
  to: number;
  /** Its neighbours in the remark. */
  before?: Word | undefined;
  after?: Word | undefined;
}

/** The words of each remark. A preposition at its end belongs to none. */
export function wordsByRemark(text: string, cut: (text: string) => string[]): Word[][] {
  const words = Array.from(text.matchAll(WORD), ({ 0: whole, index, groups }): Word => {
    const { link = '', not, unit = '', ...kinds } = groups!;
    const [kind, said] = Object.entries(kinds).find(([, part]) => part)!;
    const word = low(said);
    const end = index + whole.length;
    return {
      kind: isFinding(word) ? 'finding' : isPredicate(word) ? 'predicate' : kind,
      text: kind === 'number' ? dNum(word) : word,
      // Lengths may be said in millimetres or in centimetres.
      unit: /^\s*[мс](?:м|илли|анти)/i.test(unit) ? 'мм' : low(unit).trim().slice(0, 4),
      isDenied: Boolean(not) || /^(?:без|нет)$/i.test(link.trim() || word),
      isAdjective: isAdjective(word) || isOblique(word),
      ...{ start: index, end, from: index + link.length, to: end - unit.length },
    };
  });
  let end = 0;
  const remarks = cut(text).map((remark) => {
    const from = text.indexOf(remark, end);
    end = from + remark.length;
    return words.filter(({ start }) => start >= from && start < end);
  });
  for (const remark of remarks)
    for (const [i, word] of remark.entries()) Object.assign(word, { before: remark[i - 1], after: remark[i + 1] });
  return remarks.filter(({ length }) => length);
}

/** A unit may go without saying. */
const countsSame = (one: Word, other: Word): boolean => !one.unit || !other.unit || one.unit === other.unit;
const isSame = (now?: Word, was?: Word): boolean => now !== undefined && now.text === was?.text && countsSame(now, was);

/** «Справа» in place of «в левой почке» */
export const isOtherForm = (now: Word, was: Word): boolean =>
  now.kind === 'side' && was.kind === 'side' && was.isAdjective && !now.isAdjective;

/** Whether a new word is of the kind of an old one. `isSure`: it doesn't merely have its form. */
function isOfKind(now: Word, was: Word, remark: readonly Word[], isSure: boolean): boolean {
  if (now.kind !== was.kind) return false;
  if (/level|number/.test(now.kind)) {
    const [count, before] = [now, was].map(({ text }) => numbersOf(dNum(text)).length);
    if (count !== before) return false;
    // «8» may stand for «4 сегмент» as well as for «12 мм».
    return now.unit && was.unit
      ? now.unit === was.unit
      : remark.every(({ kind, unit }) => kind !== was.kind || unit === was.unit);
  }
  if (isOtherForm(now, was)) return !now.after && Boolean(was.after) && !now.text.includes(was.text.slice(0, 3));
  // «Тип B, ой, тип C»
  if (!was.after && isSame(now.before, was.before)) return true;
  if (now.kind !== 'finding' && now.text.at(-1) !== was.text.at(-1)) return false;
  // «В головном предлежании, ой, в тазовом предлежании»
  if (now.after?.kind === 'other' && isSame(now.after, was.after)) return true;
  if (/side|ordinal/.test(now.kind) || areOpposed(now.text, was.text)) return true;
  // «Киста печени, ой, почки»
  return !isSure && (!was.after || now.kind === 'finding');
}

/** A new word, from the first adjective that comes along with it, and the one whose place it takes. */
export interface Pair {
  was: Word;
  first: Word;
  now: Word;
}

interface Place {
  remark: readonly Word[];
  pairs: Pair[];
  /** How many words change. */
  changes: number;
}

/** Lays new words over a remark from its word `at` on, as far as they go on like it. */
function laidOver(remark: readonly Word[], at: number, said: readonly Word[], isSure: boolean): Place {
  const place: Place = { remark, pairs: [], changes: 0 };
  let left = remark.slice(at);
  let first: Word | undefined;
  for (const now of said) {
    const mayBe = (was: Word) => isOfKind(now, was, remark, isSure);
    const same = left.find((was) => isSame(now, was));
    const was = same ?? left.find(mayBe);
    // «Левой почки, ой, селезёнки» would keep the side of the old word.
    const keepsAdjective = was?.before?.isAdjective && was.before !== place.pairs.at(-1)?.was;
    if (was && !(keepsAdjective && (first || !(same || isSure)))) {
      place.pairs.push({ was, first: first ?? now, now });
      if (first || !same) place.changes++;
      left = left.slice(left.indexOf(was) + 1);
      first = undefined;
    } else if (now.isAdjective && !remark.some(mayBe)) first ??= now;
    else break;
  }
  return place;
}

/**
 * What was said of something gives way to the opposite: «канал сужен до 9 мм, ой, не сужен». So does a place of which nothing
 * was said yet: «в средней доле, ой, в язычковых сегментах очаг».
 */
function saidAnew(remark: readonly Word[], said: readonly Word[], isDoubtful: boolean): Pair[] {
  const tells = ({ kind }: Word) => /number|level|finding|predicate/.test(kind);
  const isAgain = ({ kind, text }: Word) =>
    kind !== 'number' &&
    said.some((word) => word.text.startsWith(text.slice(0, 5)) || text.startsWith(word.text.slice(0, 5)));
  const again = remark.slice(remark.findIndex(isAgain));
  const isReversed =
    remark.some(isAgain) &&
    remark.at(-1)!.isDenied !== said.some(({ isDenied }) => isDenied) &&
    again.every((word) => word.isDenied || tells(word) || isAgain(word));
  const isBegunAnew = !isDoubtful && !remark.some(tells) && [remark, said].every(([word]) => word!.start < word!.from);
  if (!isReversed && !isBegunAnew) return [];
  const [was] = isReversed ? again : remark;
  const { end } = remark.at(-1)!;
  return [{ was: { ...was!, end, to: end }, first: said[0]!, now: said.at(-1)! }];
}

/** The words that change, and those between them; none where that isn't plain. */
export function repairOf(remarks: readonly Word[][], said: readonly Word[], isDoubtful: boolean): Pair[] {
  const last = remarks.at(-1)!;
  /** First where the fewest words change, and the last such place. An earlier remark has to be named. */
  const placesFor = (isSure: boolean) =>
    remarks
      .flatMap((remark) => remark.map((_, at) => laidOver(remark, at, said, isSure)))
      .filter(({ remark, pairs, changes }) => (remark === last ? pairs.length : changes && changes < pairs.length))
      .reverse()
      .sort((one, other) => one.changes - other.changes);
  const [place = placesFor(isDoubtful)[0]] = placesFor(true);
  if (!place?.changes) return saidAnew(last, said, isDoubtful);

  const { remark, pairs, changes } = place;
  // «Разрыв» and «киста» name no remark.
  const isMeant = remark === last || pairs.some(({ was, now }) => isSame(now, was) && now.kind !== 'finding');
  // What follows the new words can only follow the last old ones: «в левой пазухе, нет, в правой киста».
  const { was, now } = pairs.at(-1)!;
  const isAtEnd = remark === last && (!was.after || (was.isAdjective && !was.after.after));
  // «7 или 8 мм» is no value yet.
  const isOpen = remark.some(
    (word) => now.after?.kind === 'number' && word.kind === 'number' && countsSame(word, now.after),
  );
  return changes <= 2 && isMeant && (!now.after || (isAtEnd && !isOpen)) ? pairs : [];
}
