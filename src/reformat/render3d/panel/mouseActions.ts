/** What the mouse buttons do on the picture. Turning always has one of them. */

import type { ToolId } from '../../../viewer/display/app.ts';
import { refreshUi } from '../../../viewer/display/redraw.ts';
import { type MouseAction, refreshControls, view } from '../state.ts';
import { setScissors } from './scissors.ts';

export const ACTION_NAMES: Record<MouseAction, string> = {
  turn: 'Поворот',
  win: 'Яркость',
  pan: 'Сдвиг',
  zoom: 'Масштаб',
};

export const rightAction = (): MouseAction => (view.leftMode === 'turn' ? 'win' : 'turn');

/** Empty for what no tool of the viewer does. */
const TOOLS: Record<MouseAction, ToolId | ''> = { turn: '', win: 'wl', pan: 'pan', zoom: 'zoom' };

export function setLeft(action: MouseAction): void {
  if (view.scissors) setScissors(false);
  view.leftMode = action;
  refreshControls();
  refreshUi();
}

export const mouseNames = (): [left: string, right: string] => [
  view.scissors ? 'Ножницы' : ACTION_NAMES[view.leftMode],
  ACTION_NAMES[rightAction()],
];

/** The viewer's tools that the buttons stand for. */
export const mouseTools = (): { left: ToolId | ''; middle: ToolId | ''; right: ToolId | '' } => ({
  left: view.scissors ? '' : TOOLS[view.leftMode],
  middle: TOOLS.win,
  right: TOOLS[rightAction()],
});
