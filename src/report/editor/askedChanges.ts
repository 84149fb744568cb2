// no-i18n-file: spoken Russian
/**
 * All that an order may mean which changes earlier words, with what tells how likely that is: «у кисты исправь на 15», «поменяй
 * сторону», «про контуры убери». `npm run learn corrections` learns from it.
 */
import { lazily } from '../../base/lazily.ts';
import { memoizeByText } from '../../base/memoizeByText.ts';
import { ONE_MORE, PLAIN_FIX, takesBack } from '../language/corrections.ts';
import { isForm, likeness, sideOf, type Word, wordsIn } from '../placing/changedWords.ts';
import { isFinding, isNoun, isStructure } from '../placing/learned.ts';
import { alikeness } from '../placing/likeWords.ts';
import { namesOrgan } from '../placing/organNames.ts';
import { isAdverb, OF_PLACE } from '../placing/wordForms.ts';
import { inFormOf } from './inForm.ts';
import { nominative } from './nominative.ts';
import { isOrdering, usual } from './orders.ts';
import { pairOf } from './orderTraits.ts';

/** What is left of some words. */
export interface Change {
  /** The old words, from one to before another, and the new ones as the order has them. */
  from: number;
  to: number;
  newFrom: number;
  newTo: number;
  /** The new words in the form that the place needs. */
  now: readonly string[];
  /** Where the order begins. */
  turn: number;
  traits: () => string[];
}

const { min, max } = Math;
const plain = (word: string): string => (/^\d|^(?:[lcs]|th)\d/.test(word) ? '9' : word.replace(/^не /, ''));
const usualPair = (word: string, next: string): number => usual(pairOf(plain(word), plain(next)));

const isNominative = memoizeByText((word) => nominative(word) === word);
const isWord = ({ kind }: Word): boolean => /adj|pred|word|not/.test(kind);
const mayReplace = (now: Word, was: Word): boolean => likeness(now, was) !== 'other' || (isWord(now) && isWord(was));
const isAgain = (now: Word, was: Word): boolean => /same|form/.test(likeness(now, was));
const typeOf = ({ bare }: Word): string =>
  isFinding(bare) ? 'finding' : isStructure(bare) ? 'structure' : isNoun(bare) ? 'noun' : '';
const alike = (one: string, other: string): number => Math.floor(max(0, alikeness(one, other) ?? -0.1) * 10);

/** How far a number is from another: who says one wrongly is often near it, or turns its digits round. */
function farFrom(now: string, was: string): string {
  const [one, other] = [now, was].map((text) => Number(text.replace(',', '.'))) as [number, number];
  if (Number.isNaN(one + other)) return '';
  if ([...now].sort().join('') === [...was].sort().join('')) return 'turned';
  const far = Math.abs(one - other) / max(one, other, 1);
  return String([0.12, 0.25, 0.5].filter((least) => far >= least).length);
}

const otherSide = (word: string): string =>
  word.replace(/лев|прав/, (side) => (sideOf(word) === side ? (side === 'лев' ? 'прав' : 'лев') : side));

/** «Матка с миомой 30 мм» without «с миомой» would give its size to the uterus. */
function leavesRest(words: readonly Word[], from: number, to: number, turn: number): boolean {
  const [before, first] = [words[from - 1], words[from]!];
  const [last, next, behind] = words.slice(to - 1);
  const isThing = (word?: Word) =>
    word?.kind === 'word' && !isAdverb(word.bare) && [isNoun, isFinding, isStructure].some((is) => is(word.bare));
  return (
    isThing(last) &&
    // «В почке» without «почке»
    ((before?.kind === 'prep' && before.breath === first.breath) ||
      (to < turn &&
        next!.breath === last!.breath &&
        (/number|unit|pred/.test(next!.kind) ||
          // «Печень · желчный пузырь · поджелудочная»
          (next!.kind === 'adj' && !namesOrgan(next!.bare)) ||
          (next!.kind === 'word' && (OF_PLACE.test(first.text) || ![isNoun, isFinding].some((is) => is(next!.bare)))) ||
          (next!.text === 'на' && behind?.kind === 'number'))))
  );
}

