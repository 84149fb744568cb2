/** Whether a breath changes earlier words, rather than doing what was heard in it, and how. */
import { leadingBack, PLAIN_FIX, takesBack } from '../language/corrections.ts';
import { asWritten } from '../language/spelling.ts';
import { withCorrectionsApplied } from '../placing/appliedCorrections.ts';
import { type Word, wordsIn } from '../placing/changedWords.ts';
import { isMeant } from '../placing/slips.ts';
import type { Heard } from './commands.ts';
import { ADVISES, amendedBy, cues, edited, freshIn, isValue, keepsAll } from './edited.ts';
import { withoutThing } from './named.ts';
import { isOrdering } from './orders.ts';
import { LEADS_TO_NEW, TAKES_LAST } from './wholeOrders.ts';

/** «Киста правого, стоп, левого яичника» corrects itself, and nothing that was told before. */
export const amended = (told: string, breath: string): string | undefined =>
  // «Слева 15 · простите, 19 мм» goes on with a number that has no unit yet, and is put right with it.
  / \d+$/.test(told) && PLAIN_FIX.test(breath) && /^(?:до )?\d/.test(breath.slice(leadingBack(breath).length))
    ? undefined
    : amendedBy(told, withCorrectionsApplied(breath).text);

/** Whether what is heard may as well change earlier words: it turns to nothing, and asks for nothing else. */
const mayAmend = (part: Heard): boolean =>
  'words' in part ? !/(?::| норма|^абзац)$/.test(part.words) : /^(?:edit|size|add|undo|wait)$/.test(part.command ?? '');

/** «Полусухожильные Меркури 3» goes on behind «двуглавые Меркури 4». */
const describes = (told: string, said: string): boolean =>
  isMeant(`${told}\n${said}`, 0, told.length + said.length + 1);

/** Whether a breath changes what was told, rather than doing what was `heard` in it. */
export function amends(told: string, said: string, heard: readonly Heard[]): boolean {
  const [first] = heard;
  const isUndone = first !== undefined && 'command' in first && first.command === 'undo' && heard.length === 1;
  if (isUndone && withoutThing(told, first.said) !== undefined) return false;
  // «Замени 16 на 18 · пластинка вдавлена», «последнюю фразу сотри · почки обычные»
  const isDone = (part: Heard) =>
    'command' in part &&
    ((part.command === 'edit' && LEADS_TO_NEW.test(part.said) && changedBy(told, part.said) !== undefined) ||
      (part.command === 'undo' && TAKES_LAST.test(part.said)));
  if (heard.length > 1 && isDone(first!)) return false;
  // «Воротник не снимайте» asks somebody else.
  const asks = PLAIN_FIX.test(said) || wordsIn(said).some(({ text }) => cues.has(text) && isOrdering(text));
  if (!heard.length && !asks && !freshIn(told, said).some(isValue)) return false;
  const changed = takesBack(said) || heard.every(mayAmend) ? amended(told, said) : undefined;
  if (changed === undefined || (!asks && describes(told, said))) return false;
  // «Слева убери, нет там выпота» takes no more out than what it names, and «сотри полип» adds none.
  const isUndo = heard.some((part) => 'command' in part && part.command === 'undo');
  const isLine = isUndo && changed.split('\n').length < told.split('\n').length;
  return !isLine && !(isUndone && freshIn(told, changed).length);
}

/** What an order makes of what was told. */
export function changedBy(told: string, said: string): string | undefined {
  // «Замени це четыре на це пять»
  const order = asWritten(said);
  const changed = amended(told, order) ?? (ADVISES.test(order) ? undefined : edited(told, order));
  // «Позвонок исправь там l3» names no vertebra that was told, and «второй размер» only which.
  const isNew = (word: Word) => isValue(word) && word.kind !== 'ordinal';
  return changed !== undefined && keepsAll(told, order, changed, isNew) ? changed : undefined;
}
