import './rightPanel.css';
import { byId } from '../../kit/dom.ts';

/** After a choice with the mouse the arrow keys belong to the images again, not to the list or slider. */
export function startRightPanel(): void {
  const panel = byId('rpanel');
  let byMouse = false;
  panel.addEventListener('pointerdown', () => {
    byMouse = true;
  });
  panel.addEventListener('keydown', () => {
    byMouse = false;
  });
  panel.addEventListener('change', ({ target }) => {
    if (byMouse) (target as HTMLElement).blur();
  });
}
