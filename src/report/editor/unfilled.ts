// no-i18n-file: words of Russian reports
/**
 * What a sentence of the template says while some of its numbers were not measured and some of its choices not made.
 * The clause that needs them stays out. Where that would lose more than the template's usual text, the place stays as a
 * gap, and the doctor is asked.
 */
import { WORD_END, WORD_START } from '../../base/wordEdges.ts';
import { resemblesFinding } from '../placing/normal.ts';
import { type Choice, exactText, isChoice, isPassage, isSlot, type Piece, tidyText, withoutExample } from './markup.ts';
import { isFilled, type Slot } from './slot.ts';

export interface Settled {
  /** A gap stays that the doctor has to see first. */
  asks: boolean;
  /** What stays out, from the first to the last. A field takes one place, as in the document. */
  cuts: readonly Range[];
}

const isOpenSlot = (piece: Piece): piece is Slot => isSlot(piece) && !piece.vals.length;
const isHalfFilled = (piece: Piece) => isSlot(piece) && piece.vals.length > 0 && !isFilled(piece);
const isOpenChoice = (piece: Piece): piece is Choice => isChoice(piece) && piece.chosen < 0;
const isOpen = (piece: Piece) => isOpenSlot(piece) || isOpenChoice(piece);

/** In the text that is cut, one letter stands for each field, as in the document. */
const SLOT = '\ue000';
const CHOICE = '\ue001';
const DONE = '\ue002';
/** «Контуры ____»: a word is to be written there. */
const LINE = '\ue003';
const LINES = /_{2,}/g;

export const FIELDS = SLOT + CHOICE + DONE + LINE;

function letterOf(piece: Piece): string {
  if (typeof piece === 'string') return piece.replace(LINES, (line) => LINE.repeat(line.length));
  return isPassage(piece) ? piece.text : isOpenSlot(piece) ? SLOT : isOpenChoice(piece) ? CHOICE : DONE;
}
export const lettersOf = (pieces: readonly Piece[]): string => pieces.map(letterOf).join('');

export type Range = [from: number, to: number];

export const rangesOf = (text: string, pattern: RegExp): Range[] =>
  Array.from(text.matchAll(pattern), ({ index, 0: { length } }) => [index, index + length]);

/** What is left keeps its place. */
export const blankedOut = (text: string, cuts: readonly Range[]): string =>
  cuts.reduce((left, [from, to]) => left.slice(0, from) + ' '.repeat(to - from) + left.slice(to), text);

const FIELD = new RegExp(`[${SLOT}${CHOICE}${LINE}]`);
const BEHIND_FIELDS = new RegExp(`[^${SLOT}${CHOICE}${LINE}]*$`);

const SIZE_WORD = new RegExp(
  `${WORD_START}(?:размер|длин|ширин|толщин|диаметр|высот|глубин|объ[её]м|протяж[её]нност|калибр|площад|промежут|расстояни)`,
  'i',
);
/** «Толщина эндометрия 7 мм»: the size itself is what the clause speaks of. */
const SIZE_AS_SUBJECT = new RegExp(
  `^(?:размеры?|длина|ширина|толщина|диаметр|высота|глубина|объ[её]м|протяж[её]нность|калибр|площадь|расстояние)${WORD_END}`,
  'i',
);
const PREDICATE =
  /(?:^| )не [а-яё]+|[а-яё]{2}(?:[аеиую]т|ят)(?:ся)?(?![а-яё])|(?<!кол)(?<=[а-яё]{3})(?:[её]н|ен[аоы]|ан[аоы])(?![а-яё])/i;
/** «Без дефектов», «не расширен», «однородная»: it goes on about what was named before. */
const GOES_ON =
  /^(?:(?:без|со?|не|обычн[а-яё]+) |[а-яё]+(?:ый|ий|ая|яя|ое|ее|ые|ие|[её]н|ен[аоы]|ан[аоы]|чн[аоы]|дн[аоы])(?= (?:и|без|со?) |[,;.]|$))/i;
const LEADING = /(?:[\s,;:—–-]|(?:^| )(?:до|около|от|в|на|по|примерно|порядка|справа|слева))+$/i;
const UNIT_BEHIND = /^ ?(?:мм|см[³3]?|мл|г|°|%)(?![а-яё])/;

