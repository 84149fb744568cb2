// no-i18n-file: spoken Russian
/**
 * «Киста 14 мм, простите, 17 мм»: what the words behind such a turn change in those before it, as `edited.ts` has learned it. Where
 * that isn't sure, all stays as it was said, so that the doctor is asked.
 */
import type { Correction } from '../../base/records/drafts.ts';
import { WORD_START } from '../../base/wordEdges.ts';
import { inOneGo, type Steps } from '../../base/yielding.ts';
import { amendedBy, turnedBack } from '../editor/edited.ts';
import { NUMBERED } from '../language/belonging.ts';
import { isReversed, PLAIN_FIX, TURNS_BACK } from '../language/corrections.ts';
import { dPlain } from '../language/forms.ts';
import { numbersOf } from '../language/numbers.ts';
import { withHyphens } from '../language/spelling.ts';
import { UNIT } from '../language/units.ts';
import { type Word, wordsIn } from './changedWords.ts';
import { isFinding, isSaidAbsent, isStructure } from './learned.ts';
import { wordsOf } from './words.ts';

const TURN = new RegExp(
  `[\\s,.–—-]*${WORD_START}(?:сторон[уы]\\s+(?=(?:я\\s+)?перепут))?${TURNS_BACK}(?=[а-яё\\da-z]|$)`,
  'gi',
);
/** A breath drawn behind a preposition or before a unit ends nothing. */
const BROKEN_OFF = /(?<=\s(?:[вскиау]|[вс]о|на|по|до|от|из|за|не|без))\n|\n(?=[мс]м(?![а-яё]))/gi;
const VALUE = '\\d[\\d.,]*(?:(?: \\d+)* и \\d+|(?: на \\d[\\d.,]*)*)';
/** «Растянут до 14, нет, до 17 мм»: no unit was said yet, so that this value is meant. */
const BROKEN_VALUE = new RegExp(`(?<![а-яё])([а-яё]+ )(${VALUE})$`, 'i');
/** «32 на 11, простите, на 14 мм» */
const BROKEN_SIZE = /(на )(\d[\d.,]*)$/i;
/** «25 мм, вернее 28», but not «15 на 12 мм» */
const MEASURED = new RegExp(`(?<!\\d (?:на|и) |[\\d.,])(\\d[\\d.,]*)(\\s?${UNIT})$`, 'i');
/** So many characters before and after a correction may belong to it. */
const NEAR = 400;

/** «Движения нет · правый желудочек 148 мл»: with «нет» a breath ends, and nothing is taken back. */
const denies = (turn: string): boolean => /^[^\n]*нет[^а-яё]*\n/i.test(turn) && !PLAIN_FIX.test(turn);

/** The words that changed, and what they became. */
function correctionOf(told: string, changed: string): Correction {
  const [was, now] = [told, changed].map((text) => text.split(/\s+/)) as [string[], string[]];
  const isAgain = (at: number) => was.length > 1 && now.length > 1 && was.at(at) === now.at(at);
  while (isAgain(0)) for (const words of [was, now]) words.shift();
  // «12 мм» became «14 мм».
  const isMeasure = () => /^\d/.test(was.at(-2)!) && was.at(-2) !== now.at(-2);
  while (isAgain(-1) && !isMeasure()) for (const words of [was, now]) words.pop();
  return { was: was.join(' '), now: now.join(' ') };
}

/** «15 на 12 мм, извините, 7 мм» and «12 и 15 мм, ой, 7 мм» may mean either number, or both. */
const isPartOfSize = (told: string, said: string): boolean =>
  /\d (?:на|и) \d[\d.,]*(?: ?[а-яё]+)?[\s,.]*$/i.test(told) && /^\d[\d.,]*(?! на \d)(?![\d.,])/.test(said);

const SENTENCE = /^.*?(?=[.!?;](?:\s|$)|\n|$)/;

interface Corrected {
  /** What was said before, and behind, with the correction in its place. */
  text: string;
  correction: Correction;
}

