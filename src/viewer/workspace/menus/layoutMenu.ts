/** How many viewports there are, and how they stand. */

import type { StudyRecord } from '../../../base/records/series.ts';
import { mammoViews } from '../../../dicom/recognising/standardViews.ts';
import { addCommands, runCommand } from '../../../kit/commands/commands.ts';
import { byId } from '../../../kit/dom.ts';
import { iconPath } from '../../../kit/look/icons.ts';
import { commandEntries } from '../../../kit/menu/commandEntries.ts';
import { contextMenu } from '../../../kit/menu/contextMenu.ts';
import { isMenuOpen, openMenu } from '../../../kit/menu/dropdown.ts';
import type { MenuEntry, MenuItem } from '../../../kit/menu/menuItems.ts';
import { menuKeys } from '../../../kit/menu/menuKeys.ts';
import { app } from '../../display/app.ts';
import { viewerEvents } from '../../display/events.ts';
import { setLayout } from '../../display/grid/grid.ts';
import { LAYOUTS } from '../../display/grid/gridSpec.ts';
import { layoutPic } from '../../display/grid/layoutPic.ts';
import { leaveModes } from '../../display/modes.ts';
import { studyOf } from '../../display/openStudies.ts';
import { docLayouts } from '../../studies/layouts/docLayouts.ts';
import { hangItems, hangPick } from '../../studies/layouts/ownLayoutsMenu.ts';
import { openCustomGrid } from './gridPicker.ts';

/**
 * True for the sizes that have an entry of their own in the menu. Ids of commands, `custom` and
 * `undefined` give false.
 */
const isReady = (spec: string | undefined) => LAYOUTS.some((ready) => ready === spec);

/**
 * Ticked when the present grid is none of the ready ones. The id is left to the caller, which has
 * to recognise it again when it is picked.
 */
export const customGridItem = (id: string): MenuItem => ({
  id,
  name: 'Своя сетка…',
  img: iconPath('layout'),
  checked: !isReady(app.layout),
});

/** The name of the doctor's layout that is applied. */
const appliedLayout = () => app.hang?.name;

/**
 * As long as nothing is saved the entry offers to save, which needs a study and is barred while
 * `app.ortho` is set. After that it leads to the list instead.
 */
function ownLayouts(study: StudyRecord | undefined): MenuEntry[] {
  const saved = docLayouts();
  const img = iconPath('layout');
  if (!saved.length)
    return [{ id: 'hang:save', name: 'Запомнить как мою раскладку…', img, disabled: !study || app.ortho }, '-'];
  // `filter` drops a missing name, so that no colon is left hanging when no layout is applied.
  const name = ['Мои раскладки', appliedLayout()].filter(Boolean).join(': ');
  return [{ id: 'hang:list', name, img, sub: true, disabled: !study }, '-'];
}

/**
 * While a layout of the doctor's own is applied no size is ticked, even if its grid is the same.
 * The spec `2x3` is both the id and, as `2 × 3`, the name.
 */
const gridItem = (spec: string): MenuItem => ({
  id: spec,
  name: spec.replace('x', ' × '),
  html: layoutPic(spec),
  checked: !appliedLayout() && app.layout === spec,
});

function layoutMenu(button: HTMLElement): void {
  // Taken once and handed on to `pickLayout`, so the choice concerns the study for which the
  // entries were made.
  const study = studyOf(app.active?.series);
  const entries: MenuEntry[] = [
    ...ownLayouts(study),
    ...(study && mammoViews(study) ? commandEntries(['mammoLayout']) : []),
    ...commandEntries(['copyLayout']),
    customGridItem('custom'),
    ...LAYOUTS.map(gridItem),
  ];
  openMenu(button, entries, (id) => pickLayout(id, button, study));
  if (isMenuOpen()) answerKeys(byId('menu'), button);
}

/**
 * The roles are set after `menuKeys`, so these values are the last word. Rows that are no ready
 * size become plain items without a checked state, and `custom` is announced as opening a dialog.
 */
function answerKeys(menu: HTMLElement, button: HTMLElement): void {
  menuKeys(menu, button);
  for (const row of menu.querySelectorAll<HTMLElement>('.menu-item')) {
    if (isReady(row.dataset.id)) continue;
    row.role = 'menuitem';
    row.ariaChecked = null;
    if (row.dataset.id === 'custom') row.ariaHasPopup = 'dialog';
  }
}

/**
 * The order matters: `hang:list` also begins with `hang:` and must be caught before `hangPick`
 * gets it. What is left over, such as `copyLayout`, is the id of a command.
 */
function pickLayout(id: string, button: HTMLElement, study: StudyRecord | undefined): void {
  if (id === 'custom') openCustomGrid(button);
  else if (id === 'hang:list') listOwnLayouts(study);
  else if (id.startsWith('hang:')) hangPick(id);
  else if (isReady(id)) {
    leaveModes('planes');
    setLayout(id);
  } else runCommand(id);
}

/** In the place of the menu that it was chosen from. */
function listOwnLayouts(study: StudyRecord | undefined): void {
  // The place is read from the style of the menu: `120px` gives 120. An empty style gives NaN, and
  // then 12 and 60 are used.
  const { left, top } = byId('menu').style;
  const entries = study && hangItems(study);
  if (entries)
    contextMenu(Number.parseFloat(left) || 12, Number.parseFloat(top) || 60, entries, (id) => hangPick(String(id)));
}

export function startLayoutMenu(): void {
  addCommands({
    layout: {
      name: 'Сколько окон и как они стоят',
      label: 'Окна',
      icon: 'layout',
      menu: true,
      run: (button) => layoutMenu(button!),
    },
  });
  // The icon follows the event and not the menu, so it also changes when the grid is set from
  // elsewhere.
  viewerEvents.on('layoutChanged', (spec) => {
    byId('layout-icon').innerHTML = layoutPic(spec);
  });
  // Ahead of the window's own keys, which would start the cine or step through the slices.
  byId('btn-layout').addEventListener('keydown', (event) => {
    // ArrowDown counts only while no menu is open, since in an open one it has to move between the
    // rows.
    const opens = event.key === 'Enter' || event.key === ' ' || (event.key === 'ArrowDown' && !isMenuOpen());
    if (!opens) return;
    // A button also answers Enter and the space bar with a click of its own, which would come on
    // top of the one below.
    event.preventDefault();
    event.stopPropagation();
    byId('btn-layout').click();
  });
}
