// no-i18n-file: spoken Russian
/** Carries out «замени 13 на 15», «вернее в средней» and «размер кисты там 12»: the likeliest of all that may be meant. */
import { memoizeByText } from '../../base/memoizeByText.ts';
import { plural } from '../../kit/wording/plural.ts';
import { ONE_MORE, PLAIN_FIX } from '../language/corrections.ts';
import { asWritten } from '../language/spelling.ts';
import { withMarksWritten } from '../language/spokenMarks.ts';
import { isForm, likeness, ordinalIn, type Word, wordsIn } from '../placing/changedWords.ts';
import { isFinding, isStructure } from '../placing/learned.ts';
import { rankerOf } from '../placing/ranker.ts';
import { type Change, changesBy, FAR, isMarked } from './askedChanges.ts';
import learned from './learned-changes.json';
import { withoutThing } from './named.ts';
import { ADDS, isOrdering, ordersIn, usual } from './orders.ts';
import { pairOf } from './orderTraits.ts';
import { endOfNewWords } from './wholeOrders.ts';

export const cues = new Set(learned.cues);

/**
 * So sure it has to be where the doctor orders a change, where words say that something changes, and where «нет, слева» names the side of
 * the last breath.
 */
const SURE = { ordered: 0.65, marked: 0.7, side: 0.4 };

/** So many words has a breath that changes something. */
const LONGEST = 25;

/** «Через 3 месяца» becomes «через 6 месяцев», and «3 дня» as well «24 часа» where that was `said`. */
const TIMES = ['час часа часов', 'день дня дней', 'неделю недели недель', 'месяц месяца месяцев', 'год года лет'].map(
  (row) => row.split(' '),
) as [string, string, string][];
const withTimeOf = (number: string, text: string, said = ''): string =>
  text.replace(/^ ([а-яё]+)/, (whole, word: string) => {
    const [forms, own] = [word, said].map((one) => TIMES.find((all) => all.includes(one)));
    if (forms && own) return ` ${said}`;
    return forms && /^\d+$/.test(number) ? ` ${plural(Number(number), ...forms)}` : whole;
  });

function withChange(text: string, words: readonly Word[], { from, to, newFrom, newTo, now, turn }: Change): string {
  const { end } = words[turn - 1]!;
  const over = end + /^\S*/.exec(text.slice(end))![0].length;
  const [before, behind] = [text.slice(0, words[from]!.start), text.slice(words[to - 1]!.end, over)];
  // Of a whole phrase nothing stays, nor its full stop.
  if (!now.length)
    return /(?:^|\n)$/.test(before)
      ? (before + behind.replace(/^[\s.,;:!?]+/, '')).replace(/\n$/, '')
      : before.trimEnd() + behind;
  // What stays between two new words stays as it was written.
  if (newTo === newFrom && now.length === to - from)
    return now.reduceRight(
      (text, word, i) => {
        const { text: was, start, end } = words[from + i]!;
        return word === was ? text : text.slice(0, start) + word + withTimeOf(word, text.slice(end));
      },
      text.slice(0, over),
    );
  const isAsSaid = newTo > newFrom && now.every((word, i) => word === words[newFrom + i]!.text);
  const said = isAsSaid ? text.slice(words[newFrom]!.start, words[newTo - 1]!.end) : '';
  // «Третью» in the place of 2 is 3.
  const isFigure = /\d/.test(text.slice(words[from]!.start, words[to - 1]!.end)) && /\d/.test(now.join());
  return (
    before +
    (said && (/\d/.test(said) || !isFigure) ? said : now.join(' ')) +
    withTimeOf(now.at(-1)!, behind, words[newTo]?.text)
  );
}

/** Whether a change is the one that the breath names: «не простая киста, а гемангиома», «второй размер кисты на 8 мм». */
function isNamedBy(words: readonly Word[], turn: number): (change: Change) => boolean {
  const to = words.findIndex(({ text }, at) => at > turn && text === 'на');
  const order = words.slice(turn, Math.max(turn, to));
  // «57 измени на 59»
  const old = order.filter(({ text }) => !isOrdering(text));
  if (old.length < order.length) return numberNamedBy(words, turn, old, to) ?? wordsInstead(words, turn, old, to);
  const link = words.findIndex(({ text }, at) => at > turn && text === 'а');
  const denied = /^не /.test(words[turn]?.text ?? '') && link > 0 ? words.slice(turn, link) : [];
  return (
    numberNamedBy(words, turn, [], -1) ??
    (({ newFrom, ...change }) => newFrom === link + 1 && isOf(words, denied)(change))
  );
}

