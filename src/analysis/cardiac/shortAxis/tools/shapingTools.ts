/** The tools that move what is there: ring, drag, threshold, brush, and the insertion points. */
import { clamp } from '../../../../base/numbers.ts';
import type { Point } from '../../shared/view.ts';
import { applyRegion, dab, rasterize, stamp, thresholdFill } from '../core/cellEdits.ts';
import { gap, isoLines, nearestLine, softField } from '../core/contourLines.ts';
import { shifted } from '../core/gridSpace.ts';
import { CELLS, cellAt, LBL, type Mask } from '../core/labels.ts';
import { applyRange, resample } from '../core/modelInput.ts';
import type { Insertions } from '../core/sliceMarks.ts';
import { circleOf, gripAt, pullWeights, stepsBetween } from '../core/strokes.ts';
import { cropOn, frameKey, marksAt } from '../state/analysis.ts';
import { edited, keepDots, keepForUndo, openSlice, putOpenSlice, replaceSlice } from '../state/edits.ts';
import type { Session } from '../state/session.ts';
import { gesture, type Press, toolLines } from './gesture.ts';

/**
 * Reshapes existing contours, paints cells and moves insertion points. Ring and brush write into
 * the open slice during the move, so they save the undo state before their first change. Drag and
 * threshold only show a preview and replace the slice once, on release, working from the cells as
 * they were at the press. A press that finds nothing to act on returns before a gesture begins.
 */
const DOT_REACH = 3.5;
const DRAG_REACH = 5;
/** Millimetres that the ring must go before a press counts as a push. */
const LEAST_PUSH = 0.3;
const RIGHT = 2;

export function ring(press: Press): void {
  const { s } = press;
  const grip = gripAt(press.slice, toolLines(s), press.at);
  if (!grip) return;
  let last = circleOf(grip, press.at).c;
  let moved = false;
  gesture(press, {
    move(at) {
      s.ring = circleOf(grip, at);
      // Until the first push, `last` stays at the starting centre, so small moves add up: at 0.2
      // mm nothing happens, at 0.4 mm the push begins. A mere click thus leaves neither a change
      // nor an undo entry.
      if (!moved && gap(s.ring.c, last) < LEAST_PUSH) return;
      if (!moved) keepForUndo(s);
      moved = true;
      // Stamps are laid a third of the radius apart, so a fast move leaves no gaps.
      putOpenSlice(s, stamp(openSlice(s)!, stepsBetween(last, s.ring.c, grip.r / 3), grip));
      last = s.ring.c;
    },
    release: () => moved && edited(s),
  });
}

export function drag(press: Press): void {
  const { s } = press;
  const near = nearestLine(toolLines(s), press.at, DRAG_REACH);
  if (!near) return;
  const weights = pullWeights(near.line.pts, near.i);
  let pts: Point[] | undefined;
  gesture(press, {
    move(at) {
      const way = shifted(at, press.at, -1);
      // Each move starts from the line as it was at the press, with the weights found then, so
      // shifts do not pile up.
      pts = near.line.pts.map((point, i) => shifted(point, way, weights[i]));
      s.preview = { pts, closed: true };
    },
    release: () => pts && replaceSlice(s, applyRegion(press.slice, near.line.kind, rasterize(pts))),
  });
}

export function threshold(press: Press): void {
  const { s, slice, at } = press;
  const seed = cellAt(at);
  if (seed < 0) return;
  // The seed must lie in a cavity, because its label decides on release whether `endo` or `rv` is
  // replaced.
  if (slice[seed] !== LBL.lv && slice[seed] !== LBL.rv) {
    s.note('Для порога нажмите внутри полости желудочка.');
    return;
  }
  const { image, pixels, range } = s.shown!;
  const signal = new Float32Array(CELLS);
  // The image is brought onto the analysis grid and into the phase's range, so that signal[seed]
  // belongs to the same cell as slice[seed].
  resample({ ...image, pixels }, cropOn(s.a, image), signal, 0);
  applyRange(signal, range);
  let mask: Mask | undefined;
  gesture(press, {
    move(_at, [dx, dy]) {
      // Moving right or down lowers the threshold: 60 and 30 pixels give 1 − 90/300 = 0.7 of the
      // seed's signal. The factor stays between 0.1 and 1.25.
      mask = thresholdFill(slice, signal, at, signal[seed]! * clamp(1 - (dx + dy) / 300, 0.1, 1.25));
      s.preview = { pts: isoLines(softField(mask, Boolean))[0] ?? [], closed: true };
    },
    release() {
      // Without a move there is no mask, and the slice is left alone.
      if (mask)
        replaceSlice(s, applyRegion(slice, slice[seed] === LBL.lv ? 'endo' : 'rv', mask), { byThreshold: true });
    },
  });
}

export function brush(press: Press): void {
  const { s } = press;
  const label = s.brush;
  let last = press.at;
  function paint(at: Point): void {
    // A fast mouse reports few points; without those between them the stroke would be a row of dots.
    putOpenSlice(s, dab(openSlice(s)!, stepsBetween(last, at, 1.5), label, press.event.button === RIGHT));
    last = at;
    edited(s);
  }
  keepForUndo(s);
  gesture(press, { move: paint, release() {} });
  // Paints at the press itself, so a click without a move leaves a dab.
  paint(press.at);
}

/** Which of the shown insertion points lies under the pointer; −1 for none. */
export const dotAt = (s: Session, at: Point): number =>
  marksAt(s.a, s.t, s.z)?.ins?.findIndex((point) => gap(point, at) < DOT_REACH) ?? -1;

export function dragDot(press: Press, index: number): void {
  const { s } = press;
  if (s.res && s.t !== s.res.ed) {
    s.note('Точки прикрепления задают сегменты полярной карты только в диастоле: перейдите в фазу КД.');
    return;
  }
  // The index comes from dotAt on this same frame, so the points exist.
  const points = marksAt(s.a, s.t, s.z)!.ins!;
  let moved = false;
  gesture(press, {
    move(at) {
      if (!moved) keepDots(s);
      moved = true;
      // Builds a new set from the points at the press with only the dragged one replaced, leaving
      // the source array untouched.
      s.a.ins[frameKey(s.t, s.z)] = points.with(index, at) as Insertions;
    },
    release: () => edited(s),
  });
}

/** The points that were found come back. */
export function resetDots(s: Session): void {
  // Without moved points there is nothing to take back, so no undo entry is made.
  if (!s.a.ins[frameKey(s.t, s.z)]) return;
  keepDots(s);
  delete s.a.ins[frameKey(s.t, s.z)];
  edited(s);
}
