/** Whether two studies belong to one person, as surely as each question needs it. */
import type { ImageRecord } from '../../base/records/images.ts';
import { UNKNOWN_UID } from '../../base/records/images.ts';
import type { StudyRecord } from '../../base/records/series.ts';
import type { Person } from '../../base/records/studies.ts';
import { mayBeSameName } from '../patient/sameName.ts';
import { hasRecordedName, isPlaceholder } from './recordedName.ts';

/** Many people go by one "name": those whose identity was removed, and those who were found without papers. */
const isRealName = (text: string): boolean => hasRecordedName(text) && !isPlaceholder(text);
/** Hospitals number those whom nobody knows. */
export const isRealId = (text: string): boolean => isRealName(text) || /^(?!\s*ANON).*[1-9]/i.test(text);

const plainName = (name: string): string =>
  name
    .replace(/[\s^]+/g, ' ')
    .trim()
    .toUpperCase();

/** What may tell that studies are of one person. Removed identities tell nothing. */
export function identitiesOf({ patientId, patientName }: Pick<Person, 'patientId' | 'patientName'>): string[] {
  const name = plainName(patientName);
  return [isRealId(patientId) ? `id:${patientId}` : '', isRealName(name) ? `nm:${name}` : ''].filter(Boolean);
}

/**
 * What studies of one person have in common: the date of birth with a real ID, or else with a real name. Two clinics may
 * give one ID to two people.
 */
export function personKey(person: Person): string | null {
  const [first] = identitiesOf(person);
  return first ? `${first}|${person.birth}` : null;
}

/** Whether the names say nothing against one person. */
export function namedAlike(a: Pick<Person, 'patientName'>, b: Pick<Person, 'patientName'>): boolean {
  const [name, other] = [plainName(a.patientName), plainName(b.patientName)];
  return name === other || !isRealName(name) || !isRealName(other);
}

/**
 * The files speak for one person: a real ID, or else a real name with no other date of birth. Clinics give one ID to
 * several people now and then; these have another name and another date of birth.
 */
export function likelySamePatient(a: Person, b: Person): boolean {
  const bornApart = a.birth && b.birth && a.birth !== b.birth;
  if (a.patientId === b.patientId && isRealId(a.patientId)) return !bornApart || namedAlike(a, b);
  // Of all studies in the database: what takes longest is asked last.
  return !bornApart && plainName(a.patientName) === plainName(b.patientName) && isRealName(plainName(a.patientName));
}

/** Each clinic writes the name in its own alphabet, or with initials, and gives an ID of its own. */
export function isBornAndNamedAlike(a: Person, b: Person): boolean {
  const isKnown = a.birth !== '' && isRealName(a.patientName) && isRealName(b.patientName);
  return isKnown && a.birth === b.birth && mayBeSameName(a.patientName, b.patientName);
}

/** The files speak for one person, and both the ID and the name are written alike. */
export function surelySamePatient(a: Person, b: Person): boolean {
  return a.patientId === b.patientId && a.patientName === b.patientName && likelySamePatient(a, b);
}

/** Tells open studies apart, also those of several patients whose files have no study UID. */
export const keyOfStudy = ({ uid, patientId, patientName, birth }: StudyRecord): string =>
  studyKey({ studyUid: uid, patientId, patientName, patientBirth: birth });

/** Images without a study's UID are kept apart by patient. */
export function studyKey({
  studyUid,
  patientId,
  patientName,
  patientBirth,
}: Pick<ImageRecord, 'studyUid' | 'patientId' | 'patientName' | 'patientBirth'>): string {
  return studyUid === UNKNOWN_UID ? [UNKNOWN_UID, patientId, patientName, patientBirth].join(' ') : studyUid;
}
