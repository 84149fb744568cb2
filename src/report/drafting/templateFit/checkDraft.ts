/*
 * Turns the model's raw answer into a draft. Section texts are cleaned and collected first, then
 * held against the dictation; the conclusion is worked out from the sections that come out of
 * that, not from the raw ones. The spleen index follows, and the warnings come last, because they
 * must see the final texts and the phrases still unplaced.
 */
import { isRecord } from '../../../base/isRecord.ts';
import type { AssembledDraft, DraftExtras, SectionTexts } from '../../../base/records/drafts.ts';
import type { DraftSection } from '../../../base/records/report.ts';
import { conclusionEdit } from '../conclusion/conclusionEdit.ts';
import { dictatedConclusion } from '../conclusion/dictated.ts';
import { verifiedBrief } from '../conclusion/verifiedBrief.ts';
import { editorText } from '../editorText.ts';
import { listOf, objectInAnswer } from '../messages.ts';
import { withoutOwnHeading } from '../sectionRouter.ts';
import { conclusionIndex } from '../sections.ts';
import { applyCalculation } from '../spleen/spleenIndex.ts';
import { applyCorrections } from '../warnings/corrections.ts';
import { draftWarn } from '../warnings/draftWarn.ts';
import { EMPTY_SECTION } from './draftMessages.ts';
import { holdToDictation } from './holdToDictation.ts';

/**
 * Drops only the braces and keeps what they hold: «{5} мм» becomes «5 мм». A value that is no
 * string counts as empty.
 */
const cleaned = (value: unknown): string =>
  typeof value === 'string'
    ? value
        .replace(/[{}]/g, '')
        .replace(/[ \t]+/g, ' ')
        .replace(/\n{3,}/g, '\n\n')
        .trim()
        .slice(0, 8000)
    : '';

/** The draft in a template-fit answer, with its warnings; null when the answer holds nothing usable. */
export function checkDraft(
  raw: string,
  sections: DraftSection[],
  said: string,
  ext: DraftExtras,
): AssembledDraft | null {
  const answer = objectInAnswer(raw);
  if (!answer) return null;
  const written: SectionTexts = {};

  function take(at: number, value: unknown): void {
    const section = sections[at];
    if (!section || section.k === 'concl') return;
    const own = withoutOwnHeading(sections, [at], cleaned(value));
    const text = editorText(own, said, section.own ? section.x : '');
    // An answer that merely repeats the placeholder, the present text or the hint is no change, so
    // `written` holds only sections that really get new text.
    if (!['', EMPTY_SECTION, cleaned(section.x), cleaned(section.hint)].includes(text)) written[at] = text;
  }
  for (const { n, text } of listOf(answer.sections).filter(isRecord)) take(Number(n) - 1, text);
  const recommendations = sections.findIndex(({ k }) => k === 'rec');
  // Without a recommendations section the index is -1, for which `take` finds no section and
  // returns. Text given under `sections` wins over `rec`.
  if (!(recommendations in written)) take(recommendations, answer.rec);

  const unplaced = listOf(answer.unclear)
    .map((phrase) => editorText(cleaned(phrase), said))
    .filter(Boolean)
    .slice(0, 12);
  const { fixed } = applyCorrections(said, answer.fixed);
  const { secs, unclear, doubts, compared } = holdToDictation(
    { secs: written, unclear: unplaced, fixed },
    sections,
    said,
    ext,
  );

  const dictated = dictatedConclusion(said, sections);
  const conclusion = dictated
    ? conclusionEdit(dictated, answer.concl)
    : verifiedBrief(answer.concl, secs, sections, said, ext.alt);
  const conclusionAt = conclusionIndex(sections);
  if (conclusion && conclusionAt >= 0) secs[conclusionAt] = conclusion;
  // The conclusion is stored before this count, so it alone is enough for a draft when the report
  // has a section for it.
  if (Object.keys(secs).length + unplaced.length === 0) return null;
  // Without a section of its own a dictated conclusion would vanish: the warnings do not look at it.
  if (dictated && conclusionAt < 0) unclear.push(conclusion);

  const draft = applyCalculation({ secs, unclear, doubts }, sections, said, ext);
  // `draft.ext` is set only when an index was written; spreading undefined adds nothing.
  const extras = { ...ext, ...draft.ext, compared };
  return {
    ...draft,
    ext: extras,
    ...draftWarn(sections, draft.secs, draft.unclear, said, answer.fixed, extras),
    ...(conclusion && !dictated && { generatedConclusion: true }),
  };
}
