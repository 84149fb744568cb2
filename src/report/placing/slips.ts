// no-i18n-file: spoken Russian
/** What somebody takes back while speaking, as `npm run learn slips` has learned it: «в левой, ой, в правой почке», «киста в S4, вернее, в S5». */
import { lazily } from '../../base/lazily.ts';
import { memoizeByText } from '../../base/memoizeByText.ts';
import type { Correction } from '../../base/records/drafts.ts';
import { NUMBERED } from '../language/belonging.ts';
import { isReversed, TURNS_BACK } from '../language/corrections.ts';
import { dPlain } from '../language/forms.ts';
import { isForm, sideOf, wordsIn } from './changedWords.ts';
import { type Token, tokensOf } from './features.ts';
import { traitWeights } from './heardDictation.ts';
import { bytesIn, isFinding, isSaidAbsent } from './learned.ts';
import learned from './learned-slips.json';
import { networkOf, SIZE } from './readingNetwork.ts';
import { AGAIN, againIn } from './saidAgain.ts';
import { isAdjective, isOblique } from './wordForms.ts';
import { placeOfPause, traitsOf } from './wordTraits.ts';

/** What becomes of a word: it stays, goes, takes the place of another one, or gives way to that. */
const STAYS = 0;
const GOES = 1;
const NEW = 2;
const WRONG = 3;
const FATES = 4;

const network = lazily(() => {
  const bytes = bytesIn(learned.weights);
  // The words are known from the reading; only what is said again is told here.
  const [known, own] = [traitWeights(), bytes.subarray(-AGAIN * SIZE)];
  const traits = new Int8Array(known.length + own.length);
  traits.set(known);
  traits.set(own, known.length);
  return networkOf(bytes, learned.step, FATES, 0, traits);
});

interface Word extends Token {
  isPaused: boolean;
  fate: number;
  sure: number;
}

const fatesIn = memoizeByText((text): readonly Word[] => {
  const tokens = tokensOf(text);
  const again = againIn(tokens.map(({ start, end }) => text.slice(start, end)));
  const paused = tokens.map(({ start }, at) => !at || text.slice(tokens[at - 1]!.end, start).includes('\n'));
  const places = tokens.map(({ word }, at) => [
    ...traitsOf(word),
    placeOfPause(paused[at]!),
    placeOfPause(true) + 1 + again[at]!,
  ]);
  const { marks } = network()(places);
  const told = tokens.map((token, at) => {
    const odds = marks[at]!.map(Math.exp);
    const most = Math.max(...odds);
    const sure = most / odds.reduce((sum, one) => sum + one);
    return { ...token, isPaused: paused[at]!, fate: odds.indexOf(most), sure };
  });
  // «М2» goes as a whole.
  for (const [at, word] of told.entries())
    if (word.end === told[at + 1]?.start && word.fate === STAYS) word.fate = told[at + 1]!.fate;
  return told;
});

/** «Нет» or «ой», and all behind it */
const BACK = new RegExp(`(?<![а-яё])${TURNS_BACK}.*`, 'is');

/** So many words that stay part two slips. */
const APART = 3;
/** So sure it has to be what becomes of all words of a slip, and of so many beside them; more so where no «нет» or «ой» tells of it. */
const SURE = { told: 0.5, untold: 0.985 };
const BESIDE = 2;

/** The words in which something is taken back, slip by slip. */
function slipsOf(words: readonly Word[]): Word[][] {
  const slips: { from: number; to: number }[] = [];
  let isOpen = false;
  for (const [at, { fate }] of words.entries()) {
    if (fate === STAYS) continue;
    const last = slips.at(-1);
    if (last && (isOpen || at - last.to < APART)) last.to = at + 1;
    else slips.push({ from: at, to: at + 1 });
    if (fate === WRONG || fate === NEW) isOpen = fate === WRONG;
  }
  const isSure = ({ from, to }: { from: number; to: number }) => {
    const gone = words.slice(from, to).filter(({ fate }) => fate === GOES);
    const isTold = BACK.test(gone.map(({ word }) => word).join(' '));
    // «Передней нижней мозжечковой артерии», «местами сужены, местами расширены»: only a side or a number is said anew.
    const next = words.slice(to, to + gone.length + 1);
    const isAgain = gone.some(({ word }) => next.some((one) => one.word === word));
    const isOtherSide = ({ word }: Word) =>
      next.some((one) => sideOf(word) && sideOf(one.word) && sideOf(one.word) !== sideOf(word));
    // «Прорвалась в левый желудочек, в правом желудочке крови нет»
    const isInPlace = gone.every(({ word }, i) => word.slice(-2) === next[i]?.word.slice(-2) || /[\d§]/.test(word));
    const isAnew = isInPlace && gone.some((one) => isOtherSide(one) || (isAgain && /[\d§]/.test(one.word)));
    const least = isTold ? SURE.told : isAnew ? SURE.untold : 1;
    return words.slice(Math.max(0, from - BESIDE), to + BESIDE).reduce((sure, word) => sure * word.sure, 1) > least;
  };
  return slips.filter(isSure).map(({ from, to }) => words.slice(from, to));
}