/** So many words before an order may be meant without a name. */
const NEAR = 25;

/** So far from each other are values that may have changed places. */
const MOST_BETWEEN = 14;

/** `cues`: the words that only tell that something changes. The order begins at the word `turn`. */
function changesAsked(words: readonly Word[], turn: number, cues: ReadonlySet<string>): Change[] {
  const over = words.length;
  const order = words.slice(turn);
  const text = (at: number) => words[at]?.text ?? (at < 0 ? '^' : '$');
  const kind = (at: number) => words[at]?.kind ?? (at < 0 ? '^' : '$');
  const begins = (at: number) => words[at - 1]?.breath !== words[at]?.breath;
  const isCueWord = (word: string) => cues.has(word) || isOrdering(word);
  const asSaid = order.map(({ text }) => text).join(' ');
  const isCue = (at: number) => isCueWord(text(at));
  const isPartOfNew = (at: number) => !isCue(at) || /not|prep/.test(kind(at));

  // The breath that each word belongs to.
  const starts = words.map((_, at) => at);
  for (const at of starts) if (!begins(at)) starts[at] = starts[at - 1]!;
  const stops = words.map((_, at) => at + 1);
  for (let at = turn - 2; at >= 0; at--) if (!begins(at + 1)) stops[at] = stops[at + 1]!;
  /** Where each word of the order was said before. */
  const said = order.map((now) => {
    const at: number[] = [];
    if (!/prep|unit|not/.test(now.kind)) for (let i = 0; i < turn; i++) if (isAgain(now, words[i]!)) at.push(i);
    return at;
  });
  /** What was said long ago is only meant where the order names it. */
  const isNamed = new Set<number>();
  const timesNamed = new Map<number, number>();
  for (const places of said)
    for (const start of new Set(places.map((at) => starts[at]!)))
      timesNamed.set(start, (timesNamed.get(start) ?? 0) + 1);
  const most = max(1, ...timesNamed.values());
  for (const [start, times] of timesNamed) if (times >= most - 1) isNamed.add(start);
  const mayBeMeant = (at: number) => starts[at]! >= turn - NEAR || isNamed.has(starts[at]!);

  /** «Левая почка 205» is not meant by «правую». */
  const opposed = words.slice(0, turn).map((was) => order.some((now) => likeness(now, was) === 'opposed'));
  /** «Сотри слово киста» */
  const isOfWord = order.some(({ text }) => /^слов[оа]$/.test(text));

  const isNamedAt = new Set(said.flat());

  type Way = 'said' | 'form' | 'nominative' | 'anew' | 'side' | 'swap' | 'out';
  type Option = Omit<Change, 'traits' | 'turn'> & { way: Way };
  const options: Option[] = [];
  /** The order's words for one place: as they were said, and in the form of the old ones. */
  function put(from: number, to: number, newFrom: number, newTo: number): void {
    const [said, old] = [words.slice(newFrom, newTo), words.slice(from, to)];
    const seen = new Set([old.map((word) => word.text).join(' ')]);
    const add = (way: Option['way'], now: string[]) => {
      if (seen.has(now.join(' '))) return;
      seen.add(now.join(' '));
      options.push({ from, to, newFrom, newTo, now, way });
    };
    const isSame = said.length === old.length;
    add(
      'said',
      said.map((word) => word.text),
    );
    if (isSame)
      add(
        'form',
        // «6 недель» in the place of «4 недели»
        said.map((now, i) =>
          said[i - 1]?.kind === 'number' ? now.text : inFormOf(now, old[i]!, text(from + i - 1), text(from + i + 1)),
        ),
      );
    if (said.length === 1 && /word|adj/.test(said[0]!.kind) && isNominative(old[0]!.bare))
      add('nominative', [nominative(said[0]!.text)]);
  }
  for (let newFrom = turn; newFrom < over; newFrom++) {
    const now = words[newFrom]!;
    if (now.kind === 'unit' || !isPartOfNew(newFrom)) continue;
    for (let from = 0; from < turn; from++) {
      const was = words[from]!;
      if (!mayBeMeant(from) || !mayReplace(now, was)) continue;
      // «Кнаружи» may take the place of «кнутри», but «на» of no single word.
      const isPhrase = now.text === was.text || (now.kind === 'prep' && likeness(now, was) !== 'opposed');
      for (let newTo = newFrom + 1; newTo <= min(over, newFrom + 5); newTo++) {
        if (newTo > newFrom + 1 && !isPartOfNew(newTo - 1)) break;
        const isAll = newTo === over || isCue(newTo);
        for (let to = from + 1; to <= min(turn, from + 4 + Number(newTo - newFrom > 4)); to++) {
          if (to > from + 1 && begins(to - 1)) break;
          const [length, old] = [newTo - newFrom, to - from];
          const fits = length === old ? length === 1 || mayReplace(words[newTo - 1]!, words[to - 1]!) : isAll;
          if (fits && !(isPhrase && min(length, old) === 1)) put(from, to, newFrom, newTo);
        }
      }
    }
  }
  // All from some word on is said anew.
  for (let newFrom = turn; newFrom < min(over, turn + 6); newFrom++)
    for (let from = max(0, turn - 14); from < turn; from++)
      if (mayReplace(words[newFrom]!, words[from]!)) {
        const now = words.slice(newFrom).map((word) => word.text);
        options.push({ from, to: turn, newFrom, newTo: over, now, way: 'anew' });
      }
  const none = { newFrom: over, newTo: over };
  for (let from = 0; from < turn; from++) {
    if (!mayBeMeant(from)) continue;
    const other = sideOf(words[from]!.bare) && otherSide(text(from));
    if (other) options.push({ from, to: from + 1, ...none, now: [other], way: 'side' });
    // «Справа 3 мм слева 2»: the values may have changed places.
    const next = words.findIndex((word, at) => at > from && at < turn && word.kind === kind(from));
    const isValue = /number|level|side|ordinal/.test(kind(from));
    if (isValue && next > 0 && next - from <= MOST_BETWEEN && !isAgain(words[next]!, words[from]!)) {
      const [first, last] = other ? [other, otherSide(text(next))] : [text(next), text(from)];
      const between = words.slice(from + 1, next).map((word) => word.text);
      options.push({ from, to: next + 1, ...none, now: [first, ...between, last], way: 'swap' });
    }
    for (let to = from + 1; to <= min(turn, from + 14) && (to === from + 1 || !begins(to - 1)); to++)
      if (
        (begins(from) || begins(to) || text(to - 1) === 'и' || (to - from < 3 && isNamedAt.has(to - 1))) &&
        (isOfWord || !leavesRest(words, from, to, turn)) &&
        !opposed.slice(from, to).includes(true)
      )
        options.push({ from, to, ...none, now: [], way: 'out' });
  }

  const isWithin = (from: number, to: number) => (places: readonly number[]) =>
    places.some((at) => at >= from && at < to);
  /** The words of the order beside the new ones, and those of them that nobody said before. */
  const besides = memoizeByText((span) => {
    const [newFrom = 0, newTo = 0] = span.split(' ').map(Number);
    const others = order
      .map((word, i) => ({ word, at: turn + i, places: said[i]! }))
      .filter(({ at }) => at < newFrom || at >= newTo);
    const isNew = ({ word, places }: (typeof others)[0]) =>
      !places.length && !isCueWord(word.text) && !/prep|unit/.test(word.kind);
    return { others, strange: others.filter(isNew) };
  });
  /** How many words of the order up to each of them were said in a breath. */
  const namedIn = memoizeByText((from) => {
    const isThere = isWithin(Number(from), stops[Number(from)]!);
    let times = 0;
    return [0, ...said.map((places) => (times += Number(isThere(places))))];
  });
  const namesIn = ({ from, newFrom, newTo }: Option) => {
    const upTo = namedIn(String(starts[from]!));
    return upTo[order.length]! - upTo[newTo - turn]! + upTo[newFrom - turn]!;
  };
  const named = options.map(namesIn);
  const mostNamed = max(0, ...named);
  const alikes = order.map(({ bare }) => lazily(() => words.map((was) => alikeness(bare, was.bare) ?? -1)));
  const asking = order.flatMap(({ text }) => (isCueWord(text) ? text.slice(0, 4) : []));
  /** «Неравномерно убери» means that word, and «кисту убери» all that was said of it. */
  const firstNamed = order.find(({ text }, i) => said[i]!.length > 0 && !isCueWord(text));
  /** What tells by itself whether anything is to change. */
  const marks = `${order.some(({ text }) => isOrdering(text))} ${PLAIN_FIX.test(asSaid)} ${takesBack(asSaid)} ${ONE_MORE.test(asSaid)}`;
  const isFound = (word: Word) => isFinding(word.bare) && !isCueWord(word.text);
  const newFinding = `${order.some((word, i) => isFound(word) && !said[i]!.length)} ${order.some((word, i) => isFound(word) && said[i]!.length > 0)}`;
  const unusual = min(3, order.filter(({ bare }) => !usual(plain(bare))).length);
  const ordinal = order.find(({ bare, kind }) => kind === 'ordinal' || /^(?:последн|друг|нижн|верхн)/.test(bare));

  /** Which number of «18 на 12 мм» it is, and of how many. */
  function placeInSize(at: number): string {
    if (kind(at) !== 'number') return '';
    let [first, last] = [at, at];
    while (text(first - 1) === 'на' && kind(first - 2) === 'number') first -= 2;
    while (text(last + 1) === 'на' && kind(last + 2) === 'number') last += 2;
    return `${at - first} ${last - first}`;
  }
  /** What the order says of a word beside the new ones: «не X», «вместо X», «X на». */
  function roleOf(at: number): string {
    if (at < turn || at >= over) return at < turn ? '^' : '$';
    return isCue(at) ? text(at) : said[at - turn]!.length ? 'said' : kind(at);
  }

  const isAllNamed = (from: number, to: number): boolean =>
    words.slice(from, to).every(({ kind }, i) => /prep|unit/.test(kind) || isNamedAt.has(from + i));

  function traitsOf(option: Option, names: number): string[] {
    const { from, to, newFrom, newTo, now, way } = option;
    const [start, stop] = [starts[from]!, stops[from]!];
    const was = words[from]!;
    const isNew = newTo > newFrom;
    const { others, strange } = besides(`${newFrom} ${newTo}`);
    const places = others.flatMap((one) => one.places);
    const isElsewhere = (one: (typeof others)[0]) => one.places.length > 0 && !isWithin(start, stop)(one.places);
    const before = places.filter((at) => at >= start && at < from);
    const behind = places.filter((at) => at >= to && at < stop);
    const distance = before.length
      ? min(5, from - max(...before))
      : behind.length
        ? -min(5, min(...behind) - to + 1)
        : '';
    const whole = start === from && stop === to ? (to === turn ? 'last' : 'whole') : '';
    const ofKind = (first: number, last: number) =>
      words.slice(first, last).filter((word) => word.kind === was.kind).length;
    const values = strange.filter(({ word }) => /number|level|side|ordinal/.test(word.kind));
    const traits = [
      `length ${to - from}`,
      `breaths ${min(4, words[turn - 1]!.breath - was.breath)}`,
      `names ${min(3, names)}`,
      `fewer ${min(2, mostNamed - names)}`,
      `strange ${min(3, strange.length)}`,
      `values ${min(2, values.length)}`,
      `elsewhere ${min(3, others.filter(isElsewhere).length)}`,
      `inside ${others.filter((one) => isWithin(from, to)(one.places)).length} ${min(3, to - from)}`,
      `distance ${distance}`,
      `between ${before.length ? min(2, ofKind(max(...before) + 1, from)) : ''} ${behind.length ? min(2, ofKind(to, min(...behind))) : ''}`,
      `later ${min(3, ofKind(to, stop))}`,
      `last ${min(4, ofKind(to, turn))}`,
      `earlier ${min(3, ofKind(start, from))}`,
      `edges ${from === start} ${to === stop}`,
      `whole ${whole}`,
      `was ${was.kind} ${typeOf(was)}`,
      `order ${min(8, order.length)}`,
      `before ${kind(from - 1)} ${begins(from)}`,
      `ordinal ${ordinal?.bare.slice(0, 4)} ${placeInSize(from)}`,
      ...asking.flatMap((word) => [`asks ${word}`, `asks ${word} ${whole}`]),
      `begins ${text(turn)}`,
      `begins ${kind(turn)} ${kind(turn + 1)}`,
      `follows ${usualPair(text(turn - 1), text(turn))}`,
      `unusual ${unusual}`,
      `marks ${marks}`,
      `finding ${newFinding} ${marks}`,
      `marks ${marks} ${min(2, names)} ${min(2, strange.length)}`,
      `only ${was.kind} ${ofKind(start, stop) === 1} ${ofKind(0, turn) === 1} ${min(2, names)}`,
      `opposed ${opposed.slice(max(start, from - 3), from).includes(true)} ${opposed.slice(start, from).includes(true)} ${opposed.slice(to, stop).includes(true)}`,
    ].map((trait) => `${way === 'anew' || !isNew ? way : 'new'} ${trait}`);
    for (const { word } of strange)
      traits.push(
        ...[was.kind, text(to)].map((beside, i) => `${i ? 'unit' : 'kind'} ${plain(word.bare).slice(0, 5)} ${beside}`),
      );
    if (!isNew)
      return [
        ...traits,
        `${way} first ${places.includes(from)}`,
        `${way} named ${firstNamed?.kind} ${firstNamed && typeOf(firstNamed)} ${whole} ${min(3, to - from)}`,
        `${way} all ${min(3, to - from)} ${isAllNamed(from, to)}`,
        `${way} last ${places.includes(to - 1)}`,
        `${way} next ${kind(to)} ${begins(to)}`,
        `${way} joined ${usualPair(text(from - 1), text(to))} ${begins(from)} ${begins(to)}`,
      ];
    const [next, last, oldLast] = [words[newFrom]!, words[newTo - 1]!, words[to - 1]!];
    const staying = [...words.slice(start, from), ...words.slice(to, stop)];
    const isTwice = (word: Word) =>
      /level|side|adj|pred|word/.test(word.kind) && staying.some((one) => isAgain(word, one));
    const old = others.find(({ word }) => word.bare === was.bare || isForm(word.bare, was.bare));
    const saidOld =
      old &&
      (old.word.text !== old.word.bare
        ? 'не'
        : [text(old.at - 1), text(old.at + 1)].find((one) => /^(?:не|вместо|на|с)$/.test(one)));
    // «Замени 3 месяца на 6 месяцев»
    const oldAt = newFrom - 1 - (to - from);
    const isNamed = oldAt >= turn && words.slice(from, to).every((word, i) => isAgain(words[oldAt + i]!, word));
    const likest = (first: number, end: number) => {
      let best = -1;
      for (const { at } of strange) {
        const own = alikes[at - turn]!();
        for (let i = first; i < end; i++) if (own[i]! > best) best = own[i]!;
      }
      return Math.floor(5 * best);
    };
    const likeAround = (shift: number, at: number, isThere: boolean) =>
      isThere && words[at] ? likeness(words[at]!, words[shift]!) : '';
    if (way === 'anew') {
      const [gone, coming] = [words.slice(from, to), words.slice(newFrom)];
      const isSaidAgain = (word: Word) => coming.some((now) => isAgain(now, word));
      const isLost = (word: Word) =>
        !isSaidAgain(word) &&
        !/prep|unit/.test(word.kind) &&
        !coming.some((now) => /opposed|denied/.test(likeness(now, word)) || (now.kind === word.kind && !isWord(now)));
      const lost = gone.filter(isLost);
      traits.push(
        `lost ${min(4, lost.length)}`,
        `lost ${lost[0]?.kind}`,
        `said again ${min(5, gone.filter(isSaidAgain).length)}`,
        `said before ${newFrom - turn} ${text(newFrom - 1)}`,
        `so long ${min(8, coming.length)}`,
      );
    }
    return [
      ...traits,
      `form ${way} ${old && old.word.bare === was.bare} ${isNominative(next.bare)} ${isNominative(was.bare)}`,
      `lengths ${min(3, newTo - newFrom)} ${min(3, to - from)} ${way}`,
      `like ${likeness(next, was)}`,
      `kinds ${next.kind} ${was.kind}`,
      `types ${typeOf(next)} ${typeOf(was)}`,
      `alike ${alike(next.bare, was.bare)}`,
      `last alike ${alike(last.bare, oldLast.bare)}`,
      `form alike ${alike(now.at(-1)!, oldLast.bare)}`,
      `old ${old && (saidOld ?? 'said')}`,
      `behind ${roleOf(newFrom - 1)}`,
      `named ${isNamed && min(2, said[oldAt - turn]!.length)} ${text(newFrom - 1)} ${isNamed && newTo === over}`,
      `ahead of ${roleOf(newTo)}`,
      `twice ${min(2, words.slice(newFrom, newTo).filter(isTwice).length)}`,
      `again ${min(2, words.slice(start, stop).filter(({ bare }) => bare === next.bare).length)}`,
      `near ${likest(max(start, from - 2), min(stop, to + 2))}`,
      `wide ${likest(start, stop)}`,
      `far ${farFrom(next.bare, was.bare)}`,
      `units ${kind(newTo) === 'unit' && text(newTo) === text(to)} ${kind(to) === 'unit' && text(to)}`,
      `next like ${likeAround(to, newTo, to < over)}`,
      `last like ${likeAround(from - 1, newFrom - 1, newFrom > turn && from > start)}`,
      `left ${usualPair(text(from - 1), now[0]!)} ${usualPair(text(from - 1), text(from))} ${begins(from)}`,
      `right ${usualPair(now.at(-1)!, text(to))} ${usualPair(text(to - 1), text(to))} ${begins(to)}`,
      `endings ${now.at(-1)!.slice(-1)} ${oldLast.bare.slice(-1)}`,
      `ending ${now.at(-1)!.slice(-2) === text(to - 1).slice(-2)} ${way}`,
    ];
  }
  return options.map((option, i) => ({ ...option, turn, traits: () => traitsOf(option, named[i]!) }));
}

