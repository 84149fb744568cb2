/*
 * Checks how ID, name and date of birth are weighed against each other when two studies are
 * compared. Each case changes some fields of one base person, and the functions differ in how much
 * disagreement they forgive.
 */
import { expect, test } from 'vitest';
import { isBornAndNamedAlike, likelySamePatient, personKey } from './samePatient.ts';

const IVANOV = { patientId: '17', patientName: 'IVANOV^IVAN', birth: '19700101' };

test.each([
  [{ patientId: 'other', patientName: 'Ivanov  Ivan' }, true],
  [{ patientId: 'other', birth: '19900101' }, false],
  // Married, or written in another alphabet.
  [{ patientName: 'ИВАНОВ^ИВАН' }, true],
  [{ birth: '' }, true],
  // A typing error.
  [{ birth: '19700110' }, true],
  // Clinics give one ID twice now and then.
  [{ patientName: 'PETROV^PETR', birth: '19900101' }, false],
])('with %j instead a study is of the same patient: %j', (fields, same) => {
  expect(likelySamePatient(IVANOV, { ...IVANOV, ...fields })).toBe(same);
});

// With a real ID the key is built from ID and birth alone, here id:17|19700101, so another
// spelling of the name changes nothing, while another date does.
test.each([
  ['ИВАНОВ^ИВАН', '19700101', true],
  ['PETROV^PETR', '19900101', false],
])(
  'a new ID and the paste key take %s, born %s, with the same ID for the same person: %j',
  (patientName, birth, same) => {
    expect(personKey({ ...IVANOV, patientName, birth }) === personKey(IVANOV)).toBe(same);
  },
);

// The ID is not compared here, and a date that differs by a typing error is not forgiven, unlike
// in likelySamePatient.
test.each([
  [{ patientName: 'Иванов И.П.' }, true],
  [{ patientName: 'ИВАНОВ^ИЛЬЯ' }, false],
  [{ birth: '19700110' }, false],
])('another clinic with %j may mean the same patient: %j', (fields, same) => {
  expect(isBornAndNamedAlike(IVANOV, { ...IVANOV, patientId: 'A-17/24', ...fields })).toBe(same);
});

test.each([
  ['ANON1', 'Anonymous'],
  ['', 'НЕИЗВЕСТНЫЙ'],
  ['0', 'UNKNOWN^MALE'],
])('what stands for an identity makes nobody one person: %s %s', (patientId, patientName) => {
  // Compared with itself, so all fields agree and only the placeholder rules can refuse the match.
  const nobody = { patientId, patientName, birth: '' };
  expect(likelySamePatient(nobody, nobody)).toBe(false);
  // Some write one date for everybody.
  expect(isBornAndNamedAlike({ ...nobody, birth: '19000101' }, { ...nobody, birth: '19000101' })).toBe(false);
});

test('the number that a hospital gave to somebody unknown tells his studies from those of others', () => {
  const unknown = { patientId: 'UNKNOWN-17', patientName: 'UNKNOWN', birth: '' };
  // UNKNOWN-17 counts as a real ID because it has a digit from 1 to 9 and does not begin with
  // ANON.
  expect(likelySamePatient(unknown, unknown)).toBe(true);
  expect(likelySamePatient(unknown, { ...unknown, patientId: 'UNKNOWN-18' })).toBe(false);
});
