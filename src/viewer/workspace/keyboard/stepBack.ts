/*
 * Cancels what is under way in the viewer. A node being placed, or a tool that Vessels drops, uses
 * up the press and nothing else changes. Otherwise one pass ends drafts, selection, enlarging and
 * open menus, then redraws.
 */
import { closeMenus } from '../../../kit/menu/oneMenu.ts';
import { use } from '../../../kit/registry.ts';
import { app } from '../../display/app.ts';
import { setClean, toggleMaximize } from '../../display/grid/enlarging.ts';
import { homeTool } from '../../display/mouseSchemes.ts';
import { drawAll, refreshUi } from '../../display/redraw.ts';
import { BY_ID } from '../../measurements/shapes/tools.ts';
import { stepHint } from '../../mouse/tools/stepHints.ts';
import { clearPicked } from '../../studies/column/picking.ts';
import { setFuseMode } from '../../studies/compare/fuseMode.ts';
import { Cine, cineStop } from '../cine/cine.ts';

/** One press drops an unfinished measurement, the next puts its tool away. */
export function stepBack(): void {
  if (app.mpr3d?.placingNode) {
    use('armMpr3dNode')?.();
    return;
  }
  if (use('Vessels')?.dropTool()) return;
  // Gathered before any draft is cleared, because the tool choice and the hint below depend on
  // whether there was one.
  const drawing = app.viewports.filter(({ draft }) => draft);
  if (Cine.vp) cineStop();
  const { left } = app.tools;
  // 'cross' is not put away here.
  if (left !== 'cross' && BY_ID.has(left) && !drawing.length) app.tools.left = homeTool();
  setClean(false);
  if (app.maxVp) toggleMaximize(app.maxVp);
  setFuseMode(false);
  for (const viewport of drawing) viewport.draft = null;
  if (drawing.length) stepHint(left, 0);
  app.selected = null;
  app.locate = null;
  app.cursorOn = false;
  closeMenus();
  clearPicked();
  drawAll();
  refreshUi();
}
