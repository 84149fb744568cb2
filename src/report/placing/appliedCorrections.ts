// no-i18n-file: spoken Russian
/**
 * «Киста 14 мм, простите, 17 мм»: new words take the place of those of their kind, in the last remark or in the one that they
 * name. Where that can't be told for sure, all stays as it was said, so that the doctor is asked.
 */
import type { Correction } from '../../base/records/drafts.ts';
import { WORD_START } from '../../base/wordEdges.ts';
import { NUMBERED } from '../language/belonging.ts';
import { TURNS_BACK } from '../language/corrections.ts';
import { dPlain } from '../language/forms.ts';
import { dNum, numbersOf } from '../language/numbers.ts';
import { areOpposed } from '../language/opposites.ts';
import { withHyphens } from '../language/spelling.ts';
import { UNIT } from '../language/units.ts';
import { isSaidAbsent, isStructure } from './learned.ts';
import { piecesOf } from './remarks.ts';
import { repairOf, type Word, wordsByRemark } from './repair.ts';
import { isOblique } from './wordForms.ts';

const TURN = new RegExp(`[\\s,.–—-]*${WORD_START}${TURNS_BACK}(?=[а-яё\\da-z])`, 'gi');
/** A breath drawn behind a preposition or before a unit ends nothing. */
const BROKEN_OFF = /(?<=\s(?:[вскиау]|[вс]о|на|по|до|от|из|за|не|без))\n|\n(?=[мс]м(?![а-яё]))/gi;
const VALUE = '\\d[\\d.,]*(?: (?:на|и) \\d[\\d.,]*)*';
/** «Растянут до 14, нет, до 17 мм»: no unit was said yet, so that this value is meant. */
const BROKEN_VALUE = new RegExp(`(?<![а-яё])([а-яё]+ )(${VALUE})$`, 'i');
/** So many characters before and after a correction may belong to it. */
const NEAR = 400;

/** Commas that were typed part what is said in one remark. */
const clausesOf = (text: string): string[] =>
  piecesOf(text).flatMap((remark) => remark.split(/,(?!\d)/).filter((clause) => clause.trim()));

/** «Жидкости слева нет» and «нет признаков» deny, and «аденомиоз, то есть эндометриоз» explains. */
function saysMore(turn: string, remark: readonly Word[], next: Word): boolean {
  if (/то есть/i.test(turn)) return next.kind === 'finding';
  const isAbsent = ({ text, isDenied }: Word) => !isDenied && isSaidAbsent(text);
  // «Опухолевой ткани нет»
  const isGenitive = isOblique(remark[0]!.text);
  // «Корешков внутри нет, корешки утолщены»
  const isNew =
    next.kind.startsWith('other') &&
    isStructure(next.text) &&
    !remark.some(({ text }) => text === next.text || areOpposed(text, next.text));
  return /^[^а-яё]*нет(?![а-яё])/i.test(turn) && (isGenitive || isNew || [...remark, next].some(isAbsent));
}

function corrected(told: string, { 0: turn, groups }: RegExpExecArray, after: string) {
  const [, word, value = ''] = BROKEN_VALUE.exec(told) ?? [];
  const [, next] = new RegExp(`^(?:${word})?(${VALUE}(?:\\s?${UNIT})?)`, 'i').exec(after) ?? [];
  const until = told.slice(0, told.length - value.length);
  // «Пирадс 4» has no unit.
  if (value && next && !NUMBERED.test(until) && numbersOf(value).length === numbersOf(next).length)
    return { text: until + after.slice(after.indexOf(next)), correction: { was: value, now: next } };
  // «Не 12, а 15 мм» names what changes.
  const named = groups!.named && dNum(groups!.named).split(' ');
  const isNamed = ({ text }: Word) => !named || named.includes(text);
  const all = wordsByRemark(told, clausesOf);
  const last = all.at(-1) ?? [];
  const remarks = all.filter((remark) => remark.some(isNamed));
  const [said] = wordsByRemark(after, (text) => clausesOf(text).flatMap((remark) => remark.split('\n')));
  if (!remarks.length || !said || saysMore(turn, remarks.at(-1)!, said[0]!)) return undefined;
  // «Не разрыв, растяжение»
  if (said[0]!.isDenied && said[0]!.kind === 'finding' && said[1]?.kind === 'finding') said.shift();

  const pairs = repairOf(remarks, said);
  if (!pairs[0] || !isNamed(pairs[0].was)) return undefined;
  // «Контур слегка просел на 2 мм · контур просел не на 2, а на 3 мм»
  const meant = all.find((remark) => remark.at(-1)!.end > pairs[0]!.was.start)!;
  const again = last.filter(({ start }) => start > told.lastIndexOf('\n'));
  const isSaidAgain = meant !== last && again.every(({ text }) => meant.some((word) => word.text === text));
  const text = pairs.reduceRight(
    (all, { was, now }) => all.slice(0, was.start) + after.slice(now.start, now.end) + all.slice(was.end),
    told,
  );
  const [start, end] = [pairs[0].was.start, pairs.at(-1)!.was.end];
  const kept = isSaidAgain ? text.slice(0, again[0]!.start - 1 - told.length) : text;
  return {
    text: kept + after.slice(pairs.at(-1)!.now.end),
    correction: { was: told.slice(start, end), now: text.slice(start, end + text.length - told.length) },
  };
}

/** Those that no later one undid. */
export function standing(fixed: readonly Correction[], text: string): Correction[] {
  const holds = (where: string, words: string) => ` ${dPlain(where)} `.includes(` ${dPlain(words)} `);
  return fixed.filter(({ now }, i) => holds(text, now) || !fixed.slice(i + 1).some((later) => holds(later.was, now)));
}

/** The text with the corrections that are plain, and what they changed. */
export function withCorrectionsApplied(said: string): { text: string; fixed: Correction[] } {
  const fixed: Correction[] = [];
  let text = withHyphens(said).replace(BROKEN_OFF, ' ');
  TURN.lastIndex = 0;
  for (let turn = TURN.exec(text); turn; turn = TURN.exec(text)) {
    const from = text.lastIndexOf(' ', turn.index - NEAR) + 1;
    const end = turn.index + turn[0].length;
    const found = corrected(text.slice(from, turn.index), turn, text.slice(end, end + NEAR));
    // «Камней нет, ой, справа»: the next word may turn back, too.
    TURN.lastIndex = found ? from : turn.index + /^[^а-яё]*[а-яё]+/i.exec(turn[0])![0].length;
    if (!found) continue;
    text = text.slice(0, from) + found.text + text.slice(end + NEAR);
    fixed.push(found.correction);
  }
  return fixed.length ? { text, fixed: standing(fixed, text) } : { text: said, fixed };
}