/** The value that was said last gives way. */
function withValue(told: string, { 0: turn, groups }: RegExpExecArray, after: string): Corrected | undefined {
  const [measured = '', old, unit = ''] = (PLAIN_FIX.test(turn) && !groups!.named && MEASURED.exec(told)) || [];
  const [alone] = /^\d[\d.,]*(?=\s*(?:\n|$))/.exec(after) ?? [];
  if (old && alone) {
    const text = told.slice(0, -measured.length) + alone + unit + after.slice(alone.length);
    return { text, correction: { was: measured, now: alone + unit } };
  }
  // Of a size that was over any number may be meant.
  const isLastOfSize =
    /^(?:на )?\d[\d.,]*(?! на)(?![\d.,])/.test(after) && (after.startsWith('на ') || !turn.includes('\n'));
  const [, word, value = ''] = (isLastOfSize && BROKEN_SIZE.exec(told)) || (BROKEN_VALUE.exec(told) ?? []);
  const [, next] =
    new RegExp(`^(?:${word})?(${VALUE}(?:\\s?${UNIT})?)(?![\\d.,]| (?:а )?[а-яё]+ \\d)`, 'i').exec(after) ?? [];
  const until = told.slice(0, told.length - value.length);
  // «Пирадс 4» has no unit.
  const isValue =
    !groups!.named && value && next && !NUMBERED.test(until) && numbersOf(value).length === numbersOf(next).length;
  return isValue
    ? { text: until + after.slice(after.indexOf(next)), correction: { was: value, now: next } }
    : undefined;
}

/** No measure, «нет» or finding goes without another in its place. */
const KEPT = [
  ({ kind }: Word) => kind === 'unit',
  ({ kind }: Word) => kind === 'not',
  ({ bare }: Word) => isFinding(bare),
];
const keepsAll = (was: string, now: string): boolean =>
  KEPT.every((is) => wordsIn(now).filter(is).length >= wordsIn(was).filter(is).length);

/** As a breath of its own would change it: «стенка цела, ой, стенка разорвана». */
function amended(told: string, turn: string, after: string): Corrected | undefined {
  const [said] = SENTENCE.exec(after)!;
  const isMeant = told.trim() && PLAIN_FIX.test(turn) && !isPartOfSize(told, said);
  const changed = isMeant ? amendedBy(told, turn.replaceAll('\n', ' ').replace(/^[^а-яё]+/i, '') + said) : undefined;
  // «Печень 150 мм, простите, селезёнка 120 мм» may as well speak of both.
  const isLost = (word: string) => isStructure(word) && !changed!.includes(word);
  return changed && keepsAll(told, changed) && !wordsOf(told).some(isLost)
    ? { text: changed + after.slice(said.length), correction: correctionOf(told, changed) }
    : undefined;
}

/** So many words, «наоборот» among them, may name one change. */
const MOST_REVERSED = 4;
/** What may change: the last two breaths of a sentence. */
const LAST = /(?:[^\n.!?;]*\n)?[^\n.!?;]*$/;

/** «Наклонена к ладони, нет, к тылу и вверх»: what the next words change, and what goes on. */
function corrected(told: string, { 0: turn, groups }: RegExpExecArray, after: string): Corrected | undefined {
  const was = LAST.exec(told)![0];
  const said = SENTENCE.exec(after)![0];
  // «Узлов слева нет, ой, справа киста»
  const isDenied = /(?<![а-яё])нет[\s,]+[а-яё]+[\s,]*$/i.test(was + turn) && wordsOf(was).some(isSaidAbsent);
  // «Наоборот, левая 2, а правая 4 мм» changes more than one word.
  const isMore = isReversed(turn + said) && said.trim().split(' ').length > MOST_REVERSED;
  // «Не увеличена, а утолщена» may as well tell both.
  const isMeant = was.trim() && !groups!.named && !isMore && !isDenied && !isPartOfSize(was, said);
  const now = isMeant ? turnedBack(was, turn.replaceAll('\n', ' ').trimStart() + said) : undefined;
  return now && keepsAll(was, now.text)
    ? {
        text: told.slice(0, told.length - was.length) + now.text + now.rest + after.slice(said.length),
        correction: correctionOf(was, now.text),
      }
    : undefined;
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
    const told = text.slice(from, turn.index);
    const after = text.slice(end, Math.min(end + NEAR, turnFrom(end)?.index ?? text.length));
    const found = denies(turn[0])
      ? undefined
      : (withValue(told, turn, after) ?? corrected(told, turn, after) ?? amended(told, turn[0], after));
    // «Камней нет, ой, справа»: the next word may turn back, too.
    next = found ? from : turn.index + /^[^а-яё]*[а-яё]+/i.exec(turn[0])![0].length;
    if (!found) continue;
    text = text.slice(0, from) + found.text + text.slice(end + after.length);
    fixed.push(found.correction);
  }
  return fixed.length ? { text, fixed: standing(fixed, text) } : { text: said, fixed };
}

export const withCorrectionsApplied = (said: string): Applied => inOneGo(applyingCorrections(said));
