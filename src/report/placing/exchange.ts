// no-i18n-file: spoken Russian
/** What of a phrase gives way when another one is said instead. */
import { ALIKE, headOf, isSameWord, likeness, type Phrase, SAME, SURE, type Word } from './phrases.ts';

/** The text from `start` to `end` gives way to another. */
export interface Change {
  start: number;
  end: number;
  text: string;
}

export interface Exchange {
  sure: number;
  changes: Change[];
}

const changed = (was: Word[], now: Word[], said: string): Change => ({
  start: was[0]!.start,
  end: was.at(-1)!.end,
  text: said.slice(now[0]!.start, now.at(-1)!.end),
});

const wordOf = (phrase: Phrase, kind: string): string => phrase.find((word) => word.kind === kind)?.text ?? '';
const sideOf = (phrase: Phrase): Word | undefined => phrase.find(({ text }) => /^(?:лев|прав)(?!ил)/.test(text));
const isLength = (unit: string): boolean => /^[мс](?:м|\S+метр)/.test(unit);

/** «Гемангиома» for «киста», «в печени» for «в левой почке» */
function ofOtherHead(now: Phrase, was: Phrase, said: string): Exchange | undefined {
  const [head, old] = [headOf(now)!, headOf(was)!];
  const [unit, oldUnit] = [wordOf(now, 'u'), wordOf(was, 'u')];
  const sure = likeness(head, old);
  const isOtherUnit =
    unit && oldUnit && unit.slice(0, 3) !== oldUnit.slice(0, 3) && !(isLength(unit) && isLength(oldUnit));
  const [place, oldPlace] = [wordOf(now, 'p'), wordOf(was, 'p')];
  // «На треть, ой, наполовину»
  const isOtherForm = head.kind !== 's' && (place ? !oldPlace : oldPlace && sure < SURE);
  // «В 6 см на 6 часах, ой, на 3»
  const isOtherPlace = head.kind === 's' && place && oldPlace && place !== oldPlace;
  if (!sure || isOtherUnit || isOtherForm || isOtherPlace) return undefined;
  const given = was.filter(({ kind }) => !/[pu]/.test(kind) || wordOf(now, kind));
  const isBare = now.length === 1 && given.length > 1 && /[nN]/.test(head.kind);
  // «Солидный очаг, ой, узел», but neither «левой почки, ой, селезёнки» nor «умеренный выпот, ой, жидкость»
  if (isBare && (head.text.at(-1) !== old.text.at(-1) || sideOf(given))) return undefined;
  // «14 мм, PI-RADS 4, ой, 12 мм»
  return { sure: unit && !oldUnit ? ALIKE : sure, changes: [changed(isBare ? [old] : given, now, said)] };
}

/** «Киста левой почки, нет, справа»: no ending changes. */
function ofOtherSide([now]: Phrase, was: Phrase): Exchange | undefined {
  const side = sideOf(was);
  const next = was[was.indexOf(side!) + 1];
  if (!side || !next || !/^с(?:права|лева)$/.test(now!.text) || now!.text.includes(side.text.slice(0, 3)))
    return undefined;
  const { end } = was.at(-1)!;
  return {
    sure: ALIKE,
    changes: [
      { start: side.start, end: next.start, text: '' },
      { start: end, end, text: ` ${now!.text}` },
    ],
  };
}

/** What of a phrase gives way to another one, which stands in `said`. */
export function exchanged(now: Phrase, was: Phrase, said: string): Exchange | undefined {
  const [head, old] = [headOf(now), headOf(was)];
  if (now.every(({ kind }) => kind === 'p')) return undefined;
  if (head && old && head.text !== old.text) return ofOtherHead(now, was, said);
  if (head && !old) return undefined;
  const found: Exchange = { sure: SAME, changes: [] };
  const left = [...was];
  for (const word of now.toReversed()) {
    const sure = Math.max(0, ...left.map((one) => likeness(word, one)));
    const likest = sure ? left.filter((one) => likeness(word, one) === sure) : [];
    // «Большая подкожная вена, ой, малая»
    if (sure === ALIKE && likest.length > 1) return undefined;
    const one = likest.at(-1);
    if (one) left.splice(left.indexOf(one), 1);
    if (one && sure < SAME) found.changes.unshift(changed([one], [word], said));
    if (sure === SAME || word.kind === 'p') continue;
    if (!one && !head && found.sure !== SURE) return ofOtherSide(now, was);
    // «Разрыв, нет, частичный разрыв»
    const { start } = one ?? (head ? old! : found.changes[0]!);
    if (!one) found.changes.unshift({ start, end: start, text: `${word.text} ` });
    // A word that is merely added tells little by itself.
    found.sure = Math.min(found.sure, sure || (found.sure === SAME ? ALIKE : SAME));
  }
  // «В левой верхнечелюстной» means «в правой верхнечелюстной пазухе», whatever else was said of a side.
  const isAnchored =
    found.changes.length > 0 && now.some(({ kind, text }) => kind !== 'p' && was.some((one) => one.text === text));
  return isAnchored ? { ...found, sure: found.sure + 0.5 } : found;
}

