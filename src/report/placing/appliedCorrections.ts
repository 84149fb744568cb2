// no-i18n-file: spoken Russian
/**
 * «Киста 14 мм, простите, 17 мм»: new words take the place of those of their kind, in the last remark or in the one that they
 * name. Where that can't be told for sure, all stays as it was said, so that the doctor is asked.
 */
import type { Correction } from '../../base/records/drafts.ts';
import { WORD_START } from '../../base/wordEdges.ts';
import { inOneGo, type Steps } from '../../base/yielding.ts';
import { amendedBy } from '../editor/edited.ts';
import { NUMBERED } from '../language/belonging.ts';
import { isReversed, PLAIN_FIX, THINKING, TURNS_BACK } from '../language/corrections.ts';
import { dPlain } from '../language/forms.ts';
import { isFormOf } from '../language/nearWords.ts';
import { withHyphens } from '../language/spelling.ts';
import { isFinding, isSaidAbsent, isStructure } from './learned.ts';
import { namesOnly } from './organNames.ts';
import { piecesOf } from './remarks.ts';
import { repairOf, startOf, written } from './repair.ts';
import { restated } from './restated.ts';
import { isName, isSame, type Word, wordsByRemark } from './saidWords.ts';
import { saysMore } from './saysMore.ts';
import { isMeant, withoutSlips } from './slips.ts';
import { isPreposition } from './wordForms.ts';
import { wordsOf } from './words.ts';

/** What the speaker says to himself before the right words. */
const TALK = `(?:${THINKING}|(?<=ой,? нет,? )тоже|стоп|наоборот|(?:на)?пиш(?:и|ите|ем)|конечно|лучше|пусть будет|будет|сказать|что я говорю|сторон[уы]\\s+(?:я\\s+)?(?:пере|с)путала?)(?![а-яё])[\\s,.]*`;
const TURN = new RegExp(
  `[\\s,.–—-]*${WORD_START}(?:сторон[уы]\\s+(?=(?:я\\s+)?перепут))?${TURNS_BACK}(?:${TALK})*(?=[а-яё\\da-z]|$)`,
  'gi',
);
/** A breath drawn behind a preposition or before a unit ends nothing. */
const BROKEN_OFF = /(?<=\s(?:[вскиау]|[вс]о|на|по|до|от|из|за|не|без))\n|\n(?=[мс]м(?![а-яё]))/gi;
/** So many words behind «наоборот» may name one change. */
const MOST_REVERSED = 3;
/** So many characters before and after a correction may belong to it. */
const NEAR = 400;

/** Commas that were typed part what is said in one remark. */
const clausesOf = (text: string): string[] =>
  piecesOf(text).flatMap((remark) => remark.split(/,(?!\d)/).filter((clause) => clause.trim()));

interface Corrected {
  /** What was said before, and behind, with the correction in its place. */
  text: string;
  correction: Correction;
}

const VALUE = '(?:минус )?\\d[\\d.,]*';
const SIDE = '[а-яё]*(?:лев|прав)[а-яё]*';
const UNIT = ' ?(?:[мс]м|%|HU|единиц[а-яё]*)';
const LAST_VALUE = new RegExp(`^(.*?)([а-яё]+ )?(${VALUE}(?:${UNIT})?|${SIDE})$`, 'is');
const UNIT_NEXT = new RegExp(`^${UNIT}`, 'i');
const NEXT_VALUE = new RegExp(`^(?:(?:до )?${VALUE}(?: на \\d[\\d.,]*)*|${SIDE})`, 'i');

