/** A kind of place whose items the highlight glides between. */
interface BoxKind {
  box: string;
  items: string;
  /** The item that the doctor has chosen; it has a highlight of its own. */
  chosen?: string;
  /** Several chosen items say nothing, so none of them is highlighted. */
  onlyOne?: boolean;
}

export interface Place {
  box: HTMLElement;
  item: HTMLElement;
}

/** A part of the page by its name, whether that is its id or its class. */
const named = (...names: string[]) => `:is(${names.flatMap((name) => [`#${name}`, `.${name}`]).join()})`;

const HEART = '#vurare';
const VESSELS = '#vpanel';
const MARKED_ON = ':is(.on, [aria-pressed="true"], [aria-selected="true"], [aria-checked="true"])';

const heartRow = (name: string, chosen?: string): BoxKind => ({
  box: `${HEART} .${name}`,
  items: '> button',
  chosen,
  onlyOne: true,
});
const buttons = (name: string, items = 'button'): BoxKind => ({ box: named(name), items, chosen: MARKED_ON });

/** The first whose item lies under the pointer counts. */
const KINDS: BoxKind[] = [
  heartRow('cd-sections', MARKED_ON),
  { box: named('rp-programs'), items: '.rp-prog:not(:disabled, .disabled)' },
  buttons('liver-sources', '.liver-source'),
  heartRow('cd-series', MARKED_ON),
  heartRow('cd-tools', MARKED_ON),
  heartRow('cd-cine-controls', MARKED_ON),
  heartRow('cd-stepper'),
  heartRow('cd-tabs', MARKED_ON),
  {
    box: `${HEART}.lax .cd-bar`,
    items: '> button:is([data-action="ed"], [data-action="es"])',
    chosen: MARKED_ON,
    onlyOne: true,
  },
  { box: `${VESSELS} .vp-graph`, items: 'button', chosen: MARKED_ON },
  { box: '#toolbar', items: ':is(.tb, .tool-button)', chosen: '.tool.left' },
  { box: '#btoolbar', items: ':is(.bt, .tool-button)' },
  { box: '.menu', items: '.menu-item', chosen: ':is(.checked, [aria-checked="true"])', onlyOne: true },
  { box: named('db-table-wrap'), items: 'tbody > tr' },
  { box: '#thumbs', items: ':is(.thumb, button)' },
  { box: ':has(> .net-row)', items: '> .net-row' },
  buttons('chart-segment'),
  buttons('pacs-tabs'),
  buttons('pq-sort'),
  { box: '.seg', items: 'label', chosen: ':has(input:checked)' },
  buttons('liver-modes', 'button:enabled'),
  buttons('st-nav'),
  buttons('st-seg'),
  { box: '#series', items: '.series-item' },
  { box: '#albums', items: '.album', chosen: `:is(.selected, ${MARKED_ON})` },
  buttons('fseg'),
  buttons('fb-seg'),
  { box: named('fchips'), items: 'button' },
];

/** These fill or move by themselves. */
const OWN_FILL = '.primary, .cd-focus-toggle, .cd-cell, .cd-gh, [data-glide-off]';

const itemsOf = ({ box, items }: BoxKind) => `${box} ${items}`;

export const isMenu = (box: Element) => box.matches('.menu');
export const isInHeart = (element: Element) => element.closest(HEART) !== null;

/** Whether the highlight may lie under an item. */
export const takesPill = (item: Element): boolean =>
  !item.matches(':disabled, .disabled, [aria-disabled="true"], .menu-header, :has(> input:disabled)') &&
  !item.closest('thead, [inert]');

/** The item that an element belongs to, with its box. */
export function placeOf(element: Element): Place | undefined {
  if (element.closest('.viewport')) return;
  for (const kind of KINDS) {
    const item = element.closest<HTMLElement>(itemsOf(kind));
    const box = item?.parentElement?.closest<HTMLElement>(kind.box);
    if (item && box) return item.matches(OWN_FILL) ? undefined : { box, item };
  }
  const button = element.closest<HTMLElement>(`${HEART} button, ${VESSELS} button`);
  if (button?.parentElement && !button.matches(OWN_FILL)) return { box: button.parentElement, item: button };
  return;
}

/** Every box in the page that can have a chosen item, with that item if there is one to show. */
export function chosenPlaces(page: Document): { box: HTMLElement; item: HTMLElement | undefined }[] {
  return KINDS.flatMap((kind) => {
    if (!kind.chosen) return [];
    return [...page.querySelectorAll<HTMLElement>(kind.box)].map((box) => {
      const items = box.querySelectorAll<HTMLElement>(kind.items.replace(/^>/, ':scope >'));
      const chosen = [...items].filter((item) => item.matches(kind.chosen!) && !item.matches(OWN_FILL));
      const item = kind.onlyOne && chosen.length > 1 ? undefined : chosen.find(takesPill);
      return { box, item };
    });
  });
}
