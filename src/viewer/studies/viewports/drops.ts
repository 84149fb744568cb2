/** Takes series and folders that are dragged from the column onto a viewport. */

import { T } from '../../../i18n/language.ts';
import { app } from '../../display/app.ts';
import { setActive } from '../../display/grid/activeViewport.ts';
import { allSeries } from '../../display/openStudies.ts';
import type { Viewport } from '../../display/viewport.ts';
import { fuseInto } from '../compare/fuseMode.ts';
import { dropGroup } from './dropGroup.ts';

/** The kind of what is dragged out of the column: a series' uid, or a folder's id. */
export const DRAGGED_SERIES = 'text/x-series';
export const DRAGGED_FOLDER = 'text/x-group';

const carried = ({ dataTransfer }: DragEvent) =>
  dataTransfer?.types.some((type) => type === DRAGGED_SERIES || type === DRAGGED_FOLDER) ?? false;

function dropOn(viewport: Viewport, { dataTransfer }: DragEvent): void {
  const folder = dataTransfer!.getData(DRAGGED_FOLDER);
  if (folder) {
    setActive(viewport);
    dropGroup(app.groups?.get(folder), viewport);
    return;
  }
  const uid = dataTransfer!.getData(DRAGGED_SERIES);
  const series = allSeries().find((one) => one.uid === uid);
  if (!series) return;
  if (app.fuseMode && viewport.series) {
    setActive(viewport);
    fuseInto(viewport, series);
  } else viewport.openDropped(series);
}

/** Files that are dropped go on to the page. */
export function acceptSeries(viewport: Viewport): void {
  const { el } = viewport;
  const mark = (on: boolean) => {
    el.classList.toggle('dragover', on);
    // The series will lie over the image instead of taking its place.
    if (on && app.fuseMode && viewport.series) el.dataset.drop = T('⧉ Наложить сюда');
    else delete el.dataset.drop;
  };
  el.addEventListener('dragover', (event) => {
    if (!carried(event)) return;
    event.preventDefault();
    event.stopPropagation();
    event.dataTransfer!.dropEffect = 'copy';
    mark(true);
  });
  el.addEventListener('dragleave', ({ relatedTarget }) => {
    if (!el.contains(relatedTarget as Node | null)) mark(false);
  });
  el.addEventListener('drop', (event) => {
    mark(false);
    if (!carried(event)) return;
    event.preventDefault();
    event.stopPropagation();
    dropOn(viewport, event);
  });
}
