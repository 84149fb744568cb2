/** The list of the doctor's layouts, and what its entries do. */

import type { StudyRecord } from '../../../base/records/series.ts';
import { areaGroup, areaName } from '../../../dicom/recognising/bodyAreas.ts';
import { quoted } from '../../../i18n/language.ts';
import { iconPath } from '../../../kit/look/icons.ts';
import { closeContext, contextMenu, isContextOpen } from '../../../kit/menu/contextMenu.ts';
import type { MenuEntry, MenuItem } from '../../../kit/menu/menuItems.ts';
import { showStatus } from '../../../kit/status/status.ts';
import { app } from '../../display/app.ts';
import { leaveModes } from '../../display/modes.ts';
import { studyOf } from '../../display/openStudies.ts';
import { applyDocLayout } from './applyDocLayout.ts';
import { type DocLayout, docLayouts, layoutFits } from './docLayouts.ts';
import { editDocLayouts } from './layoutEditor.ts';
import { ruleText } from './layoutTexts.ts';
import { saveDocLayout } from './saveLayout.ts';

/**
 * An entry's id is this prefix and the layout's place in the whole saved list, such as
 * "hang:use:2"; hangPick cuts the prefix off again.
 */
const USE = 'hang:use:';
/**
 * Pixels kept free between the menu and the window's edge.
 */
const EDGE = 6;

function layoutItem(layout: DocLayout, place: number): MenuItem {
  return {
    id: `${USE}${place}`,
    name: layout.name,
    literal: true,
    checked: app.hang?.name === layout.name,
    title: `${layout.auto ? 'Открывается автоматически' : 'Только вручную'}: ${ruleText(layout)}`,
  };
}

/** The layouts that suit other studies, by the section of the body. */
function otherGroups(layouts: readonly DocLayout[], study: StudyRecord | undefined): MenuEntry[] {
  // A Map keeps the order of insertion, so the sections follow the first layout of each in the
  // doctor's list.
  const groups = new Map<string, MenuItem[]>();
  for (const [place, layout] of layouts.entries()) {
    if (layoutFits(layout, study)) continue;
    const name = layout.area ? areaName(areaGroup(layout.area)) : 'Другое';
    groups.set(name, [...(groups.get(name) ?? []), layoutItem(layout, place)]);
  }
  return groups.size ? ['-', ...[...groups].map(([name, sub]) => ({ name, sub }))] : [];
}

export function hangItems(study: StudyRecord | undefined): MenuEntry[] {
  const layouts = docLayouts();
  // flatMap rather than a filter first: `place` must stay the index in the full list, or the id
  // would pick another layout.
  const own = layouts.flatMap((layout, place) => (layoutFits(layout, study) ? [layoutItem(layout, place)] : []));
  return [
    { header: own.length ? 'Для этого исследования' : 'Для этого исследования раскладок нет' },
    ...own,
    ...otherGroups(layouts, study),
    '-',
    {
      id: 'hang:save',
      name: 'Запомнить как мою раскладку…',
      img: iconPath('layout'),
      disabled: !study || app.ortho,
    },
    { id: 'hang:edit', name: 'Мои раскладки…' },
  ];
}

/** A layout chosen by hand may be meant for other studies. */
function useDocLayout(place: number): void {
  // The list is read again at the click; a place that no longer exists gives undefined, and
  // nothing happens.
  const layout = docLayouts()[place];
  // The study in the active viewport goes first; with an empty one, the study of the last layout
  // is taken.
  const study = studyOf(app.active?.series) ?? app.hang?.study;
  if (!layout || !study) return;
  leaveModes('compare', 'planes');
  // `ready` isn't passed, so one matching series is enough and viewports without a match stay
  // empty.
  if (!applyDocLayout(study, layout))
    showStatus(`В этом исследовании нет серий для раскладки «${quoted(layout.name)}»`);
}

export function hangPick(id: string): void {
  if (id === 'hang:save') saveDocLayout();
  else if (id === 'hang:edit') editDocLayouts();
  else if (id.startsWith(USE)) useDocLayout(Number(id.slice(USE.length)));
}

/** Opens above its button, which closes it again. */
export function hangMenu(anchor: HTMLElement, study: StudyRecord): void {
  // With a menu open, the click only closes it.
  if (isContextOpen()) {
    closeContext();
    return;
  }
  const { left, top } = anchor.getBoundingClientRect();
  contextMenu(left, top, hangItems(study), (id) => hangPick(String(id)));
  const panel = document.querySelector<HTMLElement>('.ctx-panel');
  if (!panel) return;
  // The height is limited before offsetHeight is read, since the place depends on it. With the
  // button at 600, the limit is 588, and a panel 200 high starts at 396, 4 above the button. EDGE
  // also stops the panel from starting above the window.
  panel.style.maxHeight = `${top - 2 * EDGE}px`;
  panel.style.top = `${Math.max(EDGE, top - panel.offsetHeight - 4)}px`;
}
