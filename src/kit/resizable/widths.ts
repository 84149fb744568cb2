import { loadPref, savePref } from '../preferences/preferences.ts';

const keyOf = (name: string) => `osr_lines_${name}`;

/** What was stored under a name, for the caller to check; undefined when there is nothing to read. */
export function storedWidths(name: string): unknown {
  try {
    return JSON.parse(loadPref(keyOf(name), 'null')) ?? undefined;
  } catch {
    return undefined;
  }
}

export const storeWidths = (name: string, widths: number | number[]) => savePref(keyOf(name), JSON.stringify(widths));

export function forgetWidths(name: string): void {
  try {
    localStorage.removeItem(keyOf(name));
  } catch {}
}

export const isWidth = (value: unknown): value is number => Number.isFinite(value) && (value as number) > 0;

export const within = (least: number, value: number, most: number) => Math.max(least, Math.min(value, most));