/** «Второй размер кисты на 8 мм», «размер кисты на 8 мм» and, where only one was said last, «исправь на 8 мм» */
function numberNamedBy(words: readonly Word[], turn: number, order: readonly Word[], link: number) {
  const isNumber = (at: number) => words[at]?.kind === 'number';
  const placeInSize = (at: number): number =>
    words[at - 1]?.text === 'на' && isNumber(at - 2) ? placeInSize(at - 2) + 1 : 1;
  const unitBehind = (at: number) => words.slice(at).find(({ kind }) => kind === 'unit')?.text;
  const told = words.flatMap((_, at) => (at < turn && isNumber(at) ? at : []));
  const things = order.filter(({ kind }) => kind === 'word');
  // «Образование 28 на 24 мм, плотность 48 единиц»: only the first two are its own.
  const isOfThing = (at: number) => {
    const start = at - 2 * (placeInSize(at) - 1);
    const between = words.slice((told.findLast((one) => one < start) ?? -1) + 1, start);
    return between.some((was) => things.some((word) => isSaid(word, was)));
  };
  const which = words.findIndex(({ kind }, at) => at >= turn && kind === 'ordinal' && words[at + 1]?.bare === 'размер');
  const ofThing = order.some(({ kind }) => kind === 'side') ? [] : told.filter(isOfThing);
  const last = told.filter((at) => words[at]!.breath === words[turn - 1]!.breath);
  const meant =
    which > 0
      ? (ofThing.length ? ofThing : told).filter((at) => placeInSize(at) === ordinalIn(words[which]!.bare))
      : link > 0 && !order.length && last.length === 1
        ? last
        : ofThing;
  if (!meant.length || (which < 0 && !isNumber(link + 1))) return undefined;
  return ({ from, to, newFrom, newTo }: Change) =>
    meant.includes(from) &&
    to === from + 1 &&
    isNumber(newFrom) &&
    newTo === newFrom + 1 &&
    [undefined, unitBehind(from)].includes(unitBehind(newFrom));
}

const isSaid = ({ bare }: Word, was: Word): boolean => bare === was.bare || isForm(bare, was.bare);

const isOf =
  (words: readonly Word[], old: readonly Word[]) =>
  ({ from, to }: Pick<Change, 'from' | 'to'>): boolean =>
    old.length > 0 && to - from === old.length && old.every((word, i) => isSaid(word, words[from + i]!));

/** «Замени 9 на 12», where only one 9 was told */
function wordsInstead(words: readonly Word[], turn: number, old: readonly Word[], link: number) {
  const isOld = isOf(words, old);
  const places = words
    .slice(0, turn)
    .filter((_, from) => from + old.length <= turn && isOld({ from, to: from + old.length }));
  const next = words[link + 1];
  const isPlain = places.length === 1 && next?.kind === old[0]?.kind && !isOrdering(next!.text);
  // «Слева до 20, замени 20 на 26 мм»
  const lacksUnit = (to: number) =>
    words[link + 1 + old.length]?.kind === 'unit' && !words.slice(to, turn).some(({ kind }) => kind === 'unit');
  return ({ from, to, newFrom, newTo }: Change) =>
    isPlain &&
    newFrom === link + 1 &&
    isOld({ from, to }) &&
    // «55 на 60 процентов»
    (old[0]!.kind !== 'number' || newTo - newFrom === old.length + (lacksUnit(to) ? 1 : 0));
}

