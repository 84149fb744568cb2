import { areOpposed } from '../language/opposites.ts';
import { isNoun } from './learned.ts';
import { isAttribute, isName, isSame, sideIn, type Word } from './saidWords.ts';
import { isAdjective, isPredicate, isPreposition } from './wordForms.ts';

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

const isUnit = (word: Word | undefined): boolean => /^(?:[мс]м|мл)$/.test(word?.text ?? '');

const isBoth = (word: Word | undefined): boolean => word?.kind === 'side' && !sideIn(word);

const isSaidBehind = ({ after }: Word, word: Word): boolean =>
  after !== undefined && (isSame(word, after) || isSaidBehind(after, word));

function mayReplace(now: Word, was: Word): boolean {
  if (now.kind !== was.kind || isUnit(now) !== isUnit(was)) return false;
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
  if (now.form !== was.form && !isInPlace) return false;
  if (/level|number|share|side|ordinal|code/.test(now.kind) || areOpposed(now.text, was.text)) return true;
  if (isSame(now.after, was.after)) return true;
  // «Накопление слабое, то есть воспаление неактивно»
  if (!isName(now) || isAdjective(now.text) !== isAdjective(was.text)) return false;
  // «Киста печени, ой, почки», but «левой почки, ой, селезёнки» would keep the side.
  if (was.before && isAttribute(was.before) && !isAttribute(was)) return false;
  return !was.after || now.kind === 'finding';
}

/** Between a preposition and a noun. */
const AGREES = /(?:[ое](?:м|й|го)|[ыи]х)$/;

/** Where an old word begins, with what went with it alone: «в переднем роге, нет, в теле». */
export function startOf({ was, now }: Pair): number {
  const { before } = was;
  const isAnew = isPreposition(now.before?.text ?? '') && isSame(now.before, before?.before) && !isSame(now, was);
  return isAnew && AGREES.test(before!.text) && !AGREES.test(now.text) ? before!.start : was.start;
}

/** What stands in the place of an old word: «в левой доле, нет, справа» becomes «в правой доле». */
export function written(was: Word, now: Word, told: string, after: string): string {
  const [old, said] = [told.slice(was.start, was.end), after.slice(now.start, now.end)];
  if (isBoth(was) || (isBoth(was.before) && !isBoth(now.before))) return said;
  const [side] = (was.kind === 'side' && now.kind === 'side' && /прав|лев/i.exec(said)) || [];
  if (side && !said.includes(' ')) return old.replace(/прав|лев/i, side);
  // «На 2 часах, ой, на 1 часу», but «смещены на 8 мм … смещение 9 мм» and «абсцесс есть … абсцесса не видно»
  return isSame(now, was) && isName(now) && now.before?.kind !== 'number' && !now.after?.isDenied ? old : said;
}

/** Lays new words over old ones, as far as they go on like them. */
function laidOver(old: readonly Word[], [now, ...others]: readonly Word[]): Pair[] {
  if (!now) return [];
  const replaced = old.filter((word) => mayReplace(now, word));
  // «Bosniak 1 размером 36 мм, нет, 46 мм»
  const was =
    old.find((word) => isSame(now, word)) ?? replaced.find(({ after }) => isSame(now.after, after)) ?? replaced[0];
  return was ? [{ was, now }, ...laidOver(old.slice(old.indexOf(was) + 1), others)] : [];
}

/** The words that change, and those between them; nothing where that isn't plain. */
export function repairOf(remarks: readonly Word[][], said: readonly Word[]): Repair | undefined {
  const last = remarks.at(-1)!;
  // «Спондилолистез 6 мм · 1 степени · нет, 2»
  const lastNumber = last.findLast(({ kind }) => kind === 'number');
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
  /** «Камень в левой почке · слева чашечки расширены · нет, в правой почке» may be of the calices. */
  const changesSideBefore = (pairs: Pair[]) =>
    changedIn(pairs).some(({ was }) => was.kind === 'side') && last.some(({ kind }) => kind === 'side');
  /** An earlier remark has to be named, or more of it said again than changes. */
  const isMeant = (pairs: Pair[]) =>
    isInLast(pairs) ||
    (!changesSideBefore(pairs) &&
      (fitOf(pairs) > 0 || pairs.some(({ was, now }) => isSame(now, was) && isName(now) && now.kind !== 'finding')));
  /** «L2 сломан · L1 цел · ой, L1 сломан» speaks of L1, and L2 stays. */
  const isOfOther = ({ was, now }: Pair) =>
    now.kind === 'level' && remarks.flat().some((word) => word !== was && isSame(now, word));
  const places = remarks
    .flatMap((remark) => remark.map((_, at) => laidOver(remark.slice(at), said)))
    .filter((pairs) => changedIn(pairs).length && !changedIn(pairs).some(isOfOther) && isMeant(pairs));
  const best = Math.max(...places.map(fitOf));
  const [pairs, ...others] = places.filter((one) => fitOf(one) === best).reverse();
  if (!pairs) return undefined;

  const changed = changedIn(pairs);
  const isAmbiguous = others.some((other) => changedIn(other)[0]!.was !== changed[0]!.was);
  if (changed.length > 2 || isAmbiguous) return undefined;
  const rest = said.slice(pairs.length);
  // «Слева участок слева»
  const kept = remarks
    .find((remark) => remark.includes(pairs[0]!.was))!
    .filter((word) => !changed.some(({ was }) => was === word));
  const isTold = (word: Word) => kept.some((one) => isSame(word, one)) || pairs.some(({ now }) => isSame(word, now));
  if (!rest.length || (pairs.at(-1)!.now.kind !== 'number' && rest.every(isTold)))
    return { pairs, end: said.at(-1)!.end };
  return mayFollow(rest, pairs, last) ? { pairs, end: pairs.at(-1)!.now.end } : undefined;
}

/** What follows can only follow the last old words: «в левой пазухе, нет, в правой киста», but not «7 или 8 мм». */
function mayFollow([next, behind]: readonly Word[], pairs: readonly Pair[], last: readonly Word[]): boolean {
  // «Справа и касается корешка», «справа, корешок сдавлен», «из левой, там отёк ярче»
  if (
    ((next!.text === 'и' || isNoun(next!.text)) && isPredicate(behind?.text ?? '')) ||
    /^(?:там|где|котор.*)$/.test(next!.text)
  )
    return true;
  const { was } = pairs.at(-1)!;
  const isAtEnd = last.includes(pairs[0]!.was) && (!was.after || (isAttribute(was) && !was.after.after));
  return (
    isAtEnd && !(next!.kind === 'number' && last.some(({ kind, form }) => kind === next!.kind && form === next!.form))
  );
}
