/** What a program tells the launcher about itself. See "How a program joins" in docs/architecture.md. */
import type { ViewerOpenOptions } from '../../base/records/opening.ts';
import type { SeriesRecord, StudyRecord } from '../../base/records/series.ts';
import type { Viewport } from '../display/viewport.ts';
import type { LauncherIcon } from './icons.ts';

/** One thing that can be done with a series: a row of the analysis menu and card, a button of the mode bar. */
export interface AnalysisItem {
  id: string;
  icon: LauncherIcon;
  name: string;
  /** The tooltip, and the second line in the analysis card. */
  title: string;
  /** The recommended next step. */
  rec?: boolean;
  /** The label of its hotkey. */
  key?: string;
  /** Lower ones stand first; 0 when absent. */
  order?: number;
  /** Gets the active viewport and its series. */
  run(viewport: Viewport, series: SeriesRecord): unknown;
}

/** A series is of the first of these kinds that fits it, and is offered the analysis of that kind only. */
export const SERIES_KINDS = [
  'subtraction',
  'longAxis',
  'flow',
  'dwi',
  'perfusion',
  'adcMap',
  'dixon',
  'angiography',
  'ct',
  'shortAxis',
  'dynamic',
] as const;
export type SeriesKind = (typeof SERIES_KINDS)[number];

export type SeriesTests = Partial<Record<SeriesKind, (series: SeriesRecord) => boolean>>;
export type OffersByKind = Partial<Record<SeriesKind, (series: SeriesRecord) => AnalysisItem[]>>;

/** What an order for a program's window may carry beside the program and the study. */
export type ProgramOptions = Pick<ViewerOpenOptions, 'seriesUid' | 'adcStart' | 'liverManual' | 'sourceSlice'>;

/**
 * Exported as `program` from a file `<id>.program.ts`. It is loaded with every viewer, and its tests and offers run at
 * every refresh of the interface: it stays small and reaches the program itself by `import()`.
 */
export interface ProgramEntry {
  /** As messages name it, without quotes. */
  name: string;
  /** The status line once its window was asked for, where the usual sentence with `name` does not fit. */
  openingText?: string;
  /** The same for a study without a fitting series. */
  noSeriesText?: string;

  /** Runs once when the viewer starts: for commands, chart providers and modes of the mode bar. */
  start?(): void;

  /** Tests for the kinds that only this program can tell: longAxis, flow, dixon, angiography, shortAxis. */
  recognises?: SeriesTests;
  offers?: OffersByKind;
  /** Offers for a series of any kind. They end the menu and the card, and are not in the mode bar. */
  furtherOffers?(series: SeriesRecord): AnalysisItem[];

  /** The series that it opens on when an order names none. */
  pickSeries?(study: StudyRecord): SeriesRecord | null | undefined;
  /** What the analysis card asks for; null disables its button. Without it the button follows `pickSeries`. */
  cardOptions?(study: StudyRecord): ProgramOptions | null;
  /** Takes over this window, whose active viewport shows the series. Absent when it has no window of its own. */
  open?(series: SeriesRecord, options: ViewerOpenOptions, study: StudyRecord): unknown;
  /** For a program that chooses by itself: called in place of `pickSeries` and `open` when an order names no series. */
  openStudy?(study: StudyRecord): unknown;
}
