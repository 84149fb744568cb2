/*
 * Undoes one level of whatever is going on in the viewer: running cine, tool, clean mode,
 * maximised window, fusion mode, drafts, selection and menus. The unfinished drafts are collected
 * first, and whether there were any decides if the tool stays in hand. A single redraw at the end
 * shows all the changes together.
 */
import { app } from '../../display/app.ts';
import { drawAll, refreshUi } from '../../display/redraw.ts';
import { closeContext } from '../../kit/menu/contextMenu.ts';
import { hideMenu } from '../../kit/menu/dropdown.ts';
import { use } from '../../kit/registry.ts';
import { BY_ID } from '../../measure/tools.ts';
import { Cine, cineStop } from '../cine/cine.ts';
import { setClean, toggleMaximize } from '../grid/grid.ts';
import { homeTool } from '../tools/mouseSchemes.ts';
import { showFirstStep } from '../tools/toolChoice.ts';

declare module '../../kit/registry.ts' {
  interface PageModules {
    /** Lets go the series picked in the series column. */
    clearPicked(): void;
  }
}

/** One press drops an unfinished measurement, the next puts its tool away. */
export function stepBack(): void {
  const drawing = app.viewports.filter(({ draft }) => draft);
  if (Cine.vp) cineStop();
  const { left } = app.tools;
  // With a draft open the tool is kept and its first step is shown again below; without one the
  // home tool returns. The 'cross' tool is left alone.
  if (left !== 'cross' && BY_ID.has(left) && !drawing.length) {
    app.tools.left = homeTool();
    refreshUi();
  }
  setClean(false);
  if (app.maxVp) toggleMaximize(app.maxVp);
  use('setFuseMode')?.(false);
  for (const viewport of drawing) viewport.draft = null;
  if (drawing.length) showFirstStep(left);
  app.selected = null;
  app.locate = null;
  app.cursorOn = false;
  hideMenu();
  closeContext();
  use('clearPicked')?.();
  drawAll();
}
