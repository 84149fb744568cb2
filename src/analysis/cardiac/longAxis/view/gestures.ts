/** What the left button drags: points, proposed landmarks and the two brushes. */
import { clamp } from '../../../../base/numbers.ts';
import type { LaxPhaseRecord } from '../../series/preparedCine.ts';
import { disc, type Mask } from '../../shared/masks.ts';
import { followDrag } from '../../shared/pictureTools.ts';
import type { Point } from '../../shared/view.ts';
import { centre, holds } from '../core/pool.ts';
import { CAVITIES, type Cavity, regrowBoth, tidied, tidiedApart } from '../state/cavities.ts';
import type { LaxSession } from '../state/session.ts';
import type { Pane } from './stage.ts';

export interface Press {
  s: LaxSession;
  pane: Pane;
  event: MouseEvent;
  /** In image pixels. */
  point: Point;
  signal: AbortSignal;
}

/**
 * `move` receives image pixels, already converted by `drag`. A gesture without its own `cancel`
 * ends a broken-off drag exactly as a released one, commit included.
 */
interface Gesture {
  move(point: Point): void;
  release?(): void;
  cancel?(): void;
}

/** In screen pixels. */
const BRUSH_RADIUS = 7;
const POINT_REACH = 7;
const LANDMARK_REACH = 12;

function drag({ s, pane, event, signal }: Press, { move, release, cancel = release }: Gesture): void {
  const ending = (last?: () => void) => () => {
    // The flag is cleared before the gesture's own ending runs, so a commit made there no longer
    // sees a drag in progress. The repaint comes last and shows the outcome.
    s.drag = false;
    last?.();
    s.repaint();
  };
  s.stopCine();
  s.drag = true;
  followDrag(event, signal, {
    move(moved) {
      move(pane.pixelAt(moved));
      s.repaint();
    },
    release: ending(release),
    cancel: ending(cancel),
  });
  s.repaint();
}

/** Gives the function that carries a stroke on. One that starts inside the cavity adds to it, any other cuts. */
function beginStroke({ pane, point }: Press, marks: LaxPhaseRecord, kind: Cavity): (to: Point) => void {
  const { cine } = pane.frame;
  // Decided once for the whole stroke, so a brush that crosses the edge of the cavity does not
  // switch between adding and cutting.
  const value = holds(marks[kind]!, cine, point) ? 1 : 0;
  // The radius is constant on the screen and is divided by the screen length of one image pixel.
  // At 3.5 screen pixels per image pixel it is 2; at 10 it would be 0.7, and the lower limit of
  // 1.2 applies.
  const r = Math.max(1.2, BRUSH_RADIUS / pane.distance([0, 0], [1, 0]));
  let last = point;
  function strokeTo(to: Point): void {
    // Works on a copy, because the drawn outline is cached by mask object and because the callers
    // keep the earlier mask to go back to.
    const mask = marks[kind]!.slice();
    const [dx, dy] = [to[0] - last[0], to[1] - last[1]];
    // Dabs lie at most half a radius apart, so a fast movement leaves no gaps: with a radius of 2,
    // a move of 5 pixels takes 5 dabs. A move of zero length still takes one, which also keeps the
    // division below valid.
    const dabs = Math.max(1, Math.ceil(Math.hypot(dx, dy) / (r / 2)));
    for (let i = 1; i <= dabs; i++)
      disc(mask, cine.w, cine.h, last[0] + (dx * i) / dabs, last[1] + (dy * i) / dabs, r, value);
    marks[kind] = mask;
    last = to;
  }
  // The press itself leaves a dab, so a click without movement edits as well.
  strokeTo(point);
  return strokeTo;
}

