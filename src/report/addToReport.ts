/** How the other programs of the viewer reach the report. Importing this loads nothing of the editor. */
import type { ReportMeasure, ReportResult } from '../base/records/report.ts';
import type { StudyRecord } from '../base/records/series.ts';
import { setTyping, untilArrived } from '../kit/unsavedWork.ts';
import { panelStudy } from './editor/panelStudy.ts';
import { report } from './report.ts';

/** Names what a text is the result of. */
export interface ResultOrigin extends Omit<ReportResult, 'text'> {
  /** The title of its section, where reports have one for such results. */
  section?: string;
  /** What was measured: it finds the section of other reports. */
  about: string;
}

/** What an analysis program measured. */
export interface ProgramResult extends ResultOrigin {
  lines: readonly string[];
}

/** Whether the report has the result as it is now, another one of the same source, or none. */
export type FollowedResult = 'same' | 'other' | 'none';

export interface ReportPanel {
  /** The panel is shown: docked, floating or in its own window. */
  readonly open: boolean;
  /** The report being written belongs to this study's patient, so a look at the study doesn't turn it there. */
  staysFor(studyUid: string): boolean;
  /** This window dictates. */
  readonly listening: boolean;
  /** Without `local`, the second window of a monitor pair opens the report in the first. */
  toggle(show?: boolean, local?: boolean): Promise<void>;
  /** Shows the panel in this window and brings the window that holds it to the front. */
  focusPanel(): Promise<void>;
  /**
   * Shows the panel and inserts the text into the active section. A program's result goes where it belongs, in place of what
   * the same source gave before. False when no section could take it.
   */
  addText(text: string, origin?: ResultOrigin): Promise<boolean>;
  /** Corrects a result that the study's report has as it `was`. */
  followResult(study: StudyRecord, was: string, text: string, origin: ResultOrigin): Promise<FollowedResult>;
  /** False when the panel is hidden or shows another study. */
  receiveMeasurement(measure: ReportMeasure): boolean;
  /** Shows the panel, and starts or stops dictation in it. */
  dictate(local?: boolean): Promise<void>;
  /** Handles a phrase as if it was dictated. */
  heard(phrase: string): void;
  /** The finished report as plain lines; empty while none is shown. */
  text(): string;
  /** Ends dictation and saves what waits. Resolves to whether all of it is on disk. */
  finishShift(): Promise<boolean>;
}

declare module '../kit/registry.ts' {
  interface PageModules {
    Report: ReportPanel;
  }
}

/** Said when a program has no result any more. */
export const LEFT_IN_REPORT =
  'Этого результата больше нет, а в описании он остался. Сотрите его там, если он не нужен.';

const textOf = ({ lines }: ProgramResult) => lines.join('\n');

/** The strokes of a correction come one after another. */
const QUIET_MS = 300;

/** What each source gave last in this window. */
const given = new Map<string, string>();
/** Corrections that may go on, with what is to follow them. */
const corrected = new Map<string, { timer: number; follow: () => Promise<void> }>();
/** Each step goes on from what the one before has left in the report. */
let turn: Promise<unknown> = Promise.resolve();

/** The window may be closed right after the button was pressed, or after the last stroke. */
function inTurn<R>(step: () => Promise<R>): Promise<R> {
  const done = turn.then(step);
  turn = done.catch(() => {});
  return untilArrived(done);
}

const keyOf = (studyUid: string, { source }: ProgramResult) => `${studyUid} ${source}`;

/** Puts a result into the report, unless it belongs to another study. The caller tells how that went. */
export async function addToReport(studyUid: string, result: ProgramResult): Promise<boolean> {
  const text = textOf(result);
  const added = await inTurn(async () => panelStudy()?.uid === studyUid && report.addText(text, result));
  if (added) given.set(keyOf(studyUid, result), text);
  return added;
}

function followNow(key: string): Promise<void> {
  const { timer, follow } = corrected.get(key)!;
  clearTimeout(timer);
  corrected.delete(key);
  setTyping(followAll, corrected.size > 0);
  return inTurn(follow).catch(console.error);
}

const followAll = () => Promise.all([...corrected.keys()].map(followNow));

/**
 * Keeps the report in step with a result that is being corrected. One that the doctor left behind on another day, or in
 * another window, is not taken for this one: `differs` then tells him. So it does of one that is gone, which has no lines
 * and stays in the report. What a program has when it `opened` is no correction.
 */
export function followInReport(study: StudyRecord, result: ProgramResult, differs: () => void, opened = false): void {
  const [key, text] = [keyOf(study.uid, result), textOf(result)];
  if (opened || !given.has(key)) given.set(key, text);
  async function follow(): Promise<void> {
    const was = given.get(key)!;
    if (text) given.set(key, text);
    if ((await report.followResult(study, was, text, result)) === 'other') differs();
  }
  clearTimeout(corrected.get(key)?.timer);
  corrected.set(key, { follow, timer: window.setTimeout(() => void followNow(key), QUIET_MS) });
  setTyping(followAll, true);
}
