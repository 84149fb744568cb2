/** The panel of the detailed search, under its button. */
import { dayField, dayIn } from '../../kit/dayField.ts';
import { byId } from '../../kit/dom.ts';
import { DETAILS, type ListFilters } from './filters.ts';

/**
 * Least distance in pixels between the panel and the window's left and right edges.
 */
const EDGE = 8;
const GAP = 6;

const panel = () => byId('db-adv');

export function hideDetails(): void {
  panel().hidden = true;
}

function toggle(): void {
  const element = panel();
  element.hidden = !element.hidden;
  // Measuring comes after the panel is shown: a hidden element has an `offsetWidth` of 0.
  if (element.hidden) return;
  const { right, bottom } = byId('db-more').getBoundingClientRect();
  // Lines up the right edges of panel and button. A button ending at 900 puts a 400 wide panel at
  // 500; one ending at 300 would give -100, which the next line raises to 8.
  const left = Math.min(right, innerWidth - EDGE) - element.offsetWidth;
  element.style.left = `${Math.max(EDGE, left)}px`;
  element.style.top = `${bottom + GAP}px`;
  byId('adv-name').focus();
}

export function startDetails(change: (filters: Partial<ListFilters>) => void): void {
  for (const id of DETAILS) {
    const field = byId<HTMLInputElement>(`adv-${id}`);
    const isDay = id === 'from' || id === 'to';
    if (isDay) dayField(field);
    // Day fields pass on the parsed day and the others their raw text, so filters never hold a
    // half-typed date as written.
    field.addEventListener('input', () => change({ [id]: isDay ? dayIn(field.value) : field.value }));
  }
  byId('adv-sex').onclick = ({ target }) => {
    // Clicks on the gaps between the buttons have another target and change nothing.
    if (target instanceof HTMLButtonElement) change({ sex: target.value as ListFilters['sex'] });
  };
  byId('db-more').onclick = toggle;
  addEventListener('mousedown', ({ target }) => {
    // The button is excepted because its mousedown precedes its click: the panel would be hidden
    // first and `toggle` would then open it again.
    if (!(target as Element).closest('#db-adv, #db-more')) hideDetails();
  });
  addEventListener(
    'keydown',
    (event) => {
      // Listens in the capture phase and stops the event, so that Escape closes only the panel and
      // doesn't reach handlers further down. With the panel hidden the key passes untouched.
      if (event.key !== 'Escape' || panel().hidden) return;
      event.preventDefault();
      event.stopImmediatePropagation();
      hideDetails();
      byId('db-more').focus();
    },
    true,
  );
}