/** The stretches of words with such a fate. */
const runsOf = (words: readonly Word[], wanted: number): Word[][] =>
  words.flatMap(({ fate }, i) => {
    if (fate !== wanted || words[i - 1]?.fate === wanted) return [];
    const end = words.findIndex((word, at) => at > i && word.fate !== wanted);
    return [words.slice(i, end < 0 ? words.length : end)];
  });

const kindsIn = (text: string) => new Set(wordsIn(text).map(({ kind }) => kind));
/** So soon behind a number stands its unit. */
const UNIT_NEAR = 4;
const isAdverb = (side: string) => /^с/.test(side);
const isUnit = (word?: Token): boolean => word !== undefined && kindsIn(word.word).has('unit');

/** What a slip changes. */
interface Change extends Correction {
  from: number;
  to: number;
}

const UNIT_BEHIND = /^ ?(?:[мс]м|%|[а-яё]{4,})/;

/** Whether the new words fit into the place of the old ones, and it is plain that these are meant. */
function isPlain(text: string, { was, now, from, to }: Change): boolean {
  const [before, behind] = [text.slice(0, from), text.slice(to)];
  const [old, other] = [was, now].map(kindsIn) as [Set<string>, Set<string>];
  const [side, otherSide] = [was, now].map((one) => wordsIn(one).find(({ kind }) => kind === 'side')?.bare ?? '');
  // «14 на 12, простите, 13 мм» may mean either number.
  const isPartOfSize = /^\d/.test(was) && !/ на /.test(now) && (/\d на $/.test(before) || /^ на \d/.test(behind));
  // «PI-RADS 4, ой, 12 мм»
  const isOther = NUMBERED.test(before) && other.has('unit');
  // «Левая параглоточная, ой, парагортанная» says nothing of the side.
  const isLost = ['side', 'level', 'unit'].some((kind) => old.has(kind) && !other.has(kind));
  // «Очаги в лобных долях, ой, желудочки расширены»
  const lead = tokensOf(before).at(-1)?.word ?? '';
  const isTorn =
    ((isAdjective(lead) || isOblique(lead)) && was.at(-1) !== now.at(-1)) ||
    // «Левой почки, ой, селезёнки»
    (sideOf(lead) !== undefined && !isOblique(now) && !/^\d/.test(now));
  // «В 7 сегменте 20 мм, нет, 8»
  const isNumber =
    /^\d+$/.test(now) && /(?<![-\d])\d [а-яё]{4,}[^\n]*$/.test(before) && !UNIT_BEHIND.test(behind.split(now).at(-1)!);
  // «Уретра не расширена, ой, влагалище не расширено»
  const isCut = /(?:^| )(?:не|без)$/.test(now);
  // «В левой доле, нет, справа» needs another form.
  return (
    now !== '' &&
    !isCut &&
    !isLost &&
    isAdverb(side!) === isAdverb(otherSide!) &&
    !isPartOfSize &&
    !isOther &&
    !isTorn &&
    !isNumber
  );
}

/** Whether «нет» denies: «камней больше 5 мм нет 4 мм песок», «эрозия · ну нет эрозии». */
function denies(slip: readonly Word[], words: readonly Word[]): boolean {
  const no = slip.findLast(({ word, fate }) => word === 'нет' && fate === GOES);
  if (!no) return false;
  const at = words.indexOf(no);
  const from = words.findLastIndex(({ isPaused }, i) => isPaused && i <= at);
  const { word: next = '' } = words[at + 1] ?? {};
  // «Круг разомкнут · нет обеих задних артерий»
  const isOfMany = ({ word }: Word) => /[ыи]х$/.test(word);
  return (
    (isOfMany(words[at + 1] ?? no) && !slip.some(isOfMany)) ||
    words.slice(from, at + 2).some(({ word }) => isSaidAbsent(word)) ||
    slip.some(({ word }) => word !== next && isForm(word, next))
  );
}

const saidIn = (text: string, words: readonly Token[]): string =>
  words.length ? text.slice(words[0]!.start, words.at(-1)!.end) : '';

const changeOf = (text: string, old: readonly Word[], right: readonly Word[]): Change => ({
  was: saidIn(text, old),
  now: saidIn(text, right),
  from: old[0]!.start,
  to: old.at(-1)!.end,
});

/** What stands in the place of some words then: nothing where these go. */
type Instead = Map<Word, string>;

