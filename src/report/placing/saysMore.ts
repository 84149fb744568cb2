// no-i18n-file: spoken Russian
/** Whether «нет» and «то есть» correct what was said, or say something more. */
import { areOpposed } from '../language/opposites.ts';
import { isSaidAbsent, isStructure } from './learned.ts';
import { isName, isSame, type Word } from './saidWords.ts';
import { isOblique, isPreposition } from './wordForms.ts';

/** «Нет» behind a breath or a comma, and not before one. */
const AFTER_BREAK = /^[^а-яё]*[\n,][^а-яё]*нет(?!.*\n)/i;
/** «Отёк мозга медиального мыщелка · нет, латерального»: another answer to the same question. */
function answersAnew(turn: string, remark: readonly Word[], { kind, text }: Word): boolean {
  const isOther = (word: Word) =>
    /side|ordinal/.test(kind) ? word.kind === kind && word.text !== text : areOpposed(word.text, text);
  return AFTER_BREAK.test(turn) && !isSaidAbsent(remark[0]!.text) && remark.some(isOther);
}

const COMPARED = /^(?:бол(?:ее|ьше)|менее|меньше|крупнее|мельче|свыше|толще|шире)$/;
/** «До 9 мм, нет, до 12 мм» and «в правой, нет, в левой доле»: what was said last is said again. */
function isSaidAgain(remark: readonly Word[], said: readonly Word[]): boolean {
  const [next, behind] = isPreposition(said[0]!.text) ? said.slice(1) : said;
  const last = remark.findLast(({ kind }) => kind === next?.kind);
  // «Узлов до 10 мм нет, до 5 мм единичные»
  if (!next || !last || isSaidAbsent(remark[0]!.text) || COMPARED.test(last.before?.text ?? '')) return false;
  const before = last.before?.text ?? '';
  // «Перелом тела L2, нет, L1»
  if (next.kind === 'level') return !last.after && !remark.some(({ text }) => isSaidAbsent(text));
  // «Очагов в 5 сегменте нет, в 6 сегменте очаг»
  if (/number|ordinal/.test(next.kind) && last.after)
    return before !== 'в' && !last.after.after && (!behind || isSame(behind, last.after));
  return next.kind === 'number' || (/side|ordinal/.test(next.kind) && !last.after && isPreposition(before));
}

/** «Жидкости слева нет» and «нет признаков» deny, and «аденомиоз, то есть эндометриоз» explains. */
export function saysMore(turn: string, remark: readonly Word[], said: readonly Word[]): boolean {
  const [next, behind] = said as [Word, Word?];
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
  const mayDeny =
    /^(?:[^а-яё]|ну|так)*нет(?![а-яё])/i.test(turn) && !isSaidAgain(remark, said) && !answersAnew(turn, remark, next);
  // «Движения перегородки нет · правый желудочек 148 мл»
  const isOver =
    /нет[^а-яё\n]*\n/i.test(turn) &&
    /^[а-я]{3,}(?:[аяыи]|[ое]в|ей)$/.test(remark.at(-1)!.text) &&
    remark.at(-1)!.kind === 'other' &&
    (/(?:[ыи]й|[ая]я|[ое]е|[ыи]е)$/.test(next.text) ||
      // «Нестабильности нет · 3 и 4 желудочки»
      (next.kind === 'number' && behind !== undefined && !remark.some((word) => isSame(behind, word))));
  // «Справа уретероцеле нет · слева уретероцеле 12 мм»
  const isFoundNext = /нет[^а-яё\n]*\n/i.test(turn) && said.some(({ kind }) => kind === 'finding');
  // «Эрозия плато · нет эрозии»
  const isSameAbsent = remark.some((word) => isName(word) && isSame(next, word) && next.text !== word.text);
  return mayDeny && (isGenitive || isNew || isOver || isSameAbsent || isFoundNext || [...remark, next].some(isAbsent));
}
