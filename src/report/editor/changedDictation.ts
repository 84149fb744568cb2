/** Orders that change what was dictated before. They do the same in the free dictation as by sections. */
import { asOneStep, change } from '../document/changes.ts';
import { conclusionRange } from '../drafting/conclusion/dictated.ts';
import { tell } from '../elements/elements.ts';
import { changedBy } from './amends.ts';
import { changeLines, placesIn, turnTo } from './dictatedSections.ts';
import { takenOut } from './edited.ts';
import { addPhrase, changeRaw } from './freeDictation.ts';
import { norm } from './phrases.ts';
import { isFree, panel, shownReport } from './state.ts';
import { endOfNamed } from './toldOf.ts';

/** False, too, where nothing was dictated. */
const changeDictated = (change: (told: string) => string | undefined): boolean =>
  (isFree() ? changeRaw : changeLines)((told) => (told ? change(told) : undefined));

/** The history follows. False, too, where nothing was dictated. */
const changeTold = (change: (told: string) => string | undefined): boolean =>
  asOneStep(() => {
    let [before, after] = ['', ''];
    const isChanged = changeDictated((told) => {
      const changed = change(told);
      [before, after] = [told, changed ?? ''];
      return changed;
    });
    if (isChanged) changeHistory(before.split('\n'), after.split('\n'));
    return isChanged;
  });

/** False when it isn't plain what is meant. */
export function edit(order: string): boolean {
  const isDone = changeTold((told) => changedBy(told, order));
  if (isDone) tell('Исправлено:', order);
  return isDone;
}

/** The history takes out what was said by its words. */
function changeHistory(told: readonly string[], changed: readonly string[]): void {
  const from = told.findIndex((line, i) => line !== changed[i]);
  if (from < 0) return;
  let behind = 0;
  while (behind < Math.min(told.length, changed.length) - from && told.at(-1 - behind) === changed.at(-1 - behind))
    behind++;
  const now = changed.slice(from, changed.length - behind);
  change(panel.shown!, ({ log }) => {
    for (const [i, line] of told.slice(from, told.length - behind).entries()) {
      const at = log.findLastIndex(({ text }) => norm(text) === norm(line));
      const text = now[i];
      if (at >= 0) log.splice(at, 1, ...(text === undefined ? [] : [{ ...log[at]!, text }]));
    }
  });
}

/** False where nothing that was dictated tells of it. */
export const takeOut = (order: string): boolean => changeTold((told) => takenOut(told, order));

/** What was said of it stands behind all that describes it, and in the same section. */
export const addTo = (names: string, words: string): boolean =>
  changeDictated((told) => {
    const named = endOfNamed(told, names, placesIn(told));
    if (!named) return undefined;
    const before = told.slice(0, named.end).replace(/\.$/, '');
    // What was said behind it speaks of something else.
    const withWords = (added: string) => `${before}\n${added}.${told.slice(named.end).replace(/^ /, '\n')}`;
    const placeOf = placesIn(withWords(words));
    const to = placeOf(named.text);
    const isThere = to === undefined || placeOf(words) === to || !/[а-яё]{4}/i.test(words);
    return withWords(isThere ? words : `${shownReport()!.sections[to]!.t}: ${words}`);
  });

/** What was dictated, a line for each phrase; empty where the doctor has written since. */
export function dictated(): string {
  let all = '';
  changeDictated((told) => {
    all = told;
    return undefined;
  });
  return all;
}

/** Takes out the phrase that was said last. */
export const dropLast = (): boolean => changeDictated((told) => told.split('\n').slice(0, -1).join('\n'));

/** Another conclusion would take the place of the first, so this comes last, and what is said next joins it. */
function withConclusionLast(told: string): string | undefined {
  const range = conclusionRange(told, shownReport()!.sections);
  if (!range) return undefined;
  const { start, end } = range;
  return [told.slice(0, start), told.slice(end), told.slice(start, end).replace(/[\s.]*$/, '.')]
    .map((part) => part.trim())
    .filter(Boolean)
    .join('\n');
}

export function conclude(): void {
  const { sections } = shownReport()!;
  const at = sections.findIndex(({ k }) => k === 'concl');
  if (changeDictated(withConclusionLast) || at < 0) return;
  if (isFree()) addPhrase(`${sections[at]!.t}:`);
  else turnTo(at, sections[at]!.t);
}
