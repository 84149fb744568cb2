/** What the panel knows about assemblies; none of it is saved. */
import { isDictating } from '../dictation/dictationState.ts';
import type { OpenReport } from '../editor/openReport.ts';
import { withoutUnfilled } from '../editor/readyText.ts';
import { editedTemplate, enteredText } from '../editor/sectionText.ts';
import { panel, type StudyReport, shownReport, templateById } from '../editor/state.ts';
import { TITLES } from '../plainReport.ts';
import type { DraftInput } from './draftRequest.ts';
import { lines, tail } from './keptDraft.ts';

export type DraftAction = 'accept' | 'copy' | 'save' | 'note';

/** The assemblies of each report, which go on while the doctor is with another patient. Without `since` he is still asked. */
export const assemblies = new WeakMap<StudyReport, { since?: number; local: boolean }>();

/** Why there is no draft of a report as it stands. */
export const problems = new WeakMap<OpenReport, string>();

const SHORTEST_INPUT = 3;

/** Of the shown report. */
export const assemblyNow = () => assemblies.get(panel.shown!);
export const isAssembling = (): boolean => assemblyNow()?.since !== undefined;
/** Nothing is on its way that would change the report. */
export const isAtRest = (): boolean => !assemblyNow() && !isDictating();

export const buildHint = (): string =>
  assemblyNow()?.local
    ? 'Quillora распределяет фразы по разделам на компьютере.'
    : 'AI исправляет распознавание, Quillora собирает протокол по разделам.';

/** Minutes and seconds since a moment. */
export function clock(since: number): string {
  const seconds = Math.floor((Date.now() - since) / 1000);
  return `${Math.floor(seconds / 60)}:${String(seconds % 60).padStart(2, '0')}`;
}

export function entered({ sections, tpl }: OpenReport, index: number): string {
  const [section, template] = [sections[index]!, templateById(tpl)];
  const isEdited = editedTemplate(section, index, template);
  return enteredText(section, index, template, isEdited ? withoutUnfilled(section, template) : section);
}

/** What an assembly would take now: the words after the draft, the free dictation, or else the sections' text. */
export function draftInput(report = shownReport()): DraftInput {
  if (!report) return { text: '' };
  const { asm, raw } = report;
  const addition = tail(report);
  if (addition !== null) return { text: addition, kept: asm };
  if (asm || /[\p{L}\d]/u.test(raw)) return { text: raw.trim() };
  const written = report.sections.map(({ t, k }, i) => {
    const text = entered(report, i);
    return text && `${k ? TITLES[k] : t}: ${text}`;
  });
  return { text: lines(...written), fromSections: true };
}

export const hasInput = ({ text } = draftInput()): boolean => text.length >= SHORTEST_INPUT;

export const canAssemble = (input?: DraftInput): boolean => isAtRest() && hasInput(input);