/** «Слева, ой, нет, тоже справа» and «до 10, нет, до 15 мм»: a side or a number gives way to the one right behind it. */
function withNext(told: string, turn: string, after: string): Corrected | undefined {
  const [, until = '', word = '', was = ''] = LAST_VALUE.exec(told) ?? [];
  const rest = after.startsWith(word) ? after.slice(word.length) : after;
  const [now = ''] = NEXT_VALUE.exec(rest) ?? [];
  const [old, other] = [was, now].map((one) => one.replace(/лев|прав/i, '*').replace(/^.*\d.*/, '9'));
  // But neither «12 на 8, нет, 13 на 9 мм» nor «5 и 6, нет, 6 и 7»; «PI-RADS 4» has no unit.
  const isMeant =
    old === '9'
      ? !/^ (?:(?:а|[мс]м) )?(?:[а-яё]+ )?\d/.test(rest.slice(now.length)) &&
        !NUMBERED.test(until + word) &&
        (!isPreposition(word.trim()) || /^\S+$/.test(now)) &&
        (word !== 'на ' || after !== rest || !turn.includes('\n')) &&
        // «Левая 98 мм, вернее 108 на 52 мм»
        (/\d$/.test(was) || (/ /.test(now) && UNIT_NEXT.test(rest.slice(now.length))))
      : PLAIN_FIX.test(turn) && !wordsOf(SENTENCE.exec(rest)![0]).some((next) => isFormOf(next, word.trim()));
  return old && old === other && was !== now && isMeant
    ? { text: until + word + rest, correction: { was, now } }
    : undefined;
}

function corrected(told: string, { 0: turn, groups }: RegExpExecArray, after: string): Corrected | undefined {
  // «Не 12, а 15 мм» names what changes.
  const named = groups!.named && wordsByRemark(groups!.named, (text) => [text]).flat();
  const isNamed = (word: Word) => !named || named.some((one) => isSame(one, word));
  const all = wordsByRemark(told, clausesOf);
  const remarks = all.filter((remark) => remark.some(isNamed));
  const [said = []] = wordsByRemark(after, (text) => clausesOf(text).flatMap((remark) => remark.split('\n')));
  if (!remarks.length || !said.length || saysMore(turn, remarks.at(-1)!, said)) return undefined;

  // «Не разрыв, растяжение»
  if (said[0]!.isDenied && said[0]!.kind === 'finding' && said[1]?.kind === 'finding') said.shift();
  // «Наоборот, надостная цела, подостная разорвана» changes more than one word.
  const isMore = after.split('\n', 1)[0]!.trim().split(' ').length > MOST_REVERSED;
  const repair =
    isReversed(turn) && isMore
      ? undefined
      : (repairOf(remarks, said) ?? restated(remarks.at(-1)!, said, PLAIN_FIX.test(turn)));
  if (!repair || !isNamed(repair.pairs[0]!.was)) return undefined;
  const { pairs, end } = repair;
  const [from, to] = [startOf(pairs[0]!), pairs.at(-1)!.was.end];
  const text = pairs.reduceRight(
    (all, pair) => all.slice(0, startOf(pair)) + written(pair.was, pair.now, told, after) + all.slice(pair.was.end),
    told,
  );
  // «Рёбра справа, нет, слева 7 и 8 ребро сломаны» names them once.
  const { before } = pairs[0]!.was;
  const isNamedAnew = before && !before.before && isName(before) && said.some((now) => isSame(now, before));
  const correction = { was: told.slice(from, to), now: text.slice(from, to + text.length - told.length) };
  const whole = isNamedAnew ? text.slice(0, before.start) + text.slice(from) : text;
  return text === told ? undefined : { text: whole + after.slice(end), correction };
}

/** The words that changed, and what they became. */
function correctionOf(told: string, changed: string): Correction {
  const [was, now] = [told, changed].map((text) => text.split(/\s+/)) as [string[], string[]];
  const isAgain = (at: number) => was.length > 1 && now.length > 1 && was.at(at) === now.at(at);
  while (isAgain(0)) for (const words of [was, now]) words.shift();
  while (isAgain(-1)) for (const words of [was, now]) words.pop();
  return { was: was.join(' '), now: now.join(' ') };
}

/** «15 на 12 мм, извините, 7 мм» may mean either number, or both. */
const isPartOfSize = (told: string, said: string): boolean =>
  /\d на \d[\d.,]*(?: ?[а-яё]+)?[\s,.]*$/i.test(told) && /^\d[\d.,]*(?! на \d)(?![\d.,])/.test(said);

const SENTENCE = /^.*?(?=[.!?;](?:\s|$)|\n|$)/;

