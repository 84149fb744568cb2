import { viewerEvents } from '../display/events.ts';
import { drawAll } from '../display/redraw.ts';

/** Ends a change of stored measurements: it is saved soon, and viewports and charts follow. */
export function measuresChanged(): void {
  viewerEvents.emit('measurementsEdited');
  drawAll();
  viewerEvents.emit('measurementsChanged');
}
