/*
 * Picks from a region's standard wordings those whose structure and grade stand close together in
 * what the doctor said. The dictation becomes plain tokens with its numbers as digits, and a
 * wording passes once one structure token has a fitting grade token near it. A missing stem list,
 * or a position outside the tokens, matches nothing.
 */
import { memoizeByText } from '../../../base/memoizeByText.ts';
import type { StdWording } from '../../../base/records/drafts.ts';
import type { KbRegion, KbStdWording } from '../../../base/records/knowledgeBase.ts';
import { forTpl } from '../../assistant/lookups.ts';
import { dPlain } from '../../language/forms.ts';
import { dNum } from '../../language/numbers.ts';

const wordsOf = memoizeByText((stem) => stem.split(' ').map((word) => ({ word, isNumber: /^\d+$/.test(word) })));

/** Whether a stem stands at a token: its numbers as whole tokens, its other words as beginnings. */
const hits = (tokens: string[], at: number, stems: string[] = []): boolean =>
  stems.some((stem) =>
    wordsOf(stem).every(({ word, isNumber }, i) =>
      isNumber ? tokens[at + i] === word : tokens[at + i]?.startsWith(word),
    ),
  );

function gradeBelongsTo(wording: KbStdWording, tokens: string[], anchor: number, grade: number): boolean {
  // In «не выраженный стеноз» the «не» right before the grade rejects it.
  if (!hits(tokens, grade, wording.with) || hits(tokens, grade - 1, wording.no)) return false;
  const step = Math.sign(grade - anchor);
  for (let at = anchor + step; at !== grade; at += step) if (hits(tokens, at, wording.far)) return false;
  // A far word on the structure's other side rejects too, as in «выраженный стеноз фораминальный».
  return !hits(tokens, anchor - step, wording.far);
}

function isNamed(wording: KbStdWording, tokens: string[]): boolean {
  const offsets = wording.after ? [1, 2, 3] : [-4, -3, -2, -1, 1, 2, 3, 4];
  return tokens.some(
    (_, anchor) =>
      hits(tokens, anchor, wording.at) &&
      offsets.some((offset) => gradeBelongsTo(wording, tokens, anchor, anchor + offset)),
  );
}

/** The standard wordings whose structure and grade the doctor named; only those go to the model. */
export function stdFor(region: KbRegion | null, tplName: string, said: string): StdWording[] {
  const tokens = dPlain(dNum(said)).split(' ');
  // The cap comes after the filter, so it counts matches, in the order of the knowledge base.
  return (region?.std ?? [])
    .filter((wording) => forTpl(wording, tplName) && isNamed(wording, tokens))
    .slice(0, 6)
    .map(({ id, name, text }) => ({ id, name, text }));
}