/** As a breath of its own would change it: «стенка цела, ой, стенка разорвана». */
function amended(told: string, turn: string, after: string): Corrected | undefined {
  const [said] = SENTENCE.exec(after)!;
  const isMeant = told.trim() && PLAIN_FIX.test(turn) && !isPartOfSize(told, said);
  const changed = isMeant ? amendedBy(told, turn.replace(/^[^а-яё]+/i, '') + said) : undefined;
  // «Печень 150 мм, простите, селезёнка 120 мм» may as well speak of both.
  const text = wordsOf(told).every((word) => !isStructure(word) || changed?.includes(word)) ? changed : undefined;
  return !text ? undefined : { text: text + after.slice(said.length), correction: correctionOf(told, text) };
}

/** «Печень без очагов, нет, в седьмом сегменте киста»: what has its «без» needs no «нет». Only the name before it stays. */
function foundAfterAll(told: string, turn: string, after: string): Corrected | undefined {
  const [, until = '', name = '', was = ''] = /^(.*\n)?([^\n]*[а-яё]),? (без [а-яё]+)$/is.exec(told) ?? [];
  const [now] = SENTENCE.exec(after)!;
  const words = wordsOf(now);
  // «Нет увеличенных лимфоузлов»
  const isFound = words.some(isFinding) && !words.slice(0, 3).some(isSaidAbsent);
  return /нет/i.test(turn) && namesOnly(wordsOf(name)) && isFound
    ? { text: `${until}${name}: ${after}`, correction: { was, now } }
    : undefined;
}

function byRules(told: string, turn: RegExpExecArray, after: string): Corrected | undefined {
  const { named } = turn.groups!;
  // Within a breath that rather changes which was just said: «очаг в височной доле · ещё один в левой, нет, в правой теменной».
  const until = named === undefined && !turn[0].includes('\n') ? told.lastIndexOf('\n') + 1 : 0;
  const nearest = until ? byRules(told.slice(until), turn, after) : undefined;
  if (nearest) return { ...nearest, text: told.slice(0, until) + nearest.text };
  return (
    // «Не 15, а 16» names the value that changes.
    (named !== undefined && !told.endsWith(named) ? undefined : withNext(told, turn[0], after)) ??
    foundAfterAll(told, turn[0], after) ??
    corrected(told, turn, after) ??
    amended(told, turn[0].replaceAll('\n', ' '), after)
  );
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

/** «Левой правой лобной области»: nobody means both. */
const OTHER_SIDE = /(?<![а-яё])(прав|лев)(ой|ого|ому?|ую|ым|осторонн[а-яё]+) ((?!\1)(?:прав|лев)\2)(?= [а-яё])/gi;

/** The text with the corrections that are plain, and what they changed. */
export function* applyingCorrections(said: string): Steps<Applied> {
  const sides: Correction[] = [];
  const sided = withHyphens(said).replace(OTHER_SIDE, (_, side, ending, now) => {
    sides.push({ was: `${side}${ending}`, now });
    return now;
  });
  const spoken = withoutSlips(sided.replace(BROKEN_OFF, ' '));
  const fixed = [...sides, ...spoken.fixed];
  let { text } = spoken;
  const turnFrom = (at: number) => {
    TURN.lastIndex = at;
    return TURN.exec(text);
  };
  for (let turn = turnFrom(0), next = 0; turn; turn = turnFrom(next)) {
    yield;
    const from = text.lastIndexOf(' ', turn.index - NEAR) + 1;
    const end = turn.index + turn[0].length;
    const [told, after] = [text.slice(from, turn.index), text.slice(end, end + NEAR)];
    const found = isMeant(text, turn.index, end) ? undefined : byRules(told, turn, after);
    // «Камней нет, ой, справа»: the next word may turn back, too.
    next = found ? from : turn.index + /^[^а-яё]*[а-яё]+/i.exec(turn[0])![0].length;
    if (!found) continue;
    text = text.slice(0, from) + found.text + text.slice(end + NEAR);
    fixed.push(found.correction);
  }
  return fixed.length ? { text, fixed: standing(fixed, text) } : { text: said, fixed };
}

export const withCorrectionsApplied = (said: string): Applied => inOneGo(applyingCorrections(said));
