// no-i18n-file: spoken Russian
/**
 * «Киста 14 мм, простите, 17 мм»: new words take the place of those of their kind, in the last remark or in the one that they
 * name. Where that can't be told for sure, all stays as it was said, so that the doctor is asked.
 */
import type { Correction } from '../../base/records/drafts.ts';
import { WORD_START } from '../../base/wordEdges.ts';
import { inOneGo, type Steps } from '../../base/yielding.ts';
import { NUMBERED } from '../language/belonging.ts';
import { isReversed, PLAIN_FIX, THINKING, TURNS_BACK, takesBack } from '../language/corrections.ts';
import { dPlain } from '../language/forms.ts';
import { numbersOf } from '../language/numbers.ts';
import { withHyphens } from '../language/spelling.ts';
import { UNIT } from '../language/units.ts';
import { piecesOf } from './remarks.ts';
import { repairOf, valuesAnew, written } from './repair.ts';
import { restated } from './restated.ts';
import { isSame, type Word, wordsByRemark } from './saidWords.ts';
import { saysMore } from './saysMore.ts';

/** What the speaker says to himself before the right words. */
const TALK = `(?:${THINKING}|стоп|наоборот|(?:на)?пиш(?:и|ите|ем)|конечно|лучше|пусть будет|что я говорю|сторон[уы]\\s+(?:я\\s+)?(?:пере|с)путала?)(?![а-яё])[\\s,.]*`;
const TURN = new RegExp(
  `[\\s,.–—-]*${WORD_START}(?:сторон[уы]\\s+(?=(?:я\\s+)?перепут))?${TURNS_BACK}(?:${TALK})*(?=[а-яё\\da-z]|$)`,
  'gi',
);
/** «Ой, левой, конечно» */
const LAST_TALK = /(?<=^[^\n]*),? конечно(?=\s*(?:[.\n]|$))/i;
/** A breath drawn behind a preposition or before a unit ends nothing. */
const BROKEN_OFF = /(?<=\s(?:[вскиау]|[вс]о|на|по|до|от|из|за|не|без))\n|\n(?=[мс]м(?![а-яё]))/gi;
const VALUE = '\\d[\\d.,]*(?:(?: \\d+)* и \\d+|(?: на \\d[\\d.,]*)*)';
/** «Растянут до 14, нет, до 17 мм»: no unit was said yet, so that this value is meant. */
const BROKEN_VALUE = new RegExp(`(?<![а-яё])([а-яё]+ )(${VALUE})$`, 'i');
/** «32 на 11, простите, на 14 мм» */
const BROKEN_SIZE = /(на )(\d[\d.,]*)$/i;
/** So many words behind «наоборот» may name one change. */
const MOST_REVERSED = 3;
/** So many characters before and after a correction may belong to it. */
const NEAR = 400;

/** Commas that were typed part what is said in one remark. */
const clausesOf = (text: string): string[] =>
  piecesOf(text).flatMap((remark) => remark.split(/,(?!\d)/).filter((clause) => clause.trim()));

/** «Нет» at the beginning of a breath, «хотя нет» and «нет, погоди» hardly deny. */
const NO_ANEW = /хотя|так нет|\n[^а-яё]*(?:(?:а|ну)\s+)?нет(?!.*\n)/i;
const NO_TALK = new RegExp(`нет[ ,]+(?:это\\s+)?${TALK}`, 'i');

interface Corrected {
  /** What was said before, and behind, with the correction in its place. */
  text: string;
  correction: Correction;
}

/** «11 мм, точнее 12, секвестр 15 мм»: the unit holds for both. «12 мм, ой, 2 узла» counts something else. */
const WITH_UNIT = new RegExp(`(?<=\\s)(${VALUE})(\\s?${UNIT})$`, 'i');
const WITHOUT_UNIT = new RegExp(
  `^(${VALUE})(?! ?(?:${UNIT}|[\\d%°]|на |и \\d|(?!с(?:лев|прав)а)[а-яё]+(?:[аяыи]|[ое]в|ей)(?![а-яё])))(?= )`,
  'i',
);

function withItsUnit(told: string, after: string): Corrected | undefined {
  const [whole = '', value = '', unit = ''] = WITH_UNIT.exec(told) ?? [];
  const [next = ''] = WITHOUT_UNIT.exec(after) ?? [];
  return value && numbersOf(value).length === numbersOf(next).length
    ? {
        text: `${told.slice(0, -whole.length)}${next}${unit}${after.slice(next.length)}`,
        correction: { was: value, now: next },
      }
    : undefined;
}

