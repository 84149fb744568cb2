import type { DataSet } from 'dicom-parser';
import type { SeriesClock } from '../../base/records/images.ts';
import { text } from '../file/fields.ts';

const STUDY_DATE = 'x00080020';
/** Date and time of the series, the acquisition, the content and the study. */
const CLOCKS = [
  ['x00080021', 'x00080031'],
  ['x00080022', 'x00080032'],
  ['x00080023', 'x00080033'],
  [STUDY_DATE, 'x00080030'],
] as const;

/** The series' own time as far as the file tells it, and not the study's, which is the same for all of them. */
export function seriesClock(ds: DataSet): SeriesClock {
  const studyDate = text(ds, STUDY_DATE);
  for (const [dateTag, timeTag] of CLOCKS) {
    const time = text(ds, timeTag);
    if (time) return { date: text(ds, dateTag) || studyDate, time };
  }
  return { date: studyDate, time: '' };
}
