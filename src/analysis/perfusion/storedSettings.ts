/** The settings that a series starts with. All windows share them. */
import { loadPref, savePref } from '../../kit/preferences/preferences.ts';
import { type PerfusionSettings, settingsFrom, storedText } from './core/settings.ts';
import type { DscGroup } from './group.ts';

const DEFAULTS_KEY = 'osr_perf_defaults';
const MOTION_KEY = 'osr_perf_motion';

export const defaults = (): PerfusionSettings => settingsFrom(loadPref(DEFAULTS_KEY, ''));

/**
 * The first call fixes the settings on the group, and later calls return that same object. Writing
 * to it therefore changes them for everyone who asks, and newly stored defaults don't touch a
 * group that already has settings.
 */
export function settingsOf(group: DscGroup): PerfusionSettings {
  group.perfOpts ??= defaults();
  return group.perfOpts;
}

/**
 * Only a stored '0' turns it off; with nothing stored, motion correction is wanted.
 */
export const motionWanted = (): boolean => loadPref(MOTION_KEY, '1') !== '0';

export const storeMotionChoice = (on: boolean): void => savePref(MOTION_KEY, on ? '1' : '0');

/** False when the storage refused. */
export function storeDefaults(group: DscGroup): boolean {
  const text = storedText(settingsOf(group));
  savePref(DEFAULTS_KEY, text);
  storeMotionChoice(!!group.motion);
  // Both values are read back and compared, so a write that did not take shows up as a difference.
  return loadPref(DEFAULTS_KEY, '') === text && motionWanted() === !!group.motion;
}