/** So many new words may stand between two that are said again. */
const ADDED = 2;

/** What each word became in what was said next, in order; undefined where one wasn't said again. */
function saidAgain(was: Word[], now: Word[]): Word[] | undefined {
  let next = 0;
  const found: Word[] = [];
  for (const word of was) {
    // A unit belongs to its number.
    const reach = now.slice(next, next + (word.kind === 'u' ? 0 : ADDED) + 1);
    const at = reach.findIndex((one) => likeness(one, word) > 0);
    if (at < 0) return undefined;
    found.push(reach[at]!);
    next += at + 1;
  }
  return found;
}

/** From which of some words on the doctor said all anew: «в правой, ой, в левой почке киста». */
function restartAmong(starts: Phrase[], words: Word[], now: Word[], isSure: boolean): Restart | undefined {
  for (const first of starts.flatMap((phrase) => phrase.filter((word, i) => !i || /[aA]/.test(word.kind)))) {
    const from = words.indexOf(first);
    const was = words.slice(from);
    const found = saidAgain(was, now);
    // «14 мм, PI-RADS 4, ой, 12 мм»
    const isScore = was.length === 1 && /^\d$/.test(first.text) && words[from - 1]?.kind === 'n';
    if (!found || (isScore && now[1]?.kind === 'u')) continue;
    const added = now.slice(0, now.indexOf(found[0]!));
    // «Разрыв, нет, частичный разрыв»
    if (added.some(({ kind }) => !/[aA]/.test(kind)) || (added.length && (!isSure || !/[nN]/.test(first.kind))))
      continue;
    const sures = was.flatMap((word, i) => (/[sldvaAnN]/.test(word.kind) ? [likeness(found[i]!, word)] : []));
    const same = sures.filter((sure) => sure === SAME).length;
    if (same < sures.length / 2 && sures.length > 1) continue;
    if (same === sures.length && !added.length) continue;
    const saysMore = !same && now.some(({ kind }) => /[xv!]/.test(kind));
    const isDoubtful = !isSure || saysMore;
    if (isDoubtful && !sures.includes(SURE)) continue;
    return { start: first.start, end: found.at(-1)!.end };
  }
  return undefined;
}

interface Restart {
  /** Of the words that were said anew. */
  start: number;
  /** Of the last one that stands for one of them. */
  end: number;
}

/** The phrases of each remark before and after a correction: what was said in two of them is said anew in two. */
export function restarted(before: Phrase[][], after: Phrase[][], isSure: boolean): Restart | undefined {
  for (const [from, starts] of before.entries()) {
    const now = after.slice(0, before.length - from).flat(2);
    const found = restartAmong(starts, before.slice(from).flat(2), now, isSure);
    if (found) return found;
  }
  return undefined;
}

/** «Почки» and «правой почки», but neither «левая почка» and «правой почки» nor «слева» and «справа» */
function areOfSame(one: Phrase, other: Phrase): boolean {
  const [words, others] = [one, other].map((phrase) => phrase.filter(({ kind }) => /[dnNvaA]/.test(kind)));
  const holds = (all: Word[], some: Word[]) =>
    some.length > 0 && some.every((word) => all.some((same) => isSameWord(same, word)));
  return holds(words!, others!) || holds(others!, words!);
}

const denies = (phrases: Phrase[]): boolean => phrases.flat().some(({ text }) => /^(?:не|нет|без)$/.test(text));
const tells = (phrase: Phrase): boolean => /[Nv]/.test(headOf(phrase)?.kind ?? '') && !denies([phrase]);

/** «Справа выпот, нет, справа выпота нет»: what was said of it before gives way as a whole. */
export function deniedAnew(before: Phrase[], after: Phrase[], said: string): Change | undefined {
  const isSame = (phrase: Phrase) => after.some((one) => areOfSame(phrase, one));
  const isTold = (phrase: Phrase) => isSame(phrase) || denies([phrase]) || headOf(phrase)?.kind === 's';
  const start = before.findIndex(isSame);
  const was = before.slice(start);
  // «Содержит жидкость, нет, жидкости нет»
  const isObject = start > 0 && /[еиюяуа]т$/.test(before[start - 1]!.at(-1)!.text);
  // «Сустава» only tells of what another noun names.
  if (
    start < 0 ||
    !isTold(before.at(-1)!) ||
    !/[NAvd]/.test(was[0]!.at(-1)!.kind) ||
    isObject ||
    denies(was) === denies(after)
  )
    return undefined;
  // «Правый сустав без жидкости, точнее, левый сустав» finds nothing.
  const isNew = (phrase: Phrase) => tells(phrase) && !was.some((one) => areOfSame(one, phrase) && !denies([one]));
  const saysMore = was.some((phrase) => !isSame(phrase) && tells(phrase));
  if (saysMore || denies(after) === after.some(isNew)) return undefined;
  // «Вокруг отёк, нет, отёка нет»
  const isPlaced = was[0]![0]!.kind === 'p' && after[0]![0]!.kind !== 'p';
  return changed(was.flat().slice(Number(isPlaced)), after.flat(), said);
}
