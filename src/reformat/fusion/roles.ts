/** Which of the two series is which, in the words and colours that the picture and the bar share. */
import type { SeriesRecord, StudyRecord } from '../../base/records/series.ts';
import { likelySamePatient } from '../../dicom/recognising/samePatient.ts';
import { fmtDate } from '../../kit/wording/dates.ts';
import { studiesOf, studyOf } from '../../viewer/display/openStudies.ts';
import type { FusionOverlay, Side } from './state.ts';

const NEW_COLOUR = '#4fc3ff';
const OLD_COLOUR = '#ffb347';

export interface FusionRole {
  tag: string;
  /** Recorded: the study's date and the series' description. */
  text: string;
  colour: string;
}

export interface Roles extends Record<Side, FusionRole> {
  /** Two studies of different days, so one is the earlier. */
  known: boolean;
  baseNewer: boolean;
  otherStudy: boolean;
  otherPatient: boolean;
}

/** Also for a series whose record was replaced when its study grew. */
export const openStudyOf = (series: SeriesRecord | null): StudyRecord | undefined =>
  studyOf(series) ?? studiesOf(series?.images.slice(0, 1) ?? [])[0];

const CURRENT = { tag: 'Текущее', colour: NEW_COLOUR };
const PREVIOUS = { tag: 'Предыдущее', colour: OLD_COLOUR };
const IN_VIEWPORT = { tag: 'В окне', colour: NEW_COLOUR };
const LAID_OVER = { tag: 'Наложено', colour: OLD_COLOUR };

const textOf = (study: StudyRecord | undefined, series: SeriesRecord | null) =>
  [fmtDate(study?.date), series?.desc].filter(Boolean).join(' · ');

export function roles({ vp, series }: FusionOverlay): Roles {
  const own = openStudyOf(vp.series);
  const other = openStudyOf(series);
  const known = !!own?.date && !!other?.date && own.date !== other.date;
  const baseNewer = known && own.date > other.date;
  const dated = baseNewer ? ([CURRENT, PREVIOUS] as const) : ([PREVIOUS, CURRENT] as const);
  const [base, ov] = known ? dated : [IN_VIEWPORT, LAID_OVER];
  const otherStudy = !!other && other !== own;
  return {
    base: { ...base, text: textOf(own, vp.series) },
    ov: { ...ov, text: textOf(other, series) },
    known,
    baseNewer,
    otherStudy,
    otherPatient: otherStudy && !!own && !likelySamePatient(own, other),
  };
}
