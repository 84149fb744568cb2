/** Two studies side by side: the one being read on the left, the other on the right. */

import type { SeriesRecord } from '../../../base/records/series.ts';
import { keyOfStudy } from '../../../dicom/recognising/samePatient.ts';
import { sameProjection } from '../../../dicom/recognising/standardViews.ts';
import { T } from '../../../i18n/language.ts';
import { hideMenu } from '../../../kit/menu/dropdown.ts';
import { use } from '../../../kit/registry.ts';
import { hideNotice } from '../../../kit/status/noticeCard.ts';
import { showStatus } from '../../../kit/status/status.ts';
import { app } from '../../display/app.ts';
import { viewerEvents } from '../../display/events.ts';
import { setActive } from '../../display/grid/activeViewport.ts';
import { setLayout } from '../../display/grid/grid.ts';
import { leaveModes } from '../../display/modes.ts';
import { studyOf } from '../../display/openStudies.ts';
import { drawAll, refreshUi } from '../../display/redraw.ts';
import type { Viewport } from '../../display/viewport.ts';
import { compareAnchor } from './compareScroll.ts';
import { matchSeries } from './matchSeries.ts';

const GRID = '1x2';
/** The notice that offers a comparison. */
export const OFFER = 'compare';

function refreshCompareSelectors(): void {
  for (const viewport of app.viewports) viewport.renderHead();
}

/** Viewports that show one of the studies already come with their slice, zoom and brightness. */
function standSideBySide(viewports: (Viewport | undefined)[]): void {
  const ordered = [...new Set([...viewports, ...app.viewports])].filter((viewport) => viewport !== undefined);
  const stand = app.layout === GRID && ordered.every((viewport, place) => viewport === app.viewports[place]);
  // One viewport may fill the grid.
  if (stand && !app.maxVp) return;
  app.viewports = ordered;
  setLayout(GRID, { keepEmpty: true });
}

function show(viewport: Viewport, series: SeriesRecord, index?: number): void {
  if (viewport.series !== series || viewport.orientation !== 'native') viewport.setSeries(series, index);
}

export function compareWith(uid: string): void {
  const { active } = app;
  const reading = active?.series;
  const study = studyOf(reading);
  const other = app.studies.find((one) => one.uid === uid && one !== study);
  if (!active || !reading || !study || !other) return;
  const placed = app.viewports.find(({ series }) => series && other.series.includes(series));
  const projection = placed || !active.image ? undefined : sameProjection(active.image, other);
  const match = placed?.series ?? projection?.series ?? matchSeries(reading, other);
  if (!match) return;
  hideNotice(OFFER);
  if (!app.compare) viewerEvents.emit('beforeTurningAway');
  leaveModes('3d', 'planes');
  standSideBySide([active, placed]);
  app.hang = null;
  viewerEvents.emit('hangChanged');
  const [left, right] = app.viewports as [Viewport, Viewport];
  show(left, reading);
  show(right, match, projection?.index);
  app.compare = { pair: [left, right], studies: [study, other], selected: [left.series!, right.series!], anchor: null };
  use('setLink')?.('slices', false);
  refreshCompareSelectors();
  setActive(left);
  showStatus(T('Окна листаются по отдельности · «Вместе» свяжет текущие срезы'));
  drawAll();
}

export function stopCompare(): void {
  if (!app.compare) return;
  if (document.querySelector('#menu.compare-series-menu:not([hidden])')) hideMenu();
  app.compare = null;
  refreshCompareSelectors();
  refreshUi();
  showStatus('');
}

/** Ends with its viewports, and when the doctor chooses another grid. */
export function followLayout(spec: string, extending: boolean): void {
  const stands = app.compare?.pair.every((viewport) => app.viewports.includes(viewport));
  if (!stands || (spec !== app.layout && !extending)) stopCompare();
}

/** What the viewports show has changed: from here on they are compared. */
function takeUp(): void {
  const { compare } = app;
  if (!compare) return;
  compare.selected = [compare.pair[0].series!, compare.pair[1].series!];
  if (app.sync) compare.anchor = compareAnchor();
  refreshCompareSelectors();
}

/** Called by everything that gives a viewport another series. */
export function seriesPicked(viewport: Viewport): void {
  const { compare } = app;
  const side = compare?.pair.indexOf(viewport) ?? -1;
  if (!compare || side < 0) return;
  const study = studyOf(viewport.series);
  if (!study) {
    stopCompare();
    return;
  }
  const opposite = side ? 0 : 1;
  if (study === compare.studies[opposite]) {
    // Each study keeps the series that was chosen of it, and they change places.
    const [left, right] = compare.studies;
    compare.studies = [right, left];
    const before = compare.selected[side];
    if (before) compare.pair[opposite].setSeries(before);
  } else compare.studies[side] = study;
  takeUp();
}

/** The open studies were sorted anew, which may have made new records of them. */
export function compareRegrouped(): void {
  const { compare } = app;
  if (!compare) return;
  const studies = compare.studies.map((old) => app.studies.find((study) => keyOfStudy(study) === keyOfStudy(old)));
  const [left, right] = studies;
  const shown = compare.pair.every(({ series }, side) => series && studies[side]?.series.includes(series));
  if (!left || !right || !shown) {
    stopCompare();
    return;
  }
  compare.studies = [left, right];
  takeUp();
}
