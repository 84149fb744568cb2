/** The part of a line between two levels, as the measures see it. */

import type { VesselMeasure } from '../../../base/records/vessels.ts';
import type { Volume } from '../../../base/records/volumes.ts';
import { T } from '../../../i18n/language.ts';
import { apart, isOccluded, isOutlined, type Lumen, type OutlinedLine, sectionsFrom } from './line.ts';
import type { BloodFlow, Reference } from './names.ts';

/** Everything that a measure depends on. */
export interface MeasuredVessel extends OutlinedLine {
  key: string;
  volume: Volume;
  /** Of the series. */
  description: string;
  reference: Reference;
  flow: BloodFlow;
}

export interface Placed {
  s: number;
  lumen: Lumen;
}

export interface Part {
  a: number;
  b: number;
  /** The outlined sections, in order. */
  inside: Placed[];
  /** The sections on bridges through occlusions. */
  occluded: number[];
  /** How many others have no contour. */
  missed: number;
  mm: number;
}

/** What is a measure's own, beside its kind and levels. */
export type Finding = Pick<VesselMeasure, 'at' | 'first' | 'value' | 'unit' | 'label' | 'line'>;

/** An end is looked for within so many sections of its level. */
const END_REACH = 15;

export function outlinedAmong({ Q }: OutlinedLine, sections: readonly number[]): Placed[] {
  return sections.flatMap((s) => {
    const lumen = Q[s];
    return isOutlined(lumen) ? [{ s, lumen }] : [];
  });
}

/** Null when no section near one of the levels is outlined. */
export function partOf(vessel: OutlinedLine, a: number, b: number): Part | null {
  if (b <= a || b >= vessel.Q.length) return null;
  const inside = outlinedAmong(vessel, sectionsFrom(a, b));
  const reaches = (end: number, s: number) => Math.abs(s - end) <= END_REACH || isOccluded(vessel, end);
  if (!inside.length || !reaches(a, inside[0]!.s) || !reaches(b, inside.at(-1)!.s)) return null;
  const occluded = sectionsFrom(a, b).filter((s) => isOccluded(vessel, s));
  const missed = b - a + 1 - inside.length - occluded.length;
  return { a, b, inside, occluded, missed, mm: apart(vessel.line, a, b) };
}

/** The end of a measure's text: what the doctor should check. `missedText` words the sections without a contour. */
export function notesOf(
  { missed, inside, occluded }: Part,
  more: readonly (string | false)[] = [],
  missedText = `${missed} сеч. на участке не обведены — проверьте их`,
): string {
  const doubtful = inside.some(({ lumen }) => lumen.doubtful);
  const text = [
    occluded.length > 0 && 'на участке окклюзия: просвета на ней нет',
    missed > 0 && missedText,
    doubtful && 'есть сечения с сомнительным контуром (изгиб, развилка) — проверьте их',
    ...more,
  ]
    .flatMap((note) => (note ? T(note) : []))
    .join('; ');
  // Georgian has capitals in Unicode, but begins no sentence with one.
  return text && `. ${text.replace(/^[a-z\u0430-\u044f]/, (letter) => letter.toUpperCase())}`;
}
