/** Where the labels of marks stand on the picture. */
import { clamp } from '../../../base/numbers.ts';
import type { PicturePoint } from '../scene/camera.ts';
import type { Mpr3dMark } from './markStore.ts';

export interface Pin {
  point: PicturePoint;
  width: number;
  height: number;
  label?: Mpr3dMark['label'];
}

export interface PlacedPin extends Pin {
  left: number;
  top: number;
}

const MARGIN = 4;
/** Clear of the letter at the lower edge. */
const BOTTOM_MARGIN = 24;
const BESIDE = 24;
const ABOVE = 19;
const GAP = 3;

const overlap = (a: PlacedPin, b: PlacedPin) =>
  a.left < b.left + b.width && b.left < a.left + a.width && a.top < b.top + b.height && b.top < a.top + a.height;

/** Null for a mark outside the picture. A label that the doctor has not moved makes way for those before it. */
export function placePins(pins: readonly Pin[], width: number, height: number): (PlacedPin | null)[] {
  const placed: PlacedPin[] = [];
  return pins.map((pin) => {
    const { label } = pin;
    const [x, y] = pin.point;
    if (x < 0 || x > width || y < 0 || y > height) return null;
    const beside = x + BESIDE + pin.width < width ? x + BESIDE : x - pin.width - BESIDE;
    const left = clamp(label ? label[0] * width : beside, MARGIN, width - pin.width - MARGIN);
    const lowest = height - pin.height - BOTTOM_MARGIN;
    const wanted = clamp(label ? label[1] * height : y - ABOVE, MARGIN, lowest);
    const isFree = (top: number) =>
      top >= MARGIN && top <= lowest && !placed.some((other) => overlap({ ...pin, left, top }, other));
    const candidates = [wanted, ...placed.flatMap(({ top, height }) => [top + height + GAP, top - pin.height - GAP])];
    candidates.sort((a, b) => Math.abs(a - wanted) - Math.abs(b - wanted));
    const box = { ...pin, left, top: label ? wanted : (candidates.find(isFree) ?? wanted) };
    placed.push(box);
    return box;
  });
}
