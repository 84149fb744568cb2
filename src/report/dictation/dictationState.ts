/** What the dictation's controls show. */
import { refreshPanel } from '../editor/reportEvents.ts';

export const dictation = {
  /** This computer has a speech model, or can download one. */
  available: true,
  listening: false,
  /** The microphone is being opened, or a speech model downloaded. */
  starting: false,
  stopping: false,
  /** The engine hears speech. */
  hearing: false,
  /** Loudness of the last block, from 0 to 1. */
  level: 0,
  /** When the recording began. */
  since: 0,
  /** Stands on the state line in place of the usual hint. */
  note: '',
};

/** Listening, starting or stopping. */
export const isDictating = (): boolean => dictation.listening || dictation.starting || dictation.stopping;

export function update(change: Partial<typeof dictation>): void {
  Object.assign(dictation, change);
  refreshPanel();
}
