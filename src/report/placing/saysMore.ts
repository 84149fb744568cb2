// no-i18n-file: spoken Russian
/** Whether «нет» and «то есть» correct what was said, or say something more. */
import { areOpposed } from '../language/opposites.ts';
import { isSaidAbsent, isStructure } from './learned.ts';
import { isSame, type Word } from './saidWords.ts';
import { isOblique, isPreposition } from './wordForms.ts';

const COMPARED = /^(?:бол(?:ее|ьше)|менее|меньше|крупнее|мельче|свыше|толще|шире)$/;
/** «До 9 мм, нет, до 12 мм» and «в правой, нет, в левой доле»: what was said last is said again. */
function isSaidAgain(remark: readonly Word[], said: readonly Word[]): boolean {
  const [next, behind] = isPreposition(said[0]!.text) ? said.slice(1) : said;
  const last = remark.findLast(({ kind }) => kind === next?.kind);
  if (!next || !last || COMPARED.test(last.before?.text ?? '')) return false;
  if (next.kind === 'number') return !last.after?.after && (!behind || isSame(behind, last.after));
  return /side|ordinal/.test(next.kind) && !last.after && isPreposition(last.before?.text ?? '');
}

/** «Жидкости слева нет» and «нет признаков» deny, and «аденомиоз, то есть эндометриоз» explains. */
export function saysMore(turn: string, remark: readonly Word[], said: readonly Word[]): boolean {
  const next = said[0]!;
  if (/то есть/i.test(turn)) return next.kind === 'finding';
  // «Ниже линии Чемберлена, нет, ниже линии Макрея»
  const isCommon = ({ text }: Word) => remark.some((word) => word.text === text);
  const again = isPreposition(next.text)
    ? said.slice(
        0,
        said.findIndex((word) => !isCommon(word)),
      )
    : [];
  const isAbsent = ({ text, isDenied }: Word) =>
    !isDenied && isSaidAbsent(text) && !again.some((word) => word.text === text);
  // «Опухолевой ткани нет»
  const isGenitive = isOblique(remark[0]!.text);
  // «Корешков внутри нет, корешки утолщены»
  const isNew =
    next.kind === 'other' &&
    isStructure(next.text) &&
    !remark.some(({ text }) => text === next.text || areOpposed(text, next.text));
  const mayDeny = /^[^а-яё]*нет(?![а-яё])(?!.*(?:наоборот|пиш))/i.test(turn) && !isSaidAgain(remark, said);
  return mayDeny && (isGenitive || isNew || [...remark, next].some(isAbsent));
}
