/** Preferences live in the window storage that every window of the program shares. Empty counts as absent. */
export function loadPref(key: string, fallback: string): string {
  try {
    return localStorage.getItem(key) || fallback;
  } catch {
    return fallback;
  }
}

/** A storage that refuses the write loses the choice and nothing else. */
export function savePref(key: string, value: string): void {
  try {
    localStorage.setItem(key, value);
  } catch {}
}
