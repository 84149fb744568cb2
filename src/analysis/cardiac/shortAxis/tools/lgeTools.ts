/** The tools of late enhancement: the remote circle, and outlines around artefacts and no-reflow cores. */
import { clamp } from '../../../../base/numbers.ts';
import type { Point } from '../../shared/view.ts';
import { gap } from '../core/contourLines.ts';
import { drawOnSlice } from '../state/edits.ts';
import { freehand, gesture, type Press } from './gesture.ts';

/**
 * Lets the doctor draw a circle or closed outlines on a late enhancement slice and stores them
 * through drawOnSlice on release. While the press lasts only the preview changes. Coordinates are
 * kept to a tenth, so 3.14 becomes 3.1.
 */
const tenth = (value: number) => Math.round(value * 10) / 10;

export function remote(press: Press): void {
  const { s, at: c } = press;
  // A press without a move leaves a circle of radius 4; dragging 20 away is held at 15.
  let r = 4;
  gesture(press, {
    move(at) {
      r = clamp(gap(at, c), 2, 15);
      s.ring = { c, r };
    },
    release() {
      drawOnSlice(s, { roi: { x: tenth(c[0]), y: tenth(c[1]), r: tenth(r) } });
    },
  });
}

export const outlineInto = (list: 'exclude' | 'mvo') => (press: Press) =>
  freehand(press, true, (points) => {
    const { s } = press;
    if (points.length < 4) return;
    const outline = points.map(([x, y]): Point => [tenth(x), tenth(y)]);
    // Appends to a copy of the slice's list, so the earlier outlines stay.
    drawOnSlice(s, { [list]: [...(s.a.lge![list][s.z] ?? []), outline] });
  });
