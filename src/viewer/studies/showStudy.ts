/** How a study is laid out when it is opened. */

import type { StudyRecord } from '../../base/records/series.ts';
import { pref } from '../../kit/preferences/preferences.ts';
import { app } from '../display/app.ts';
import { viewerEvents } from '../display/events.ts';
import { leaveEveryMode } from '../display/modes.ts';
import { applyDocLayout } from './layouts/applyDocLayout.ts';
import { docLayouts, layoutFits, READY_LAYOUTS } from './layouts/docLayouts.ts';
import { plainStudy } from './layouts/plainStudy.ts';

/** Only the first layout that suits is tried. */
function openInLayout(study: StudyRecord, prev: string | undefined): boolean {
  const own = docLayouts().find((layout) => layout.auto && layoutFits(layout, study));
  if (own && applyDocLayout(study, own, prev)) return true;
  const ready = pref('osr_open_two') === 'ready' && READY_LAYOUTS.find((layout) => layoutFits(layout, study));
  return !!ready && applyDocLayout(study, ready, prev, true);
}

export function showStudy(study: StudyRecord): void {
  leaveEveryMode();
  // Undoing goes back to the grid that the doctor had before any layout.
  const prev = app.hang?.prev;
  app.hang = null;
  if (!openInLayout(study, prev)) {
    plainStudy(study);
    viewerEvents.emit('hangChanged');
  }
  viewerEvents.emit('studyShown');
}
