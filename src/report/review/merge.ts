/** An answer of the main process becomes the draft under review, or extends it. */
import type { AssembledDraft, KeptDraft, SectionTexts } from '../../base/records/drafts.ts';
import type { ReportSection } from '../../base/records/report.ts';
import { tidyText } from '../editor/markup.ts';
import type { OpenReport } from '../editor/openReport.ts';
import { readKeptDraft } from '../editor/savedDraft.ts';
import { secPlain } from '../editor/sectionText.ts';
import { templateById } from '../editor/state.ts';
import { asPhrase, dPlain, sentencesOf } from '../language/forms.ts';
import { saysNormal } from '../placing/normal.ts';
import { deniesSame } from '../placing/words.ts';
import { impressionSource } from './conclusion.ts';
import { type DraftInput, draftSections } from './draftRequest.ts';
import { conclusionAt, lines, reviewOf, withoutSentence } from './keptDraft.ts';

/** An addition makes them longer. */
const LISTS = ['unclear', 'suggestions', 'removed', 'doubts', 'fixed'] as const;

const includesLines = (text: string, part: string) => `\n${text}\n`.includes(`\n${part}\n`);

/**
 * A conclusion of the doctor's own is never replaced. `previous` stood there. Answers whether the one that stands now was
 * generated.
 */
function settleConclusion(
  draft: KeptDraft,
  { secs, generatedConclusion }: AssembledDraft,
  kept: KeptDraft,
  sections: readonly ReportSection[],
  previous: string,
): boolean {
  const generated = Boolean(generatedConclusion);
  const at = conclusionAt(sections);
  const fresh = secs[at] && draft.secs[at];
  if (!fresh) return generated;

  const inserted = kept.impressionInput ?? sections[at]!.impressionInput;
  const edited = Boolean(inserted && (kept.secs[at] === undefined ? sections[at] : kept)?.impressionEdited);

  if (generated && previous && (!inserted || edited)) {
    draft.secs[at] = previous;
    Object.assign(draft, { impressionInput: edited && inserted, impressionEdited: edited });
    return false;
  }
  if (inserted && !(edited && previous)) {
    if (previous && previous !== fresh && !draft.attention.includes(previous)) draft.attention.push(previous);
    draft.impressionInput = false;
  } else if (previous && !includesLines(fresh, previous))
    draft.secs[at] = includesLines(previous, fresh) ? previous : lines(previous, fresh);
  return generated;
}

function mergedExtras({ ext }: AssembledDraft, kept: DraftInput['kept']): KeptDraft['ext'] {
  if (!ext || !kept) return ext ?? kept?.ext ?? {};
  const earlier = kept.ext.std?.filter(({ id }) => !ext.std?.some((wording) => wording.id === id)) ?? [];
  // The index that the program computed earlier must not come to count as a number that nobody said.
  return {
    spleenIndex: kept.ext.spleenIndex,
    ...ext,
    std: [...earlier, ...(ext.std ?? [])],
    compared: [...(kept.ext.compared ?? []), ...(ext.compared ?? [])],
  };
}

/** An addition keeps what the doctor had typed, and that stays his own. */
const madeTexts = (secs: SectionTexts, kept: KeptDraft): SectionTexts =>
  Object.fromEntries(
    Object.entries(secs).map(([index, text]) => {
      const [earlier, made] = [kept.secs[+index], kept.made?.[+index]];
      if (earlier === undefined || made === undefined || made === earlier) return [index, text];
      const known = sentencesOf(earlier);
      return [index, lines(made, ...sentencesOf(text).filter((sentence) => !known.includes(sentence)))];
    }),
  );

/** What the doctor dictated once more stands there already. */
function withoutRepeats(text: string, earlier: string): string {
  if (!earlier || !text.startsWith(earlier)) return text;
  const known = new Set(sentencesOf(earlier).map(asPhrase));
  const repeated = sentencesOf(text.slice(earlier.length)).filter((sentence) => known.has(asPhrase(sentence)));
  const added = repeated.reduce((rest, sentence) => rest.replace(sentence, ''), text.slice(earlier.length));
  return repeated.length ? earlier + added.replace(/\s*\n\s*/g, '\n') : text;
}

/**
 * What the doctor says later takes the place of a norm that can't stand beside it. `earlier` holds what he had said in each
 * section before the draft was made or extended.
 */
