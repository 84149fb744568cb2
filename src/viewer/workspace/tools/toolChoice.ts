/** Which tool lies on which mouse button. */

import { changePref } from '../../../kit/preferences/preferences.ts';
import { use } from '../../../kit/registry.ts';
import { showStatus } from '../../../kit/status/status.ts';
import { app, type ToolId } from '../../display/app.ts';
import { drawAll, refreshUi } from '../../display/redraw.ts';
import { isViewingTool, toolName } from '../../measurements/shapes/toolNames.ts';
import { BY_ID } from '../../measurements/shapes/tools.ts';
import { stepHint } from '../../mouse/tools/stepHints.ts';

const IN_3D: Partial<Record<ToolId, 'zoom' | 'pan' | 'win'>> = { zoom: 'zoom', pan: 'pan', wl: 'win' };

/** The 3D view that fills the window takes these tools on its own left button. */
function giveTo3d(tool: ToolId): boolean {
  const view = use('View3d');
  const mode = IN_3D[tool];
  if (!mode || !view?.open3d) return false;
  view.setLeft(mode);
  showStatus(`3D: левая кнопка — «${toolName(tool)}», поворот — правой кнопкой или «Поворот» в полосе 3D`);
  return true;
}

/** Tells who works with the tool now, since the 3D view takes it on another button than the images. */
export function setTool(tool: ToolId, which: 'left' | 'right' = 'left'): '3d' | 'images' {
  app.tools[which] = tool;
  if (giveTo3d(tool)) return '3d';
  cursorOff();
  stepHint(tool, 0);
  if (BY_ID.has(tool)) app.lastRoi = tool;
  refreshUi();
  return 'images';
}

/** Only viewing tools go on the pressed wheel. */
export function setMiddle(tool: ToolId): void {
  if (!isViewingTool(tool)) {
    showStatus('Измерение на колесо не ставится. На колесо можно: сдвиг, масштаб, яркость, листание');
    return;
  }
  changePref('osr_middle', tool);
  showStatus(`На нажатое колесо: ${toolName(tool)}`);
}

/** A mouse button holds the 3D cursor. */
export const crossTool = (): boolean => Object.values(app.tools).includes('cross');

/** Puts away the cursor that its menu switched on, with the point that it marks. */
export function cursorOff(): void {
  if (!app.cursorOn && !app.locate) return;
  app.cursorOn = false;
  app.locate = null;
  drawAll();
}