const score = rankerOf(learned);
/** The likeliest of all that a breath may change in what was told, and how sure that is. */
const likeliest = memoizeByText((text): { text: string; sure: number } | undefined => {
  const all = wordsIn(text);
  const at = all.findIndex(({ start }) => start > text.lastIndexOf('\n'));
  const words = all.slice(Math.max(0, at - FAR));
  const turn = Math.min(at, FAR);
  const texts = words.map((word) => word.text);
  // Several ways lead to the same words.
  const keyOf = ({ from, to, now, turn }: Change) =>
    [...texts.slice(0, from), ...now, ...texts.slice(to, turn)].join(' ');
  const results = new Map<string, { change: Change; most: number; odds: number }>();
  const changes = turn > 0 && words.length - turn <= LONGEST ? changesBy(words, turn, cues) : [];
  const named = changes.filter(isNamedBy(words, turn));
  let sum = named.length ? 0 : 1;
  for (const change of named.length ? named : changes) {
    const odds = Math.exp(Math.min(50, score(change.traits())));
    const left = keyOf(change);
    const known = results.get(left);
    const isBest = !known || odds > known.most;
    results.set(left, {
      change: isBest ? change : known.change,
      most: isBest ? odds : known.most,
      odds: odds + (known?.odds ?? 0),
    });
    sum += odds;
  }
  const [first, ...others] = results.values();
  const best = first && others.reduce((best, one) => (one.odds > best.odds ? one : best), first);
  return best && { text: withChange(text, words, best.change), sure: best.odds / sum };
});

/** What was told, with what an order changes; undefined where it isn't plain what is meant. */
export function edited(told: string, said: string, least = SURE.ordered): string | undefined {
  // A text that was pasted changes nothing.
  const found = /\n/.test(said) ? undefined : likeliest(`${told}\n${asWritten(said)}`);
  return found && found.sure > least ? found.text : undefined;
}

/** What an order to take something out leaves; undefined where it isn't plain what goes. It adds no words. */
export function takenOut(told: string, order: string): string | undefined {
  const left = withoutThing(told, order) ?? edited(told, order);
  return left !== undefined && !freshIn(told, left).length ? left : undefined;
}

/** «Там» is none. */
const isNamed = (word: string): boolean => word.length > 3 && (isFinding(word) || isStructure(word));

export const isValue = ({ bare, kind }: Word): boolean =>
  /number|level|side/.test(kind) || (kind === 'ordinal' && !cues.has(bare));
const isToldOfPatient = (word: Word): boolean => isValue(word) || (isNamed(word.bare) && !cues.has(word.bare));

/**
 * Whether all that a breath tells of the patient stands in the changed text, or stood there before; «б» of «не а, а б» and of «а
 * напиши б» has to stand there now.
 */
export function keepsAll(told: string, said: string, changed: string, isMeant = isToldOfPatient): boolean {
  const [before, now] = [told, changed].map(wordsIn) as [Word[], Word[]];
  const meant = /(?<![а-яё])(?:не [^,]+?,? а|(?:[внз]а?)?пиши(?:те)?) (?!вместо)/i.exec(said);
  const from = meant ? meant.index + meant[0].length : said.length;
  return wordsIn(said)
    .filter(isMeant)
    .every((word) =>
      [...now, ...(word.start < from ? before : [])].some((one) => /same|form|denied/.test(likeness(word, one))),
    );
}

const unitsIn = (text: string): number => wordsIn(text).filter(({ kind }) => kind === 'unit').length;

/** «Рекомендуется исправить», «дренаж можно убрать» */
export const ADVISES = /(?<![а-яё])[а-яё]{3,}ть(?![а-яё])/;

/** The words of a breath that nobody said before. */
export function freshIn(told: string, said: string): Word[] {
  const [before, words] = [told, said].map(wordsIn) as [Word[], Word[]];
  const isNew = (word: Word) =>
    !/prep|unit|not/.test(word.kind) &&
    !cues.has(word.text) &&
    !before.some((one) => /same|form/.test(likeness(word, one)));
  return words.filter(isNew);
}

/** «Раньше не определялись» tells what was so, though it ends like «вернись». */
const withoutPast = (said: string): string =>
  said.replace(/(?<![а-яё])(?:не )?[а-яё]+л(?:ась|ись|ось|ся)(?![а-яё])/gi, '');

/** «Извините» orders nothing. */
const ordersChange = (said: string): boolean =>
  wordsIn(withoutPast(said)).some(
    ({ text }) => isOrdering(text) && !ADVISES.test(text) && !/^(?:извин|прост)/.test(text),
  );

