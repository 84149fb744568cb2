/** Several studies in one export, perhaps of several people. */
import type { ExportedStudy } from '../base/records/exports.ts';
import type { OpenedStudy, StudyListEntry } from '../base/records/studies.ts';
import { titleOf } from '../database/list/naming.ts';
import { isBornAndNamedAlike, surelySamePatient } from '../dicom/recognising/samePatient.ts';
import { T } from '../i18n/language.ts';
import { fmtDate } from '../kit/wording/dates.ts';
import { distinctNames } from './names.ts';

export interface StudyToExport {
  study: Pick<StudyListEntry, 'studyUid' | 'patientId' | 'patientName' | 'birth' | 'date' | 'desc'>;
  opened: OpenedStudy;
}

type Study = StudyToExport['study'];

const isOfSame = (one: Study, other: Study) =>
  one === other || surelySamePatient(one, other) || isBornAndNamedAlike(one, other);

export const areOfOne = (studies: Study[]): boolean => studies.every((study) => isOfSame(studies[0]!, study));

/** What their folder is called, or the line of the dialog that stands for them. */
export const severalName = (studies: readonly unknown[]): string => T(`Исследования (${studies.length})`);

/** A folder for each; and for each person an ID, the first one's being `id`. None for a single study. */
export function placesOf(studies: StudyToExport[], newName: string | undefined, id: string): ExportedStudy[] {
  if (studies.length < 2) return [];
  const distinct = distinctNames();
  const people: Study[] = [];
  return studies.map((one) => {
    const known = people.findIndex((person) => isOfSame(person, one.study));
    const place = known < 0 ? people.push(one.study) - 1 : known;
    const own = place ? `${id}-${place + 1}` : id;
    const title = newName === undefined ? titleOf(one.study) : `${newName} ${own} ${fmtDate(one.study.date)}`.trim();
    return { files: one.opened.files, folder: distinct(title), id: own };
  });
}

/** Of several studies, those that lost files; empty for a single one, whose name is in view. */
export function namesOfLost(studies: StudyToExport[], lost: string[]): string {
  if (studies.length < 2) return '';
  const files = new Set(lost);
  const incomplete = studies.filter(({ opened }) => opened.files.some((file) => files.has(file)));
  return incomplete.length ? ` · ${incomplete.map(({ study }) => titleOf(study)).join(', ')}` : '';
}
