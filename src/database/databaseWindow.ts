/** Starts the window's parts. The order of the drawing steps is that in which they need each other. */

import { refreshButtons, renameKeys } from '../kit/commands/commandButtons.ts';
import { runCommand } from '../kit/commands/commands.ts';
import { byId } from '../kit/dom.ts';
import { startArrowKeys } from '../kit/menu/arrowKeys.ts';
import { startMenus } from '../kit/menu/dropdown.ts';
import { startThemeMenu } from '../kit/menu/themeMenu.ts';
import { followPref } from '../kit/preferences/preferences.ts';
import { use } from '../kit/registry.ts';
import { showStatus } from '../kit/status/status.ts';
import { followTransfers } from './arriving/following.ts';
import { askPatientDoubts } from './arriving/patientDoubts.ts';
import { followCopying } from './changing/copyProgress.ts';
import { startDrops } from './changing/drops.ts';
import { addDatabaseCommands, openChosen } from './commands.ts';
import { provideDatabase } from './database.ts';
import { showAlbums, startAlbums } from './filters/albumList.ts';
import { showFilters, startFilters } from './filters/controls.ts';
import { startKeys } from './keys.ts';
import { findContent } from './list/content.ts';
import { startMouse } from './list/mouse.ts';
import { refreshList } from './list/refresh.ts';
import { refreshSelection } from './list/selection.ts';
import { markSortedHeader, startSorting } from './list/sorting.ts';
import { drawTable, startTable } from './list/table.ts';
import { writeTexts } from './list/texts.ts';
import { fitWordColumns } from './list/wordColumns.ts';
import { followComparePick, startComparePick } from './opening/comparing.ts';
import { openStudy } from './opening/openStudy.ts';
import { startPreview } from './preview/preview.ts';
import { drawList, onDrawList } from './redraw.ts';
import { startPatientView } from './savedSearches/patientView.ts';
import { showSavedSearches, startSavedSearches } from './savedSearches/searchList.ts';
import { state } from './state.ts';
import { showStorage } from './storage.ts';
import { startToolbarFit } from './toolbarFit.ts';

/**
 * What follows the prefix is the argument, so `compare-pick:1.2.3` starts the pick with `1.2.3`.
 * Such commands can't be looked up in `COMMANDS`, as their text varies.
 */
const COMPARE_PICK = 'compare-pick:';

/** What the main process or another window asks of this one. */
const COMMANDS: Record<string, () => void> = {
  'viewer-memory': () =>
    showStatus('Окно просмотра закрылось из-за нехватки памяти. Можно снова открыть исследование из базы.'),
  'windows-lost': () => showStatus('Окна закрылись из-за сбоя. Можно снова открыть исследование из базы.'),
  // The names sent from outside differ from the ids of the commands they run, so renaming either
  // side means changing this table.
  net: () => runCommand('receiver'),
  pacs: () => runCommand('dbPacs'),
  'pacs-nodes': () => use('Pacs')?.open('nodes'),
  'whats-new': () => use('WhatsNew')?.open(),
  'how-to-start': () => use('WhatsNew')?.howToStart(),
  'save-search': () => runCommand('saveSearch'),
};

/**
 * A command that is neither a compare pick nor a key of `COMMANDS` is ignored without a message.
 */
function takeCommand(command: string): void {
  if (command.startsWith(COMPARE_PICK)) startComparePick(command.slice(COMPARE_PICK.length));
  else COMMANDS[command]?.();
}

/**
 * Subscribes to events from outside the page. Several handlers redraw or reload the list, so the
 * drawing steps have to be registered before this runs.
 */
function listen(): void {
  // Both entries share `openChosen` and differ only in the dialog; other menu commands pass
  // through here without effect.
  api.onMenu((command) => {
    if (command === 'open-folder') void openChosen(api.openFolder);
    if (command === 'open-files') void openChosen(api.openFiles);
  });
  api.onBrowserCommand(takeCommand);
  api.viewer.onOpenStudies((uids) => {
    // The message brings the uids as a whole, so the set is replaced, not added to: a study
    // missing from the new list no longer counts as open.
    state.openUids = new Set(uids);
    drawList();
  });
  api.db.onChanged(() => void refreshList());
  // The receiver's folder may have been changed.
  api.net.onChanged(() => void showStorage());
  followCopying();
  followTransfers();
  askPatientDoubts();
}

/**
 * Runs in three stages: the parts attach their handlers and build their elements, then the drawing
 * steps are registered, and last come the outside events and the first load. Moving `refreshList`
 * up could draw before the rows and buttons that the steps look for exist; `showAlbums`, for
 * example, asserts that `startAlbums` has made its buttons.
 */
export function startDatabaseWindow(): void {
  startMenus();
  startArrowKeys(showStatus);
  // Comes before `refreshButtons`, so that the commands are known when the buttons are refreshed.
  addDatabaseCommands();
  startThemeMenu();
  startFilters();
  startAlbums();
  startSavedSearches();
  startPatientView();
  startTable();
  startSorting();
  // Not awaited: the rest of the window starts without waiting for the columns to be fitted.
  void fitWordColumns();
  startMouse();
  // The preview names only a series, so the study argument is left undefined and the series goes
  // into the options.
  startPreview(byId('db-studies'), (seriesUid, newWindow) => void openStudy(undefined, { seriesUid, newWindow }));
  followComparePick();
  startKeys();
  startDrops();
  // Registration order matters here. The content is found before the table, the selection and the
  // header marks are drawn from it.
  for (const step of [findContent, drawTable, refreshSelection, markSortedHeader]) onDrawList(step);
  // The surroundings of the table follow once the list itself is up to date.
  for (const step of [showFilters, showAlbums, showSavedSearches, writeTexts]) onDrawList(step);
  refreshButtons();
  followPref('osr_keys', renameKeys);
  startToolbarFit(byId('btoolbar'), byId('db-filters'));
  // Offers the list to other parts of the window only after its own parts have started.
  provideDatabase();
  listen();
  // Neither call is awaited, so storage and list load side by side and a slow one doesn't hold up
  // the other.
  void showStorage();
  void refreshList();
}
