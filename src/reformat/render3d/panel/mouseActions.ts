/** What the mouse buttons do on the picture. Turning always has one of them. */
import { refreshUi } from '../../../viewer/display/redraw.ts';
import { type MouseAction, refreshControls, view } from '../state.ts';

export const ACTION_NAMES: Record<MouseAction, string> = {
  turn: 'Поворот',
  win: 'Яркость',
  pan: 'Сдвиг',
  zoom: 'Масштаб',
};

export const rightAction = (): MouseAction => (view.leftMode === 'turn' ? 'win' : 'turn');

export function setLeft(action: MouseAction): void {
  view.leftMode = action;
  refreshControls();
  refreshUi();
}

export const mouseNames = (): [left: string, right: string] => [
  ACTION_NAMES[view.leftMode],
  ACTION_NAMES[rightAction()],
];
