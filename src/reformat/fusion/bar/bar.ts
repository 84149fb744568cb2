/** An overlay's settings: in the right panel where there is one, else over the viewport. */
import { T } from '../../../i18n/language.ts';
import { el } from '../../../kit/dom.ts';
import { app } from '../../../viewer/display/app.ts';
import { dockOverlayBar, returnKeysAfterMouse } from '../../../viewer/launcher/rightPanel/rightPanel.ts';
import { type FusionOverlay, isCurrent } from '../state.ts';
import { stop } from '../stop.ts';
import { CENTRED, dragBar, panel, place, savePanel } from './placement.ts';
import { barBody, button } from './sections.ts';
import { refreshTexts } from './texts.ts';

function newBar(): HTMLElement {
  const bar = el('div', { className: 'fusion-bar no-i18n' });
  returnKeysAfterMouse(bar);
  return bar;
}

function barHead(overlay: FusionOverlay, bar: HTMLElement, floating: boolean, render: () => void): HTMLElement {
  // Returns the click handler, so nothing is stored while the head is being built. The choice is
  // stored before `render`, which reads `panel` to offer the opposite button.
  const placing = (changed: Parameters<typeof savePanel>[0]) => () => {
    savePanel(changed);
    render();
  };
  const dock =
    panel.at === 'right'
      ? button('fb-dock', '⇱', 'Открепить панель', placing({ at: CENTRED }))
      : button('fb-dock', '⇥', 'Прикрепить панель справа', placing({ at: 'right' }));
  const fold = panel.min
    ? button('fb-fold', '▾', 'Развернуть панель', placing({ min: false }))
    : button('fb-fold', '▴', 'Свернуть панель', placing({ min: true }));
  const head = el(
    'div',
    { className: 'fb-head', title: floating ? T('Перетащите, чтобы передвинуть панель') : '' },
    floating && el('span', { className: 'fb-grip' }, '⠿'),
    el('b', {}, T('Наложение')),
    floating && dock,
    fold,
    button('fb-close', '✕', 'Убрать наложение', () => stop(overlay.vp)),
  );
  head.addEventListener('mousedown', (press) => {
    // Only the left button drags. A press on one of the head's buttons is left out, because
    // letting go after a drag renders the bar and would replace the button under the mouse.
    if (floating && press.button === 0 && !(press.target as Element).closest('button')) dragBar(bar, press, render);
  });
  return head;
}

/**
 * Builds the contents anew from the overlay and `panel`, and may be called at any time: it does
 * nothing for an overlay that has been replaced or whose viewport is gone.
 */
export function renderBar(overlay: FusionOverlay): void {
  if (!isCurrent(overlay) || !app.viewports.includes(overlay.vp)) return;
  // The element is kept for the overlay's life and only its children are replaced, so
  // `returnKeysAfterMouse` is applied once.
  overlay.bar ??= newBar();
  const { bar, vp } = overlay;
  // A program's window has no right panel in either view.
  const floating = app.view !== 'full' || !!app.tool;
  const render = () => renderBar(overlay);
  bar.classList.toggle('fb-floating', floating);
  bar.classList.toggle('fb-folded', panel.min);
  bar.replaceChildren(barHead(overlay, bar, floating, render), barBody(overlay, render));
  // Must follow the new children: `barBody` leaves the two readings empty, and they are found by
  // their classes inside the bar.
  refreshTexts(overlay);
  if (!floating) {
    dockOverlayBar(vp, bar);
    return;
  }
  // The panel hides the bars of viewports that are not active.
  bar.hidden = false;
  // A bar that already lies in this viewport is not appended again, which would move it behind its
  // siblings. One that comes from the right panel is moved, not copied.
  if (bar.parentElement !== vp.el) vp.el.append(bar);
  place(bar);
}
