/** The tools that draw a piece of line: the pencil and the clicks. */
import type { Point } from '../../shared/view.ts';
import { applyOutline } from '../core/cellEdits.ts';
import { gap, nearestLine } from '../core/contourLines.ts';
import { KINDS, type Kind } from '../core/labels.ts';
import { between, START_REACH, smoothOpen, spliceStroke } from '../core/strokes.ts';
import { linesAt } from '../state/analysis.ts';
import { openSlice, replaceSlice, setTool } from '../state/edits.ts';
import type { Session } from '../state/session.ts';
import { freehand, type Press, toolLines } from './gesture.ts';

/**
 * Turns a freehand stroke or a row of clicks into a changed contour. Both ways end in outlineDone,
 * which either splices the stroke into the line near its start or takes it as the whole outline of
 * a structure the slice lacks. The clicks are gathered in s.clicks across separate presses, so
 * click must decide after each point whether the outline is finished.
 */
export const CLICK_START = 'Кликами: первую точку поставьте на контуре.';
const CLICK_NEXT = 'Щелчок по контуру применит линию, также Enter или правая кнопка. Esc — отмена.';

/** The structure that a stroke far from every line draws anew. */
function missingKind(s: Session): Kind | undefined {
  const lines = linesAt(s.a, s.t, s.z);
  // With a chosen line only that one is considered; otherwise the first of KINDS without a line
  // here. Undefined when nothing is missing.
  return (s.kind ? [s.kind] : KINDS).find((kind) => !lines.some((line) => line.kind === kind));
}

function outlineDone(s: Session, stroke: Point[]): void {
  if (stroke.length < 3) return;
  const line = nearestLine(toolLines(s), stroke[0]!, START_REACH)?.line;
  const kind = line?.kind ?? missingKind(s);
  // A stroke that began at a line but cannot be spliced into it gives no outline, and the slice
  // stays unchanged.
  const outline = line ? spliceStroke(line.pts, stroke) : stroke;
  if (!kind) s.events.emit('hint', 'Начните линию у контура: так программа поймёт, какой участок заменить.');
  else if (!outline) s.events.emit('hint', 'Линия должна закончиться у контура. Попробуйте ещё раз.');
  else {
    s.events.emit('hint', null);
    replaceSlice(s, applyOutline(openSlice(s)!, kind, outline));
  }
}

export function pencil(press: Press): void {
  freehand(press, false, (points) => outlineDone(press.s, smoothOpen(points, 1)));
}

export function clicksEnd(s: Session): void {
  // The points are read before setTool changes the session's tool state. A single click is
  // dropped, and two get a point between them.
  const [first, second, ...rest] = s.clicks?.pts ?? [];
  setTool(s, 'ring');
  if (!first || !second) return;
  outlineDone(s, smoothOpen(rest.length ? [first, second, ...rest] : [first, between(first, second, 0.5), second], 3));
}

/** An outline that began on a line ends on it; a new structure ends where it began. */
function closesOutline(s: Session, { pts, kind }: NonNullable<Session['clicks']>): boolean {
  // A new structure closes at its third point or later, within 4 mm of the first. On a line, a
  // point 3 mm from the start never closes; one 10 mm away and 1 mm from the same line does.
  const fromStart = gap(pts.at(-1)!, pts[0]!);
  if (!kind) return pts.length >= 3 && fromStart <= 4;
  const lines = toolLines(s).filter((line) => line.kind === kind);
  return fromStart > 4 && !!nearestLine(lines, pts.at(-1)!, 1.5);
}

export function click({ s, at }: Press): void {
  if (!s.clicks) {
    const kind = nearestLine(toolLines(s), at, START_REACH)?.line.kind ?? null;
    // Without a line nearby, a start is accepted only if some structure can still be drawn.
    if (kind || missingKind(s)) s.clicks = { pts: [at], kind };
    s.events.emit('hint', s.clicks ? CLICK_NEXT : CLICK_START);
  } else if (gap(at, s.clicks.pts.at(-1)!) > 0.5) {
    s.clicks.pts.push(at);
    if (closesOutline(s, s.clicks)) clicksEnd(s);
  }
  s.preview = s.clicks && { pts: s.clicks.pts, dots: true };
  s.events.emit('overlay');
}
