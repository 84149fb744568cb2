/** How the other programs of the viewer reach the report. Importing this loads nothing of the editor. */
import type { ReportMeasure } from '../base/records/report.ts';
import { panelStudy } from './editor/panelStudy.ts';
import { report } from './report.ts';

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
   * Shows the panel and inserts the text into the active section, or where the `earlier` one still stands as it was
   * inserted. False when no section could take it.
   */
  addText(text: string, earlier?: string): Promise<boolean>;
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

/** By what they are the results of. */
const sent = new WeakMap<object, string>();

/**
 * Puts result lines into the report, unless it belongs to another study. The caller tells how that went. Corrected results
 * take the place of those that the same source gave before: two ejection fractions of one heart would contradict each other.
 */
export async function addToReport(studyUid: string, lines: readonly string[], source: object): Promise<boolean> {
  if (panelStudy()?.uid !== studyUid) return false;
  const text = lines.join('\n');
  const added = await report.addText(text, sent.get(source));
  if (added) sent.set(source, text);
  return added;
}
