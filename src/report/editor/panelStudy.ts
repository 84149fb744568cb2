import type { StudyRecord } from '../../base/records/series.ts';
import { app } from '../../viewer/display/app.ts';
import { studyOf } from '../../viewer/display/openStudies.ts';

/** The study whose report the panel shows, or is about to show. */
export const panelStudy = (): StudyRecord | undefined => studyOf(app.active?.series) ?? app.studies[0];
