/** The link buttons: a press switches all links off and on again, the arrow opens the single ones. */

import { LINK_KINDS } from '../../../base/records/monitors.ts';
import { keyOf } from '../../../kit/commands/commands.ts';
import { byId } from '../../../kit/dom.ts';
import { iconPath } from '../../../kit/look/icons.ts';
import { hideMenu, isMenuOpen, openMenu } from '../../../kit/menu/dropdown.ts';
import type { MenuEntry } from '../../../kit/menu/menuItems.ts';
import { menuKeys } from '../../../kit/menu/menuKeys.ts';
import { app } from '../../display/app.ts';
import { spaceKey } from '../../display/spaces.ts';
import { type LinkAction, linkAction } from './linkAction.ts';
import { hasWindowLink } from './linkState.ts';

/**
 * Bare SVG shapes, given to an entry as icon; the other entries take an iconPath as img.
 */
const LINK_ICONS = {
  mm: '<rect x="2.5" y="8" width="19" height="8" rx="1"/><path d="M6.5 8v3.5M10 8v2.5M14 8v3.5M17.5 8v2.5"/>',
  same: '<rect x="2.5" y="6" width="6" height="12" rx="1"/><rect x="15.5" y="6" width="6" height="12" rx="1"/><path d="M10 12h4M11.3 10.5 9.8 12l1.5 1.5M12.7 10.5l1.5 1.5-1.5 1.5"/>',
  all: '<path d="M10 14a4 4 0 0 0 5.7 0l3-3a4 4 0 0 0-5.7-5.7L12 6.3"/><path d="M14 10a4 4 0 0 0-5.7 0l-3 3A4 4 0 0 0 11 18.7l1-1"/>',
};

/**
 * Viewports without a placed image do not count. Three placed ones, two of which share a spaceKey,
 * give 2. Below 2 the entry 'reg' is disabled, as there is no second space to match.
 */
function spacesShown(): number {
  const placed = app.viewports.map(({ image }) => image).filter((image) => image?.position);
  return new Set(placed.map((image) => spaceKey(image!))).size;
}

/**
 * Built anew for each opening, so marks and optional entries show the links of that moment. The
 * ids must be LinkAction values, since linkMenu casts them without a check.
 */
function entries(): MenuEntry[] {
  const { sync, link } = app;
  // A condition that fails leaves false in the list, and the filter at the end takes it out. The
  // entry 'all' and the separator after it share one condition, so that two separators never meet
  // when slices, zoom and wl are all linked.
  const list: (MenuEntry | false)[] = [
    { header: 'Окна вместе' },
    { id: 'slices', name: 'Срезы', img: iconPath('sync'), checked: sync },
    { id: 'zoom', name: 'Масштаб и сдвиг', img: iconPath('zoom'), checked: link.zoom, key: keyOf('linkZoom') },
    { id: 'wl', name: 'Яркость и контраст', img: iconPath('wl'), checked: link.wl, key: keyOf('linkWl') },
    {
      id: 'mm',
      name: 'Одинаковый масштаб (в мм, все плоскости)',
      icon: LINK_ICONS.mm,
      checked: link.mm,
      key: keyOf('linkMm'),
      title: 'Увеличили одно окно — остальные подстраиваются так, чтобы 1 см был везде одной длины',
    },
    {
      id: 'same',
      name: 'Выровнять масштаб сейчас',
      icon: LINK_ICONS.same,
      key: keyOf('sameScale'),
      title: 'Один раз: все окна в масштабе активного, по миллиметрам',
    },
    '-',
    !(sync && link.zoom && link.wl) && { id: 'all', name: 'Всё вместе', icon: LINK_ICONS.all },
    !(sync && link.zoom && link.wl) && '-',
    {
      id: 'reg',
      name: 'Сопоставить по текущим срезам',
      img: iconPath('compare'),
      disabled: spacesShown() < 2,
    },
    app.reg.size > 0 && { id: 'unreg', name: 'Сбросить сопоставление' },
  ];
  return list.filter((entry) => entry !== false);
}

function linkMenu(button: HTMLElement): void {
  if (!hasWindowLink()) return;
  openMenu(button, entries(), (id) => {
    // The focus returns to the button before the action runs, without scrolling the page to it.
    button.focus({ preventScroll: true });
    linkAction(id as LinkAction);
  });
  if (isMenuOpen()) menuKeys(byId('menu'), button, LINK_KINDS);
}

/** With nothing linked the arrow is a part of the button like any other: the first press links. */
export function wireLinkButton(button: HTMLElement): void {
  button.ariaHasPopup = 'menu';
  const arrow = button.querySelector('.sync-more')!;
  arrow.classList.add('drop-btn');
  arrow.addEventListener('click', (event) => {
    if (!hasWindowLink()) return;
    // The arrow lies inside the button, so the click would otherwise go on to the button's own
    // listeners.
    event.stopPropagation();
    linkMenu(button);
  });
  button.addEventListener('keydown', (event) => {
    // With nothing linked the key passes on, and the window's listener may step a slice with it.
    // Once the menu takes the key, that must not happen as well.
    if (event.key !== 'ArrowDown' || !hasWindowLink()) return;
    event.preventDefault();
    event.stopPropagation();
    linkMenu(button);
  });
}

export function pressLinkButton(): void {
  // An open menu would keep the marks it was built with, so it is hidden before the links change.
  hideMenu();
  linkAction('toggle-all');
}
