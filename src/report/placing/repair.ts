// no-i18n-file: spoken Russian
/**
 * Finds for what a doctor says behind «ой» the words whose place it takes. Each new word is laid over the same old one, or else
 * over one of its kind: a side over a side, a value over a value. What counts is where most is said again and least changes.
 */
import { NUMBERED } from '../language/belonging.ts';
import { areOpposed } from '../language/opposites.ts';
import { isNoun } from './learned.ts';
import { alikeness } from './likeWords.ts';
import { isAttribute, isName, isSame, sideIn, type Word } from './saidWords.ts';
import { isAdjective, isOblique, isPredicate, OF_PLACE } from './wordForms.ts';

/** A new word, and the one whose place it takes. */
interface Pair {
  was: Word;
  now: Word;
}

export interface Repair {
  pairs: Pair[];
  /** Where the new words end. */
  end: number;
}

/** «Хвосте» and «теле», «подчелюстной» and «околоушной» */
const ALIKE = 0.5;

const isUnit = (word: Word | undefined): boolean => /^(?:[мс]м|мл)$/.test(word?.text ?? '');

const isBoth = (word: Word | undefined): boolean => word?.kind === 'side' && !sideIn(word);

const isSaidBehind = ({ after }: Word, word: Word): boolean =>
  after !== undefined && (isSame(word, after) || isSaidBehind(after, word));

/** «В нижней чашечке камень, нет, это средняя чашечка» */
const isNamedAnew = (now: Word, was: Word): boolean =>
  isAdjective(now.text) && isOblique(was.text) && isSame(now.after, was.after) && now.after?.text !== was.after?.text;

function mayReplace(now: Word, was: Word, isAlikeEnough: boolean): boolean {
  if (now.kind !== was.kind || isUnit(now) !== isUnit(was)) return false;
  if (isUnit(now.after) && NUMBERED.test(`${was.before?.text} `)) return false;
  const [side, old] = [sideIn(now), sideIn(was)];
  // «В левой доле киста, ой, справа»
  if (side && old)
    return (
      side.startsWith('в') === old.startsWith('в') &&
      (now.form === was.form || !now.after || isSaidBehind(was, now.after))
    );
  // «В обеих почках, нет, в правой почке», but «в обеих почках, нет, в правой» lacks the word for one
  if (side && isBoth(was)) return isSame(now.after, was.after);
  // «На уровне L3, ой, L4-L5», «ниже линии Чемберлена, нет, ниже линии Макрея»
  const isInPlace =
    (/level|side/.test(now.kind) && !was.after) ||
    (now.before?.kind === 'other' && isName(now.before) && isSame(now.before, was.before));
  if (isAlikeEnough && isNamedAnew(now, was)) return true;
  if (now.form !== was.form && !isInPlace) return false;
  if (/level|number|share|side|ordinal|code/.test(now.kind) || areOpposed(now.text, was.text)) return true;
  if (isSame(now.after, was.after)) return true;
  // «Накопление слабое, то есть воспаление неактивно»
  if (!isName(now) || isAdjective(now.text) !== isAdjective(was.text)) return false;
  // «Левая параглоточная, ой, парагортанная клетчатка»
  if (isAdjective(now.text) && now.before === undefined && !was.after) return true;
  // «Киста печени, ой, почки», but «левой почки, ой, селезёнки» would keep the side.
  if (was.before && isAttribute(was.before) && !isAttribute(was)) return false;
  return !was.after || now.kind === 'finding' || (isAlikeEnough && (alikeness(now.text, was.text) ?? 0) > ALIKE);
}

/** «Средняя» in the place of «нижней» is «средней», and «задняя» in that of «наружной» is «задней». */
function inItsForm(adjective: string, old: string): string {
  const [stem, ending] = [adjective.slice(0, -2), old.slice(-2)];
  const isSoft = /(?:яя|ее|[нж]ий|ние)$/.test(adjective);
  const soft: Record<string, string> = { о: 'е', ы: 'и', у: 'ю', а: 'я' };
  const of = /(?:[ое]го|[ое]му|[ыи]ми)$/.test(old) ? old.slice(-3) : ending;
  const hard = Object.fromEntries(Object.entries(soft).map(([one, other]) => [other, one]));
  return stem + ((isSoft ? soft : hard)[of[0]!] ?? of[0]!) + of.slice(1);
}

