/**
 * Which studies may be one patient's. It names candidates only; `confirmed` is for actions that take several studies at
 * once without the doctor looking at each.
 */
import { skeleton, wordsOf } from '../../base/spelling.ts';
import { mayBeSameName } from '../../dicom/patient/sameName.ts';
import { isPlaceholder } from '../../dicom/recognising/recordedName.ts';
import { T } from '../../i18n/language.ts';

/** A study of the database's list or of a PACS. */
export interface IdentifiedStudy {
  patientName?: unknown;
  patient?: unknown;
  patientId?: unknown;
  birth?: unknown;
  issuer?: unknown;
  authority?: unknown;
  sex?: unknown;
}

/** A patient as far as a study tells. Missing parts are empty. */
export interface PatientKey {
  id: string;
  name: string;
  birth: string;
  /** Who gave out the ID, by name and by universal ID. */
  issuer: string;
  authority: string;
  sex: string;
}

/** What to ask a PACS for all studies of a patient. */
export interface PatientQuery {
  patientId?: string;
  patientName?: string;
  birth?: string;
  history: true;
}

const NO_ORGANISATION = /^(undefined|unspecified|not known|missing)$/i;
const LONGEST = 64;

const clean = (value: unknown) => (typeof value === 'string' ? value.trim() : '');
/** A PACS takes some characters for "anything". */
// biome-ignore lint/suspicious/noControlCharactersInRegex: they are what no identity holds
const isUnsafe = (text: string) => text.length > LONGEST || /[*?\\\u0000-\u001f]/.test(text);
const wordCount = (name: string) => name.split(' ').filter((part) => /\p{L}/u.test(part)).length;
const sameName = (a: string, b: string) => a.toUpperCase() === b.toUpperCase();
/** «Яковлев» and "YAKOVLEV" say nothing against each other. */
const soundOf = (name: string) =>
  wordsOf(name)
    .map((word) => skeleton(word) || word)
    .join(' ');
const soundAlike = (a: string, b: string) => soundOf(a) === soundOf(b);

function organisation(value: unknown): string {
  const text = clean(value);
  return isPlaceholder(text) || NO_ORGANISATION.test(text) ? '' : text;
}

function isBirthDate(text: string): boolean {
  const [, year, month, day] = /^(\d{4})(\d\d)(\d\d)$/.exec(text) ?? [];
  if (!year) return false;
  const date = new Date(0);
  date.setUTCFullYear(Number(year), Number(month) - 1, Number(day));
  return date.toISOString().slice(0, 10) === `${year}-${month}-${day}`;
}

/** A name may be written in several alphabets, with "=" between them; the first one counts. */
function nameOf({ patientName, patient }: IdentifiedStudy): string {
  const groups = clean(patientName || patient)
    .split('=')
    .map((group) => group.replace(/[\s^]+/g, ' ').trim());
  return (groups.find(Boolean) ?? '').normalize('NFC');
}

/** Null when the study doesn't tell enough to look for the patient. */
export function key(study: IdentifiedStudy | null | undefined): PatientKey | null {
  if (!study || (study.patientId != null && typeof study.patientId !== 'string')) return null;
  const id = clean(study.patientId);
  const name = nameOf(study);
  const birth = clean(study.birth);
  const issuer = organisation(study.issuer);
  const authority = organisation(study.authority);
  const isNamed = !isPlaceholder(name);
  if (id) {
    if (isUnsafe(id) || isPlaceholder(id)) return null;
    if (!issuer && !authority && !isNamed && !isBirthDate(birth)) return null;
  } else if (!isBirthDate(birth) || isUnsafe(name) || !isNamed || wordCount(name) < 2) {
    return null;
  }
  return { id, name, birth, issuer, authority, sex: clean(study.sex) };
}

const isNamedAlike = (patient: PatientKey, other: PatientKey) =>
  !isPlaceholder(patient.name) && sameName(patient.name, other.name);
const isBornAlike = (patient: PatientKey, other: PatientKey) =>
  isBirthDate(patient.birth) && patient.birth === other.birth;
const hasSameIssuer = (patient: PatientKey, other: PatientKey) =>
  patient.issuer === other.issuer && patient.authority === other.authority;

/** Whether the study may belong to the patient. */
export function matches(patient: PatientKey | null | undefined, study: IdentifiedStudy): boolean {
  const other = key(study);
  if (!patient || !other || patient.id !== other.id) return false;
  const contradicts = (['birth', 'issuer', 'authority', 'sex'] as const).some(
    (field) => patient[field] && other[field] && patient[field] !== other[field],
  );
  const named = isNamedAlike(patient, other);
  const born = isBornAlike(patient, other);
  // With an ID and a date of birth, a patronymic that isn't written says nothing.
  const mayBeSame = patient.id && born ? mayBeSameName : soundAlike;
  if (contradicts || (patient.name && other.name && !mayBeSame(patient.name, other.name))) return false;
  if (!patient.id || !hasSameIssuer(patient, other)) return named && born;
  return Boolean(patient.issuer || patient.authority) || named || born;
}

/** Whether the study certainly belongs to the patient. */
export function confirmed(patient: PatientKey | null | undefined, study: IdentifiedStudy): boolean {
  const other = key(study);
  if (!patient?.id || !other || !matches(patient, study) || !hasSameIssuer(patient, other)) return false;
  if (patient.issuer || patient.authority) return true;
  return wordCount(patient.name) >= 2 && isNamedAlike(patient, other) && isBornAlike(patient, other);
}

export function query({ id, name, birth }: PatientKey): PatientQuery {
  return id ? { patientId: id, history: true } : { patientName: name.split(' ')[0], birth, history: true };
}

/** One line above the patient's studies. */
export function label({ id, name, issuer, birth }: PatientKey): string {
  const date = birth.replace(/^(\d{4})(\d\d)(\d\d)$/, '$3.$2.$1');
  return [T('Возможные совпадения'), name, id && `ID ${id}`, issuer, date].filter(Boolean).join(' · ');
}

export const PatientSearch = {
  key,
  matches,
  confirmed,
  query,
  label,
  unavailable: 'Недостаточно данных для поиска. Проверьте ID пациента, имя и дату рождения.',
};
