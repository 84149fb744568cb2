// no-i18n-file: spoken Russian
/**
 * «Киста 14 мм, простите, 17 мм»: new words take the place of those of their kind, in the last remark or in the one that they
 * name. Where that can't be told for sure, all stays as it was said, so that the doctor is asked.
 */
import type { Correction } from '../../base/records/drafts.ts';
import { WORD_START } from '../../base/wordEdges.ts';
import { TURNS_BACK } from '../language/corrections.ts';
import { dPlain } from '../language/forms.ts';
import { dNum } from '../language/numbers.ts';
import { withHyphens } from '../language/spelling.ts';
import { isSaidAbsent } from './learned.ts';
import { isOtherForm, type Pair, repairOf, type Word, wordsByRemark } from './repair.ts';
import { isOblique } from './wordForms.ts';
import { wordsOf } from './words.ts';

const TURN = new RegExp(`[\\s,.–—-]*${WORD_START}${TURNS_BACK}(?=[а-яё\\da-z])`, 'gi');
/** «Нет» and «то есть» may as well deny and explain. */
const DOUBTFUL = /^[\s.,]*(?:нет|то есть)[\s,.]*$/i;

type Cut = (text: string) => string[];
const clausesOf: Cut = (text) => text.split(/[.;!?](?=\s|$)|,(?!\d)|\n(?!\d|[мс]м)/).filter((clause) => clause.trim());

/** So many characters before a correction may be meant by it, and so many after it may belong to it. */
const [LOOKS_BACK, GOES_ON] = [400, 200];

/** «Жидкости слева нет», «опухолевой ткани нет» and «нет признаков»: what is mostly said not to be there, or in the genitive. */
function isDenial(remark: readonly Word[], next: string): boolean {
  const [first] = remark;
  // «МР-данных»
  const isAbsent = ({ text, isDenied }: Word) => !isDenied && isSaidAbsent(text.replace(/^.*-/, ''));
  const isGenitive = first && first.start === first.from && isOblique(first.text);
  return remark.some(isAbsent) || isGenitive || isSaidAbsent(next);
}

/** Another text takes the place of that from `start` to `end`. What isn't said again stays: a preposition, a unit. */
function changeOf({ was, first, now }: Pair, head: string, tail: string): Pick<Word, 'start' | 'end' | 'text'> {
  if (isOtherForm(now, was)) {
    let noun = was.after!;
    while (noun.isAdjective && noun.after) noun = noun.after;
    return { start: was.from, end: noun.end, text: `${head.slice(was.after!.start, noun.end)} ${now.text}` };
  }
  const keepsLink = first.start === first.from || (was.isAdjective && was.start === was.from);
  const text = tail.slice(keepsLink ? first.from : first.start, now.end);
  return { start: keepsLink ? was.from : was.start, end: now.unit ? was.end : was.to, text };
}

function corrected(head: string, { 0: turn, groups }: RegExpExecArray, tail: string, cut: Cut) {
  const from = head.lastIndexOf(' ', head.length - LOOKS_BACK) + 1;
  const near = head.slice(from);
  const remarks = wordsByRemark(near, cut);
  const [said = []] = wordsByRemark(tail.slice(0, GOES_ON), (text) =>
    cut(text).flatMap((remark) => remark.split('\n')),
  );
  // «Не разрыв, растяжение»
  if (said[0]?.isDenied && said[0].kind === 'finding' && said[1]?.kind === 'finding') said.shift();
  // «Не 12, а 15 мм» names what changes.
  const named = groups!.named && dNum(groups!.named).split(' ');
  const isNamed = ({ text }: Word) => !named || named.includes(text);
  const before = named ? remarks.filter((remark) => remark.some(isNamed)).slice(-1) : remarks;
  const pairs = before.length && said.length ? repairOf(before, said, DOUBTFUL.test(turn)) : [];
  if (!pairs[0] || !isNamed(pairs[0].was)) return undefined;

  const changes = pairs.map((pair) => changeOf(pair, near, tail));
  const [start, end] = [changes[0]!.start, changes.at(-1)!.end];
  const apply = (text: string) =>
    changes.reduceRight((now, one) => now.slice(0, one.start) + one.text + now.slice(one.end), text);
  // The doctor may have broken off at a preposition: «мениск без, ой, латеральный мениск без разрыва».
  const last = remarks.at(-1)!.at(-1)!;
  const whole = near.slice(0, last.end) + near.slice(last.end).replace(/\s*[а-яё]+/gi, '');
  return {
    text: head.slice(0, from) + apply(whole) + tail.slice(pairs.at(-1)!.now.end),
    correction: { was: near.slice(start, end), now: apply(near.slice(0, end)).slice(start) },
  };
}

/** Those that no later one undid. */
export function standing(fixed: readonly Correction[], text: string): Correction[] {
  const holds = (where: string, words: string) => ` ${dPlain(where)} `.includes(` ${dPlain(words)} `);
  return fixed.filter(({ now }, i) => holds(text, now) || !fixed.slice(i + 1).some((later) => holds(later.was, now)));
}

/** The text with the corrections that are plain, and what they changed. `remarksOf` cuts a text into its remarks. */
export function withCorrectionsApplied(
  said: string,
  remarksOf: Cut = clausesOf,
): { text: string; fixed: Correction[] } {
  const fixed: Correction[] = [];
  let text = withHyphens(said);
  TURN.lastIndex = 0;
  for (let turn = TURN.exec(text); turn; turn = TURN.exec(text)) {
    const { 0: words, index } = turn;
    const head = text.slice(0, index);
    const tail = text.slice(index + words.length);
    const no = /^[^а-яё]*нет(?![а-яё])/i.exec(words)?.[0];
    const isDenied = no && isDenial(wordsByRemark(head.slice(-LOOKS_BACK), remarksOf).at(-1) ?? [], wordsOf(tail)[0]!);
    const found = isDenied ? undefined : corrected(head, turn, tail, remarksOf);
    TURN.lastIndex = index + (found ? 0 : (isDenied ? no : words).length);
    if (!found) continue;
    text = found.text;
    fixed.push(found.correction);
  }
  return fixed.length ? { text, fixed: standing(fixed, text) } : { text: said, fixed };
}
