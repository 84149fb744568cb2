/** A press of a tool on the slice, from the press to the release, in grid millimetres. */
import { followDrag } from '../../shared/pictureTools.ts';
import type { Point } from '../../shared/view.ts';
import { type ContourLine, gap } from '../core/contourLines.ts';
import type { Slice } from '../core/labels.ts';
import { linesAt } from '../state/analysis.ts';
import type { Session } from '../state/session.ts';

export interface Press {
  s: Session;
  event: MouseEvent;
  at: Point;
  /** The open frame's cells at the press. */
  slice: Slice;
  pointerOf(event: MouseEvent): Point;
}

interface Steps {
  /** `shift` is the way since the press in screen pixels. */
  move(at: Point, shift: Point): void;
  release(): void;
}

/** A freehand line takes a point every so many millimetres. */
const FREEHAND_STEP = 0.7;

/** The lines that the tools work with. */
export const toolLines = (s: Session): ContourLine[] =>
  linesAt(s.a, s.t, s.z).filter(({ kind }) => !s.kind || kind === s.kind);

export function gesture({ s, event, pointerOf }: Press, { move, release }: Steps): void {
  s.pressed = true;
  followDrag(event, s.signal, {
    move(next, shift) {
      move(pointerOf(next), shift);
      s.events.emit('overlay');
    },
    release() {
      Object.assign(s, { pressed: false, preview: null, ring: null });
      release();
      s.events.emit('overlay');
    },
  });
}

export function freehand(press: Press, closed: boolean, done: (points: Point[]) => void): void {
  const pts = [press.at];
  gesture(press, {
    move(at) {
      if (gap(at, pts.at(-1)!) >= FREEHAND_STEP) pts.push(at);
      press.s.preview = { pts, closed };
    },
    release: () => done(pts),
  });
}
