/** An answer of the main process becomes the draft under review, or extends it. */
import type { AssembledDraft, KeptDraft } from '../../base/records/drafts.ts';
import { conclusionIndex } from '../drafting/sections.ts';
import { tidyText } from '../editor/markup.ts';
import type { OpenReport } from '../editor/openReport.ts';
import { readKeptDraft } from '../editor/savedDraft.ts';
import { lines, secPlain } from '../editor/sectionText.ts';
import { templateById } from '../editor/state.ts';
import { asPhrase, distinct, dPlain, sentencesOf } from '../language/forms.ts';
import { saysNormal } from '../placing/normal.ts';
import { deniesSame } from '../placing/words.ts';
import { impressionSource, putConclusion } from './conclusion.ts';
import { type DraftInput, draftSections } from './draftRequest.ts';
import { reviewOf, withoutSentence } from './keptDraft.ts';

const includesLines = (text: string, part: string) => `\n${text}\n`.includes(`\n${part}\n`);

/** A conclusion of the doctor's own is never replaced. `previous` stood there. */
function settleConclusion(
  report: OpenReport,
  draft: KeptDraft,
  { secs, generatedConclusion }: AssembledDraft,
  kept: KeptDraft,
  previous: string,
): void {
  const at = conclusionIndex(report.sections);
  const fresh = secs[at] && draft.secs[at];
  if (!fresh) return;
  const section = report.sections[at]!;
  const inserted = kept.impressionInput ?? section.impressionInput;
  const edited = Boolean(inserted && (kept.secs[at] === undefined ? section : kept).impressionEdited);
  if (!previous || (inserted && !edited)) {
    if (previous && previous !== fresh) draft.attention.push(previous);
    if (generatedConclusion) putConclusion(report, draft, fresh);
    else if (inserted) draft.impressionInput = false;
  } else if (generatedConclusion) {
    draft.secs[at] = previous;
    Object.assign(draft, { impressionInput: edited && inserted, impressionEdited: edited });
  } else if (!includesLines(fresh, previous))
    draft.secs[at] = includesLines(previous, fresh) ? previous : lines(previous, fresh);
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
function replaceContradicted(draft: KeptDraft, conclusion: number, before: string[][], added: string[][]): void {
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
      if (!now || !draft.secs[at]?.includes(was)) continue;
      if (at === conclusion || saysNormal(was)) {
        draft.secs[at] = withoutSentence(draft.secs[at], was);
        draft.base = draft.base!.map((one, i) => (i === at ? { ...one, x: withoutSentence(one.x, was) } : one));
        draft.replaced.push({ was, now });
      }
      // A finding may be another one than what was denied, so it waits for the doctor.
      else draft.attention.push(was);
    }
}

/** What the first answer extends. */
const EMPTY: KeptDraft = { ...readKeptDraft({ secs: {} })!, checked: true, local: true };

/** `input` is what the answer was made from. */
export function mergeAnswer(report: OpenReport, answer: AssembledDraft, input: DraftInput): KeptDraft {
  const { text: selected, fromSections } = input;
  const kept = input.kept ?? EMPTY;
  const { sections } = report;
  const conclusion = conclusionIndex(sections);
  const raw = report.raw.trim();
  const entries = draftSections(report, templateById(report.tpl));
  const earlier = entries.map(({ own, x }, i) => kept.secs[i] ?? (own ? x : ''));
  const fresh = (text: string, at: number) =>
    fromSections || entries[at]?.k ? text : withoutRepeats(text, earlier[at] ?? '');
  // As an editor will give it back, or the first look at the screen would count as a change of the description.
  const texts = Object.entries(answer.secs).map(([index, text]) => [index, tidyText(fresh(text, +index))]);
  const isOwnUpToDate = !kept.ownConcl || kept.impressionInput === impressionSource(report, kept);

  const draft: KeptDraft = {
    ...kept,
    secs: { ...kept.secs, ...Object.fromEntries(texts) },
    unclear: [...kept.unclear, ...answer.unclear],
    attention: [...kept.attention, ...(answer.attention ?? [])],
    suggestions: [...kept.suggestions, ...(answer.suggestions ?? [])],
    removed: [...kept.removed, ...(answer.removed ?? [])],
    doubts: [...kept.doubts, ...(answer.doubts ?? [])],
    fixed: [...kept.fixed, ...(answer.fixed ?? [])],
    replaced: [...kept.replaced],
    warn: {},
    concl: answer.concl && isOwnUpToDate ? lines(kept.ownConcl, answer.concl) : '',
    checked: Boolean(answer.checked) && kept.checked,
    local: Boolean(answer.local) && kept.local,
    ext: {
      ...kept.ext,
      alt: undefined,
      ...answer.ext,
      std: [...(kept.ext.std ?? []), ...(answer.ext?.std ?? [])],
      compared: [...(kept.ext.compared ?? []), ...(answer.ext?.compared ?? [])],
    },
    base: entries.map((entry, i) => (kept.secs[i] !== undefined && kept.base?.[i]) || entry),
    said: kept.said === kept.rawBase ? raw : lines(kept.said, selected),
    rawBase: raw,
    speechParts: [...(kept.speechParts.length ? kept.speechParts : [kept.said]), selected].filter(Boolean),
  };
  if (!fromSections) settleConclusion(report, draft, answer, kept, earlier[conclusion] ?? '');
  const before = earlier.map(sentencesOf);
  const added = before.map((old, i) => sentencesOf(draft.secs[i] ?? '').filter((text) => !old.includes(text)));
  if (!fromSections) replaceContradicted(draft, conclusion, before, added);
  draft.attention = distinct(draft.attention);
  // What the doctor had typed into the draft stays his own.
  draft.made = { ...draft.secs };
  for (const [i, made] of Object.entries(kept.made ?? {}))
    if (made !== (kept.secs[+i] ?? made)) draft.made[+i] = lines(made, ...added[+i]!);
  // The answer was compared while the replaced sentences still stood beside the new ones.
  if (answer.warn?.meaning && draft.replaced.length === kept.replaced.length) {
    const { meaning, review, routes } = answer.warn;
    draft.warn = { meaning, review, routes };
  }
  // An empty section that a phrase may belong to gets a text, too, so that the doctor can move the phrase there.
  const cues = (reviewOf(draft).routes ?? []).filter(({ to }) => !secPlain(sections[to]!));
  return { ...draft, secs: { ...Object.fromEntries(cues.map(({ to }) => [to, ''])), ...draft.secs } };
}
