/** What all DSC series of a window share. */
import { createEmitter } from '../../base/events.ts';
import type { SeriesRecord } from '../../base/records/series.ts';

export const state = {
  /** The settings changed after the last calculation began. */
  dirty: false,
  /** The next click on an image names an artery. */
  picking: false,
  /** The series that the settings panel was last opened for. */
  panelSeries: undefined as SeriesRecord | undefined,
  lit: null as { source: SeriesRecord; index: number } | null,
};

export const perfusionEvents = createEmitter<{
  dirtyChanged: [];
  /** The arteries, or the wait for a click on one. */
  arteriesChanged: [];
  litChanged: [];
}>();

export function setDirty(dirty: boolean): void {
  if (state.dirty === dirty) return;
  state.dirty = dirty;
  perfusionEvents.emit('dirtyChanged');
}

export const NO_SERIES = 'Откройте серию перфузии (T2*, много фаз одного среза)';
