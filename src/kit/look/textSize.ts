import { followPref, prefScale } from '../preferences/preferences.ts';

let size = 1;

/** How much larger than usual the doctor wants the texts on images. */
export const annScale = (): number => size;

/** A size in pixels that grows with the texts. */
export const annSize = (pixels: number): number => Math.round(pixels * size);

export function followTextSize(): void {
  followPref('osr_textsize', () => {
    size = prefScale('osr_textsize');
    document.documentElement.style.setProperty('--ann-scale', String(size));
  });
}

let family: string | undefined;

/** The program's own type, for texts drawn on an image. */
export function annFont(pixels: number, weight = 600): string {
  family ??= getComputedStyle(document.body).fontFamily;
  return `${weight} ${annSize(pixels)}px ${family}`;
}