/** What an order changes, or a breath that may as well speak of another finding; undefined where it isn't plain that it speaks of this one. */
function amendedByAll(told: string, said: string): string | undefined {
  const isOrdered = ordersChange(said);
  // «Правая пазуха воздушная» behind «в левой пазухе киста» speaks of both.
  const isMeant = isOrdered || (isMarked(withoutPast(said), cues) && !ONE_MORE.test(said) && !ADVISES.test(said));
  if (ADDS.test(said) || !isMeant) return undefined;
  // «Нет, слева» speaks of the last breath that has a side, but may go on with «справа нет».
  const isSide = /^(?:нет|вернее|точнее),? с(?:лева|права)$/i.test(said) && !/ нет$/i.test(told);
  const last = isSide ? told.lastIndexOf('\n', told.search(LAST_SIDE)) + 1 : 0;
  const ofLast = edited(told.slice(last), said, isSide ? SURE.side : isOrdered ? SURE.ordered : SURE.marked);
  const changed = ofLast && told.slice(0, last) + ofLast;
  // «Камень 6 мм · ой, там два камня» says nothing of the size.
  const isLost = !isOrdered && changed !== undefined && unitsIn(changed) < unitsIn(told);
  return changed !== undefined && changed !== told && !isLost && keepsAll(told, said, changed) ? changed : undefined;
}

/** «Шейку сделай 3, · спазма нет», «мозг смещён, · извини, миндалины на 9»: an order, and what its breath tells beside it. */
function apart(told: string, said: string): [order: string, beside: string] {
  // «Не киста, а гемангиома · протоки не расширены»
  const end = /^(?:нет,? )?не /i.test(said) ? endOfNewWords(said) : said.length;
  if (end < said.length) return [said.slice(0, end), said.slice(end).trim()];
  const [before, words] = [told, said].map(wordsIn) as [Word[], Word[]];
  const asks = ({ text }: Word) => isOrdering(text) || PLAIN_FIX.test(text) || (cues.has(text) && usual(text) < 3);
  const [first, last] = [words.findIndex(asks), words.findLastIndex(asks)];
  const isAgain = (word: Word) => word.kind === 'word' && before.some((one) => /same|form/.test(likeness(word, one)));
  const isThing = ({ bare, kind }: Word) => kind === 'word' && bare.length > 3 && usual(bare) > 1 && !cues.has(bare);
  /** Words of reports, and of something that nobody spoke of before. */
  const isOther = (some: readonly Word[]) =>
    some.some(isThing) &&
    !some.filter(isThing).some(isAgain) &&
    some.some(({ kind }) => /pred|number|not|adj/.test(kind));
  const next = words.findIndex(
    ({ text, kind }, at) =>
      at > Math.max(1, last) &&
      !/number|unit/.test(kind) &&
      !usual(pairOf(words[at - 1]!.text, text)) &&
      isOther(words.slice(at)),
  );
  const isBehind = first > 1 && words.slice(first).some(isAgain) && isOther(words.slice(0, first));
  const at = isBehind ? words[first]!.start : (first >= 0 && words[next]?.start) || said.length;
  const parts = [said.slice(0, at).trim(), said.slice(at)] as [string, string];
  return isBehind ? [parts[1], parts[0]] : parts;
}

const LAST_SIDE = /(?:лев|прав)(?!.*(?:лев|прав))/is;

/** What a breath changes that holds no correction of its own. */
export function amendedBy(told: string, said: string): string | undefined {
  const [order, beside] = isMarked(withoutPast(said), cues) ? apart(told, said) : [said, ''];
  const changed = amendedByAll(told, order);
  // «Лор смотрел, чисто там»
  const at = said.indexOf(beside);
  // «Спазма нет» is told of the patient.
  const isOrder =
    !/^[а-яё]{4,} нет$/i.test(beside) &&
    ordersIn(said).some(({ start, end }) => start <= at && at + beside.length <= end);
  return changed === undefined || !beside || isOrder ? changed : `${changed}\n${withMarksWritten(beside)}`;
}
