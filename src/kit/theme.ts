/*
 * Resolves the stored theme choice to dark or light and writes it to the root element's
 * `data-theme`, reading the choice afresh each time.
 */
import { loadPref, savePref } from './preferences.ts';

export type ThemeChoice = 'dark' | 'system' | 'light';

const KEY = 'osr_theme';
const systemIsDark = matchMedia('(prefers-color-scheme: dark)');

export function themeChoice(): ThemeChoice {
  const stored = loadPref(KEY, 'dark');
  // Any other stored value counts as dark.
  return stored === 'light' || stored === 'system' ? stored : 'dark';
}

export function applyTheme(): void {
  const choice = themeChoice();
  document.documentElement.dataset.theme = choice === 'system' ? (systemIsDark.matches ? 'dark' : 'light') : choice;
}

export function chooseTheme(choice: ThemeChoice): void {
  // Saved first, because `applyTheme` takes no argument and reads the choice back from the
  // preferences.
  savePref(KEY, choice);
  applyTheme();
}

/** Applies the doctor's theme now and whenever it changes, here, in another window or in the system. */
export function followTheme(): void {
  applyTheme();
  systemIsDark.addEventListener('change', applyTheme);
  addEventListener('focus', applyTheme);
  addEventListener('storage', applyTheme);
}
