// @vitest-environment jsdom
import { expect, test } from 'vitest';
import type { ReportSection } from '../../base/records/report.ts';
import { draftTexts, readKeptDraft, withDraft } from '../editor/savedDraft.ts';
import { continued } from './continued.ts';

const sections = ['Медиальный мениск', 'Латеральный мениск'].map(
  (t): ReportSection => ({ t, said: '', tpl: '', off: false }),
);

// In the first two cases the addition corrects the last remark, and lines after it stay as they
// are; in the other two it stands by itself and comes back unchanged.
test.each([
  ['разрыв 5 мм медиального мениска', 'нет 7 мм\nвыпот', 'Разрыв 7 мм медиального мениска\nвыпот'],
  ['разрыв медиального мениска', 'ой латерального', 'Разрыв латерального мениска'],
  ['разрыв медиального мениска', 'латеральный мениск цел', 'латеральный мениск цел'],
  ['разрыв медиального мениска', 'латеральный мениск\nцел', 'латеральный мениск\nцел'],
])('«%s», and after the draft «%s»', (before, added, text) => {
  // Capital and full stop matter: the remark is looked up in the draft as a whole written line.
  const secs = { 0: `${before[0]!.toUpperCase()}${before.slice(1)}.` };
  const onto = withDraft(structuredClone(sections), readKeptDraft({ said: before, secs }));
  const next = continued({ text: added, onto });
  expect(next.text.toLowerCase()).toBe(text.toLowerCase());
  // A corrected remark leaves the draft, which held nothing else.
  expect(draftTexts(next.onto)).toEqual(text === added ? secs : {});
});
