/** The buttons of tools: a press of a mouse button puts the tool on that mouse button. */

import { T } from '../../../i18n/language.ts';
import { addCommands } from '../../../kit/commands/commands.ts';
import { byId } from '../../../kit/dom.ts';
import type { IconName } from '../../../kit/look/icons.ts';
import { openMenu } from '../../../kit/menu/dropdown.ts';
import { showStatus } from '../../../kit/status/status.ts';
import { app, type ToolId } from '../../display/app.ts';
import { toolName, type ViewingTool } from '../../measurements/shapes/toolNames.ts';
import { measurementMenu } from '../menus/measurementMenu.ts';
import { setMiddle, setTool } from '../tools/toolChoice.ts';

/**
 * Makes tool buttons answer to three mouse buttons. A normal click runs the tool's command, which
 * puts it on the left button; a right click and a wheel click are caught by separate listeners and
 * put it on the right button or the wheel. The measuring button opens a menu on a normal click and
 * otherwise stands for the last measuring tool.
 */
const VIEWING: Record<ViewingTool, { name: string; label: string; icon: IconName }> = {
  wl: { name: 'Яркость и контраст', label: 'Яркость', icon: 'wl' },
  pan: { name: 'Двигать снимок', label: 'Сдвиг', icon: 'pan' },
  zoom: { name: 'Увеличить или уменьшить снимок', label: 'Масштаб', icon: 'zoom' },
  scroll: { name: 'Листать срезы', label: 'Листать', icon: 'scroll' },
};

/** The right button and the pressed wheel on the button of a tool. */
function takeOtherButtons(button: HTMLElement, tool: () => ToolId): void {
  // The tool comes as a function, read at the moment of the click, since the measuring button's
  // tool changes over time.
  button.addEventListener('contextmenu', (event) => {
    event.preventDefault();
    // The message appears only if setTool answers 'images', that is, not for its other results.
    if (setTool(tool(), 'right') === 'images') showStatus(`На правую кнопку мыши: ${toolName(tool())}`);
  });
  // A pressed wheel would begin to scroll the page.
  button.addEventListener('mousedown', (event) => event.button === 1 && event.preventDefault());
  // A right click raises auxclick too, so the check for button 1 keeps it from also setting the
  // wheel.
  button.addEventListener('auxclick', (event) => event.button === 1 && setMiddle(tool()));
}

const HOW = 'Левой, правой кнопкой или колесом — туда инструмент и ляжет';

export function startToolButtons(): void {
  for (const [tool, about] of Object.entries(VIEWING))
    addCommands({ [tool]: { ...about, hint: `${T(about.name)}. ${T(HOW)}`, run: () => setTool(tool) } });
  addCommands({
    measure: {
      name: 'Измерить и отметить',
      label: 'Измерить',
      menu: true,
      run: (button) => openMenu(button!, measurementMenu(), (tool) => setTool(tool)),
    },
  });
  for (const button of document.querySelectorAll<HTMLElement>('#toolbar [data-tool]'))
    takeOtherButtons(button, () => button.dataset.tool!);
  // Until a measuring tool has been used, the length tool is taken.
  takeOtherButtons(byId('btn-roi'), () => app.lastRoi || 'length');
}
