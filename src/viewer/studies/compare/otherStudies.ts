/** With what a study can be compared: other open studies, and earlier ones of the patient in the database. */

import { newestFirst } from '../../../base/newestFirst.ts';
import type { StudyRecord } from '../../../base/records/series.ts';
import type { Person, StudyListEntry } from '../../../base/records/studies.ts';
import { likelySamePatient, namedAlike } from '../../../dicom/recognising/samePatient.ts';
import { T } from '../../../i18n/language.ts';
import { iconPath } from '../../../kit/look/icons.ts';
import type { MenuEntry, MenuItem } from '../../../kit/menu/menuItems.ts';
import { app } from '../../display/app.ts';
import { type DatedStudy, ptName, studyTitle } from '../../display/names.ts';
import { studyOf } from '../../display/openStudies.ts';
import type { Viewport } from '../../display/viewport.ts';

/** The same patient's first, each group from the newest on. */
export function compareTargets({ series }: Viewport): StudyRecord[] {
  const study = studyOf(series);
  if (!study) return [];
  const others = app.studies.filter((other) => other !== study).toSorted(newestFirst);
  const same = others.filter((other) => likelySamePatient(study, other));
  return [...same, ...others.filter((other) => !same.includes(other))];
}

/** A report or a dose report may come as a study of its own. */
const hasPictures = ({ series }: StudyListEntry) => Object.values(series).some(({ count }) => count > 0);

/** Studies of the patient in the database that aren't open here: the last one before this study comes first. */
export async function priorStudies(study: StudyRecord | undefined): Promise<StudyListEntry[]> {
  if (!study) return [];
  const open = new Set(app.studies.map(({ uid }) => uid));
  const { patientId, patientName, birth } = study;
  const list = await api.db.ofPatient({ patientId, patientName, birth }).catch((error) => {
    console.error(error);
    return [];
  });
  const prior = list
    .filter((entry) => entry.studyUid !== study.uid && !open.has(entry.studyUid) && hasPictures(entry))
    .toSorted(newestFirst);
  const isEarlier = ({ date }: StudyListEntry) => (date || '') < study.date;
  return [...prior.filter(isEarlier), ...prior.filter((entry) => !isEarlier(entry))];
}

type Named = Person & DatedStudy;

/** The patient of a study that is offered beside `study`, unless both are surely of one person. */
export function otherPatient(study: Named, other: Named): string {
  if (likelySamePatient(study, other) && namedAlike(study, other)) return '';
  return ptName(other.patientName) || T('другой пациент');
}

export const otherStudyName = (study: Named, other: Named, stored?: readonly Named[]): string =>
  [studyTitle(other, stored), otherPatient(study, other)].filter(Boolean).join(' · ');

/** The patient's own studies come first, open or not; `prior` are those of the database. */
export function compareItems(viewport: Viewport, prior: readonly StudyListEntry[] = []): MenuEntry[] {
  const study = studyOf(viewport.series);
  if (!study) return [];
  const row = (other: StudyRecord): MenuItem => ({
    id: `compare:${other.uid}`,
    name: otherStudyName(study, other, prior),
    literal: true,
    img: iconPath('compare'),
    checked: app.compare?.studies.includes(other),
  });
  const targets = compareTargets(viewport);
  const own = targets.filter((other) => likelySamePatient(study, other));
  const others = targets.filter((other) => !own.includes(other));
  const groups: MenuEntry[][] = [
    own.map(row),
    prior.length
      ? [{ header: 'Прошлые исследования в базе' }, ...prior.map((entry) => storedItem(study, entry, prior))]
      : [],
    others.length ? [{ header: 'Другие пациенты' }, ...others.map(row)] : [],
    app.compare ? [{ id: 'compare:off', name: 'Выключить сравнение' }] : [],
  ];
  return groups.filter(({ length }) => length).flatMap((group, place) => (place ? ['-', ...group] : group));
}

/** Always offered: a changed name or ID can hide that two studies are of one patient. */
export function compareBaseItem(after: unknown): MenuEntry[] {
  const item: MenuItem = { id: 'compare:base', name: 'Выбрать в базе исследований…', img: iconPath('database') };
  return after ? ['-', item] : [item];
}

const storedItem = (study: StudyRecord, entry: StudyListEntry, stored: readonly StudyListEntry[]): MenuItem => ({
  id: `stored:${entry.studyUid}`,
  name: `${otherStudyName(study, entry, stored)} · ${T('из базы')}`,
  literal: true,
  img: iconPath('database'),
});
