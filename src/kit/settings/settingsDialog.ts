/** What the drawing of a section may use of the dialog around it. */
import type { AppInfo } from '../../base/records/program.ts';
export interface SettingsDialog {
  /** The program's own setup, as it was when the dialog opened. */
  readonly setup: AppInfo | null;
  /** The size of the interface, which the doctor may have changed since. */
  zoom: number;
  redraw(): void;
  close(): void;
}