interface Clause {
  range: Range;
  /** Behind its comma. */
  words: string;
  /** It needs a number or a choice that is not there. */
  open: boolean;
  /** What it says before that: «Общий жёлчный проток». */
  head: string;
  /** `head` is a statement by itself: «Определяется киста». */
  whole: boolean;
  /** To the end of the last open field and its unit. */
  fieldsEnd: number;
}

/** Commas part clauses; those inside a number don't. */
function clausesOf(text: string): Clause[] {
  const ends = [...text.matchAll(/[,;](?=\s)/g)].map(({ index }) => index);
  return [...ends, text.length].map((end, i) => {
    const from = i ? ends[i - 1]! : 0;
    const clause = text.slice(from, end);
    const field = clause.search(FIELD);
    const last = clause.search(BEHIND_FIELDS);
    const size = clause.search(SIZE_WORD);
    const head = clause.slice(0, size >= 0 && size < field ? size : Math.max(0, field)).replace(LEADING, '');
    return {
      range: [from, end],
      words: clause.replace(/^[,;]?\s+/, ''),
      open: field >= 0,
      head,
      whole: PREDICATE.test(head) && !clause.includes(CHOICE) && !clause.includes(LINE),
      fieldsEnd: from + last + (UNIT_BEHIND.exec(clause.slice(last))?.[0].length ?? 0),
    };
  });
}

/** What has to go with the open fields of a sentence; null when no cut leaves it sound. */
function clauseCuts(text: string): Range[] | null {
  const cuts: Range[] = [];
  /** The first of the clauses that have just gone, while what follows may go on about them. */
  let gone: Clause | null = null;
  let subjects = 0;
  for (const clause of clausesOf(text)) {
    const { range, words, open, head, whole, fieldsEnd } = clause;
    const from = range[0];
    if (open) {
      // «Справа 5 мм, слева …»: a measured number stays with its words.
      if (words.includes(DONE)) return null;
      cuts.push(whole ? [from + head.length, fieldsEnd] : range);
      if (whole) gone = null;
      else {
        if (!gone) subjects = 0;
        gone ??= clause;
        if (head.replace(/^[,;]?\s*/, '') || SIZE_AS_SUBJECT.test(words)) subjects++;
      }
      continue;
    }
    if (gone && words.includes(DONE) && !SIZE_WORD.test(words)) return null;
    if (gone && subjects && GOES_ON.test(words)) {
      // «Общий жёлчный проток …, без дефектов»: the cut clause gives back what it began with, and the comma goes.
      const isClear = subjects === 1 && !SIZE_AS_SUBJECT.test(gone.words) && gone.head.trim() !== '';
      if (isClear) {
        const first = cuts.findIndex(([start]) => start === gone!.range[0]);
        cuts[first] = [gone.range[0] + gone.head.length, cuts[first]![1]];
        cuts.push([from, from + 1]);
        gone = null;
      } else cuts.push(range);
    } else gone = null;
  }
  return cuts;
}

/** In their order, each place in one of them only. */
export function apart(cuts: readonly Range[]): Range[] {
  const joined: Range[] = [];
  for (const [from, to] of cuts.toSorted(([one], [other]) => one - other)) {
    const last = joined.at(-1);
    if (last && from <= last[1]) last[1] = Math.max(last[1], to);
    else joined.push([from, to]);
  }
  return joined;
}

const SIDES = /^(?:прав|лев)[а-яё]+$/i;
/** «МР-картина ⟨транссфинктерного|экстрасфинктерного⟩ параректального свища» */
const OF_PICTURE = /(?<![а-яё])картина\s+$/i;
const GENITIVE_ADJECTIVE = /^[а-яё]+(?:ого|его|ой|ей|ых|их)$/i;

