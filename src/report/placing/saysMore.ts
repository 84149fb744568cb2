// no-i18n-file: spoken Russian
/** Whether «нет» and «то есть» correct what was said, or say something more. */
import { areOpposed } from '../language/opposites.ts';
import { isSaidAbsent } from './learned.ts';
import { isName, isSame, type Word } from './saidWords.ts';
import { isOblique, isPreposition } from './wordForms.ts';

/** «До 9 мм, нет, до 12 мм» and «медиального мыщелка · нет, латерального»: another answer to the same question. */
function answersAnew(remark: readonly Word[], said: readonly Word[]): boolean {
  const next = said.find(({ text }) => !isPreposition(text));
  const isOther = ({ kind, text }: Word) =>
    /number|level|side|ordinal/.test(kind) ? kind === next?.kind : areOpposed(text, next?.text ?? '');
  return !isSaidAbsent(remark[0]!.text) && !isOblique(remark[0]!.text) && remark.some(isOther);
}

/** «Жидкости слева нет» and «нет признаков» deny, and «аденомиоз, то есть эндометриоз» explains. */
export function saysMore(turn: string, remark: readonly Word[], said: readonly Word[]): boolean {
  if (/то есть/i.test(turn)) return said[0]!.kind === 'finding';
  if (!/^(?:[^а-яё]|ну|так)*нет(?![а-яё])/i.test(turn)) return false;
  const isAbsent = ({ text, isDenied }: Word) => !isDenied && isSaidAbsent(text);
  // «Камней нет, справа …» and «движения нет · правый желудочек …»
  // «Эрозия плато · нет эрозии»
  if (remark.some((word) => isName(word) && isSame(said[0], word) && said[0]!.text !== word.text)) return true;
  const isAnew = answersAnew(remark, said);
  const isOver = /нет[^а-яё]*\n/i.test(turn) && (!isAnew || said.some(({ kind }) => kind === 'finding'));
  if (/^[^\n,а-яё]*нет/i.test(turn) && (isAbsent(remark.at(-1)!) || isOver)) return true;
  return (isOblique(remark[0]!.text) || [...remark, said[0]!].some(isAbsent)) && !isAnew;
}
