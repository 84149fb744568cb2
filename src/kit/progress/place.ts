import { el } from '../dom.ts';

/** Where the display stands in its window. */
export interface Place {
  /** The card of a viewer window stands in the footer, out of the images' way. */
  inFooter(): boolean;
  show(on: boolean): void;
}

/** While the page has one of these marks its footer is hidden, and the card with it. */
const FOOTER_HIDDEN = ['vurare-mode', 'clean'];

/** A viewer window: a card over the lower right corner, below dialogs and menus. */
function cardPlace(row: HTMLElement, brand: Element, redraw: () => void): Place {
  const slot = el('div', { className: 'pg-slot' });
  brand.before(slot);
  row.classList.add('pg-float');

  const home = () => (FOOTER_HIDDEN.some((mark) => document.body.classList.contains(mark)) ? document.body : slot);
  const settle = () => {
    if (row.parentElement !== home()) home().append(row);
  };
  settle();
  // Work may outlive the mode in which it began.
  new MutationObserver(() => {
    if (row.parentElement !== home()) redraw();
  }).observe(document.body, { attributeFilter: ['class'] });

  return {
    inFooter: () => row.parentElement === slot,
    show(on) {
      settle();
      row.hidden = !on;
    },
  };
}

/** The database window: a pill in the header, above everything else. */
function pillPlace(row: HTMLElement): Place {
  row.popover = 'manual';
  const isShown = () => row.matches(':popover-open');
  // What opens later would cover the pill; only showing it again brings it back to the top.
  document.addEventListener(
    'toggle',
    ({ target, newState }) => {
      if (target === row || newState !== 'open' || !isShown()) return;
      row.hidePopover();
      row.showPopover();
    },
    true,
  );
  return {
    inFooter: () => false,
    show(on) {
      row.hidden = !on;
      if (isShown() !== on) row.togglePopover(on);
    },
  };
}

export function findPlace(row: HTMLElement, redraw: () => void): Place {
  const brand = document.querySelector('#statusbar .sb-brand');
  return brand ? cardPlace(row, brand, redraw) : pillPlace(row);
}
