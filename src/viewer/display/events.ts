/** What the core of the viewer announces. Features listen; the core knows none of them. */
import { createEmitter } from '../../base/events.ts';
import type { ImageRecord } from '../../base/records/images.ts';
import type { Measurement } from '../../base/records/measurements.ts';
import type { ImagePoint } from '../../base/records/points.ts';
import type { SeriesRecord, StudyRecord } from '../../base/records/series.ts';
import type { Shown } from './shown.ts';
import type { Viewport } from './viewport.ts';

export interface ViewerEvents {
  /** The window shows another patient, study or series, or the doctor turned to another one of those in view. */
  shownChanged: [now: Shown, before: Shown];
  /** The doctor stepped through a viewport's slices; linked viewports have followed already. */
  sliceChanged: [viewport: Viewport];
  /** Links and comparisons follow this step; `sliceChanged` comes after. `moved` is false at the ends of the stack. */
  sliceStepped: [viewport: Viewport, moved: boolean];
  /** A viewport gives up its series for the next one, or for none: what belongs to the old one ends. */
  seriesLeft: [viewport: Viewport, next: SeriesRecord | null];
  /** A viewport got another series, or another phase, echo or b-value of its series. */
  seriesChanged: [viewport: Viewport];
  /** The doctor is about to give a viewport another series, which then can't stay in a mode of several viewports. */
  beforeSeriesPick: [viewport: Viewport];
  /** The doctor gave a viewport another series. */
  seriesPicked: [viewport: Viewport];
  /** The points of an unfinished measurement mean nothing in the plane or slab that comes now. */
  beforePlane: [viewport: Viewport];
  /** A viewport got another plane or slab, and is drawn next. */
  planeChanged: [viewport: Viewport];
  /** The doctor works in this viewport: activated it, or moved its slice. */
  viewportTouched: [viewport: Viewport];
  /** A viewport fills the grid, or no longer does. */
  maximizedChanged: [viewport: Viewport];
  /** Images are about to take the whole screen. */
  beforeClean: [];
  /** The doctor marked a point of this viewport's image: the others go to its slice. */
  pointLocated: [viewport: Viewport, point: ImagePoint];
  /** The pixels of an image were read from its file, and are not in use yet. */
  pixelsRead: [image: ImageRecord];
  /** A viewport is about to draw another image than last time. */
  imageChanged: [viewport: Viewport];
  /** A viewport is about to be drawn. This is the hot path: listeners return at once unless it is theirs. */
  beforeFrame: [viewport: Viewport];
  /** The picture is ready, and nothing is drawn over it yet. As hot. */
  pictureReady: [viewport: Viewport];
  /** The doctor finished a measurement. `measurementsChanged` follows. */
  measurementAdded: [viewport: Viewport, measurement: Measurement];
  /** A change of stored measurements is complete: it wants saving. `measurementsChanged` follows. */
  measurementsEdited: [];
  /** Stored measurements came from the disk, also those that another window has changed. */
  measurementsRead: [];
  /** Measurements were added, moved, selected or removed; also at each step of a drag. */
  measurementsChanged: [];
  /** `extending`: the grid grows around the viewports that stand in it. */
  beforeLayout: [spec: string, extending: boolean];
  /** `app.hang`, the layout that a study was opened in, or the studies or layouts that it names. */
  hangChanged: [];
  layoutChanged: [spec: string];
  /** The window went from the simple to the full view, or back. */
  viewModeChanged: [];
  /** Linked viewports were panned together, by so many pixels on the screen. */
  linkedPanned: [source: Viewport, by: [dx: number, dy: number]];
  /** A double click that was not for a measurement. */
  doubleClicked: [];
  /** A viewport leaves the grid. */
  viewportClosed: [viewport: Viewport];
  /** The view or the whole study was set back to its start. */
  viewReset: [];
  /** The doctor opened a study for reading, and all its files were read: features may point to what it holds. */
  studyOpened: [study: StudyRecord];
  /** Images of an open study came again with other data, and its records tell that. */
  studyCorrected: [study: StudyRecord];
  /** The doctor turned to a study, and its viewports are filled. */
  studyShown: [];
  /** The viewports are about to be given to another study, or to a comparison. */
  beforeTurningAway: [];
  /** One or more studies are about to be closed: work on them is saved now. */
  beforeStudyClosed: [];
  /** `app.studies` no longer holds one or more studies: whatever is kept for them can go. */
  studyClosed: [];
  /** The series column was drawn without any study. */
  columnEmptied: [];
  /** The main process knows which studies are open here now. */
  studiesReported: [];
}

export const viewerEvents = createEmitter<ViewerEvents>();
