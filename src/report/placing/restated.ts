// no-i18n-file: spoken Russian
/** What is said anew in other words: there is no new word for each old one. */
import { isNoun, isSaidAbsent } from './learned.ts';
import type { Repair } from './repair.ts';
import { isAttribute, isName, isSame, type Word } from './saidWords.ts';
import { isAdjective, isPreposition } from './wordForms.ts';

/** What is said of something else begins with it. */
const isSubject = ({ kind, text }: Word): boolean => kind === 'other' && (isNoun(text) || isAdjective(text));

/** What was said of something gives way to the opposite: «канал сужен до 9 мм, ой, не сужен». */
function reversed(remark: readonly Word[], said: readonly Word[]): readonly Word[] {
  const isOfOne = (a: Word, b: Word) => a.text.slice(0, 5) === b.text.slice(0, 5);
  const again = remark.filter((was) => isName(was) && said.some((now) => isOfOne(now, was)));
  const isOpposite = again.some((was) => said.some((now) => isOfOne(now, was) && now.isDenied !== was.isDenied));
  let from = remark.indexOf(again[0]!);
  // «В суставе следы жидкости, ой, жидкости в суставе нет»
  if (isPreposition(remark[from - 1]?.text ?? '') && !again[0]!.isDenied) from--;
  // «Признаков тромбоза нет, ой, в вене тромб», «данных за»
  const absent = remark.findIndex(({ text }) => isSaidAbsent(text));
  if (absent >= from - 2 && absent >= 0) from = Math.min(from, absent);
  const old = isOpposite ? remark.slice(from) : [];
  return old.some((word) => isSubject(word) && !again.includes(word) && !isSaidAbsent(word.text)) ? [] : old;
}

/** All is said anew from some word on: «камень 8 мм, нет, два камня 8 и 11 мм». */
function saidAnew(remark: readonly Word[], said: readonly Word[], isSurely: boolean): readonly Word[] {
  // «Бронха у участка нет, остальные бронхи проходимы»
  if (!isSurely && !remark.slice(-2).some(({ kind }) => kind === 'number')) return [];
  const isBefore = (word?: Word) => word !== undefined && (word.kind === 'number' || isAttribute(word));
  const at = said.findIndex((word) => !isBefore(word));
  let from = remark.findLastIndex((word) => isName(word) && isSame(said[at], word));
  if (from < 0) return [];
  for (let i = at; i > 0 && isBefore(remark[from - 1]); i--) from--;
  const old = remark.slice(from);
  const isSaid = (word: Word) =>
    said.some((now) => {
      if (word.kind === 'finding') return isSame(now, word);
      return now.kind === word.kind && (word.kind !== 'number' || isSame(now.after, word.after));
    });
  // No size, side or finding is lost of which the new words don't speak.
  const isLost = (word: Word) => !isSaid(word) && (word.kind !== 'other' || isSubject(word));
  const isNew = said.some((now) => !remark.some((word) => isSame(now, word)));
  return !isNew || old.length > said.length + 1 || old.some(isLost) ? [] : old;
}

/** All from some word on gives way to all new words. */
export function restated(remark: readonly Word[], said: readonly Word[], isSurely: boolean): Repair | undefined {
  const opposite = reversed(remark, said);
  const old = opposite.length ? opposite : saidAnew(remark, said, isSurely);
  const { end } = said.at(-1)!;
  const now = { ...said[0]!, kind: 'anew', text: '', end };
  return old.length ? { pairs: [{ was: { ...old[0]!, end: old.at(-1)!.end }, now }], end } : undefined;
}
