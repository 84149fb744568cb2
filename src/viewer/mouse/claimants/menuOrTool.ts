/** The right button opens the menu when it is clicked, and works its tool when it is dragged. */
import { app } from '../../display/app.ts';
import { isLoaded } from '../../display/pixels/pixelCache.ts';
import { drawAll } from '../../display/redraw.ts';
import { hitTest } from '../../measurements/shapes/hitTest.ts';
import type { Mark } from '../../measurements/shapes/mark.ts';
import { BY_ID } from '../../measurements/shapes/tools.ts';
import { sectionsHere } from '../../measurements/spatial/sections.ts';
import { contextMenuAt } from '../contextMenuAt.ts';
import { hitAt } from '../hits/hitAt.ts';
import type { Claim, Press, PressDrag } from '../press.ts';
import { roiMouseDown } from '../tools/startTool.ts';
import { viewingTool } from './useTool.ts';

/** Tools that are clicked can't begin with a drag. */
const DRAGGED = new Set(['drag', 'free', 'cross']);

/**
 * Picks what a right drag does: a viewing tool where the tool draws nothing or the pixels aren't
 * there yet, else the start of a drawing. Null means the drag does nothing.
 */
function startDrag(press: Press): PressDrag | null {
  const def = BY_ID.get(press.tool);
  if (!def || !isLoaded(press.image)) return viewingTool(press);
  if (!DRAGGED.has(def.kind)) return null;
  const claimed = roiMouseDown(press, def);
  // 'done' leaves nothing to follow, so there is no drag to pass motions to.
  return claimed === 'done' ? null : claimed;
}

export function menuOrTool(press: Press): Claim {
  const { viewport, transform, event, x, y } = press;
  const isUnder = ({ mark }: { mark: Mark }) => hitTest(transform, mark, x, y);
  // Found at the press, so the menu is about what was under the mouse then. Ellipsoid sections are
  // asked only when no other measurement is hit, the last of the list first.
  const hit = hitAt(viewport, transform, x, y, false) ?? sectionsHere(viewport).findLast(isUnder)?.measurement ?? null;
  let drag: PressDrag | null | undefined;
  return {
    move(motion) {
      if (!press.moved) return;
      // Undefined means not tried yet, null means tried without result. The difference makes the
      // tool start once, at the first real movement, and not again with each motion.
      if (drag === undefined) drag = startDrag(press);
      drag?.move?.(motion);
    },
    release(motion) {
      // After a movement the menu stays closed, even if the tool had nothing to drag.
      if (press.moved) {
        drag?.release?.(motion);
        return;
      }
      // A click on empty image keeps the earlier selection, though the menu is told that nothing
      // was hit.
      if (hit) {
        app.selected = hit;
        drawAll();
      }
      contextMenuAt(viewport, event.clientX, event.clientY, hit);
    },
  };
}
