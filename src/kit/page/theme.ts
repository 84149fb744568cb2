import { changePref, followPref, pref } from '../preferences/preferences.ts';

export type ThemeChoice = 'dark' | 'system' | 'light';

const systemIsDark = matchMedia('(prefers-color-scheme: dark)');

function applyTheme(): void {
  const choice = pref('osr_theme');
  document.documentElement.dataset.theme = choice === 'system' ? (systemIsDark.matches ? 'dark' : 'light') : choice;
}

export const chooseTheme = (choice: ThemeChoice): void => changePref('osr_theme', choice);

/** Applies the doctor's theme now and whenever it changes, here, in another window or in the system. */
export function followTheme(): void {
  followPref('osr_theme', applyTheme);
  systemIsDark.addEventListener('change', applyTheme);
  addEventListener('focus', applyTheme);
}
