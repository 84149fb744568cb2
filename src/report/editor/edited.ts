// no-i18n-file: spoken Russian
/** Carries out «замени 13 на 15» and «исправь размер левой почки на 12 см» where that was said last. */
import { low, WORD_START } from '../../base/wordEdges.ts';
import { isFormOf } from '../language/nearWords.ts';
import { numbersOf } from '../language/numbers.ts';
import { asWritten } from '../language/spelling.ts';
import { UNIT } from '../language/units.ts';
import { withCorrectionsApplied } from '../placing/appliedCorrections.ts';
import { isFinding } from '../placing/learned.ts';
import { nominative } from './nominative.ts';
import { usualness } from './orders.ts';
import { stretchOf } from './phrases.ts';

interface Place {
  start: number;
  end: number;
}

interface Word extends Place {
  text: string;
}

const wordsIn = (text: string): Word[] =>
  Array.from(text.matchAll(/[а-яё]+|[a-z]*\d[\d.,]*(?<=\d)|[a-z]+/gi), ({ 0: word, index }) => ({
    text: low(word),
    start: index,
    end: index + word.length,
  }));

const SIDE = /^[св]?(прав|лев)[а-я]+$/;
const sideOf = (word: string) => SIDE.exec(word)?.[1];

/** «Смещение» and «смещён», «левую» and «слева» */
const isSame = (one: string, other: string): boolean =>
  one === other ||
  (sideOf(one) !== undefined && sideOf(one) === sideOf(other)) ||
  (/[а-я]{3}/.test(one) && (isFormOf(one, other) || isFormOf(one.replace(/ни[ея]$/, 'н'), other)));

/** Nobody writes «поменяй» or «пожалуйста» in a report. */
const isOrdering = (word: string): boolean =>
  word === 'пожалуйста' || (/(?:[иь]|[аяе]й)(?:те)?$/.test(word) && usualness(word) === 0);

/** The last place where just these words were said, in whatever form. Of «грыжу 5 на 4» only the number changes. */
function placeOf(words: readonly Word[], told: readonly Word[]): Place | undefined {
  const from = told.findLastIndex((_, at) => words.every(({ text }, i) => isSame(text, told[at + i]?.text ?? '')));
  const first = words.findIndex(({ text }) => /^\d/.test(text));
  return words.length && from >= 0
    ? { start: told[from + Math.max(0, first)]!.start, end: told[from + words.length - 1]!.end }
    : undefined;
}

const NUMBER = '\\d+(?:[.,]\\d+)?';
const VALUE = `${NUMBER}(?: на ${NUMBER})*(?:\\s?${UNIT})?`;
const VALUES = new RegExp(WORD_START + VALUE, 'gi');
const ONLY_VALUE = new RegExp(`^${VALUE}$`, 'i');
const UNIT_BEHIND = new RegExp(`\\s?${UNIT}$`, 'i');
const GOES_ON = new RegExp(`^(?: на \\d|\\s?${UNIT})`, 'i');

/** Of the numbers of a size; «последний» and any other word count from the end. */
const ORDINALS = [/^перв/, /^втор/, /^трет/];
const COUNTED = /^(?:перв|втор|трет|последн)/;

/** «46» in place of a number of «44 на 36 мм» */
function numberMeant(value: string, by: string, ordinal: string | undefined): Place {
  const numbers = Array.from(value.matchAll(new RegExp(NUMBER, 'g')), ({ 0: number, index }) => ({
    start: index,
    end: index + number.length,
    far: Math.abs(numbersOf(number)[0]! - numbersOf(by)[0]!),
  }));
  if (ordinal) return numbers.at(ORDINALS.findIndex((one) => one.test(ordinal))) ?? numbers.at(-1)!;
  return numbers.reduce((best, one) => (one.far < best.far ? one : best));
}

