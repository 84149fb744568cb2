/** The mouse on a long-axis pane: opening and counting slices, dragging base and apex. */
import { canvasPoint, followDrag } from '../../shared/pictureTools.ts';
import { toImage } from '../../shared/view.ts';
import { apexDirection, boundsOf, counted, type PhaseBounds } from '../state/analysis.ts';
import { setBounds, setCounted } from '../state/edits.ts';
import { goTo, stopCine } from '../state/frames.ts';
import { isDisplayed, mayEdit, type Session } from '../state/session.ts';
import type { Bound, PaneLines } from './paneDrawing.ts';
import { levelAt, nearestSegment } from './paneGeometry.ts';

export interface PaneAccess {
  canvas: HTMLCanvasElement;
  /** Absent while the pane shows no lines. */
  lines(): PaneLines | undefined;
  /** A single frame tells nothing of the phase, so nothing is decided on it. */
  isSingleFrame(): boolean;
  /** Shows bounds in all panes that are not the phase's yet. */
  preview(bounds: PhaseBounds | undefined): void;
}

const LEAST_LENGTH_MM = 5;
const LEAST_MOVE_MM = 0.3;
const [LEFT, RIGHT] = [0, 2];

function movedBound(bounds: PhaseBounds, bound: Bound, by: number): PhaseBounds {
  return bound === 'base'
    ? { ...bounds, base: Math.min(bounds.base + by, bounds.apex - LEAST_LENGTH_MM), baseSet: true }
    : { ...bounds, apex: Math.max(bounds.apex + by, bounds.base + LEAST_LENGTH_MM), apexSet: true };
}

function dragBound(s: Session, pane: PaneAccess, { t, image, view }: PaneLines, bound: Bound, press: MouseEvent): void {
  const levelUnder = (event: MouseEvent) =>
    levelAt(image, apexDirection(s.a), toImage(view, canvasPoint(event, pane.canvas)));
  const [start, from] = [boundsOf(s.a, t)!, levelUnder(press)];
  let dragged: PhaseBounds | undefined;
  function end(): void {
    s.pressed = false;
    pane.preview(undefined);
  }
  s.pressed = true;
  followDrag(press, s.signal, {
    move(event) {
      const by = levelUnder(event) - from;
      if (!dragged && Math.abs(by) < LEAST_MOVE_MM) return;
      dragged = movedBound(start, bound, by);
      pane.preview(dragged);
    },
    release() {
      end();
      if (dragged) setBounds(s, t, dragged);
    },
    cancel: end,
  });
}

export function listenToPane(s: Session, pane: PaneAccess): void {
  const { canvas } = pane;
  canvas.addEventListener('mousedown', (event) => {
    stopCine(s);
    const lines = pane.lines();
    if (!lines || lines.t !== s.t || !isDisplayed(s) || s.pressed) return;
    const point = canvasPoint(event, canvas);
    const readOnly = pane.isSingleFrame() || !s.a.labels[s.t];
    const blue = nearestSegment(lines.bounds, point, ((readOnly ? 2 : 10) * canvas.width) / canvas.clientWidth);
    const slice = nearestSegment(lines.slices, point, 16);
    // Shift means a slice, also the first one, which lies within reach of the base.
    if (blue && !event.shiftKey) {
      if (readOnly || !mayEdit(s)) return;
      if (event.button === LEFT) dragBound(s, pane, lines, blue.bound, event);
      if (event.button === RIGHT) setBounds(s, s.t, undefined);
    } else if (slice && event.button === LEFT) {
      if (event.shiftKey && !readOnly) setCounted(s, slice.z, !counted(s.a, s.t, slice.z));
      else void goTo(s, { z: slice.z });
    }
  });
}
