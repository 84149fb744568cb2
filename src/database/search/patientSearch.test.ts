/*
 * Pins down when two studies may count as one patient's. The tables feed raw studies to `key`,
 * whose result then goes to `matches` and `confirmed` as the patient, while the other study is
 * passed raw because both functions derive its key themselves. The last test covers what is made
 * from a key: the question to a PACS and the line above the list. The cases share one complete
 * study and no state, so their order doesn't matter.
 */
import { expect, test } from 'vitest';
import { confirmed, type IdentifiedStudy, key, label, matches, query } from './patientSearch.ts';

/**
 * Complete enough for "yes" against itself; the cases spread it and change only the fields they
 * are about.
 */
const ivan: IdentifiedStudy = { patientId: '123', patientName: 'Иванов Иван', birth: '19650412' };

// Null has three causes here: an ID that can't be used, such as 65 characters where 64 are
// allowed; an ID with neither name, birth date nor issuer beside it; or, without an ID, fewer than
// two words of name or no real date. 20230229 rolls over to 1 March, so it no longer equals what
// was given.
test.each<[string, IdentifiedStudy | null]>([
  ['no study', null],
  ['an anonymous ID', { ...ivan, patientId: 'ANON12345' }],
  ['an ID of zeros', { ...ivan, patientId: '0000' }],
  ['N/A', { ...ivan, patientId: 'N/A' }],
  ['dashes', { ...ivan, patientId: '---' }],
  ['an ID that is a number', { ...ivan, patientId: 5 }],
  ['an ID that asks for everybody', { ...ivan, patientId: '12*' }],
  ['a long ID', { ...ivan, patientId: '1'.repeat(65) }],
  ['an ID alone', { patientId: '123', patientName: 'UNKNOWN' }],
  ['a name alone', { patientName: 'Иванов Иван' }],
  ['a surname and a date', { patientName: 'Иванов', birth: '19650412' }],
  ['an impossible date', { patientName: 'Иванов Иван', birth: '20230229' }],
  ['a year', { patientName: 'Иванов Иван', birth: '1965' }],
])('tells too little of a patient: %s', (_, study) => {
  expect(key(study)).toBe(null);
});

test('reads names in several alphabets and drops issuers that are none', () => {
  expect(key({ ...ivan, patientName: 'IVANOV^IVAN=ИВАНОВ^ИВАН', issuer: 'Unknown' })).toEqual({
    id: '123',
    name: 'IVANOV IVAN',
    birth: '19650412',
    issuer: '',
    authority: '',
    sex: '',
  });
  // The first group holds only separators and becomes empty, so the next one counts. 29 February
  // exists in 2024, which lets name and date do without an ID.
  expect(key({ patient: '^^=Иванов^Иван', birth: '20240229' })?.name).toBe('Иванов Иван');
  // A real birth date is enough beside an ID, even when the name is a placeholder.
  expect(key({ patientId: '123', patientName: 'UNKNOWN', birth: '19650412' })).not.toBe(null);
});

// "maybe" means that `matches` agrees and `confirmed` doesn't. A missing patronymic is forgiven
// only with the same ID and birth date; without the date, two words against three give "no". An
// issuer on one side is no contradiction, but then name and birth date must both agree. One shared
// issuer with the same ID gives "yes" even without names.
test.each<[string, IdentifiedStudy, IdentifiedStudy, 'no' | 'maybe' | 'yes']>([
  ['all the same', ivan, { ...ivan, patientName: 'ИВАНОВ ИВАН' }, 'yes'],
  ['no birth date', ivan, { ...ivan, patientName: 'ИВАНОВ ИВАН', birth: '' }, 'maybe'],
  ['one-word names', { ...ivan, patientName: 'Иванов' }, { ...ivan, patientName: 'Иванов' }, 'maybe'],
  ['another alphabet', ivan, { ...ivan, patientName: 'IVANOV IVAN' }, 'maybe'],
  ['other Georgian names', { ...ivan, patientName: 'გიორგი' }, { ...ivan, patientName: 'ნინო' }, 'no'],
  ['no patronymic', ivan, { ...ivan, patientName: 'IVANOV IVAN PETROVICH' }, 'maybe'],
  ['initials', { ...ivan, patientName: 'Иванов Иван Петрович' }, { ...ivan, patientName: 'Иванов И.П.' }, 'maybe'],
  ['another initial', ivan, { ...ivan, patientName: 'Иванов П.' }, 'no'],
  ['no patronymic and no birth date', ivan, { patientId: '123', patientName: 'Иванов Иван Петрович' }, 'no'],
  ['another name', ivan, { ...ivan, patientName: 'Петров Иван' }, 'no'],
  ['another ID', ivan, { ...ivan, patientId: '124' }, 'no'],
  ['an ID on one side', { ...ivan, patientId: '' }, ivan, 'no'],
  ['no ID on either side', { ...ivan, patientId: '' }, { ...ivan, patientId: '' }, 'maybe'],
  ['an issuer on one side', { ...ivan, issuer: 'HOSP A' }, ivan, 'maybe'],
  ['an issuer on one side, no date', { ...ivan, issuer: 'HOSP A' }, { ...ivan, birth: '' }, 'no'],
  ['one issuer, names missing', { patientId: '1', issuer: 'A' }, { patientId: '1', issuer: 'A' }, 'yes'],
  ['different issuers', { ...ivan, issuer: 'HOSP A' }, { ...ivan, issuer: 'HOSP B' }, 'no'],
  ['different sex', { ...ivan, sex: 'M' }, { ...ivan, sex: 'F' }, 'no'],
])('one patient? %s', (_, one, other, answer) => {
  // One answer becomes two flags: "no" is false and false, "maybe" true and false, "yes" true and
  // true.
  expect([matches(key(one), other), confirmed(key(one), other)]).toEqual([answer !== 'no', answer === 'yes']);
});

test('asks a PACS for the patient, and names the patient in one line', () => {
  // With an ID, name and birth date are left out of the question.
  expect(query(key(ivan)!)).toEqual({ patientId: '123', history: true });
  // Without one, only the first word of the name is asked for, together with the birth date.
  expect(query(key({ ...ivan, patientId: '' })!)).toEqual({ patientName: 'Иванов', birth: '19650412', history: true });
  // The empty issuer leaves no separator behind, and 19650412 is turned into 12.04.1965.
  expect(label(key(ivan)!)).toBe('Возможные совпадения · Иванов Иван · ID 123 · 12.04.1965');
});
