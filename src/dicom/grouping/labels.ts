/** What the parts of a series are called. */

/** Joins the pieces of a description; empty ones are left out. */
export function joined(...pieces: (string | undefined)[]): string {
  return pieces.filter(Boolean).join(' · ');
}

/** The last phase of a scan that was stopped in it. */
export const UNFINISHED = 'неоконченная фаза';

/** `i` counts from 0. */
export function phaseLabel(i: number, count: number, beginsNative: boolean): string {
  return i === 0 && beginsNative ? `фаза ${i + 1}/${count} (нативная)` : `фаза ${i + 1}/${count}`;
}
