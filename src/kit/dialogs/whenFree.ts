const LOOK_MS = 500;

/** Whether a dialog covers the window. */
export const isCovered = (): boolean => document.querySelector('dialog[open]') !== null;

/** For a dialog that nobody asked for: it waits until no other one is open, and never lies over it. */
export function whenFree(show: () => void): void {
  if (isCovered()) setTimeout(() => whenFree(show), LOOK_MS);
  else show();
}