/** The value of what is named: its words stand before the value, and no other finding between them. */
function valueNamed(named: readonly Word[], told: string, by: string): Place | undefined {
  const names = named.filter(({ text }) => !COUNTED.test(text) && !/^размер/.test(text));
  const isAmong = (words: readonly Word[]) => (name: Word) => words.some(({ text }) => isSame(name.text, text));
  let from = 0;
  const values = Array.from(told.matchAll(VALUES), ({ 0: value, index }) => {
    const line = told.lastIndexOf('\n', index) + 1;
    const [far, near] = [told.slice(line, Math.max(from, line)), told.slice(Math.max(from, line), index)].map(wordsIn);
    from = index + value.length;
    const others = near!.filter((word) => isFinding(word.text) && !isAmong(names)(word));
    const fits = names.filter(isAmong(near!)).length + names.filter(isAmong(far!)).length / 2 - others.length;
    return { value, index, fits: names.length ? fits : 1 };
  });
  const most = Math.max(...values.map(({ fits }) => fits));
  const best = values.findLast(({ fits }) => fits === most && fits > 0);
  if (!best) return undefined;
  const { value, index } = best;
  const [unit, other] = [value, by].map((text) => UNIT_BEHIND.exec(text)?.[0].trim());
  if (numbersOf(value).length <= numbersOf(by).length)
    return { start: index, end: index + (other ? value : value.replace(UNIT_BEHIND, '')).length };
  if (other && other !== unit) return undefined;
  const { start, end } = numberMeant(value, by, named.find(({ text }) => COUNTED.test(text))?.text);
  return { start: index + start, end: index + end };
}

/** In the form of the old words: «слева на справа» also changes «в левой». `behind`: what follows these. */
function inPlaceOf(old: string, by: string, behind: string): string {
  const [side, other] = [old, by].map((words) => sideOf(low(words.split(' ')[0]!)));
  if (side && other) return old.replace(new RegExp(side, 'i'), other);
  // «13 на 15 мм» where «13 на 11 мм» was said
  if (/\d/.test(by)) return GOES_ON.test(behind) ? by.replace(UNIT_BEHIND, '') : by;
  return nominative(old) === old ? nominative(by) : by;
}

const withNew = (text: string, { start, end }: Place, by: string): string =>
  text.slice(0, start) + inPlaceOf(text.slice(start, end), by, text.slice(end)) + text.slice(end);

/** «Исправь узел на 7 мм», «левый размер 46 поправь» */
const TO_NEW = /^(.*?)(?:^| )на (.+)$/;
const NOT_OLD = /^(?:.* )?не (.+?),? а (.+)$/;
const TO_VALUE = new RegExp(`^([^\\d]*?) ?(${NUMBER}(?:\\s?${UNIT})?)$`, 'i');
const OF_WORD = /(?<![а-яё])слов[оа] ([а-яё].*)$/i;
const LAST_WORD = /последнее слово/i;

/** Undefined where it isn't plain what is meant. */
export function edited(told: string, order: string): string | undefined {
  // «Поправь, пожалуйста, 13 на 15»
  const said = stretchOf(asWritten(order), (word) => !isOrdering(word));
  const [, what = '', by = ''] = NOT_OLD.exec(said) ?? TO_NEW.exec(said) ?? TO_VALUE.exec(said) ?? [];
  const toldWords = wordsIn(told);
  const isLast = LAST_WORD.test(said);
  const out = by ? undefined : isLast ? toldWords.at(-1) : placeOf(wordsIn(OF_WORD.exec(said)?.[1] ?? ''), toldWords);
  if (out) return told.slice(0, out.start).trimEnd() + told.slice(out.end);
  const isTold = ({ text }: Word) => COUNTED.test(text) || toldWords.some((word) => isSame(text, word.text));
  // «Замени 4 на 5» and «замени камень на полип» change nothing where there is neither.
  if (wordsIn(what).some((word) => (/^\d/.test(word.text) || isFinding(word.text)) && !isTold(word))) return undefined;
  const named = wordsIn(what).filter(isTold);
  const literal = placeOf(named, toldWords);
  if (by && literal && /\d/.test(what) === /\d/.test(by)) return withNew(told, literal, by);
  const value = ONLY_VALUE.test(by) && valueNamed(named, told, by);
  if (value) return withNew(told, value, by);
  const anew = `нет, ${by || said}`;
  const { text, fixed } = withCorrectionsApplied(`${told}\n${anew}`);
  return fixed.length && !text.endsWith(anew) ? text : undefined;
}
