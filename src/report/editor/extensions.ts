/**
 * Where dictation, drafts, the history and the assistant join the editor. Each listens to `reportEvents`, puts its
 * elements into `ui.slots`, and sets its member of `extensions` for the questions that the editor has to ask it.
 * The editor works without any of them.
 */
import { createEmitter } from '../../base/events.ts';
import type { MeasureRef, ReportMeasure, ReportTemplate } from '../../base/records/report.ts';
import type { VoiceCommand } from './commands.ts';
import type { OpenReport } from './openReport.ts';

import type { ConfirmedContent } from './sectionText.ts';
import type { StudyReport } from './state.ts';

export interface ReportEvents {
  panelShown: [];
  /** A report came from its file. Its records may still be put right. */
  loaded: [report: OpenReport];
  /** Another report is shown, or none. */
  shown: [];
  templateDrawn: [template: ReportTemplate | undefined];
  /** After every edit, typed or made by the program. */
  changed: [report: OpenReport];
  /** A phrase was added to the free dictation. */
  dictated: [held: StudyReport];
  /** The shown report got other content as a whole: by undo, a template, starting over or another window's save. */
  replaced: [report: OpenReport];
  /** The report's template has another region for the assistant, or none: the panel's usual width differs. */
  regionChanged: [];
  /** The simple window, free dictation, typing or the assistant column was switched. */
  modeChanged: [];
  /** The controls are out of date: dictation or an assembly began or ended, or the drafts were drawn. */
  refresh: [];
  /** A click in the sections, before the editor looks at it. `preventDefault` claims it. */
  sectionClick: [click: MouseEvent];
  /** The report is about to leave the panel or to be assembled, and a phrase may still be being typed. */
  leaving: [];
  /** A section has a changed template with open numbers or choices; the doctor is told `message`. */
  unfinished: [message: string];
}

export const reportEvents = createEmitter<ReportEvents>();

/** For a control that follows the report and whatever is going on in the panel. */
export function onPanelChange(draw: () => void): void {
  for (const event of ['refresh', 'changed', 'modeChanged'] as const) reportEvents.on(event, () => draw());
}

export const refreshPanel = (): void => reportEvents.emit('refresh');

export interface Dictation {
  /** There is a speech model, or one to download. */
  readonly available: boolean;
  readonly listening: boolean;
  /** Listening, starting or stopping. */
  readonly busy: boolean;
  /** Starts or stops, with the panel shown. */
  toggle(): Promise<void>;
  stop(assemble: boolean): Promise<void>;
  /** The panel goes on to another report. */
  turnAway(): Promise<void>;
  getSecondModel(): void;
}

/** Free dictation and the draft that is assembled from it. */
export interface Drafts {
  /** For the shown report. */
  readonly assembling: boolean;
  /** The consent question is open. */
  readonly asking: boolean;
  readonly canAssemble: boolean;
  /** With the cloud model, where there is one. */
  assemble(): void;
  assembleLocally(): void;
  drop(): void;
  /** A phrase without what it says of the patient's person, and that. */
  withoutPatient(phrase: string, patient: string): { text: string; removed: string[] };
  /** The conclusion was made from a description that has changed since. */
  isStale(report: OpenReport): boolean;
  /** Why the report may not leave unasked, for whoever can't ask; empty when it may. */
  whyHeld(held: StudyReport): string;
  /** Before the report leaves the panel. False stops that; the doctor was told why. */
  takeDraft(action: 'copy' | 'save' | 'note'): boolean;
}

/** The assistant's open finding, as the sections show it. */
export interface AssistantDraft {
  /** Of the sections that it may go to. */
  names: string[];
  view: Node;
  /** While a conclusion is offered, or accepted (`ok`). */
  concl?: { text: string; rec: string; ok: boolean; accept(): void; remove(): void } | null;
}

/** A row of the history of what was said and done. */
export interface HistoryItem {
  at: number;
  /** A text is translated; the doctor's own words come in an element that is not. */
  title: string | Node;
  detail: string | Node;
  remove(): void;
}

/** Values in millimetres or degrees, and the measurement that they follow. */
export interface Measured {
  vals: number[];
  ref?: MeasureRef;
}

export interface Assistant {
  draft(): AssistantDraft | null;
  items(): HistoryItem[];
  /** It has a region for the report's template, and so a column. */
  readonly hasRegion: boolean;
  /** Items that wait for the doctor's decision. */
  readonly pending: number;
  /** With the names of the sections that it may go to. */
  ready(): (Omit<ConfirmedContent, 'section'> & { names: string[] }) | null;
  /** Each answers whether it took what is offered: a command, its open card a phrase, a phrase as a new card, a size. */
  obey(command: VoiceCommand): boolean;
  hear(phrase: string): boolean;
  maybeOpen(phrase: string): boolean;
  takeSize(measure: ReportMeasure): boolean;
  /** `followed` gives the same object for a measurement that has not changed. Answers with the new size, if any. */
  followSizes(followed: (value: Measured) => Measured): string;
}

export interface History {
  readonly count: number;
  toggle(): void;
}

export const extensions: { dictation?: Dictation; drafts?: Drafts; assistant?: Assistant; history?: History } = {};

/** Dictation or an assembly runs: the report must stay the one that it is. */
export const isBusy = (): boolean => Boolean(extensions.dictation?.busy || extensions.drafts?.assembling);
