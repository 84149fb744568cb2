/** A folder of series that belong together: phases, b-values or the blocks of one scroll. */

import { isHeartCine } from '../../../dicom/recognising/dynamics.ts';
import { T } from '../../../i18n/language.ts';
import { el } from '../../../kit/dom.ts';
import { plural } from '../../../kit/wording/plural.ts';
import { app } from '../../display/app.ts';
import { viewerEvents } from '../../display/events.ts';
import { numberedSeriesTitle } from '../../display/names.ts';
import { refreshUi } from '../../display/redraw.ts';
import { seriesPicked } from '../compare/comparison.ts';
import { groupDetails, type SeriesFolder } from '../seriesFolders.ts';
import { openCurve } from '../viewports/contrastCurve.ts';
import { DRAGGED_FOLDER } from '../viewports/drops.ts';
import { openGroup } from '../viewports/openGroup.ts';
import { seriesEntry } from './seriesEntry.ts';
import { thumbnail } from './thumbnails.ts';

/**
 * Optional because it is missing until renderSeriesList first runs with the column in the page.
 */
declare module '../../display/app.ts' {
  interface AppState {
    /** The folders of the series column by their id, for what is dropped on a viewport. */
    groups?: Map<string, SeriesFolder>;
  }
}

/**
 * A folder of three blocks reads «3 серии: общая + блоки» in Russian, after whatever groupDetails
 * tells. An empty part is filtered out, so no separator is left hanging.
 */
function details(folder: SeriesFolder): string {
  const n = folder.members.length;
  const count = T(`${n} ${plural(n, 'серия', 'серии', 'серий')}`);
  const parts = folder.kind === 'blocks' ? `: ${T('общая + блоки')}` : '';
  return [groupDetails(folder), count + parts].filter(Boolean).join(' · ');
}

/**
 * Puts the joined scroll into the active viewport, and does nothing without one. The event goes
 * out before setSeries, while the viewport still has its former series; seriesPicked follows once
 * the new one is set.
 */
function showAllBlocks({ main }: SeriesFolder): void {
  const viewport = app.active;
  if (!viewport) return;
  viewerEvents.emit('beforeSeriesPick', viewport);
  viewport.setSeries(main);
  seriesPicked(viewport);
  refreshUi();
}

/**
 * These buttons lie inside the folder's head, whose own click opens or closes the folder. Without
 * stopPropagation each press would also toggle it.
 */
function action(text: string, title: string, run: () => void): HTMLButtonElement {
  const button = el('button', { type: 'button', className: 'sc-action', textContent: text, title });
  button.addEventListener('click', (event) => {
    event.stopPropagation();
    run();
  });
  return button;
}

function actions(folder: SeriesFolder): HTMLElement {
  const { kind, main } = folder;
  // nativeBlockOrder is true for scrolls that mergeBlocks joined by number. Only the others,
  // joined by level, are promised in the tooltip to run from top to bottom.
  const order = main.nativeBlockOrder ? 'Все блоки' : 'Одна серия: все блоки сверху вниз';
  return el(
    'div',
    { className: 'sc-actions' },
    action('▦ Окна', 'Открыть все серии папки, каждую в своём окне', () => openGroup(folder)),
    kind === 'dyn' && !isHeartCine(main) && action('График накопления', 'График накопления', () => openCurve(folder)),
    kind === 'blocks' && action('Все блоки', order, () => showAllBlocks(folder)),
  );
}

export function folderEntry(folder: SeriesFolder): HTMLElement {
  const { id, main, members } = folder;
  // The folder must be registered here, since dragging passes on nothing but its id.
  app.groups!.set(id, folder);
  const head = el(
    'div',
    {
      className: 'sc-folder-head',
      draggable: true,
      role: 'button',
      tabIndex: 0,
      title: 'Щелчок — показать серии папки; перетащите на окна — открыть все',
    },
    el('div', { className: 'sc-picture' }, thumbnail(main), el('span', { className: 'sc-arrow', textContent: '▾' })),
    el(
      'div',
      { className: 'sc-caption' },
      el('b', { className: 'sc-name no-i18n', textContent: numberedSeriesTitle(main) }),
      el('span', { className: 'sc-info no-i18n', textContent: details(folder) }),
    ),
    actions(folder),
  );
  // Entries of all members are built even when the folder is closed. Each series thus has its
  // element, from which the column finds the folder around it.
  const element = el(
    'div',
    { className: 'sc-folder' },
    head,
    el('div', { className: 'sc-members' }, ...members.map(seriesEntry)),
  );
  // The open state is kept in app.openGroups and not in the element, so it outlasts a rebuilding
  // of the column.
  element.classList.toggle('open', app.openGroups.has(id));
  head.addEventListener('click', () => {
    // `delete` tells whether the id was there: an open folder is closed by it, and a closed one
    // gets its id added.
    if (!app.openGroups.delete(id)) app.openGroups.add(id);
    element.classList.toggle('open', app.openGroups.has(id));
  });
  head.addEventListener('dragstart', ({ dataTransfer }) => dataTransfer?.setData(DRAGGED_FOLDER, id));
  return element;
}
