/** The patient's other studies, for comparing and for discs that take them all. */

import { memoizeLast } from '../../base/memoizeLast.ts';
import { newestFirst } from '../../base/newestFirst.ts';
import { likelySamePatient, surelySamePatient } from '../../dicom/recognising/samePatient.ts';
import type { ListedStudy } from '../list/listedStudy.ts';
import { selectedStudy } from '../list/selection.ts';
import { confirmed, key, matches, type PatientKey } from '../search/patientSearch.ts';
import { state } from '../state.ts';

const AGREEING = ['birth', 'sex', 'issuer', 'authority', 'name'] as const;

/** Whether the rows can all be one person's: each may fit the first of them and still contradict another. */
function agree(keys: PatientKey[]): boolean {
  return AGREEING.every((field) => new Set(keys.map((one) => one[field].toUpperCase()).filter(Boolean)).size < 2);
}

/** While the list shows one patient's possible studies: this one, and those that are certainly of the same person. */
function patientResultsOf(study: ListedStudy): ListedStudy[] {
  const patient = key(study);
  if (!patient || !state.rows.includes(study)) return [];
  const keys = state.rows.map(key);
  if (!keys.every((one) => one !== null) || !agree(keys)) return [study];
  return [study, ...state.rows.filter((row) => row !== study && confirmed(patient, row))];
}

/** Studies by the ID and by the name of their patient: the button for comparing asks with every selection. */
const byIdentity = memoizeLast((all: ListedStudy[]) => {
  const groups = new Map<string, ListedStudy[]>();
  for (const study of all)
    for (const identity of study.identities) {
      const group = groups.get(identity);
      if (group) group.push(study);
      else groups.set(identity, [study]);
    }
  return groups;
});

function othersOf(study: ListedStudy): ListedStudy[] {
  if (state.patientView) return patientResultsOf(study).filter((other) => other !== study);
  const alike = new Set(study.identities.flatMap((identity) => byIdentity(state.all).get(identity) ?? []));
  return [...alike].filter((other) => other.studyUid !== study.studyUid && likelySamePatient(study, other));
}

/** All studies that go onto a disc for the patient. */
export function mediaStudies(study: ListedStudy): ListedStudy[] {
  if (state.patientView) return patientResultsOf(study);
  return state.all.filter((other) => other.studyUid === study.studyUid || surelySamePatient(study, other));
}

function pickedPair(): [ListedStudy, ListedStudy] | null {
  const list = state.patientView ? state.rows : state.all;
  const [newer, older] = list.filter(({ studyUid }) => state.picked.has(studyUid)).sort(newestFirst);
  if (!newer || !older) return null;
  return state.patientView && !matches(key(newer), older) ? null : [newer, older];
}

/** The study to show and the one to show beside it: the two that were picked, or the selected one and the one before. */
export function comparePair(): [ListedStudy, ListedStudy] | null {
  if (state.picked.size === 2) return pickedPair();
  const study = selectedStudy();
  if (!study) return null;
  // A report or a dose report may be a study of its own.
  const others = othersOf(study)
    .filter(({ nseries }) => nseries > 0)
    .sort(newestFirst);
  const other = others.find(({ date }) => (date || '') < (study.date || '')) ?? others[0];
  return other ? [study, other] : null;
}
