/** The conclusion that the panel offers from the findings, and how it notices that they changed afterwards. */
import type { SectionTexts } from '../../base/records/drafts.ts';
import { confirmedContent, draftInReport } from '../assistant/column/inReport.ts';
import { change } from '../document/changes.ts';
import { briefImpression } from '../drafting/aiKb.ts';
import { conclusionIndex } from '../drafting/sections.ts';
import { tidyText } from '../editor/markup.ts';
import type { OpenReport, OpenSection } from '../editor/openReport.ts';
import { hasGaps } from '../editor/readyText.ts';
import { asBefore, writeDraft } from '../editor/savedDraft.ts';
import { editedTemplate, secPlain } from '../editor/sectionText.ts';
import { type StudyReport, shownReport, templateById } from '../editor/state.ts';
import { saysCorrection } from '../language/corrections.ts';
import { entered } from './draftRequest.ts';
import { openDoubts, tail } from './keptDraft.ts';

export const STALE = 'Описание изменилось после вставки заключения. Сверьте заключение с описанием.';

/** The assistant writes in the shown report only. */
export const assistedIn = ({ live }: OpenReport) => (live === shownReport()?.live ? confirmedContent() : undefined);

function assistantContent(report: OpenReport): (string | number)[] | undefined {
  const { section = 0, text = '', concl = '', rec = '' } = assistedIn(report) ?? {};
  return text || concl || rec ? [section, text, concl, rec] : undefined;
}

/** The fingerprint of the description: all that a conclusion may have been made from. */
export function impressionSource(report: OpenReport): string {
  const described = report.sections.flatMap((section) => (section.k ? [] : [[section.t, secPlain(section)]]));
  const assisted = assistantContent(report);
  return JSON.stringify(assisted ? [...described, assisted] : described);
}

/** The conclusion was made from a description that has changed since. */
export function impressionChanged(report: OpenReport): boolean {
  const section = report.sections[conclusionIndex(report.sections)];
  // The assistant's tells of every finding as it stands by now.
  if (!section?.impressionInput || !secPlain(section) || assistedIn(report)?.concl) return false;
  return section.impressionInput !== impressionSource(report);
}

/** Empty when there is none to offer: the doctor has one, or the findings are not complete yet. */
export function impressionOffer(report: OpenReport): string {
  const { sections } = report;
  const draft = report.asm!;
  const at = conclusionIndex(sections);
  if (at < 0 || !draft.base || entered(report, at) || tail(report)) return '';
  // Without another wording to offer, a doubt says that the doctor took something back.
  if (openDoubts(report).some(({ maybe, why }) => !maybe && why === /* no-i18n */ 'смысл')) return '';
  if (draft.unclear.some(saysCorrection)) return '';
  if (report.live === shownReport()?.live && draftInReport()?.concl) return '';
  if (assistantContent(report)) return '';
  if (draft.checked && !draft.concl && draft.ext.alt) return '';

  const findings: SectionTexts = {};
  for (const [i, section] of sections.entries()) {
    if (section.k) continue;
    const template = templateById(report.tpl);
    if (editedTemplate(section, i, template) && hasGaps(section, template)) return '';
    findings[i] = entered(report, i);
  }
  const parts = draft.speechParts.length ? draft.speechParts : [draft.said];
  return tidyText((draft.checked && draft.concl) || briefImpression(draft.base, findings, parts));
}

export function putConclusion(report: OpenReport, text: string): void {
  const section = report.sections[conclusionIndex(report.sections)]!;
  writeDraft(section, text);
  Object.assign(section, { impressionInput: impressionSource(report), impressionEdited: undefined });
}

/** The program's, and not the doctor's by now. */
export const isOffered = ({ impressionInput, impressionEdited }: OpenSection): boolean =>
  Boolean(impressionInput && !impressionEdited);

/** A checked draft gets its conclusion unasked, and anew, until the doctor touches it. */
export function conclude(report: OpenReport): void {
  const at = conclusionIndex(report.sections);
  const section = report.sections[at];
  if (!report.asm!.checked || !section) return;
  if (section.before && isOffered(section)) report.sections[at] = asBefore(section);
  const offer = impressionOffer(report);
  if (offer) putConclusion(report, offer);
}

/** It is the doctor's, but he is told when the description changes behind it. */
export function noteConcluded(held: StudyReport): void {
  const impressionInput = impressionSource(held.report);
  change(held, ({ sections }) =>
    Object.assign(sections[conclusionIndex(sections)] ?? {}, { impressionInput, impressionEdited: true }),
  );
}

/** The doctor changed the text of a section: his own words are not taken for the program's any more. */
export function noteWritten(held: StudyReport, index: number): void {
  const section = held.report.sections[index]!;
  if (isOffered(section)) change(held, ({ sections }) => Object.assign(sections[index]!, { impressionEdited: true }));
  // The model's conclusion was verified against the text as it was.
  if (section.before) change(held, ({ asm }) => Object.assign(asm!, { warn: {}, ...(!section.k && { concl: '' }) }));
}
