/** The charts panel moves into a window of its own and back. */
import { startCalcNote } from '../../kit/calcNote/calcNote.ts';
import type { PopupPlace } from '../../kit/popupPlace.ts';
import { openPopup } from '../../kit/popupWindow.ts';
import { panel } from './panel.ts';

let popup: Window | null = null;
/** Holds the panel's place in the viewer while it is away. */
const home = document.createComment('charts');

/** In the middle of the screen. */
function usualPlace(): PopupPlace {
  const { availWidth, availHeight, availLeft = 0, availTop = 0 } = screen as Screen & Record<string, number>;
  const width = Math.round(Math.min(1100, availWidth * 0.62));
  const height = Math.round(Math.min(950, availHeight * 0.88));
  const left = Math.round(availLeft + (availWidth - width) / 2);
  return { width, height, left, top: Math.round(availTop + (availHeight - height) / 2) };
}

/** Sliding highlights belong to the page that made them. */
function clearGlides(): void {
  for (const glide of panel.root.querySelectorAll('.glide')) glide.remove();
  for (const box of panel.root.querySelectorAll('.glide-on, .glide-act-on'))
    box.classList.remove('glide-on', 'glide-act-on');
}

export const isDetached = (): boolean => popup !== null;

export const focusChartWindow = (): void => popup?.focus();

export function dock(): void {
  const closing = popup;
  if (!closing) return;
  popup = null;
  clearGlides();
  home.replaceWith(panel.root);
  closing.close();
}

/** `changed` is called when the window has its styles or another size, and when the doctor has closed it. */
export function detach(changed: () => void): void {
  const opened = openPopup({
    name: 'osr-charts',
    title: 'Графики — Quillora (Квиллора)',
    bodyClass: 'chart-window',
    keptAs: 'osr_chart_win',
    usual: usualPlace(),
    onClose(closed) {
      if (closed !== popup) return;
      dock();
      changed();
    },
  });
  if (!opened) return;
  popup = opened;
  clearGlides();
  panel.root.replaceWith(home);
  opened.document.body.append(panel.root);
  startCalcNote(opened.document);
  opened.document.addEventListener('load', changed, true);
  opened.addEventListener('resize', changed);
}
