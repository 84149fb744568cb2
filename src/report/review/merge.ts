/** An answer of the main process becomes the draft under review, or extends it. */
import type { AssembledDraft } from '../../base/records/drafts.ts';
import { conclusionIndex } from '../drafting/sections.ts';
import { textOf, tidyText } from '../editor/markup.ts';
import type { Draft, OpenReport } from '../editor/openReport.ts';
import { draftTexts, readKeptDraft, withDraft, writeDraft } from '../editor/savedDraft.ts';
import { lines, secPlain } from '../editor/sectionText.ts';
import { templateById } from '../editor/state.ts';
import { asPhrase, distinct, dPlain, sentencesOf } from '../language/forms.ts';
import { saysNormal } from '../placing/normal.ts';
import { deniesSame } from '../placing/words.ts';
import { impressionChanged, isOffered, putConclusion } from './conclusion.ts';
import { draftSections } from './draftRequest.ts';
import { reviewOf, withoutSentence } from './keptDraft.ts';

const includesLines = (text: string, part: string) => `\n${text}\n`.includes(`\n${part}\n`);

/** A conclusion of the doctor's own is never replaced. `previous` stood there. */
function settleConclusion(report: OpenReport, answer: AssembledDraft, previous: string): void {
  const at = conclusionIndex(report.sections);
  const section = report.sections[at];
  const fresh = answer.secs[at] && textOf(section?.said ?? '');
  if (!section || !fresh) return;
  if (!previous || isOffered(section)) {
    if (previous && previous !== fresh) report.asm!.attention.push(previous);
    if (answer.generatedConclusion) putConclusion(report, fresh);
    else section.impressionInput = undefined;
  } else if (answer.generatedConclusion) writeDraft(section, previous);
  else if (!includesLines(fresh, previous))
    writeDraft(section, includesLines(previous, fresh) ? previous : lines(previous, fresh));
}

/** What the doctor dictated once more stands there already. */
function withoutRepeats(text: string, earlier: string): string {
  if (!earlier || !text.startsWith(earlier)) return text;
  const known = new Set(sentencesOf(earlier).map(asPhrase));
  const repeated = sentencesOf(text.slice(earlier.length)).filter((sentence) => known.has(asPhrase(sentence)));
  const added = repeated.reduce((rest, sentence) => rest.replace(sentence, ''), text.slice(earlier.length));
  return repeated.length ? earlier + added.replace(/\s*\n\s*/g, '\n') : text;
}

/** What the doctor says later takes the place of a norm that can't stand beside it. Both lists are by section. */
function replaceContradicted(report: OpenReport, before: string[][], added: string[][]): void {
  const { sections } = report;
  const draft = report.asm!;
  const conclusion = conclusionIndex(sections);
  const found = added.flat().find((text) => !saysNormal(text));
  /** What takes the place of a sentence. */
  function insteadOf(was: string, at: number): string | undefined {
    if (at !== conclusion) return added[at]!.find((text) => deniesSame(text, was));
    const same = added[at]!.find((text) => ` ${dPlain(text)} `.includes(` ${dPlain(was)} `));
    return same ?? (saysNormal(was) ? found : undefined);
  }
  for (const [at, sentences] of before.entries())
    for (const was of sentences) {
      const now = insteadOf(was, at);
      const text = draftTexts(report)[at];
      if (!now || !text?.includes(was)) continue;
      if (at === conclusion || saysNormal(was)) {
        writeDraft(sections[at]!, withoutSentence(text, was));
        draft.base = draft.base!.map((one, i) => (i === at ? { ...one, x: withoutSentence(one.x, was) } : one));
        draft.replaced.push({ was, now });
      }
      // A finding may be another one than what was denied, so it waits for the doctor.
      else draft.attention.push(was);
    }
}

/** What the first answer extends. */
const EMPTY: Draft = { ...withDraft([], readKeptDraft({ secs: {} })).asm!, checked: true, local: true };

/** Takes an answer into a report, or into the draft in it. It was made from `text`. */
export function mergeAnswer(report: OpenReport, answer: AssembledDraft, text: string, fromSections = false): void {
  const { sections } = report;
  const kept = report.asm ?? EMPTY;
  const conclusionAt = conclusionIndex(sections);
  const conclusion = sections[conclusionAt];
  const raw = report.raw.trim();
  const entries = draftSections(report, templateById(report.tpl));
  const earlier = entries.map(({ own, x }) => (own ? x : ''));
  const drafted = draftTexts(report);
  const ownConclusion = conclusion?.before && isOffered(conclusion) ? textOf(conclusion.said) : undefined;
  const isOwnUpToDate = !ownConclusion || !impressionChanged(report);
  const fresh = (written: string, at: number) =>
    fromSections || entries[at]?.k ? written : withoutRepeats(written, earlier[at] ?? '');

  const draft: Draft = {
    ...kept,
    unclear: [...kept.unclear, ...answer.unclear],
    attention: [...kept.attention, ...(answer.attention ?? [])],
    suggestions: [...kept.suggestions, ...(answer.suggestions ?? [])],
    removed: [...kept.removed, ...(answer.removed ?? [])],
    doubts: [...kept.doubts, ...(answer.doubts ?? [])],
    fixed: [...kept.fixed, ...(answer.fixed ?? [])],
    replaced: [...kept.replaced],
    warn: {},
    concl: answer.concl && isOwnUpToDate ? lines(ownConclusion, answer.concl) : '',
    checked: Boolean(answer.checked) && kept.checked,
    local: Boolean(answer.local) && kept.local,
    ext: {
      ...kept.ext,
      alt: undefined,
      ...answer.ext,
      std: [...(kept.ext.std ?? []), ...(answer.ext?.std ?? [])],
      compared: [...(kept.ext.compared ?? []), ...(answer.ext?.compared ?? [])],
    },
    base: entries.map((entry, i) => (drafted[i] !== undefined && kept.base?.[i]) || entry),
    said: kept.said === kept.rawBase ? raw : lines(kept.said, text),
    rawBase: raw,
    speechParts: [...(kept.speechParts.length ? kept.speechParts : [kept.said]), text].filter(Boolean),
  };
  report.asm = draft;
  for (const [i, section] of sections.entries()) {
    const written = answer.secs[i];
    // As an editor will give it back, or the first look at the screen would count as a change of the description.
    if (written !== undefined) writeDraft(section, tidyText(fresh(written, i)));
  }
  if (!fromSections) settleConclusion(report, answer, earlier[conclusionAt] ?? '');
  const before = earlier.map(sentencesOf);
  const now = draftTexts(report);
  const added = before.map((old, i) => sentencesOf(now[i] ?? '').filter((sentence) => !old.includes(sentence)));
  if (!fromSections) replaceContradicted(report, before, added);
  draft.attention = distinct(draft.attention);
  // What the doctor had typed into the draft stays his own.
  draft.made = draftTexts(report);
  for (const [i, made] of Object.entries(kept.made ?? {}))
    if (made !== (drafted[+i] ?? made)) draft.made[+i] = lines(made, ...added[+i]!);
  // The answer was compared while the replaced sentences still stood beside the new ones.
  if (answer.warn?.meaning && draft.replaced.length === kept.replaced.length) {
    const { meaning, review, routes } = answer.warn;
    draft.warn = { meaning, review, routes };
  }
  // An empty section that a phrase may belong to gets a text, too, so that the doctor can move the phrase there.
  for (const { to } of reviewOf({ ...report }).routes ?? [])
    if (!secPlain(sections[to]!)) writeDraft(sections[to]!, '');
}