/** So many words before an order may be meant. */
export const FAR = 150;

/** What a breath may change, and where it asks for something also together with the one before: «это слева · поправь». */
export function changesBy(words: readonly Word[], turn: number, cues: ReadonlySet<string>): Change[] {
  const last = words.findIndex(({ breath }) => breath === words[turn - 1]?.breath);
  const own = changesAsked(words, turn, cues);
  if (last <= 0 || !words.slice(turn).some(({ text }) => isOrdering(text))) return own;
  const ofBoth = changesAsked(words, last, cues).map((change) => ({
    ...change,
    traits: () => [...change.traits(), 'two breaths', `two breaths ${change.now.length > 0}`],
  }));
  return [...own, ...ofBoth];
}

/** «14, не 12»: nobody finds a value absent. */
const NOT_VALUE = /(?<![а-яё])не (?:(?:во?|на|до) )?(?:\d|[clst]h?\d|с?(?:прав|лев))/;

/** Whether a breath says what hardly any report does: «ой», «исправь», «не 12». Two findings may differ in one word. */
export const isMarked = (said: string, cues: ReadonlySet<string>): boolean =>
  PLAIN_FIX.test(said) ||
  takesBack(said) ||
  NOT_VALUE.test(said) ||
  wordsIn(said).some(({ text }) => (cues.has(text) && usual(text) < 3) || isOrdering(text));
