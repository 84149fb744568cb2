/** A study as the list shows it: the record of the index, and what is read from it often. */

import type { SeriesSummary, StudyListEntry } from '../../base/records/studies.ts';
import { identitiesOf } from '../../dicom/recognising/samePatient.ts';
import { plainName } from './naming.ts';

export interface ListedStudy extends StudyListEntry {
  /** The modalities of its series, documents last: "MR, PT, SR". */
  mods: string;
  /** Those without the documents. */
  pictured: string[];
  nseries: number;
  /** Studies with the same key are folded into one row. */
  patient: string;
  /** The ID and the name as they were recorded: patients are counted by them. */
  recorded: string;
  /** What may tell that another study is the same person's. */
  identities: string[];
  /** It is arriving and not in the index yet. */
  live?: true;
}

const modalitiesIn = (series: SeriesSummary[]): string[] => [
  ...new Set(series.flatMap(({ modality }) => modality || [])),
];

export function listedStudy(entry: StudyListEntry): ListedStudy {
  const series = Object.values(entry.series);
  const pictures = series.map(({ count }) => count);
  const pictured = modalitiesIn(series.filter(({ count }) => count));
  const identities = identitiesOf(entry);
  const [identity = `st:${entry.studyUid}`] = identities;
  const mods = [...new Set([...pictured, ...modalitiesIn(series)])].join(', ');
  return {
    ...entry,
    mods,
    pictured,
    nseries: pictures.filter(Boolean).length,
    count: pictures.reduce((sum, count) => sum + count, 0),
    // Clinics give one ID to several people now and then, and nobody may disappear under another's name.
    patient: `${identity}|${identity.startsWith('id:') ? plainName(entry).toUpperCase() : entry.birth}`,
    recorded: `${entry.patientId}\n${entry.patientName}`,
    identities,
  };
}

export const modalitiesOf = ({ mods }: ListedStudy): string[] => (mods ? mods.split(', ') : []);