/** The value that was said last gives way. */
function withValue(told: string, turn: string, after: string): Corrected | undefined {
  // Of a size that was over any number may be meant.
  const isLastOfSize =
    /^(?:на )?\d[\d.,]*(?! на)(?![\d.,])/.test(after) && (after.startsWith('на ') || !turn.includes('\n'));
  const [, word, value = ''] = (isLastOfSize && BROKEN_SIZE.exec(told)) || (BROKEN_VALUE.exec(told) ?? []);
  const [, next] =
    new RegExp(`^(?:${word})?(${VALUE}(?:\\s?${UNIT})?)(?![\\d.,]| (?:а )?[а-яё]+ \\d)`, 'i').exec(after) ?? [];
  const until = told.slice(0, told.length - value.length);
  // «Пирадс 4» has no unit.
  const isValue = value && next && !NUMBERED.test(until) && numbersOf(value).length === numbersOf(next).length;
  return isValue
    ? { text: until + after.slice(after.indexOf(next)), correction: { was: value, now: next } }
    : undefined;
}

/** `least`: so many of the characters behind the correction belong to the new words. */
function corrected(
  told: string,
  { 0: turn, groups }: RegExpExecArray,
  after: string,
  least = 0,
): Corrected | undefined {
  // «Не 12, а 15 мм» names what changes.
  const named = groups!.named && wordsByRemark(groups!.named, (text) => [text]).flat();
  const isNamed = (word: Word) => !named || named.some((one) => isSame(one, word));
  const all = wordsByRemark(told, clausesOf);
  const last = all.at(-1) ?? [];
  const remarks = all.filter((remark) => remark.some(isNamed));
  const [first = []] = wordsByRemark(after, (text) => clausesOf(text).flatMap((remark) => remark.split('\n')));
  const said = first.filter(({ text }) => text !== 'тоже');
  // «Извините, слева ещё инфаркт»
  if (first.some(({ text }) => text === 'еще')) return undefined;
  const isTalk = NO_TALK.test(turn);
  if (!remarks.length || !said.length || (!isTalk && saysMore(turn, remarks.at(-1)!, said))) return undefined;
  // «Не разрыв, растяжение»
  if (said[0]!.isDenied && said[0]!.kind === 'finding' && said[1]?.kind === 'finding') said.shift();

  const isSurely = PLAIN_FIX.test(turn);
  const mayAdd = (isSurely || isTalk || NO_ANEW.test(turn)) && said.length === first.length;
  const anew = mayAdd && !named ? valuesAnew(all.slice(-2).flat(), said) : undefined;
  // «Наоборот, надостная цела, подостная разорвана» changes more than one word.
  const isMore = after.split('\n', 1)[0]!.trim().split(' ').length > MOST_REVERSED;
  if (!anew && isReversed(turn) && isMore) return undefined;
  const repair =
    anew ??
    repairOf(remarks, said, isSurely, mayAdd) ??
    (least ? undefined : restated(remarks.at(-1)!, said, isSurely)) ??
    (mayAdd && !least ? repairOf(remarks.slice(-1), said, isSurely, mayAdd, true) : undefined);
  // «Жидкости в суставе · нет», but not «нет, в левой · нет, 6 мм»
  const [next = ''] = after.slice(repair?.end).trimStart().split('\n');
  const isCutOff = /^нет(?![а-яё])/i.test(next) && !takesBack(next);
  if (!repair || isCutOff || repair.end < least || !isNamed(repair.pairs[0]!.was)) return undefined;
  const { pairs, end } = repair;
  const [from, to] = [pairs[0]!.was.start, pairs.at(-1)!.was.end];
  const text = pairs.reduceRight(
    (all, { was, now }) => all.slice(0, was.start) + written(was, now, told, after) + all.slice(was.end),
    told,
  );
  const correction = { was: told.slice(from, to), now: text.slice(from, to + text.length - told.length) };
  // «Контур слегка просел на 2 мм · контур просел не на 2, а на 3 мм»
  const meant = all.find((remark) => remark.at(-1)!.end > from)!;
  const again = last.filter(({ start }) => start > told.lastIndexOf('\n'));
  const isRepeated = !least && meant !== last && again.every((word) => meant.some((one) => isSame(word, one)));
  const kept = isRepeated ? text.slice(0, again[0]!.start - 1 - told.length) : text;
  return text === told ? undefined : { text: kept + after.slice(end), correction };
}

