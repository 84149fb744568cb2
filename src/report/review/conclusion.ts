/** The conclusion that the panel offers from the findings, and how it notices that they changed afterwards. */
import type { KeptDraft } from '../../base/records/drafts.ts';
import { confirmedContent, draftInReport } from '../assistant/column/inReport.ts';
import { change } from '../document/changes.ts';
import { impressionDraft } from '../drafting/aiKb.ts';
import { conclusionIndex } from '../drafting/sections.ts';
import { tidyText } from '../editor/markup.ts';
import type { OpenReport } from '../editor/openReport.ts';
import { hasGaps } from '../editor/readyText.ts';
import { editedTemplate, secPlain } from '../editor/sectionText.ts';
import { type StudyReport, shownReport, templateById } from '../editor/state.ts';
import { saysCorrection } from '../language/corrections.ts';
import { entered } from './draftRequest.ts';
import { openDoubts, tail } from './keptDraft.ts';

export const STALE = 'Описание изменилось после вставки заключения. Сверьте заключение с описанием.';

/** The assistant writes in the shown report only. */
function assistantContent(report: OpenReport): (string | number)[] | undefined {
  if (report !== shownReport()) return undefined;
  const { section = 0, text = '', concl = '', rec = '' } = confirmedContent() ?? {};
  return text || concl || rec ? [section, text, concl, rec] : undefined;
}

/** The fingerprint of the description: all that a conclusion may have been made from. */
export function impressionSource(report: OpenReport, draft?: KeptDraft | null): string {
  const described = report.sections.flatMap((section, i) =>
    section.k ? [] : [[section.t, draft?.secs[i] ?? secPlain(section)]],
  );
  const assisted = assistantContent(report);
  return JSON.stringify(assisted ? [...described, assisted] : described);
}

/** The conclusion was made from a description that has changed since. */
export function impressionChanged(report: OpenReport, draft?: KeptDraft | null): boolean {
  const at = conclusionIndex(report.sections);
  const section = report.sections[at];
  const source = draft?.impressionInput ?? section?.impressionInput;
  if (!section || !source || !(draft?.secs[at] ?? secPlain(section))) return false;
  return source !== impressionSource(report, draft);
}

/** Empty when there is none to offer: the doctor has one, or the findings are not complete yet. */
export function impressionOffer(report: OpenReport, draft: KeptDraft): string {
  const { sections } = report;
  const at = conclusionIndex(sections);
  if (at < 0 || !draft.base || draft.secs[at] || entered(report, at) || tail({ ...report, asm: draft })) return '';
  // Without another wording to offer, a doubt says that the doctor took something back.
  if (openDoubts(draft).some(({ maybe, why }) => !maybe && why === /* no-i18n */ 'смысл')) return '';
  if (draft.unclear.some(saysCorrection)) return '';
  if (report === shownReport() && draftInReport()?.concl) return '';
  if (assistantContent(report)) return '';
  if (draft.checked && !draft.concl && draft.ext.alt) return '';

  const findings = { ...draft.secs };
  for (const [i, section] of sections.entries()) {
    if (section.k || i in draft.secs) continue;
    const template = templateById(report.tpl);
    if (editedTemplate(section, i, template) && hasGaps(section, template)) return '';
    const text = entered(report, i);
    if (text) findings[i] = text;
  }
  const parts = draft.speechParts.length ? draft.speechParts : [draft.said];
  return tidyText((draft.checked && draft.concl) || impressionDraft(draft.base, findings, parts));
}

export function putConclusion(report: OpenReport, draft: KeptDraft, text: string): void {
  Object.assign(draft, { impressionInput: impressionSource(report, draft), impressionEdited: false });
  draft.secs[conclusionIndex(report.sections)] = text;
}

/** A checked draft gets its conclusion unasked, and anew, until the doctor touches it. */
export function conclude(report: OpenReport, draft: KeptDraft): void {
  const at = conclusionIndex(report.sections);
  const before = draft.secs[at];
  if (!draft.checked || at < 0 || (before && before !== draft.ownConcl)) return;
  if (before) delete draft.secs[at];
  draft.ownConcl = impressionOffer(report, draft) || undefined;
  if (draft.ownConcl) putConclusion(report, draft, draft.ownConcl);
}

/** The doctor changed the text of a section, or the draft's for it: his own words are not taken for the program's any more. */
export function noteWritten(held: StudyReport, index: number): void {
  const { sections, asm } = held.report;
  const { k, impressionInput, impressionEdited } = sections[index]!;
  if (asm?.secs[index] !== undefined) {
    // The model's conclusion was verified against the text as it was.
    const concluded = k === 'concl' ? { impressionEdited: true, ownConcl: undefined } : !k && { concl: '' };
    change(held, (report) => Object.assign(report.asm!, { warn: {}, ...concluded }));
  } else if (impressionInput && !impressionEdited)
    change(held, (report) => Object.assign(report.sections[index]!, { impressionEdited: true }));
}
