/*
 * Plays dictated breaths through the report editor's command functions and holds the resulting
 * figures to fixed bounds. The breaths are folded one by one into the text told so far: as an
 * amendment, as an edit or undo order, or else as a new line, and the corrections for the finished
 * text come once at the end. Both tests first compare the digest kept with the learned data to a
 * fresh one, so stale data fails before the figures are taken.
 */
import { expect, test } from 'vitest';
import { changesDigest, figuresOf } from '../scripts/learning/corrections.mjs';
import { figuresOf as figuresOfSlips, slipsDigest } from '../scripts/learning/slips.mjs';
import { amends, changedBy } from '../src/report/editor/amends.ts';
import { type Heard, heardIn, type Order } from '../src/report/editor/commands.ts';
import { takenOut } from '../src/report/editor/edited.ts';
import learned from '../src/report/editor/learned-changes.json';
import { withCorrectionsApplied } from '../src/report/placing/appliedCorrections.ts';
import slips from '../src/report/placing/learned-slips.json';

/** What one breath makes of what was told. What isn't understood stays for the doctor to see. */
function withBreath(told: string, said: string): string {
  const around = { before: told, sections: [], sectionOf: () => -1, autotexts: [], dictionary: '' };
  const parts = heardIn(said, around);
  if (amends(told, said, parts)) return changedBy(told, said) ?? `${told}\n${said}`;
  // The first edit or undo counts: parts before it join the text that it changes, parts after it
  // are added as plain words.
  const at = parts.findIndex((part) => 'command' in part && /^(?:edit|undo)$/.test(part.command ?? ''));
  const order = parts[at] as Order | undefined;
  if (!order) return `${told}\n${said}`;
  const textOf = (part: Heard) => ('words' in part ? part.words : part.said);
  const before = [told, ...parts.slice(0, at).map(textOf)].join('\n');
  // An undo that names nothing drops the last line: "a\nb" becomes "a", and a single line becomes
  // empty.
  const changed =
    order.command === 'edit'
      ? changedBy(before, order.said)
      : order.of
        ? takenOut(before, order.said)
        : before.replace(/\n?.*$/, '');
  return changed === undefined ? `${told}\n${said}` : [changed, ...parts.slice(at + 1).map(textOf)].join('\n');
}

/** Breath by breath, as the program hears it. */
const heard = (said: string): string => withCorrectionsApplied(said.split('\n').reduce(withBreath)).text;

test('what a doctor takes back or asks to change is put right, or left for him to decide', {
  timeout: 300_000,
}, async () => {
  expect(learned.of).toBe(await changesDigest());
  const { flow, order, hard } = figuresOf(heard);
  expect([flow.right > 60, flow.wrong < 8.6, flow.kept > 95]).toEqual([true, true, true]);
  expect([order.right > 44.5, order.wrong < 9.2, order.kept > 97]).toEqual([true, true, true]);
  expect([hard.right > 41, hard.wrong < 6.5, hard.kept > 98.5]).toEqual([true, true, true]);
});

test('what a doctor takes back while speaking is put right', { timeout: 300_000 }, async () => {
  expect(slips.of).toBe(await slipsDigest());
  // Breaths are joined by line breaks for `heard` and split again, since these figures take lists.
  const { right, wrong, kept } = figuresOfSlips((breaths: string[]) => heard(breaths.join('\n')).split('\n'));
  expect([right > 47, wrong < 9.5, kept > 98]).toEqual([true, true, true]);
});