/** «Камень правой почки · киста левой, ой, правой почки 12 мм»: the words of the same breath are meant. */
function withinBreath(told: string, turn: RegExpExecArray, after: string): Corrected | undefined {
  const from = told.lastIndexOf('\n') + 1;
  const isOwnRemark = from > 0 && from < told.length && piecesOf(told).at(-1)!.length <= told.length - from;
  const found = isOwnRemark && !turn[0].includes('\n') ? corrected(told.slice(from), turn, after) : undefined;
  return found && { ...found, text: told.slice(0, from) + found.text };
}

/** «Купол 7 мм · шейка 3 мм · купол, поправлю, 8 мм»: the words before «поправлю» belong to the new ones. */
function correctedByBreath(told: string, turn: RegExpExecArray, after: string): Corrected | undefined {
  const from = told.lastIndexOf('\n');
  if (from < 0 || !PLAIN_FIX.test(turn[0]) || /^\s*(?:\n|нет)/i.test(turn[0])) return undefined;
  const again = told.slice(from + 1);
  const isOver = turn[0].includes('\n') || !after;
  return corrected(told.slice(0, from), turn, `${again}${isOver ? '\n' : ' '}${after}`, again.length + Number(!isOver));
}

/** Those that no later one undid. */
export function standing(fixed: readonly Correction[], text: string): Correction[] {
  const holds = (where: string, words: string) => ` ${dPlain(where)} `.includes(` ${dPlain(words)} `);
  return fixed.filter(({ now }, i) => holds(text, now) || !fixed.slice(i + 1).some((later) => holds(later.was, now)));
}

interface Applied {
  text: string;
  fixed: Correction[];
}

/** The text with the corrections that are plain, and what they changed. */
export function* applyingCorrections(said: string): Steps<Applied> {
  const fixed: Correction[] = [];
  let text = withHyphens(said).replace(BROKEN_OFF, ' ');
  const turnFrom = (at: number) => {
    TURN.lastIndex = at;
    return TURN.exec(text);
  };
  for (let turn = turnFrom(0), next = 0; turn; turn = turnFrom(next)) {
    yield;
    const from = text.lastIndexOf(' ', turn.index - NEAR) + 1;
    const end = turn.index + turn[0].length;
    const [told, after] = [text.slice(from, turn.index), text.slice(end, end + NEAR).replace(LAST_TALK, '')];
    // «Не 15, а 16» names the value that changes.
    const isNamed = turn.groups!.named !== undefined && !told.endsWith(turn.groups!.named);
    const found =
      (isNamed ? undefined : (withValue(told, turn[0], after) ?? withItsUnit(told, after))) ??
      withinBreath(told, turn, after) ??
      corrected(told, turn, after) ??
      correctedByBreath(told, turn, after);
    // «Камней нет, ой, справа»: the next word may turn back, too.
    next = found ? from : turn.index + /^[^а-яё]*[а-яё]+/i.exec(turn[0])![0].length;
    if (!found) continue;
    text = text.slice(0, from) + found.text + text.slice(end + NEAR);
    fixed.push(found.correction);
  }
  return fixed.length ? { text, fixed: standing(fixed, text) } : { text: said, fixed };
}

export const withCorrectionsApplied = (said: string): Applied => inOneGo(applyingCorrections(said));

/** How many words are told, and how many findings, sides and sizes. */
function countsIn(text: string): [words: number, values: number] {
  const words = wordsByRemark(text, (all) => [all]).flat();
  return [words.length, words.filter(({ kind }) => /finding|side|number|level/.test(kind)).length];
}

/** Whether a `guess` at what a breath changes loses more than the correction that is said: «ой, в правой, нижний полюс». */
export function keepsMore(told: string, said: string, guess: string): boolean {
  const [[words, values], [left, valuesLeft]] = [countsIn(told), countsIn(guess)];
  const isLosing = left < words - 1 || valuesLeft < values;
  if (!isLosing || !(PLAIN_FIX.test(said) || takesBack(said))) return false;
  const { text } = withCorrectionsApplied(`${told}\n${said}`);
  const [kept, valuesKept] = countsIn(text);
  return text.split('\n').length <= told.split('\n').length && kept >= words && valuesKept >= values;
}
