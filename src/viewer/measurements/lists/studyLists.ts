/** Vertebra labels and ellipsoids lie in the patient, so a study has one list of each. */
import type { ImageRecord } from '../../../base/records/images.ts';
import type { Measurement, MeasurementKey } from '../../../base/records/measurements.ts';
import type { StudyRecord } from '../../../base/records/series.ts';
import { app } from '../../display/app.ts';

type Kind = 'vert' | 'ell3d';
type OfKind<K extends Kind> = Extract<Measurement, { type: K }>;

/** Under whichever series it was begun: the study may have been opened with other series then. */
function keyOfList({ series }: StudyRecord, kind: Kind): MeasurementKey {
  const keys = series.map(({ uid }) => `${uid}|${kind}`);
  return keys.find((key) => app.measures.get(key)?.length) ?? keys[0]!;
}

export function studyList<K extends Kind>(study: StudyRecord | undefined, kind: K): OfKind<K>[] {
  const list = study ? (app.measures.get(keyOfList(study, kind)) ?? []) : [];
  return list.filter((one): one is OfKind<K> => one.type === kind);
}

export function addToStudy(study: StudyRecord, record: OfKind<Kind>): void {
  const key = keyOfList(study, record.type);
  app.measures.set(key, [...(app.measures.get(key) ?? []), record]);
}

/** Whether a record's millimetres are those of an image of its study. A missing frame of reference fits any. */
export const inFrameOf = (record: { for?: string }, { frameOfReference }: ImageRecord): boolean =>
  !record.for || !frameOfReference || record.for === frameOfReference;
