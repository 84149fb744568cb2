// no-i18n-file: known misrecognitions and their report wording
/** Turns a routing plan into section texts. The doctor's words stay as they are; a rewording is only offered. */
import type { AssembledDraft, EditSuggestion, SectionTexts } from '../../../base/records/drafts.ts';
import type { DraftSection } from '../../../base/records/report.ts';
import { asSentence, distinct } from '../../language/forms.ts';
import { asWritten } from '../../language/spelling.ts';
import { meantBy } from './misheard.ts';
import { editKey, readEdits, reviewKey, withKnownSpelling } from './phraseEdits.ts';
import type { RoutingPlan } from './plan.ts';

const sentence = (text: string): string =>
  asSentence(
    withKnownSpelling(asWritten(text.trim().replace(/;$/, '')).replace(/\b([clst]\d\d?)([clst]\d\d?)\b/gi, '$1-$2')),
    '.!?…;',
  );

/** How the wording begins that completes the sentence before it. */
const RECESS = 'Правого латерального кармана.';

/** «…с деформацией. Правого латерального кармана» is one sentence that a pause has cut. */
function proposalFor(line: string, proposal: string, lineBefore = ''): Omit<EditSuggestion, 'to'> {
  if (!/деформацией\.$/i.test(lineBefore) || !proposal.startsWith(RECESS)) return { was: line, now: proposal };
  return {
    was: `${lineBefore}\n${line}`,
    now: `${lineBefore.slice(0, -1)} ${proposal[0]!.toLowerCase()}${proposal.slice(1)}`,
  };
}

/** `raw` is the phrase editor's answer, when it was asked. The caller adds the warnings once the text is final. */
export function assemble(
  sections: DraftSection[],
  plan: RoutingPlan,
  raw: string | null,
  fromSections = false,
): AssembledDraft {
  const edits = raw === null ? null : readEdits(raw);
  const secs: SectionTexts = {};
  const suggestions: EditSuggestion[] = [];
  const attention = [...plan.attention];
  let edited = 0;

  for (const { id, to, text } of plan.items) {
    const { t, k, x, own } = sections[to]!;
    const edit = edits?.get(id);
    const safe = edit && editKey(edit) === editKey(text) ? edit : null;
    const offered = edit && !safe && reviewKey(edit) === reviewKey(text) ? sentence(edit) : null;
    if (safe || offered) edited++;
    else if (edits) attention.push(text);

    const line = sentence(safe ?? text);
    const proposal = sentence(meantBy(t, line));
    if (offered && offered !== line && offered !== proposal) suggestions.push({ to, was: line, now: offered });
    if (proposal !== line) suggestions.push({ to, ...proposalFor(line, proposal, secs[to]?.split('\n').at(-1)) });

    // The panel itself merges an accepted conclusion with the doctor's own.
    const before = secs[to] ?? (own && !fromSections && k !== 'concl' ? x : '');
    secs[to] = before ? `${before}\n${line}` : line;
  }
  return { secs, suggestions, unclear: plan.unclear, attention: distinct(attention), edited };
}
