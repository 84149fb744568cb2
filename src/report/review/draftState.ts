/** What the panel knows about assemblies; none of it is saved. */
import { isDictating } from '../dictation/dictationState.ts';
import type { OpenReport } from '../editor/openReport.ts';
import { panel, type StudyReport } from '../editor/state.ts';
import { draftInput } from './draftRequest.ts';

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

export const hasInput = ({ text } = draftInput()): boolean => text.length >= SHORTEST_INPUT;

export const canAssemble = (input = draftInput()): boolean => isAtRest() && hasInput(input);
