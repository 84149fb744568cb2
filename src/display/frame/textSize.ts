import { loadPref } from '../../kit/preferences.ts';

/** How much larger than usual the doctor wants the texts on images. */
export const TEXT_SIZES = [0.85, 1, 1.25, 1.5, 1.8];

let size: number | undefined;

/** Asked for many times in each frame. */
export function annScale(): number {
  if (size === undefined) {
    const stored = Number(loadPref('osr_textsize', '1'));
    size = TEXT_SIZES.includes(stored) ? stored : 1;
  }
  return size;
}

/** Reads the preference again. */
export function applyTextSize(): void {
  size = undefined;
  document.documentElement.style.setProperty('--ann-scale', String(annScale()));
}
