// no-i18n-file: spoken Russian
/**
 * Finds for what a doctor says behind «ой» the words whose place it takes. Each new word is laid over the same old one, or else
 * over one of its kind: a side over a side, a value over a value. What counts is where most is said again and least changes.
 */
import { low, WORD_END, WORD_START } from '../../base/wordEdges.ts';
import { VERTEBRA_LETTER } from '../language/levels.ts';
import { dNum, numbersOf, ORDINAL_STEMS } from '../language/numbers.ts';
import { NUMBER_WORDS } from '../language/numberWords.ts';
import { areOpposed } from '../language/opposites.ts';
import { isFinding } from './learned.ts';
import { isAdjective, isOblique, isPredicate } from './wordForms.ts';

const NUMBER = `(?:\\d+(?:[.,]\\d+)?|${NUMBER_WORDS}${WORD_END})`;
const VERTEBRA = `(?:th|[clst]|${VERTEBRA_LETTER})\\s*${NUMBER}`;
const KINDS = [
  `(?<level>${VERTEBRA}(?:[\\s–—-]*${VERTEBRA}|[–—-]\\d\\d?)?)`,
  `(?<number>${NUMBER}(?:\\s*(?:на|[xх×*])\\s*${NUMBER})*)`,
  '(?<side>[св]?(?:прав|лев)(?!ил)[а-я]+)',
  `(?<ordinal>(?:${ORDINAL_STEMS.join('|')}|четвёрт)[а-я]{2,4}(?![а-яё-]))`,
  '(?<other>[%°]|[a-zа-яё]+(?:-[a-zа-яё]+|[\\d²³]+)*)',
].join('|');
/** «Не расширен» and «камней нет» are denied. */
const WORD = new RegExp(`${WORD_START}(?<not>(?:не|без)\\s+)?(?:${KINDS})(?=(?<none>\\s+нет${WORD_END})?)`, 'gi');

export interface Word {
  /** With its form: only words of one kind take each other's place. */
  kind: string;
  /** In lower case and with its number in digits. */
  text: string;
  isDenied: boolean;
  start: number;
  end: number;
  /** Its neighbours in the remark. */
  before?: Word | undefined;
  after?: Word | undefined;
}

/** The words of each remark. */
export function wordsByRemark(text: string, cut: (text: string) => string[]): Word[][] {
  let end = 0;
  const remarks = cut(text).map((remark) => {
    const from = text.indexOf(remark, end);
    end = from + remark.length;
    const words = Array.from(remark.matchAll(WORD), ({ 0: whole, index, groups }): Word => {
      const { not, none, ...kinds } = groups!;
      const [kind, said] = Object.entries(kinds).find(([, part]) => part)!;
      const isValue = /level|number/.test(kind);
      const word = isValue ? dNum(said) : low(said);
      const form = isValue ? numbersOf(word).length : word.at(-1);
      return {
        kind: isFinding(word) ? 'finding' : `${kind} ${form}`,
        text: word,
        isDenied: Boolean(not ?? none),
        start: from + index,
        end: from + index + whole.length,
      };
    });
    for (const [i, word] of words.entries()) Object.assign(word, { before: words[i - 1], after: words[i + 1] });
    return words;
  });
  return remarks.filter(({ length }) => length);
}

/** A new word, and the one whose place it takes. */
interface Pair {
  was: Word;
  now: Word;
}

const isSame = (now?: Word, was?: Word): boolean =>
  now !== undefined && now.text === was?.text && now.isDenied === was.isDenied;
/** No preposition, unit or number. */
const isName = ({ text }: Word): boolean => /[а-я]{4}/.test(text);
const isAttribute = ({ kind, text }: Word): boolean => /^ordinal/.test(kind) || isAdjective(text) || isOblique(text);

function mayReplace(now: Word, was: Word): boolean {
  if (now.kind !== was.kind) return false;
  if (/level|number|side|ordinal/.test(now.kind) || areOpposed(now.text, was.text)) return true;
  if (isSame(now.after, was.after)) return true;
  // «Киста печени, ой, почки», but «левой почки, ой, селезёнки» would keep the side.
  const keepsAttribute = was.before && isAttribute(was.before);
  return isName(now) && !keepsAttribute && (!was.after || now.kind === 'finding');
}

/** Lays new words over old ones, as far as they go on like them. */
function laidOver(old: readonly Word[], [now, ...others]: readonly Word[]): Pair[] {
  const was = now && (old.find((word) => isSame(now, word)) ?? old.find((word) => mayReplace(now, word)));
  return was ? [{ was, now }, ...laidOver(old.slice(old.indexOf(was) + 1), others)] : [];
}

/** What was said of something gives way to the opposite: «канал сужен до 9 мм, ой, не сужен». */
function reversed(remark: readonly Word[], said: readonly Word[]): Pair[] {
  const stemOf = ({ text }: Word) => text.slice(0, 5);
  const again = remark
    .filter(isName)
    .flatMap((was) => said.filter((now) => stemOf(now) === stemOf(was)).map((now) => ({ was, now })));
  if (!again.some(({ was, now }) => was.isDenied !== now.isDenied)) return [];
  return [{ was: { ...again[0]!.was, end: remark.at(-1)!.end }, now: { ...said.at(-1)!, start: said[0]!.start } }];
}

/** The words that change, and those between them; none where that isn't plain. */
export function repairOf(remarks: readonly Word[][], said: readonly Word[]): Pair[] {
  const last = remarks.at(-1)!;
  const isInLast = ([first]: Pair[]) => last.includes(first!.was);
  const changedIn = (pairs: Pair[]) => pairs.filter(({ was, now }) => !isSame(now, was));
  /** How much more is said again than changes. Where that is equal, the last remark is meant. */
  const fitOf = (pairs: Pair[]) => pairs.length - 2 * changedIn(pairs).length + (isInLast(pairs) ? 0.5 : 0);
  /** An earlier remark has to be named, or more of it said again than changes. «Разрыв» and «киста» name none. */
  const isMeant = (pairs: Pair[]) =>
    isInLast(pairs) ||
    fitOf(pairs) > 0 ||
    pairs.some(({ was, now }) => isSame(now, was) && isName(now) && now.kind !== 'finding');
  const places = remarks
    .flatMap((remark) => remark.map((_, at) => laidOver(remark.slice(at), said)))
    .filter((pairs) => changedIn(pairs).length && isMeant(pairs));
  const best = Math.max(...places.map(fitOf));
  const [pairs, ...others] = places.filter((one) => fitOf(one) === best).reverse();
  if (!pairs) return reversed(last, said);

  const changed = changedIn(pairs);
  const isAmbiguous = others.some((other) => changedIn(other)[0]!.was !== changed[0]!.was);
  const { was } = pairs.at(-1)!;
  const behind = said[pairs.length];
  // «Справа и касается корешка»
  const next = behind?.text === 'и' && isPredicate(behind.after?.text ?? '') ? undefined : behind;
  // What follows can only follow the last old words: «в левой пазухе, нет, в правой киста», but not «7 или 8 мм».
  const isAtEnd = isInLast(pairs) && (!was.after || (isAttribute(was) && !was.after.after));
  const isOpen = next?.kind.startsWith('number') && last.some(({ kind }) => kind === next.kind);
  return changed.length <= 2 && !isAmbiguous && (!next || (isAtEnd && !isOpen)) ? pairs : [];
}
