/** Bars of controls that keep to their rows: what finds no room moves into a card that the bar's last button opens. */
import './barRows.css';
import { el } from '../dom.ts';

/** The highlight that glides under the controls takes no room. */
const isShown = (element: Element) => !element.matches('.glide') && element.getClientRects().length > 0;

function countRows(bar: HTMLElement): number {
  let rows = 0;
  let end = Number.NEGATIVE_INFINITY;
  for (const { top, bottom } of [...bar.children].filter(isShown).map((child) => child.getBoundingClientRect())) {
    if (top >= end) rows++;
    end = top >= end ? bottom : Math.max(end, bottom);
  }
  return rows;
}

/** Escape closes the card only, not the window that the bar belongs to. */
function keepEscape(event: KeyboardEvent): void {
  if (event.key === 'Escape') event.stopImmediatePropagation();
}

/**
 * Keeps a bar to `rows` rows. `spare` lists the controls that may leave it, from the one that is missed least. Where
 * all of them are out and it is still too wide, a bar of one row has the class "tight" and its controls may shrink;
 * another one gets more rows, since none of its controls may be out of reach.
 */
export function keepRows(bar: HTMLElement, rows: number, spare: readonly HTMLElement[]): void {
  const card = el('div', { className: 'card bar-card', popover: 'auto' });
  const more = el('button', { type: 'button', className: 'button bar-more', title: 'Ещё', ariaLabel: 'Ещё' }, '⋯');
  more.popoverTargetElement = card;
  bar.classList.add('bar-rows');
  bar.append(more, card);
  const places = new Map(spare.map((control) => [control, document.createComment('')]));
  const isFull = () => countRows(bar) > rows;

  function take(control: HTMLElement): void {
    control.replaceWith(places.get(control)!);
    card.prepend(control);
  }
  const putBack = (control: HTMLElement) => places.get(control)!.replaceWith(control);

  function fit(): void {
    // Whoever uses the card keeps what is in it; a bar that is not shown has no rows.
    if (card.matches(':popover-open') || !isShown(bar)) return;
    for (const control of spare) if (card.contains(control)) putBack(control);
    bar.classList.remove('tight');
    more.hidden = !isFull();
    const taken: HTMLElement[] = [];
    for (const control of spare) {
      if (!isFull()) break;
      if (isShown(control)) taken.unshift(control);
      if (taken[0] === control) take(control);
    }
    // A narrow one may still find room beside what is left.
    for (const control of taken) {
      putBack(control);
      if (isFull()) take(control);
    }
    bar.classList.toggle('tight', rows === 1 && isFull());
  }

  card.addEventListener('toggle', () => {
    if (card.matches(':popover-open')) addEventListener('keydown', keepEscape, true);
    else removeEventListener('keydown', keepEscape, true);
    fit();
  });
  const sizes = new ResizeObserver(fit);
  for (const one of [bar, ...bar.children, ...spare]) if (one !== card) sizes.observe(one);
}
