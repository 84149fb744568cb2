/** How far the doctor is. It lies in the storage that all windows share, which is also how they tell each other. */
import { clamp } from '../../base/numbers.ts';
import { loadPref, savePref } from '../../kit/preferences/preferences.ts';

export const STATE_KEY = 'osr_tutor_state';
const STEP_KEY = 'osr_tutor_step';
export const NEEDS_STUDY = 'Откройте любое исследование — обучение начнётся на нём';

export const isUnderWay = (): boolean => loadPref(STATE_KEY, '') === 'run';
export const saveState = (state: 'run' | 'paused' | 'done'): void => savePref(STATE_KEY, state);
export const saveStep = (index: number): void => savePref(STEP_KEY, String(index));
export const storedStep = (count: number): number =>
  clamp(Number.parseInt(loadPref(STEP_KEY, '0'), 10) || 0, 0, count - 1);
