/** Which study the viewports are laid out for, and which ones were before. */
import type { StudyRecord } from '../../../base/records/series.ts';
import { app } from '../../display/app.ts';
import { studiesInView, studyOf } from '../../display/openStudies.ts';
import { checkShown } from '../../display/shown.ts';

export function beginReading({ uid }: StudyRecord): void {
  app.readingOrder = [...app.readingOrder.filter((other) => other !== uid), uid];
  checkShown();
}

/** A study that came into some of the viewports later, say to be compared, is a guest there. */
export function studyBeingRead(): StudyRecord | undefined {
  const shown = studiesInView();
  return shown.find(isLastRead) ?? studyOf(app.active?.series) ?? shown[0];
}

export const isLastRead = ({ uid }: StudyRecord): boolean => uid === app.readingOrder.at(-1);

export function lastRead(studies: readonly StudyRecord[]): StudyRecord | undefined {
  const uid = app.readingOrder.findLast((one) => studies.some((study) => study.uid === one));
  return studies.find((study) => study.uid === uid);
}
