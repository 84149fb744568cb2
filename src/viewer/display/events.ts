/** What the core of the viewer announces. Features listen; the core knows none of them. */
import { createEmitter } from '../../base/events.ts';
import type { Measurement } from '../../base/records/measurements.ts';
import type { StudyRecord } from '../../base/records/series.ts';
import type { Viewport } from './viewport.ts';

export interface ViewerEvents {
  /** The doctor stepped through a viewport's slices; linked viewports have followed already. */
  sliceChanged: [viewport: Viewport];
  /** A viewport got another series, or another phase, echo or b-value of its series. */
  seriesChanged: [viewport: Viewport];
  activeChanged: [viewport: Viewport];
  /** A viewport is about to be drawn. This is the hot path: listeners return at once unless it is theirs. */
  beforeFrame: [viewport: Viewport];
  /** The doctor finished a measurement. `measurementsChanged` follows. */
  measurementAdded: [viewport: Viewport, measurement: Measurement];
  /** A change of stored measurements is complete: it wants saving. `measurementsChanged` follows. */
  measurementsEdited: [];
  /** Measurements were added, moved, selected or removed; also at each step of a drag. */
  measurementsChanged: [];
  layoutChanged: [spec: string];
  /** A viewport leaves the grid. */
  viewportClosed: [viewport: Viewport];
  /** The view or the whole study was set back to its start. */
  viewReset: [];
  /** The doctor opened a study for reading, and all its files were read: features may point to what it holds. */
  studyOpened: [study: StudyRecord];
  /** `app.studies` no longer holds one or more studies: whatever is kept for them can go. */
  studyClosed: [];
  /** The main process knows which studies are open here now. */
  studiesReported: [];
}

export const viewerEvents = createEmitter<ViewerEvents>();