function replaceContradicted(draft: KeptDraft, sections: readonly ReportSection[], earlier: readonly string[]): void {
  const addedIn = (at: number) => {
    const old = sentencesOf(earlier[at] ?? '');
    return sentencesOf(draft.secs[at] ?? '').filter((text) => !old.includes(text));
  };
  const conclusion = conclusionAt(sections);
  const found = sections.flatMap((_, at) => addedIn(at)).find((text) => !saysNormal(text));
  const replace = (at: number, was: string, now: string) => {
    draft.secs[at] = withoutSentence(draft.secs[at]!, was);
    const base = draft.base?.[at];
    if (base) draft.base![at] = { ...base, x: withoutSentence(base.x, was) };
    draft.replaced.push({ was, now });
  };
  for (const at of sections.keys())
    for (const was of sentencesOf(earlier[at] ?? '')) {
      const says = ` ${dPlain(was)} `;
      const now =
        at === conclusion
          ? (addedIn(at).find((text) => ` ${dPlain(text)} `.includes(says)) ?? (saysNormal(was) ? found : undefined))
          : addedIn(at).find((text) => deniesSame(text, was));
      if (!now || !draft.secs[at]?.includes(was)) continue;
      if (at === conclusion || saysNormal(was)) replace(at, was, now);
      // A finding may be another one than what was denied, so it waits for the doctor.
      else if (!draft.attention.includes(was)) draft.attention.push(was);
    }
}

/** What the first answer extends. */
const EMPTY: KeptDraft = { ...readKeptDraft({ secs: {} })!, checked: true, local: true };

/** `input` is what the answer was made from. */
export function mergeAnswer(report: OpenReport, answer: AssembledDraft, input: DraftInput): KeptDraft {
  const { text: selected, fromSections } = input;
  const kept = input.kept ?? EMPTY;
  const { sections } = report;
  const raw = report.raw.trim();
  const entries = draftSections(report, templateById(report.tpl));
  const earlier = entries.map(({ own, x }, i) => kept.secs[i] ?? (own ? x : ''));
  const fresh = (text: string, at: number) =>
    fromSections || entries[at]?.k ? text : withoutRepeats(text, earlier[at] ?? '');
  const lists = LISTS.map((name) => [name, [...kept[name], ...(answer[name] ?? [])]]);
  // As an editor will give it back, or the first look at the screen would count as a change of the description.
  const texts = Object.entries(answer.secs).map(([index, text]) => [index, tidyText(fresh(text, +index))]);
  const keptConclusionFits = !kept.ownConcl || kept.impressionInput === impressionSource(report, kept);

  const draft: KeptDraft = {
    ...kept,
    secs: { ...kept.secs, ...Object.fromEntries(texts) },
    ...(Object.fromEntries(lists) as Pick<KeptDraft, (typeof LISTS)[number]>),
    attention: [...new Set([...kept.attention, ...(answer.attention ?? [])])],
    replaced: [...kept.replaced],
    warn: {},
    concl: answer.concl && keptConclusionFits ? lines(kept.ownConcl, answer.concl) : '',
    checked: Boolean(answer.checked) && kept.checked,
    local: Boolean(answer.local) && kept.local,
    ext: mergedExtras(answer, input.kept),
    base: entries.map((entry, i) => (kept.secs[i] !== undefined && kept.base?.[i]) || entry),
    said: kept.said === kept.rawBase ? raw : lines(kept.said, selected),
    rawBase: raw,
    speechParts: [...(kept.speechParts.length ? kept.speechParts : [kept.said]), selected].filter(Boolean),
  };
  const isGenerated = fromSections
    ? answer.generatedConclusion
    : settleConclusion(draft, answer, kept, sections, earlier[conclusionAt(sections)] ?? '');
  if (isGenerated) Object.assign(draft, { impressionInput: impressionSource(report, draft), impressionEdited: false });

  if (!fromSections) replaceContradicted(draft, sections, earlier);
  draft.made = madeTexts(draft.secs, kept);
  // The answer was compared while the replaced sentences still stood beside the new ones.
  if (answer.warn && draft.replaced.length === kept.replaced.length) {
    const { meaning, review, routes } = answer.warn;
    draft.warn = { meaning, review, routes };
  }
  // An empty section that a phrase may belong to gets a text, too, so that the doctor can move the phrase there.
  const cues = (reviewOf(draft).routes ?? []).filter(({ to }) => !secPlain(sections[to]!));
  return { ...draft, secs: { ...Object.fromEntries(cues.map(({ to }) => [to, ''])), ...draft.secs } };
}
