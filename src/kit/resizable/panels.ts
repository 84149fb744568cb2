import { createLine } from './line.ts';
import { forgetWidths, isWidth, storedWidths, storeWidths, within } from './widths.ts';

const LEAST = 160;
const TITLE = 'Потяните, чтобы изменить ширину панели. Двойной щелчок вернёт обычную';

const withinWindow = (width: number, windowWidth = innerWidth) =>
  within(LEAST, width, Math.max(LEAST, Math.round(windowWidth / 2)));

let noticePending = false;
/** Images and everything else beside the panel lay themselves out again, at most once a frame. */
function tellResize(): void {
  if (noticePending) return;
  noticePending = true;
  requestAnimationFrame(() => {
    noticePending = false;
    dispatchEvent(new Event('resize'));
  });
}

/** Puts a line at the panel's edge and gives the panel the width that the doctor left it with. */
export function addPanelLine(panel: HTMLElement, edge: 'left' | 'right', name: string): HTMLElement {
  const setWidth = (width: number | null) => {
    panel.style.width = width === null ? '' : `${width}px`;
    tellResize();
  };
  const line = createLine('panel-line', TITLE, {
    begin() {
      const before = panel.offsetWidth;
      const windowWidth = innerWidth;
      return (distance) => setWidth(withinWindow(before + (edge === 'right' ? distance : -distance), windowWidth));
    },
    end: () => storeWidths(name, Math.round(panel.offsetWidth)),
    reset() {
      setWidth(null);
      forgetWidths(name);
    },
  });
  const stored = storedWidths(name);
  // It may have been stored in a much wider window.
  if (isWidth(stored)) setWidth(withinWindow(stored));
  if (edge === 'right') panel.after(line);
  else panel.before(line);
  new ResizeObserver(() => {
    line.hidden = !panel.offsetWidth;
  }).observe(panel);
  return line;
}
