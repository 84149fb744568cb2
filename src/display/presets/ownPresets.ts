/** The windows that the doctor saved. */
import { loadPref } from '../../kit/preferences/preferences.ts';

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

function stored<T>(key: string): T[] {
  try {
    const list = JSON.parse(loadPref(key, '[]'));
    return Array.isArray(list) ? list : [];
  } catch {
    return [];
  }
}

export const userPresets = () => stored<UserPreset>(MR_PRESETS_KEY);
export const ctUserPresets = () => stored<CtUserPreset>(CT_PRESETS_KEY);
