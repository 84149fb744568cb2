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
import { type Change, deniedAnew, exchanged, restarted } from './exchange.ts';
import { ALIKE, countOf, headOf, isSameWord, lacksDenial, type Phrase, phrasesOf, SURE, UNIT } from './phrases.ts';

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
    const later = before.slice(found.lastIndexOf(alike.at(-1)) + 1).map(headOf);
    // «Смещён на 38 мм, гематома 67 на 22 мм, ой, 64»
    if (headOf(after[taken]!)?.kind === 's' && later.some((head) => head && countOf(head) > 1)) break;
    // «Очаг матового стекла 11 мм, нет, солидный очаг 11 мм» says more anew than it changes.
    if (taken && !alike.at(-1)!.changes.length) return { changes: [], taken };
    // «Верхней губы вертлужной впадины, ой, передней» may mean either.
    if (sure < SURE && alike.length > 1) break;
    changes.push(...alike.at(-1)!.changes);
  }
  return { changes, taken };
}

interface Corrected {
  text: string;
  correction: Correction;
}

/** «Нет» by itself mostly denies. */
const isBare = (turn: string): boolean => /^[\s.]*(?:нет\s+)+$/i.test(turn);
/** «Нет» and «то есть» may as well deny and explain. */
const isSure = (turn: string): boolean => !/^[\s.,]*(?:нет|то есть)[\s,.]*$/i.test(turn);

function saidAnew(
  head: string,
  turn: string,
  tail: string,
  remarksOf: (text: string) => string[],
): Corrected | undefined {
  const phrasesIn = (text: string, from: number) => {
    const starts: number[] = [];
    for (const remark of remarksOf(text)) starts.push(text.indexOf(remark, starts.at(-1)));
    return starts.map((start, i) => phrasesOf(text.slice(start, starts[i + 1]), from + start));
  };
  const from = Math.max(0, head.length - LOOKS_BACK);
  const after = phrasesIn(tail.slice(0, LOOKS_BACK), 0);
  const again = /[а-я]/i.test(turn) && restarted(phrasesIn(head.slice(from), from), after, isSure(turn));
  if (!again) return undefined;
  return {
    text: head.slice(0, again.start) + tail,
    correction: { was: head.slice(again.start), now: tail.slice(0, again.end) },
  };
}

function corrected(
  head: string,
  turn: string,
  tail: string,
  remarksOf: (text: string) => string[],
): Corrected | undefined {
  const remarks = remarksOf(head.slice(-LOOKS_BACK));
  const last = remarks.at(-1) ?? '';
  const first = remarksOf(tail.slice(0, GOES_ON))[0] ?? '';
  const said = phrasesOf(first, tail.indexOf(first));
  const { named, after } = partedAtNamed(said, tail);
  const meant = isBare(turn) ? last : meantOf(remarks, named ? said : said.slice(0, 1));
  const before = phrasesOf(meant, head.lastIndexOf(meant)).filter(
    (phrase) => !named || phrase.some(({ text }) => named.some((word) => word.text === text)),
  );
  if (!before.length || !after.length || !(named || /[а-я]/i.test(turn))) return undefined;
  // «Отклонений нет» ends a remark, «выпот нет» can't.
  const isApart = !isBare(turn) || /^\s*\n/.test(turn) || headOf(before.at(-1)!)?.kind === 'N';
  const anew = named || !isApart || meant !== last ? undefined : deniedAnew(before, after, tail);
  const mayDeny = (isBare(turn) && /[nN]/.test(headOf(after[0]!)?.kind ?? '')) || /то есть/i.test(turn);
  const { changes, taken } = anew
    ? { changes: [anew], taken: after.length }
    : changesOf(before, after, tail, mayDeny || after.length > 1 ? SURE : ALIKE);
  if (!changes.length) return undefined;
  changes.sort((a, b) => a.start - b.start || a.end - b.end);
  const [start, end] = [changes[0]!.start, changes.at(-1)!.end];
  // What else was said can only follow the last words: «в левой пазухе, нет, в правой киста».
  const isLast = meant === last && start >= before.at(-1)![0]!.start;
  if (taken < after.length && !isLast) return undefined;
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
    const tail = text.slice(index + words.length);
    const found =
      (isDenial && isBare(words) ? undefined : saidAnew(head, words, tail, remarksOf)) ??
      (isDenial ? undefined : corrected(head, words, tail, remarksOf));
    TURN.lastIndex = index + (found ? 0 : isDenial ? denial.length : Math.max(words.length, 1));
    if (!found) continue;
    text = found.text;
    fixed.push(found.correction);
  }
  return fixed.length ? { text, fixed: standing(fixed, text) } : { text: said, fixed };
}
