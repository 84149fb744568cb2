/** The named marks of MPR + 3D, kept for each series in the local storage that all windows share. */
import * as v from 'valibot';
import type { PatientPoint } from '../../../base/records/points.ts';
import type { SeriesRecord } from '../../../base/records/series.ts';
import { T } from '../../../i18n/language.ts';

export interface Mpr3dMark {
  id: string;
  name: string;
  point: PatientPoint;
  /** Where the doctor put its label in the 3D view, as fractions of the picture's width and height. */
  label?: [left: number, top: number] | undefined;
}

export const LONGEST_NAME = 80;

const finite = v.pipe(v.number(), v.finite());
const StoredMark = v.looseObject({
  id: v.string(),
  name: v.string(),
  point: v.strictTuple([finite, finite, finite]),
  label: v.fallback(v.optional(v.strictTuple([finite, finite])), undefined),
});

export const marksKey = (series: SeriesRecord): string => `osr_mpr3d_nodes_${series.images[0]!.studyUid}|${series.uid}`;

/** What is no mark is left out. */
export function loadMarks(key: string): Mpr3dMark[] {
  let stored: unknown;
  try {
    stored = JSON.parse(localStorage.getItem(key) ?? '[]');
  } catch (error) {
    console.warn(error);
  }
  return (Array.isArray(stored) ? stored : []).flatMap((entry) => {
    const mark = v.safeParse(StoredMark, entry);
    return mark.success ? [mark.output] : [];
  });
}

/** False when the storage is full or blocked. */
export function saveMarks(key: string, marks: Mpr3dMark[]): boolean {
  try {
    localStorage.setItem(key, JSON.stringify(marks));
    return true;
  } catch (error) {
    console.warn(error);
    return false;
  }
}

export function freeName(marks: Mpr3dMark[]): string {
  for (let number = 1; ; number++) {
    const name = T(`Метка ${number}`);
    if (marks.every((mark) => mark.name !== name)) return name;
  }
}
