/** How a program that works in steps describes itself to the step column. */
import type { SeriesRecord } from '../../../base/records/series.ts';
import type { AppState } from '../../display/app.ts';

/** The main button of a step. */
export interface StepAction {
  label: string;
  run(): unknown;
  disabled?: boolean;
}

/** What stands in the column under the hint. */
export interface StepBody {
  /** The body is built anew only when this or the main button changes, or when the redraw is forced. */
  key: string;
  /** Fills the emptied body. A control with `data-keep` gets the focus back from the one that had the same value. */
  fill(body: HTMLElement): void;
}

/** `done`, `body` and `next` are asked at every refresh and redraw. */
export interface Step {
  id: string;
  name: string;
  /** The button's tooltip, and the hint line while the step is current. */
  hint?: string;
  /** Runs when the step becomes current, with one of the program's series in the active viewport. */
  run?(): unknown;
  done?(): boolean;
  body?(): StepBody | null | undefined;
  next?(): StepAction | null | undefined;
}

/** What every program's window has, with or without a step column. */
export interface ProgramWindow {
  id: NonNullable<AppState['tool']>;
  name: string;
  /** Lays out the program's series, at the start and when the last viewport was emptied. By default one viewport. */
  layOut?(series: SeriesRecord): unknown;
}

export interface Tool extends ProgramWindow {
  steps: readonly Step[];
  /** The main button alone leads through the steps. */
  hideSteps?: boolean;
  /** Shows the notice about computed numbers. */
  calcNote?: boolean;
  /** Whether the steps can work on a series; by default on any. */
  owns?(series: SeriesRecord): boolean;
  /** A button that shows while the results are older than the settings. */
  recalculation?: { needed(): boolean; run(): Promise<unknown> };
  /** Awaited when the column's close button is pressed. */
  beforeClose?(): unknown;
}
