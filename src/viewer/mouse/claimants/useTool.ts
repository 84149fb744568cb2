/** What is left of a press goes to the tool on the pressed button. */
import { app } from '../../display/app.ts';
import { drawAll } from '../../display/redraw.ts';
import { isViewingTool } from '../../measurements/shapes/toolNames.ts';
import { BY_ID } from '../../measurements/shapes/tools.ts';
import { hitAt } from '../hits/hitAt.ts';
import { type Claim, LEFT, type Press, type PressDrag } from '../press.ts';
import { pickUp } from '../tools/pickUp.ts';
import { roiMouseDown } from '../tools/startTool.ts';
import { VIEWING_DRAGS } from '../tools/viewing.ts';

/**
 * Resolves the press in two steps: an existing mark under the mouse goes to `pickUp`, otherwise
 * the tool's definition starts a new one. A tool without an entry in `BY_ID` gets null, so the
 * press stays unclaimed.
 */
export function pickUpOrDraw(press: Press): Claim {
  const { viewport, transform, tool, x, y } = press;
  const def = BY_ID.get(tool);
  // The last argument limits closed regions to their outline, so a press inside one still starts a
  // new shape. While a draft is open the press belongs to that draft.
  if (!viewport.draft && !def?.overMarks && hitAt(viewport, transform, x, y, true)) return pickUp(press);
  return def ? roiMouseDown(press, def) : null;
}

export function viewingTool(press: Press): PressDrag | null {
  const { tool } = press;
  if (!isViewingTool(tool)) return null;
  return {
    move: (motion) => VIEWING_DRAGS[tool](press, motion),
    release: () => press.moved || click(press),
  };
}

function click({ viewport, image: { cols, rows }, button, point }: Press): void {
  // Clearing the selection doesn't use up the click: the 3D cursor below may still be set by it.
  if (app.selected) {
    app.selected = null;
    drawAll();
  }
  const [x, y] = point;
  const inside = x >= 0 && y >= 0 && x <= cols && y <= rows;
  if (button === LEFT && app.cursorOn && inside) viewport.locateAt(point);
}