/** What stands in the place of an old word: «в левой доле, нет, справа» becomes «в правой доле». */
export function written(was: Word, now: Word, told: string, after: string): string {
  const [old, said] = [told.slice(was.start, was.end), after.slice(now.start, now.end)];
  if (isBoth(was) || (isBoth(was.before) && !isBoth(now.before))) return said;
  const [side] = (was.kind === 'side' && now.kind === 'side' && /прав|лев/i.exec(said)) || [];
  if (side && !said.includes(' ')) return old.replace(/прав|лев/i, side);
  if (isNamedAnew(now, was)) return inItsForm(said, old);
  // «На 2 часах, ой, на 1 часу», but «смещены на 8 мм … смещение 9 мм»
  return isSame(now, was) && isName(now) && now.before?.kind !== 'number' ? old : said;
}

/** Lays new words over old ones, as far as they go on like them. */
function laidOver(old: readonly Word[], [now, ...others]: readonly Word[], isAlikeEnough: boolean): Pair[] {
  if (!now) return [];
  const replaced = old.filter((word) => mayReplace(now, word, isAlikeEnough));
  // «Bosniak 1 размером 36 мм, нет, 46 мм»
  const was =
    old.find((word) => isSame(now, word)) ?? replaced.find(({ after }) => isSame(now.after, after)) ?? replaced[0];
  return was ? [{ was, now }, ...laidOver(old.slice(old.indexOf(was) + 1), others, isAlikeEnough)] : [];
}

/** «Справа 5 мм, слева 8, ой, справа 8, слева 5»: each of several values is said again with its place. */
export function valuesAnew(remark: readonly Word[], said: readonly Word[]): Repair | undefined {
  const values = said.filter(({ kind }) => kind === 'number');
  const pairs = values.flatMap((now) => {
    const was = remark.findLast((word) => isSame(now.before, word));
    const value = was && remark.slice(remark.indexOf(was)).find(({ kind }) => kind === 'number');
    return value ? { was: value, now } : [];
  });
  const isPlace = (word: Word) => said[said.indexOf(word) + 1]?.kind === 'number' && word.kind !== 'number';
  const isAll = said.every(
    (word) => word.kind === 'number' || isUnit(word) || /^(?:а|в|на)$/.test(word.text) || isPlace(word),
  );
  const isOneEach = values.length > 1 && new Set(pairs.map(({ was }) => was)).size === values.length;
  return isAll && isOneEach && pairs.length === values.length
    ? { pairs: pairs.sort((a, b) => a.was.start - b.was.start), end: said.at(-1)!.end }
    : undefined;
}

