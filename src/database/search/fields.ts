/** What a study offers to the search. */
import { norm } from '../../base/spelling.ts';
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
  /** By this number `words.ts` knows the words of the study and of its patient's name. */
  number: number;
  text: string;
  /** Birth and study as YYYYMMDD, and both as people write them. */
  stored: string[];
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

function findFields(study: SearchedStudy): Fields {
  const name = study.patientName || study.patient;
  const texts = [name, study.patientId, study.accession, study.desc, study.summary?.note];
  for (const series of Object.values(study.series ?? {})) texts.push(series.desc);
  const dates = [study.birth ?? '', study.date ?? ''];
  const modalities = study.mods ?? study.modalities ?? '';
  const source = `${texts.join('\n')}\n${dates}\n${modalities}`;
  const uid = study.studyUid ?? '';
  const known = byUid.get(uid);
  if (known?.source === source) return known.fields;
  const text = norm(texts.join(' '));
  const stored = dates.filter((date) => /^\d{8}$/.test(date));
  const number = count++;
  allWords.add(number, text);
  allNames.add(number, norm(name).replace(/[=-]+/g, ' '));
  const fields = {
    number,
    text,
    stored,
    dates: stored.flatMap(writtenForms).join(' '),
    modalities: modalities.toUpperCase().split(/[\s,\\]+/),
  };
  if (uid) byUid.set(uid, { source, fields });
  return fields;
}

function writtenForms(date: string): string[] {
  const day = `${date.slice(6)}.${date.slice(4, 6)}.`;
  return [day + date.slice(0, 4), day + date.slice(2, 4)];
}
