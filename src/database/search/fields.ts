/** What a study offers to the search. */
import { norm } from '../../base/spelling.ts';
import { nameWords } from '../../dicom/patient/nameParts.ts';
import { allNames, allWords } from './words.ts';

/** A study of the database's list or of a PACS. */
export interface SearchedStudy {
  studyUid?: string;
  patientName?: string;
  patient?: string;
  patientId?: string;
  accession?: string;
  desc?: string;
  series?: Record<string, { desc?: string }>;
  summary?: { note?: string };
  birth?: string;
  date?: string;
  /** Codes with commas between them. */
  mods?: string;
  modalities?: string;
}

export interface Fields {
  /** By this number the words of its texts know the study. */
  number: number;
  /** The numbers of the words of the patient's name, in its order, and a bit for each that is a surname. */
  names: number[];
  surnames: number;
  text: string;
  /** The patient's ID and the number of the order. */
  ids: string[];
  /** As YYYYMMDD, and both as people write them. */
  birth: string;
  date: string;
  dates: string;
  modalities: string[];
}

const byObject = new WeakMap<SearchedStudy, Fields>();
let count = 0;
/** A new list mostly holds the same studies as the one before: what they were made of, and what was made. */
const byUid = new Map<string, { source: string; fields: Fields }>();

const byList = new WeakMap<readonly SearchedStudy[], Fields[]>();

/** With every letter the same list is searched. Whoever changes one makes a new list. */
export function fieldsOfAll(studies: readonly SearchedStudy[]): Fields[] {
  let fields = byList.get(studies);
  if (!fields) {
    fields = studies.map(fieldsOf);
    byList.set(studies, fields);
  }
  return fields;
}

export function fieldsOf(study: SearchedStudy): Fields {
  let fields = byObject.get(study);
  if (!fields) {
    fields = findFields(study);
    byObject.set(study, fields);
  }
  return fields;
}

/** «Кара-Мурза» and "661-402" are also typed as one. */
const joined = (texts: (string | undefined)[]): string[] =>
  (texts.join(' ').match(/[\p{L}\d]+(?:[-/.][\p{L}\d]+)+/gu) ?? []).map((text) => text.replace(/[-/.]/g, ''));

function findFields(study: SearchedStudy): Fields {
  const { birth = '', date = '' } = study;
  const name = study.patientName || study.patient || '';
  const texts = [study.patientId, study.accession, study.desc, study.summary?.note];
  for (const series of Object.values(study.series ?? {})) texts.push(series.desc);
  const modalities = study.mods ?? study.modalities ?? '';
  const source = [name, ...texts, birth, date, modalities].join('\n');
  const uid = study.studyUid ?? '';
  const known = byUid.get(uid);
  if (known?.source === source) return known.fields;
  const number = count++;
  const names = nameWords(name);
  const text = norm([...texts, ...joined([name, ...texts])].join(' '));
  for (const word of new Set(text.split(/[^\p{L}\d]+/u))) if (word) allWords.get(word).studies.push(number);
  const fields = {
    number,
    names: names.map(({ word }) => allNames.get(word).number),
    surnames: names.reduce((bits, { isSurname }, i) => bits | (Number(isSurname) << i), 0),
    text: `${norm(name)} ${text}`,
    ids: [norm(study.patientId), norm(study.accession)],
    birth,
    date,
    dates: [birth, date].flatMap(writtenForms).join(' '),
    modalities: modalities.toUpperCase().split(/[\s,\\]+/),
  };
  if (uid) byUid.set(uid, { source, fields });
  return fields;
}

function writtenForms(date: string): string[] {
  if (!/^\d{8}$/.test(date)) return [];
  const day = `${date.slice(6)}.${date.slice(4, 6)}.`;
  return [day + date.slice(0, 4), day + date.slice(2, 4)];
}
