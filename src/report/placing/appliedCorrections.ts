// no-i18n-file: spoken Russian
/**
 * «Киста 14 мм, простите, 17 мм»: new words take the place of the last ones of their kind, in the last remark or in the one
 * that they name. Where that can't be told for sure, all stays as it was said, so that the doctor is asked.
 */
import type { Correction } from '../../base/records/drafts.ts';
import { WORD_END, WORD_START } from '../../base/wordEdges.ts';
import { CORRECTION_WORDS } from '../language/corrections.ts';
import { dPlain } from '../language/forms.ts';
import { withHyphens } from '../language/spelling.ts';
import { type Change, deniedAnew, exchanged } from './exchange.ts';
import { ALIKE, headOf, isSameWord, lacksDenial, type Phrase, phrasesOf, SURE, UNIT } from './phrases.ts';

const FILLER = `(?:ах|ну|так|э+|я|это|вс[её]-?таки)${WORD_END}[\\s,]*`;
const TAKING_BACK = `(?:(?:${FILLER})*(?:нет|${CORRECTION_WORDS})${WORD_END}[\\s,.!:–—-]*)+(?:${FILLER})*`;
/** «Ой», «нет, простите», and what stands before «не 12, а 15 мм» */
const TURN = new RegExp(
  `[\\s,.–—-]*${WORD_START}(?:${TAKING_BACK}|(?=не\\s+[^,.;\\n]{1,40}?[\\s,]+а\\s))(?=[а-яё\\da-z])`,
  'gi',
);

const CLAUSE_END = new RegExp(
  `[.;!?](?=\\s|$)|,(?!\\d|\\s*а\\s)|(?<!${WORD_START}(?:не|без|во?|на|по|до|со?|от))\\s*\\n(?!\\s*(?:\\d|(?:нет|${UNIT})${WORD_END}))`,
  'i',
);
/** Sentences and clauses; what begins with a number goes on, and so does what ends with a preposition. */
const clausesOf = (text: string): string[] => text.split(CLAUSE_END).filter((clause) => clause.trim());

/** So many characters before a correction may be meant by it, and so many after it may belong to it. */
const [LOOKS_BACK, GOES_ON] = [400, 200];

/** The remark that is corrected: the only one that names the same, or else the last. */
function meantOf(remarks: string[], said: Phrase[]): string {
  const names = said.flat().filter(({ kind }) => /[nN]/.test(kind));
  const isNamedIn = (remark: string) =>
    phrasesOf(remark).some((phrase) => phrase.some((word) => names.some((name) => isSameWord(name, word))));
  const named = remarks.filter(isNamedIn);
  return named.length === 1 ? named[0]! : (remarks.at(-1) ?? '');
}

/** «Не 12, а 15 мм» names what gives way. */
function partedAtNamed(said: Phrase[], tail: string): { named?: Phrase; after: Phrase[] } {
  const [[no, ...named] = [], ...others] = said;
  const isParted = others[0]?.[0]?.kind === ',';
  const after = isParted ? others.slice(1) : others;
  const isNamed = no?.kind === 'x' && named.length > 0 && (isParted || !/[vA]/.test(named.at(-1)!.kind));
  return isNamed && after[0] && exchanged(after[0], named, tail) ? { named, after } : { after: said };
}

/** What the new phrases change, one after the other, and how many of them do. */
function changesOf(before: Phrase[], after: Phrase[], tail: string, least: number) {
  const changes: Change[] = [];
  let taken = 0;
  for (; after[taken]; taken++) {
    const isLeft = (phrase: Phrase) => !changes.some(({ start }) => phrase.some((word) => word.start === start));
    const found = before.map((phrase) => (isLeft(phrase) ? exchanged(after[taken]!, phrase, tail) : undefined));
    const sure = Math.max(0, ...found.map((one) => one?.sure ?? 0));
    if (!sure || sure < (changes.length ? SURE : least)) break;
    const alike = found.filter((one) => one?.sure === sure);
    // «Верхней губы вертлужной впадины, ой, передней» may mean either.
    if (sure < SURE && alike.length > 1) break;
    changes.push(...alike.at(-1)!.changes);
  }
  return { changes, taken };
}

function corrected(
  head: string,
  turn: string,
  tail: string,
  remarksOf: (text: string) => string[],
): { text: string; correction: Correction } | undefined {
  const remarks = remarksOf(head.slice(-LOOKS_BACK));
  const first = remarksOf(tail.slice(0, GOES_ON))[0] ?? '';
  const said = phrasesOf(first, tail.indexOf(first));
  const { named, after } = partedAtNamed(said, tail);
  const meant = meantOf(remarks, said);
  const before = phrasesOf(meant, head.lastIndexOf(meant)).filter(
    (phrase) => !named || phrase.some(({ text }) => named.some((word) => word.text === text)),
  );
  if (!before.length || !after.length || !(named || /[а-я]/i.test(turn))) return undefined;
  // «Нет свободной жидкости» denies, and «то есть» may explain.
  const mayDeny = /^[\s.]*нет\s+$/i.test(turn) && /[nN]/.test(headOf(after[0]!)?.kind ?? '');
  const anew = named ? undefined : deniedAnew(before, after, tail);
  const { changes, taken } = anew
    ? { changes: [anew], taken: after.length }
    : changesOf(before, after, tail, mayDeny || /то есть/i.test(turn) ? SURE : ALIKE);
  if (!changes.length) return undefined;
  changes.sort((a, b) => a.start - b.start || a.end - b.end);
  const [start, end] = [changes[0]!.start, changes.at(-1)!.end];
  // What else was said follows the remark, unless it belongs to the words that were changed.
  const more = after[taken]?.[0]?.kind;
  const isInside = before.at(-1)!.at(-1)!.start >= end;
  if (more && ((isInside && !/[dls]/.test(more)) || meant !== remarks.at(-1) || /[xvA]/.test(more))) return undefined;
  const text = changes.reduceRight((now, one) => now.slice(0, one.start) + one.text + now.slice(one.end), head);
  return {
    text: text + tail.slice(after[taken - 1]!.at(-1)!.end),
    correction: { was: head.slice(start, end), now: text.slice(start, end + text.length - head.length) },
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
  remarksOf: (text: string) => string[] = clausesOf,
): { text: string; fixed: Correction[] } {
  const fixed: Correction[] = [];
  let text = withHyphens(said);
  TURN.lastIndex = 0;
  for (let turn = TURN.exec(text); turn; turn = TURN.exec(text)) {
    const { 0: words, index } = turn;
    const head = text.slice(0, index);
    const denial = /^\s*нет(?=\s)/i.exec(words)?.[0] ?? '';
    const isDenial = denial && lacksDenial(phrasesOf(remarksOf(head.slice(-LOOKS_BACK)).at(-1) ?? ''));
    const found = isDenial ? undefined : corrected(head, words, text.slice(index + words.length), remarksOf);
    TURN.lastIndex = index + (found ? 0 : isDenial ? denial.length : Math.max(words.length, 1));
    if (!found) continue;
    text = found.text;
    fixed.push(found.correction);
  }
  return fixed.length ? { text, fixed: standing(fixed, text) } : { text: said, fixed };
}

/** Whether a breath corrects what was said before it. */
export const namesOther = (said: string, next: string): boolean =>
  withCorrectionsApplied(`${said}\n${next}`).fixed.length > 0;
