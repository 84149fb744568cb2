/** The windows that the doctor saved. */
import { loadPref, savePref } from '../../../kit/preferences/preferences.ts';

export const MR_PRESETS_KEY = 'osr_wl_user';
export const CT_PRESETS_KEY = 'osr_wl_ct';

/** MR values have no scale of their own: both edges are parts of the range from the 1st to the 99th percentile. */
export interface UserPreset {
  n: number;
  lo: number;
  hi: number;
  /** Time of saving, ms since 1970. */
  at: number;
}

export interface CtUserPreset {
  /** Slot 1 to 5. */
  n: number;
  name: string;
  wc: number;
  ww: number;
}

/** What is no preset, whoever wrote it, must not keep the viewer from starting. */
function stored<T extends { n: number }>(key: string, values: readonly (keyof T)[]): T[] {
  try {
    const list: unknown = JSON.parse(loadPref(key, '[]'));
    const isPreset = (one: T | null) => values.every((name) => Number.isFinite(one?.[name]));
    return Array.isArray(list) ? list.filter(isPreset) : [];
  } catch {
    return [];
  }
}

export const userPresets = () => stored<UserPreset>(MR_PRESETS_KEY, ['n', 'lo', 'hi']);
export const ctUserPresets = () => stored<CtUserPreset>(CT_PRESETS_KEY, ['n', 'wc', 'ww']);

/** False when the storage refused the list: what was not kept must not be reported as kept. */
function store(key: string, list: readonly { n: number }[]): boolean {
  const text = JSON.stringify(list.toSorted((a, b) => a.n - b.n));
  savePref(key, text);
  return loadPref(key, '') === text;
}

export const storeUserPresets = (list: readonly UserPreset[]) => store(MR_PRESETS_KEY, list);
export const storeCtPresets = (list: readonly CtUserPreset[]) => store(CT_PRESETS_KEY, list);