/** «В левой, ой, в правой почке»: as many words behind those that went were meant, and stand there already. */
function saidAnew(text: string, words: readonly Word[], gone: readonly Word[]): { change?: Change; instead: Instead } {
  const instead: Instead = new Map();
  const old = gone.slice(0, tokensOf(saidIn(text, gone).replace(BACK, '')).length);
  if (!old.length) return { instead };
  const organ = old.at(-1)!;
  const next = words.indexOf(gone.at(-1)!) + 1;
  const last = next + old.length - (isUnit(organ) ? 2 : 1);
  const meant = words.slice(next, last + 1 + Number(isUnit(words[last + 1])));
  const change = changeOf(text, old, last < words.length ? meant : []);
  const place = old.slice(0, -1);
  if (place.length && isFinding(meant.at(-1)?.word ?? '') && !isFinding(organ.word)) {
    // «В левом яичнике, ой, в правом образование» still speaks of an ovary.
    const right = meant.slice(0, place.length);
    for (const word of right) instead.set(word, '');
    instead.set(place[0]!, saidIn(text, right)).set(organ, saidIn(text, [organ]));
    return { change: changeOf(text, place, right), instead };
  }
  const [first, end] = [words[next], words[last]];
  // The pause before the right words was no end.
  if (first) instead.set(first, saidIn(text, [first]));
  // «На 7 см, нет, на 8 от ануса», but not «8 и 11 мм»
  if (end && isUnit(organ) && /\d$/.test(change.now) && !words.slice(last, last + UNIT_NEAR).some(isUnit)) {
    change.now += ` ${saidIn(text, [organ])}`;
    instead.set(end, `${saidIn(text, [end])} ${saidIn(text, [organ])}`);
  }
  return { change, instead };
}

/** What a slip changes; undefined where that isn't plain. */
function putRight(text: string, words: readonly Word[], slip: readonly Word[]) {
  const [wrong, right, gone] = [WRONG, NEW, GOES].map((fate) => runsOf(slip, fate)) as [Word[][], Word[][], Word[][]];
  const isTurned = isReversed(slip.map(({ word }) => word).join(' '));
  // «Разрастания 3 4 мм», «рёбра 7 8 9»
  const isList = slip.every(({ word, fate }) => fate === STAYS || /^\d/.test(word));
  if (wrong.length !== right.length || isTurned || isList || denies(slip, words)) return undefined;
  const anew = wrong.length ? undefined : saidAnew(text, words, gone[0]!);
  const moved = wrong.map((run, i) => changeOf(text, run, right[i]!));
  // «По передней стенке 23 мм, нет, по задней 32»
  if (moved.some(({ was, now }) => /\d/.test(was) !== /\d/.test(now))) return undefined;
  const changes = anew?.change ? [anew.change] : moved;
  // «Нет» by itself may deny.
  const mayDeny = !changes.length && gone.flat().some(({ word }) => /^(?:нет|не|без)$/.test(word));
  if (mayDeny || !changes.every((change) => isPlain(text, change))) return undefined;
  const instead: Instead = new Map(slip.flatMap((word) => (word.fate === STAYS ? [] : [[word, '']])));
  for (const [i, run] of wrong.entries()) instead.set(run[0]!, moved[i]!.now);
  for (const [word, now] of anew?.instead ?? []) instead.set(word, now);
  return { changes, instead };
}

/** What was said, without what the doctor took back while he spoke, and what he put right. A new line is a pause. */
export const withoutSlips = memoizeByText((text): { text: string; fixed: readonly Correction[] } => {
  const words = fatesIn(text);
  const slips = slipsOf(words).flatMap((slip) => putRight(text, words, slip) ?? []);
  const fixed = slips.flatMap(({ changes }) => changes.map(({ was, now }) => ({ was, now })));
  const instead: Instead = new Map(slips.flatMap((slip) => [...slip.instead]));
  if (!instead.size) return { text, fixed };

  let now = '';
  /** What stood before the words that went last. */
  let gap: string | undefined;
  for (const [i, word] of words.entries()) {
    const space = text.slice(words[i - 1]?.end ?? 0, word.start);
    const other = instead.get(word);
    // Between «М» and 2 stands nothing.
    gap ??= now && other !== undefined ? space || ' ' : space;
    if (other === '') continue;
    // «Во втором, нет, в третьем»
    if (other && !/^(?:[вф][^аеиоуыэюя]|мн)/i.test(other)) now = now.replace(/(?<![а-яё])([вск])о$/i, '$1');
    now += (other === undefined && space.includes('\n') ? space : gap) + (other ?? saidIn(text, [word]));
    gap = undefined;
  }
  return { text: gap === undefined ? now + text.slice(words.at(-1)!.end) : now, fixed };
});

/** So probable it is that somebody takes a word back, where the doctor is asked. */
const PERHAPS = 0.3;
/** Where a slip is left that isn't sure enough to be put right: each word of it with the one before, and with the next. */
export function doubtedIn(said: string): string[] {
  const words = fatesIn(said);
  const isDoubted = ({ fate, sure }: Word) => (fate === STAYS ? 1 - sure : sure) > PERHAPS;
  return words.flatMap((word, at) =>
    [words[at - 1], word].some((one) => one && isDoubted(one))
      ? dPlain(saidIn(said, words.slice(Math.max(0, at - 1), at + 1)))
      : [],
  );
}

/** So sure it has to be that somebody takes nothing back. */
const MEANT = 0.99;

/** Whether what stands from one place to another was surely meant: «жидкости слева нет, справа полоска». */
export const isMeant = (text: string, from: number, to: number): boolean =>
  fatesIn(text)
    .filter(({ start, end }) => end > from && start < to)
    .every(({ fate, sure }) => fate === STAYS && sure > MEANT);