/** The words that change, and those between them; nothing where that isn't plain. */
export function repairOf(
  remarks: readonly Word[][],
  said: readonly Word[],
  isSurely: boolean,
  mayAdd: boolean,
  isAlikeEnough = false,
): Repair | undefined {
  // «Узел 14 мм · PI-RADS 4»
  const last = remarks.findLast(([name]) => !name || !NUMBERED.test(`${name.text} `)) ?? remarks.at(-1)!;
  // «Спондилолистез 6 мм · 1 степени · нет, 2»
  const lastNumber = remarks.at(-1)!.findLast(({ kind }) => kind === 'number');
  const isInLast = ([first]: Pair[]) => last.includes(first!.was);
  const changedIn = (pairs: Pair[]) => pairs.filter(({ was, now }) => !isSame(now, was));
  /** What was said last is taken back first, then something in a remark that is named, then in the last one. */
  const nearness = (pairs: Pair[]) => {
    // A number is the last one with its unit: «узел 14 мм PI-RADS 4, ой, 12 мм»
    const isLast = ({ was, now }: Pair) => {
      if (was.kind !== 'number') return was === last.at(-1);
      return now.after
        ? was.after === last.at(-1) && isSame(now.after, was.after)
        : was === lastNumber && !isUnit(was.after);
    };
    if (changedIn(pairs).some(isLast)) return 1.5;
    const { was, now } = pairs[0]!;
    const isNamed = isSame(now, was) && (now.kind === 'level' || (now.kind === 'other' && isName(now)));
    return (isInLast(pairs) ? 0.5 : 0) + (isNamed ? 0.75 : 0);
  };
  /** How much more is said again than changes. */
  const fitOf = (pairs: Pair[]) => pairs.length - 2 * changedIn(pairs).length + nearness(pairs);
  /** «Разрыв» and «киста» name a remark only where no other speaks of one. */
  const isNaming = (now: Word, pairs: Pair[]) =>
    now.kind !== 'finding' ||
    (isSurely &&
      changedIn(pairs).length === 1 &&
      remarks.filter((remark) => remark.some((word) => isSame(now, word))).length === 1);
  /** «Камень в левой почке · слева чашечки расширены · нет, в правой почке» may be of the calices. */
  const changesSideBefore = (pairs: Pair[]) =>
    changedIn(pairs).some(({ was }) => was.kind === 'side') && last.some(({ kind }) => kind === 'side');
  /** An earlier remark has to be named, or more of it said again than changes. */
  const isMeant = (pairs: Pair[]) =>
    isInLast(pairs) ||
    (!changesSideBefore(pairs) &&
      (fitOf(pairs) > 0 || pairs.some(({ was, now }) => isSame(now, was) && isName(now) && isNaming(now, pairs))));
  /** «L2 сломан · L1 цел · ой, L1 сломан» speaks of L1, and L2 stays. */
  const isOfOther = ({ was, now }: Pair) =>
    now.kind === 'level' && remarks.flat().some((word) => word !== was && isSame(now, word));
  const places = remarks
    .flatMap((remark) => remark.map((_, at) => laidOver(remark.slice(at), said, isAlikeEnough)))
    .filter((pairs) => changedIn(pairs).length && !changedIn(pairs).some(isOfOther) && isMeant(pairs));
  const best = Math.max(...places.map(fitOf));
  const [pairs, ...others] = places.filter((one) => fitOf(one) === best).reverse();
  if (!pairs) return undefined;

  const changed = changedIn(pairs);
  const isAmbiguous = others.some((other) => changedIn(other)[0]!.was !== changed[0]!.was);
  if (changed.length > (isAlikeEnough ? 1 : 2) || isAmbiguous) return undefined;
  const rest = said.slice(pairs.length);
  // «Слева участок слева»
  const kept = remarks
    .find((remark) => remark.includes(pairs[0]!.was))!
    .filter((word) => !changed.some(({ was }) => was === word));
  // «В S4 очаг 8 мм, в S6 киста, нет, в S6 очаг 8 мм»
  const isStill = (word: Word, now: Word) => now.kind !== 'number' || word.start > pairs[0]!.was.start;
  const isTold = (word: Word) =>
    kept.some((one) => isSame(word, one) && isStill(one, word)) || pairs.some(({ now }) => isSame(word, now));
  if (!rest.length || (!isAlikeEnough && pairs.at(-1)!.now.kind !== 'number' && rest.every(isTold)))
    return { pairs, end: said.at(-1)!.end };
  const isMore =
    mayAdd &&
    last.includes(pairs[0]!.was) &&
    !last.some(({ isDenied }) => isDenied) &&
    !rest.some((word) => isName(word) && isTold(word)) &&
    isMoreBehind(rest, pairs);
  return isMore || (!isAlikeEnough && mayFollow(rest, pairs, last)) ? { pairs, end: pairs.at(-1)!.now.end } : undefined;
}

/** What follows can only follow the last old words: «в левой пазухе, нет, в правой киста», but not «7 или 8 мм». */
function mayFollow([next, behind]: readonly Word[], pairs: readonly Pair[], last: readonly Word[]): boolean {
  // «Справа и касается корешка», «из левой, там отёк ярче»
  if ((next!.text === 'и' && isPredicate(behind?.text ?? '')) || /^(?:там|где|котор.*)$/.test(next!.text)) return true;
  const { was } = pairs.at(-1)!;
  const isAtEnd = last.includes(pairs[0]!.was) && (!was.after || (isAttribute(was) && !was.after.after));
  return (
    isAtEnd && !(next!.kind === 'number' && last.some(({ kind, form }) => kind === next!.kind && form === next!.form))
  );
}

const VALUE = /level|number|share|side|ordinal|code/;

/** Something more is said behind another value: «в левой почке киста 22 мм, ой, в правой, нижний полюс». */
function isMoreBehind([next, ...others]: readonly Word[], pairs: readonly Pair[]): boolean {
  const { now: last } = pairs.at(-1)!;
  const changed = pairs.filter(({ was, now }) => !isSame(now, was));
  const isValue = changed.every(({ was, now }) => VALUE.test(now.kind) || areOpposed(now.text, was.text));
  const begins = isNoun(next!.text) || isAdjective(next!.text);
  // «В правой | доле», «2 | узла»
  const isApart =
    OF_PLACE.test(next!.text) ||
    isPredicate(next!.text) ||
    (last.kind !== 'number' && (isAttribute(last) || last.kind === 'other' ? begins && !isAdjective(last.text) : true));
  const isOtherValue = ({ kind }: Word) => VALUE.test(kind) && changed.some(({ now }) => now.kind === kind);
  return isValue && isApart && ![next!, ...others].some(isOtherValue);
}
