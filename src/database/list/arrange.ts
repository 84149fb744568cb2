/** Puts a patient's studies together: one row for each patient, the others under it when it is unfolded. */
import type { ListedStudy } from './listedStudy.ts';

export interface Arrangement {
  rows: ListedStudy[];
  /** The studies of each patient, by the patient's key. */
  groups: Map<string, ListedStudy[]>;
}

export function arrange(list: ListedStudy[], unfolded: ReadonlySet<string>): Arrangement {
  const groups = new Map<string, ListedStudy[]>();
  for (const study of list) {
    if (study.live) continue;
    const group = groups.get(study.patient);
    if (group) group.push(study);
    else groups.set(study.patient, [study]);
  }
  const rows: ListedStudy[] = [];
  for (const study of list) {
    const group = study.live ? [study] : groups.get(study.patient)!;
    if (group[0] !== study) continue;
    if (group.length > 1 && unfolded.has(study.patient)) rows.push(...group);
    else rows.push(study);
  }
  return { rows, groups };
}
