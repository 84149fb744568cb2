/** Orders to change the report that were heard and not carried out. The doctor is asked about them before it leaves. */
import type { OpenOrder } from '../../base/records/report.ts';
import { PLAIN_FIX, takesBack } from '../language/corrections.ts';
import { sentencesOf } from '../language/forms.ts';
import { asWritten } from '../language/spelling.ts';
import { likeness, type Word, wordsIn } from '../placing/changedWords.ts';
import { isFinding, isNoun, isStructure } from '../placing/learned.ts';
import { namesOrgan } from '../placing/organNames.ts';
import learned from './learned-changes.json';
import { textOf } from './markup.ts';
import type { OpenReport } from './openReport.ts';
import { isOrdering, ordersIn } from './orders.ts';

const cues = new Set(learned.cues);

/** The others wait, talk to somebody, or turn to a section. */
const CHANGES = /^(?:put|undo|clear|drop|edit|count|size)$/;

const isValue = ({ kind }: Word): boolean => /number|level|side|ordinal/.test(kind);
const isAmong = (words: readonly Word[], word: Word): boolean =>
  words.some((one) => /same|form/.test(likeness(one, word)));

/** «14», «15 мм» and «слева», but not «5 минут» */
const tellsValue = (words: readonly Word[]): boolean =>
  words.some(
    ({ kind }, i) =>
      /level|side|ordinal/.test(kind) ||
      (kind === 'number' &&
        (!words[i + 1] || /unit|not|prep/.test(words[i + 1]!.kind) || isOrdering(words[i + 1]!.text))),
  );

/** «Вернее в средней» says nothing by itself. */
export const correctsPlace = (said: string): boolean =>
  PLAIN_FIX.test(said) &&
  takesBack(said) &&
  wordsIn(said).some(({ kind }) => /adj|side/.test(kind)) &&
  !wordsIn(said).some(({ bare, kind }) => /number|pred|not/.test(kind) || isFinding(bare));

/** Also «нет, вру, 14», «да, справа 75, перепиши» and, behind `told`, «ой, кнаружи, конечно», which are taken for talk. */
export function asksForChange(said: string, told = ''): boolean {
  // «Вставь мой текст про лёгкие» asks for one that nobody has stored.
  if (correctsPlace(said) || ordersIn(said).some(({ asks }) => asks === 'auto')) return true;
  const [words, last] = [said, told.slice(told.lastIndexOf('\n') + 1)].map(wordsIn) as [Word[], Word[]];
  // «Замени батарейку в мышке»
  const things = words.filter(({ text, kind }) => kind === 'word' && !cues.has(text) && !isOrdering(text));
  const isOfReport = ({ bare }: Word) => [isFinding, isNoun, isStructure, namesOrgan].some((is) => is(bare));
  const isKnown = (word: Word) =>
    !/prep|not/.test(word.kind) && (isValue(word) || isOfReport(word) || isAmong(wordsIn(told), word));
  const isElsewhere = things.length > 0 && !words.some(isKnown);
  if (!isElsewhere && ordersIn(said).some(({ asks }) => CHANGES.test(asks))) return true;
  const isCorrection = PLAIN_FIX.test(said) || /(?:^| )не \S+ а /i.test(said);
  const isOrder = words.some(({ text }) => cues.has(text) && isOrdering(text));
  // «Аппендикс не вижу, так и напиши»
  const isToldOf = (word: Word) =>
    word.bare.length > 3 && [isFinding, isStructure, namesOrgan].some((is) => is(word.bare));
  if (/(?:^| )(?:[внз]а?)?пиши(?:те)?(?= |$)/i.test(said) && words.some(isToldOf)) return true;
  const isOpposed = (word: Word) => last.some((one) => likeness(word, one) === 'opposed');
  return (tellsValue(words) && (isCorrection || isOrder)) || (isCorrection && words.some(isOpposed));
}

const REPLACES = /(?:^| )(?:вместо|наоборот|пере(?:путал|пиши|делай)|исправ|замен|помен|поправ)/i;

const DENIES = /(?<![а-яё])а не (?:(?:во?|на|у|до|со?) )?([а-яё\da-z-]+)/i;

/** Whether it wants other words in the place of those `told` earlier, also by «отёк в пяточной, а не в таранной». */
export function asksToReplace(said: string, told: string): boolean {
  const denied = wordsIn(asWritten(DENIES.exec(said)?.[1] ?? ''));
  return (
    denied.some((word) => isAmong(wordsIn(told), word)) ||
    ordersIn(said).some((order) => /talk|edit|put/.test(order.asks) && REPLACES.test(order.said))
  );
}

/**
 * «Гематома 11» for «у гематомы исправь на 13»: what it names in a phrase that was told, and the values of the kind that it
 * changes. «Смени сторону» has none. Undefined for «замени 11 на 13» where that says 13 already.
 */
export function orderLeftOpen(said: string, told: string): OpenOrder | undefined {
  const order = wordsIn(asWritten(said));
  const kinds = order.filter(isValue).map(({ kind }) => kind);
  const isNamed = (word: Word) => !/prep|unit|not/.test(word.kind) && isAmong(order, word);
  const phrases = told.split('\n').map(wordsIn);
  const named = phrases.map((words) => words.filter(isNamed).length);
  const phrase = phrases[named.lastIndexOf(Math.max(...named))]!;
  const numbersIn = (words: readonly Word[]) => words.filter(({ kind }) => kind === 'number');
  const isOld = (word: Word) => /^(?:не|вместо)$/.test(order[order.indexOf(word) - 1]?.text ?? '');
  const wanted = numbersIn(order).findLast((word) => !isOld(word));
  const isDone = numbersIn(order).length > 1 && numbersIn(phrase).every(({ text }) => text === wanted?.text);
  if (isDone && numbersIn(phrase).length) return undefined;
  const isMeant = (word: Word) => isNamed(word) || (kinds.length ? kinds.includes(word.kind) : word.kind === 'side');
  return {
    said,
    about: phrase
      .filter(isMeant)
      .map(({ text }) => text)
      .join(' '),
  };
}

/** Those that still hold for what the report says. One phrase may have become two sentences. */
export function openOrdersIn({ openOrders, sections }: Pick<OpenReport, 'openOrders' | 'sections'>): OpenOrder[] {
  if (!openOrders.length) return [];
  const told = sections.flatMap(({ t, said }) =>
    sentencesOf(textOf(said)).map((one, i, all) => wordsIn([t, one, all[i + 1]].join(' '))),
  );
  return openOrders.filter(({ about }) => told.some((words) => wordsIn(about).every((word) => isAmong(words, word))));
}
