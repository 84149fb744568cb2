/** The series button in a viewport's header: the members of its group, and of a compared study every series. */

import type { SeriesRecord } from '../../../base/records/series.ts';
import { byId } from '../../../kit/dom.ts';
import { hideMenu, isMenuOpen, openMenu } from '../../../kit/menu/dropdown.ts';
import { menuKeys } from '../../../kit/menu/menuKeys.ts';
import { app } from '../../display/app.ts';
import { viewerEvents } from '../../display/events.ts';
import { setActive } from '../../display/grid/activeViewport.ts';
import type { Viewport } from '../../display/viewport.ts';
import { seriesPicked } from '../compare/comparison.ts';
import { headerSeriesGroup, isSeries, type Member } from './headerGroup.ts';
import { memberChoice, seriesChoice } from './memberLabels.ts';
import { showPhase } from './showPhase.ts';

/**
 * The group is worked out afresh, so a member that no longer belongs to it, or is already shown,
 * is ignored.
 */
export function selectHeaderSeries(viewport: Viewport, member: Member): void {
  const group = app.viewports.includes(viewport) ? headerSeriesGroup(viewport) : null;
  if (!group?.members.includes(member) || member === (group.current ?? viewport.series)) return;
  if (viewport.comparePicker.ariaExpanded === 'true') hideMenu();
  if (app.active !== viewport) setActive(viewport);
  // Such a group switches in its own way, and neither `showPhase` nor the event below is reached.
  if (group.select) {
    group.select(member);
    return;
  }
  // For blocks the flag makes `showPhase` look for the same image object instead of the nearest
  // position.
  showPhase(viewport, member as SeriesRecord, group.kind === 'block');
  // Each part has a brightness of its own in the files, say b=0 against a direction of diffusion.
  if (group.kind === 'part' && viewport.preset === 'file') {
    // `showPhase` has already drawn with the former brightness, hence the second drawing after the
    // preset.
    viewport.applyPreset('file');
    viewport.draw();
  }
  viewerEvents.emit('seriesChanged', viewport);
}

function comparedSeries(viewport: Viewport): SeriesRecord[] | undefined {
  // A viewport outside the pair gives −1, and no study stands at that place, so the result is
  // undefined.
  const side = app.compare?.pair.indexOf(viewport) ?? -1;
  return app.compare?.studies[side]?.series;
}

/**
 * Membership is checked again at the time of the pick, since the viewport may have left the
 * comparison.
 */
function pickOther(viewport: Viewport, series: SeriesRecord): void {
  if (!comparedSeries(viewport)?.includes(series)) return;
  viewport.setSeries(series);
  seriesPicked(viewport);
  setActive(viewport);
}

export function openHeaderSeriesMenu(viewport: Viewport): void {
  const group = headerSeriesGroup(viewport);
  const study = comparedSeries(viewport);
  if (!group && !study) return;
  const members = group?.members ?? [];
  // With plan ranges the shown entry is a range, not the series.
  const shown = group?.current ?? viewport.series;
  // A series shown through its ranges is left out here, as its ranges already stand for it in the
  // menu.
  const others = (study ?? []).filter(
    (series) => !members.includes(series) && !(group?.current && series === viewport.series),
  );
  // Group members must come first: an entry's id is its place in this list, and places below
  // `members.length` get the group's wording. With 3 members, id 3 is the first other series.
  const choices: Member[] = [...members, ...others];
  const entries = choices.map((choice, place) => ({
    id: place,
    name: place < members.length ? memberChoice(choice, group!) : seriesChoice(choice as SeriesRecord),
    literal: true,
    checked: choice === shown,
  }));
  const { comparePicker: button } = viewport;
  // Kept to compare by identity in `pick`: if a comparison was started, ended or replaced while
  // the menu was open, the choice is dropped.
  const openedIn = app.compare;
  const pick = (id: string) => {
    button.focus({ preventScroll: true });
    const choice = choices[Number(id)]!;
    if (choice === viewport.series || app.compare !== openedIn) return;
    if (members.includes(choice)) selectHeaderSeries(viewport, choice);
    else if (isSeries(choice)) pickOther(viewport, choice);
  };
  openMenu(button, entries, pick, { compareSeries: true });
  if (isMenuOpen()) menuKeys(byId('menu'), button);
}
