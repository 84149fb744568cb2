/** Carries out «замени 13 на 15», «вернее в средней» and «размер кисты там 12»: the likeliest of all that may be meant. */
import { memoizeByText } from '../../base/memoizeByText.ts';
import { ONE_MORE, PLAIN_FIX, takesBack } from '../language/corrections.ts';
import { asWritten } from '../language/spelling.ts';
import { likeness, type Word, wordsIn } from '../placing/changedWords.ts';
import { isFinding, isStructure } from '../placing/learned.ts';
import { rankerOf } from '../placing/ranker.ts';
import { type Change, changesBy, FAR, isMarked } from './askedChanges.ts';
import type { Heard } from './commands.ts';
import learned from './learned-changes.json';
import { ADDS, isOrdering } from './orders.ts';

const cues = new Set(learned.cues);
const score = rankerOf(learned);

/** So sure it has to be where the doctor orders a change, where he takes something back, and of any other breath. */
const SURE = { ordered: 0.7, takenBack: 0.7, other: 0.85 };

/** So many words has a breath that changes something. */
const LONGEST = 25;

function withChange(text: string, words: readonly Word[], { from, to, newFrom, newTo, now, turn }: Change): string {
  const { end } = words[turn - 1]!;
  const over = end + /^\S*/.exec(text.slice(end))![0].length;
  const [before, behind] = [text.slice(0, words[from]!.start), text.slice(words[to - 1]!.end, over)];
  // Of a whole phrase nothing stays, nor its full stop.
  if (!now.length)
    return /(?:^|\n)$/.test(before)
      ? (before + behind.replace(/^[\s.,;:!?]+/, '')).replace(/\n$/, '')
      : before.trimEnd() + behind;
  const isAsSaid = newTo > newFrom && now.every((word, i) => word === words[newFrom + i]!.text);
  const said = isAsSaid ? text.slice(words[newFrom]!.start, words[newTo - 1]!.end) : '';
  // «Третью» in the place of 2 is 3.
  const isFigure = /\d/.test(text.slice(words[from]!.start, words[to - 1]!.end)) && /\d/.test(now.join());
  return before + (said && (/\d/.test(said) || !isFigure) ? said : now.join(' ')) + behind;
}

/** The likeliest of all that a breath may change in what was told, and how sure that is. */
const likeliest = memoizeByText((text): { text: string; sure: number } | undefined => {
  const all = wordsIn(text);
  const at = all.findIndex(({ start }) => start > text.lastIndexOf('\n'));
  const words = all.slice(Math.max(0, at - FAR));
  const turn = Math.min(at, FAR);
  // Several ways lead to the same words.
  const keyOf = ({ from, to, now, turn }: Change) => {
    let [first, last] = [0, now.length];
    while (first < last && from + first < to && now[first] === words[from + first]!.text) first++;
    while (
      last > first &&
      to - now.length + last > from + first &&
      now[last - 1] === words[to - now.length + last - 1]!.text
    )
      last--;
    return `${turn} ${from + first} ${to - now.length + last} ${now.slice(first, last).join(' ')}`;
  };
  const results = new Map<string, { change: Change; most: number; odds: number }>();
  let sum = 1;
  const isShort = turn > 0 && words.length - turn <= LONGEST;
  for (const change of isShort ? changesBy(words, turn, cues) : []) {
    const odds = Math.exp(Math.min(50, score(change.traits())));
    const left = keyOf(change);
    const known = results.get(left);
    const isBest = !known || odds > known.most;
    results.set(left, {
      change: isBest ? change : known.change,
      most: isBest ? odds : known.most,
      odds: odds + (known?.odds ?? 0),
    });
    sum += odds;
  }
  const [first, ...others] = results.values();
  const best = first && others.reduce((best, one) => (one.odds > best.odds ? one : best), first);
  return best && { text: withChange(text, words, best.change), sure: best.odds / sum };
});

/** What was told, with what an order changes; undefined where it isn't plain what is meant. */
export function edited(told: string, said: string, least = SURE.ordered): string | undefined {
  // A text that was pasted changes nothing.
  const found = /\n/.test(said) ? undefined : likeliest(`${told}\n${asWritten(said)}`);
  return found && found.sure > least ? found.text : undefined;
}

const isToldOfPatient = ({ bare, kind }: Word): boolean =>
  /number|level|side|ordinal/.test(kind) || ((isFinding(bare) || isStructure(bare)) && !cues.has(bare));

/** Whether all that a breath tells of the patient stands in the changed text, or stood there before; «б» of «не а, а б» has to stand there now. */
function keepsAll(told: string, said: string, changed: string): boolean {
  const [before, now] = [told, changed].map(wordsIn) as [Word[], Word[]];
  const meant = /(?<![а-яё])не [^,]+?,? а /i.exec(said);
  const from = meant ? meant.index + meant[0].length : said.length;
  return wordsIn(said)
    .filter(isToldOfPatient)
    .every((word) =>
      [...now, ...(word.start < from ? before : [])].some((one) => /same|form|denied/.test(likeness(word, one))),
    );
}

const denials = (text: string): number => wordsIn(text).filter(({ text }) => /^не(?:т| )/.test(text)).length;

/** The same for any breath: «вернее в средней», «длина там 12». What tells of another finding changes none. */
export function amended(told: string, said: string): string | undefined {
  if (!isMarked(said, cues) || ONE_MORE.test(said)) return undefined;
  const isTakenBack = PLAIN_FIX.test(said) || takesBack(said);
  const [before, words] = [told, said].map(wordsIn) as [Word[], Word[]];
  const isNew = (word: Word) =>
    !/prep|unit|not/.test(word.kind) &&
    !cues.has(word.text) &&
    !isOrdering(word.text) &&
    !before.some((one) => /same|form/.test(likeness(word, one)));
  const fresh = words.filter(isNew);
  // «Ой, киста слева», «кисту 12 мм поставь», but not «выше там киста 10 мм», «ой, слева киста 8 мм» and «добавь камень 5 мм»
  const isOfTold = isTakenBack
    ? fresh.length < 2
    : fresh.length === 1 &&
      fresh[0]!.kind === 'number' &&
      words.some(({ text }) => isOrdering(text)) &&
      !ADDS.test(said);
  if (!isOfTold && words.some(({ text }) => isFinding(text) && !cues.has(text))) return undefined;
  const changed = edited(told, said, isTakenBack ? SURE.takenBack : SURE.other);
  // «В левой там камней нет»
  const isDenied = changed !== undefined && words.at(-1)?.text === 'нет' && denials(changed) <= denials(told);
  return changed !== undefined && !isDenied && keepsAll(told, said, changed) ? changed : undefined;
}

/** Whether what is heard may as well change earlier words: it turns to nothing, and asks for nothing else. */
const mayAmend = (part: Heard): boolean =>
  'words' in part
    ? !/(?::| норма)$/.test(part.words)
    : /^(?:edit|size|add)$/.test(part.command ?? '') || (part.command === 'undo' && Boolean(part.of));

/** Whether a breath changes what was told, rather than doing what was `heard` in it. */
export const amends = (told: string, said: string, heard: readonly Heard[]): boolean =>
  (takesBack(said) || heard.every(mayAmend)) && amended(told, said) !== undefined;
