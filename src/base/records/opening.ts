export const PROGRAM_MODES = [
  'ortho',
  'perf',
  'adc',
  'tic',
  'angio',
  'vurare',
  'flow',
  'lax',
  'cpr',
  'mip',
  'vr',
  'run',
  'vessels',
  'subtract',
  'liver',
] as const;
export type ProgramMode = (typeof PROGRAM_MODES)[number];

/** What an order to open files in a viewer carries beside the paths. Every field may be absent. */
export interface ViewerOpenOptions {
  /** Study to show first; it also decides which window takes the paths. */
  focusStudy?: string;
  seriesUid?: string;
  /** Open in a window of its own, placed by the desktop. */
  newWindow?: boolean;
  /** The screen rectangle (the clicked row) out of which the window grows. */
  from?: Record<'x' | 'y' | 'width' | 'height', number>;
  /** Study to show beside the focused one. */
  compare?: string;
  /** The window becomes this program's workstation. */
  mode?: ProgramMode;
  liverManual?: boolean;
  sourceSlice?: number;
  /** The window that asks hides the patients' names, so the new one does too. */
  hideName?: boolean;
  adcStart?: 'calculate' | 'scanner' | 'hist';
  run?: 'ct-lungs' | 'ct-dose';
  /** Set by the main process alone: the second window of a monitor pair. */
  monitorView?: boolean;
  /** Set by the main process alone: the paths are computed series of this open study. */
  derivedStudy?: string;
  /** Set by the main process alone: other orders may bring more of what the doctor picked together with these paths. */
  oneOfSeveral?: boolean;
}

/** What a viewer works on with a program: series by their UIDs in the files, none for the whole study. */
export interface SeriesWork {
  mode: ProgramMode;
  study: string;
  series: readonly string[];
}