/** «МРТ коленного сустава», «выполнена в трёх плоскостях»: without the choice it says less, and nothing wrong. */
function optionalChoice({ options }: Choice, text: string, at: number): Range[] {
  const before = text.slice(0, at);
  const isKind = OF_PICTURE.test(before) && options.every((option) => GENITIVE_ADJECTIVE.test(option));
  if (isKind || options.every((option) => SIDES.test(option))) return [[before.trimEnd().length, at + 1]];
  if (!PREDICATE.test(before)) return [];
  if (options.every((option) => /^(?:без|со?|в) /i.test(option)))
    return [[before.replace(/[,\s]+$/, '').length, at + 1]];
  const preposition = /^\s*(?:[.,;]|$)/.test(text.slice(at + 1)) ? / (?:в|с|по)\s+$/.exec(before) : null;
  return preposition ? [[preposition.index, at + 1]] : [];
}

/** «… (Fazekas 1)» */
const brackets = (text: string): Range[] =>
  rangesOf(text, /\s*\([^()]*\)/g).filter(([from, to]) => {
    const inside = text.slice(from, to);
    return FIELD.test(inside) && !inside.includes(DONE);
  });

export function partsOf(sentence: readonly Piece[], from: number, to = Number.POSITIVE_INFINITY): Piece[] {
  let end = 0;
  return sentence.flatMap((piece): Piece[] => {
    const start = end;
    end += letterOf(piece).length;
    if (end <= from || start >= to) return [];
    return [typeof piece === 'string' ? piece.slice(Math.max(0, from - start), to - start) : piece];
  });
}

interface Sentence {
  pieces: readonly Piece[];
  cuts: readonly Range[];
}

const leavingPieces = ({ pieces, cuts }: Sentence) =>
  [0, ...cuts.map(([, to]) => to)].flatMap((from, i) => partsOf(pieces, from, cuts[i]?.[0]));

/** What leaves of a sentence without its number, or without a choice. */
export const openFields = (sentence: Sentence): Piece[] =>
  leavingPieces(sentence).filter((piece) => isOpen(piece) || isHalfFilled(piece));

/** What leaves, with gaps for open numbers. Where its beginning was cut it has a capital again, and is nothing without a word. */
export function leavingText(sentence: Sentence): string {
  const text = exactText(leavingPieces(sentence).map(withoutExample));
  if (!sentence.cuts.length) return text;
  if (!/[\p{L}\d]/u.test(text)) return '';
  return text
    .replace(/ +(?=[.,;])/g, '')
    .replace(/[,;]+(?=[.;])/g, '')
    .replace(/ {2,}/g, ' ')
    .replace(/^[\s,;.—]+/, '')
    .replace(/^[а-яё]/, (letter) => (sentence.cuts[0]![0] ? letter : letter.toUpperCase()));
}

/** `stock` is the template's own text, which may be left out unasked. */
export function settle(sentence: readonly Piece[], stock: string): Settled {
  const text = lettersOf(sentence);
  if (!FIELD.test(text) && !sentence.some(isHalfFilled)) return { asks: false, cuts: [] };

  const body = text.replace(/[.!?:]*\s*$/, '');
  const places = [...text.matchAll(new RegExp(CHOICE, 'g'))];
  const optional = sentence.filter(isOpenChoice).flatMap((one, i) => optionalChoice(one, text, places[i]!.index));
  const small = [...optional, ...brackets(text)];
  const rest = blankedOut(body, small);
  const found = FIELD.test(rest) ? clauseCuts(rest) : [];
  const cuts = [...small, ...(found ?? [])];

  const isStock = (cut: Range) => {
    const words = tidyText(exactText(partsOf(sentence, ...cut), 'notation')).replace(/^[,;]\s*/, '');
    return tidyText(stock).includes(words);
  };
  const asks = !found || sentence.some(isHalfFilled) || !cuts.every(isStock) || losesFinding(sentence, found);
  return { asks, cuts: asks ? [] : apart(cuts) };
}

/** «Определяется ⟨медианная|парамедианная⟩ протрузия»: the doctor chose a template that says there is one. */
function losesFinding(sentence: readonly Piece[], cuts: Range[]): boolean {
  if (!sentence.some(isOpenChoice)) return false;
  return cuts.some((cut) => {
    const lost = partsOf(sentence, ...cut);
    const readings = [0, -1].map((option) =>
      exactText(lost.map((piece) => (isOpenChoice(piece) ? piece.options.at(option)! : piece))),
    );
    return readings.every(resemblesFinding);
  });
}
