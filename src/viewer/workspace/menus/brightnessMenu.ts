/** Brightness presets with their pictures, colour tables and inversion. */

import { clutSwatch } from '../../../dicom/painting/colourTables.ts';
import { byId } from '../../../kit/dom.ts';
import { hotkeys } from '../../../kit/hotkeys/hotkeys.ts';
import { isMenuOpen, openMenu } from '../../../kit/menu/dropdown.ts';
import type { MenuEntry, MenuItem } from '../../../kit/menu/menuItems.ts';
import { menuKeys } from '../../../kit/menu/menuKeys.ts';
import { app } from '../../display/app.ts';
import { presetThumb } from '../../display/presets/presetThumb.ts';
import { refreshUi } from '../../display/redraw.ts';
import { presetList } from '../presets/presetList.ts';

/**
 * Looked up at each use, so the entries and their ticks follow the state that the list has when
 * the menu opens.
 */
const clutList = () => byId<HTMLSelectElement>('clut');
const shownOptions = (list: HTMLSelectElement) =>
  [...list.options].filter(({ hidden, disabled }) => !hidden && !disabled);

/**
 * A preset `ct:2` gets the label of the hotkey `ct_2`, and `c:2` that of `wlUser2`. Other kinds
 * have no key and give an empty string.
 */
function keyOfPreset(id: string): string {
  const [kind, value] = id.split(':');
  if (kind === 'ct') return hotkeys.label(`ct_${value}`);
  return kind === 'c' ? hotkeys.label(`wlUser${value}`) : '';
}

/**
 * The picture is made for the active viewport. Without one `html` stays empty and is left out of
 * the entry altogether.
 */
function presetItem({ value, text, className }: HTMLOptionElement): MenuItem {
  const html = app.active ? presetThumb(app.active, value) : '';
  return {
    id: `p:${value}`,
    name: text,
    literal: className === 'no-i18n',
    ...(html && { html }),
    checked: value === presetList().value,
    key: keyOfPreset(value),
  };
}

function entries(): MenuEntry[] {
  return [
    { header: 'Яркость и контраст' },
    ...shownOptions(presetList()).map(presetItem),
    '-',
    { header: 'Цвет' },
    ...shownOptions(clutList()).map(({ value, text }) => ({
      id: `c:${value}`,
      name: text,
      html: clutSwatch(value),
      checked: value === clutList().value,
    })),
    '-',
    { id: 'inv', name: 'Инверсия', key: 'I', checked: !!app.active?.view.invert },
  ];
}

/** The controls of the right panel do the work, so that both ways are one. */
function pickBrightness(id: string): void {
  if (id === 'inv') {
    byId('invert').click();
    refreshUi();
    return;
  }
  // Only the first two characters are cut off, so a preset value keeps its own colon: `p:ct:2`
  // sets `ct:2`. A preset of the kind `c` arrives as `p:c:2` and is therefore not taken for a
  // colour table.
  const list = id.startsWith('p:') ? presetList() : clutList();
  list.value = id.slice(2);
  // Setting `value` from code fires no event, so without this the list would show the choice and
  // its listeners would not hear of it.
  list.dispatchEvent(new Event('change'));
}

export function startBrightnessMenu(): void {
  const arrow = document.querySelector<HTMLElement>('.wl-more')!;
  arrow.classList.add('drop-btn');
  Object.assign(arrow, { role: 'button', tabIndex: 0, ariaLabel: arrow.title, ariaHasPopup: 'menu' });
  arrow.addEventListener('click', (event) => {
    // Otherwise the button below would take up its tool.
    event.stopPropagation();
    // The menu belongs to the whole button that the arrow sits in, which also gets passed on as
    // the button for the keys.
    const button = arrow.parentElement!;
    openMenu(button, entries(), pickBrightness);
    // The click may leave no menu open, and then there is nothing to give keys to. They are added
    // only while the active image is a radiograph.
    if (isMenuOpen() && app.active?.image?.radiograph) menuKeys(byId('menu'), button);
  });
}
