/** Which study the viewports are laid out for, and which ones were before. */
import type { StudyRecord } from '../../../base/records/series.ts';
import { app } from '../../display/app.ts';
import { studyOf } from '../../display/openStudies.ts';

/** UIDs, the last one read at the end. */
let read: string[] = [];

export function beginReading({ uid }: StudyRecord): void {
  read = [...read.filter((other) => other !== uid), uid];
}

/** A study that came into some of the viewports later, say to be compared, is a guest there. */
export function studyBeingRead(): StudyRecord | undefined {
  const shown = app.studies.filter((study) => app.viewports.some(({ series }) => studyOf(series) === study));
  const study =
    shown.find(({ uid }) => uid === read.at(-1)) ?? shown.find((one) => one === studyOf(app.active?.series));
  const reading = study ?? shown[0];
  if (reading) beginReading(reading);
  return reading;
}

export function lastRead(studies: readonly StudyRecord[]): StudyRecord | undefined {
  const uid = read.findLast((one) => studies.some((study) => study.uid === one));
  return studies.find((study) => study.uid === uid);
}