/** Corrects the cavity under the press, else the nearer one. */
export function correctCavity(press: Press, marks: LaxPhaseRecord): void {
  const { s, pane, point } = press;
  // A mask that holds the point gets -1 and so sorts before any real distance. The others are
  // measured to their centre, which exists because empty masks are filtered out below.
  const distanceTo = (mask: Mask) => (holds(mask, s.cine, point) ? -1 : pane.distance(centre(mask, s.cine.w)!, point));
  const [kind] = CAVITIES.filter((one) => marks[one]?.includes(1)).sort(
    (a, b) => distanceTo(marks[a]!) - distanceTo(marks[b]!),
  );
  if (!kind) {
    s.note('Сначала обведите полость щелчком: править можно готовый контур.');
    return;
  }
  const before = marks[kind];
  drag(press, {
    move: beginStroke(press, marks, kind),
    release() {
      // The stroke is tidied only on release, not at each move. If tidying gives no mask, the one
      // from before the stroke comes back.
      marks[kind] = tidied(s.cine, marks, kind, marks[kind]!) ?? before;
      marks[`${kind}Edited`] = true;
      s.commit();
    },
  });
}

/** Whether an annulus point or the tricuspid point lay under the press. */
export function dragPoint(press: Press, marks: LaxPhaseRecord): boolean {
  const { s, pane, point } = press;
  const isNear = (mark: Point | null) => !!mark && pane.distance(mark, point) < POINT_REACH;
  const index = marks.ann.findIndex(isNear);
  if (index < 0 && !isNear(marks.tv)) return false;
  // Moving an annulus point dismisses the preview; moving the tricuspid point leaves it.
  if (index >= 0) s.preview.dismiss(s);
  drag(press, {
    move: (to) => Object.assign(marks, index < 0 ? { tv: to } : { ann: marks.ann.with(index, to) }),
    release() {
      // The cavities are regrown from the moved annulus once, at the end of the drag, and before
      // the commit, so that the commit already sees them.
      if (index >= 0) regrowBoth(s.cine, marks, s.frame);
      s.commit();
    },
  });
  return true;
}

/** Whether the draft brush took the press. */
export function editDraft(press: Press): boolean {
  const { s, pane, point } = press;
  const { preview } = s;
  const [kind, draft] = [preview.brush, preview.drafts.get(pane.frame)];
  if (!kind || !draft?.marks[kind]) return false;
  const { cine, marks: before } = draft;
  // The press counts as taken even though nothing happens: returning false would pass it on to the
  // landmarks and the marking tools.
  if (preview.running || !(point[0] >= 0 && point[1] >= 0 && point[0] < cine.w && point[1] < cine.h)) return true;
  // The strokes replace masks in this shallow copy, so `before` stays as it was and serves both
  // the cancel and the undo.
  const working = { ...before };
  draft.marks = working;
  const cancel = () => Object.assign(draft, { marks: before });
  drag(press, {
    move: beginStroke(press, working, kind),
    cancel,
    release() {
      const mask = tidiedApart(cine, working, kind, working[kind]!);
      // A stroke that changes no pixel after tidying, or leaves no mask, is rolled back. The
      // earlier undo step then survives instead of being replaced by one that would do nothing.
      if (mask?.some((inside, at) => inside !== before[kind]![at])) {
        Object.assign(working, { [kind]: mask, [`${kind}Edited`]: true });
        preview.undo = { draft, before };
      } else cancel();
    },
  });
  return true;
}

/** Whether a proposed landmark lay under the press. Moving it makes the frame's draft stale. */
export function editProposal(press: Press): boolean {
  const { s, pane, point } = press;
  const { preview } = s;
  const [proposal, draft] = [preview.proposals.get(pane.frame), preview.drafts.get(pane.frame)];
  if (!proposal || preview.running) return false;
  const { cine, points } = proposal;
  const index = points.findIndex((landmark) => pane.distance(landmark, point) <= LANDMARK_REACH);
  if (index < 0) return false;
  drag(press, {
    move([column, row]) {
      // Each move starts from the points as they were at the press, so only the dragged landmark
      // differs. It is held inside the image: with a width of 256, column 260 becomes 255.
      proposal.points = points.with(index, [clamp(column, 0, cine.w - 1), clamp(row, 0, cine.h - 1)]);
      preview.drafts.delete(proposal);
      preview.outdate();
    },
    cancel() {
      // `with` returns a new array, so the original points are still intact here, and the draft
      // deleted during the drag is put back with them.
      proposal.points = points;
      if (draft) preview.drafts.set(draft);
    },
  });
  return true;
}
