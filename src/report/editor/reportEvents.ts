/** What the rooms of the panel tell each other. Who asks another one something imports it. */
import { createEmitter } from '../../base/events.ts';

export const reportEvents = createEmitter<{
  /** Another report is shown, or none. */
  shown: [];
  templateDrawn: [];
  /** After every edit, typed or made by the program. */
  changed: [];
  /** The shown report got other content as a whole: by undo, a template, starting over or another window's save. */
  replaced: [];
  /** The report's template has another region for the assistant, or none: the panel's usual width differs. */
  regionChanged: [];
  /** The simple window, free dictation, typing or the assistant column was switched. */
  modeChanged: [];
  /** The controls are out of date: dictation or an assembly began or ended, or the drafts were drawn. */
  refresh: [];
  /** The report is about to leave the panel or to be assembled, and a phrase may still be being typed. */
  leaving: [];
}>();

/** For a control that follows the report and whatever is going on in the panel. */
export function onPanelChange(draw: () => void): void {
  for (const event of ['refresh', 'changed', 'modeChanged'] as const) reportEvents.on(event, draw);
}

export const refreshPanel = (): void => reportEvents.emit('refresh');
