import type { SeriesRecord } from '../../base/records/series.ts';
import { studyTitle } from '../display/names.ts';
import { currentPatient, studiesByDate } from '../display/openStudies.ts';

/** The patient's series as menus list them; where several studies are open, each under its own heading. */
export function listByStudy<E>(row: (series: SeriesRecord) => E): (E | { header: string; literal: true })[] {
  const studies = studiesByDate(currentPatient());
  return studies.flatMap((study) => [
    ...(studies.length > 1 ? [{ header: studyTitle(study), literal: true } as const] : []),
    ...study.series.map(row),
  ]);
}
