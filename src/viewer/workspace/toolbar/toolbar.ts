/** The row of tools, with its menus. Buttons of other modules come with their commands. */

import './toolbar.css';
import { refreshButtons, renameKeys } from '../../../kit/commands/commandButtons.ts';
import { addCommands } from '../../../kit/commands/commands.ts';
import { startThemeMenu } from '../../../kit/menu/themeMenu.ts';
import { followPref } from '../../../kit/preferences/preferences.ts';
import { openSettings } from '../../../kit/settings/settings.ts';
import { app } from '../../display/app.ts';
import { onDrawAll, onRefreshUi } from '../../display/redraw.ts';
import { deleteSelected } from '../../measurements/remove.ts';
import { startAnalysisMenu } from '../menus/analysisMenu.ts';
import { startBrightnessMenu } from '../menus/brightnessMenu.ts';
import { startGridPicker } from '../menus/gridPicker.ts';
import { startLayoutMenu } from '../menus/layoutMenu.ts';
import { startMoreMenu } from '../menus/moreMenu.ts';
import { startOpenButton } from '../menus/openButton.ts';
import { startSeriesMenu } from '../menus/seriesMenu.ts';
import { startSeriesPick } from '../menus/seriesPick.ts';
import { startTextsMenu } from '../menus/textsMenu.ts';
import { showProtocol } from '../protocol/protocolCard.ts';
import { startImageControls } from './imageControls.ts';
import { startSeriesIcon } from './seriesIcon.ts';
import { startToolButtons } from './toolButtons.ts';
import { startToolMarks } from './toolMarks.ts';

/**
 * Builds the toolbar by starting its menus and buttons, adding a few commands, and then hooking up
 * what keeps the buttons current. The order counts in the second half: the general button refresh
 * is registered ahead of the marks and image controls, which write over its result. Between full
 * refreshes, a redraw of the images updates the buttons only when a selection appears or goes.
 */
export function startToolbar(): void {
  startSeriesPick();
  startGridPicker();
  startOpenButton();
  startSeriesMenu();
  startLayoutMenu();
  startToolButtons();
  startBrightnessMenu();
  startTextsMenu();
  startAnalysisMenu();
  startThemeMenu();
  startMoreMenu();
  addCommands({
    protocol: {
      name: 'Протокол последовательности',
      icon: 'protocol',
      enabled: () => !!app.active?.series,
      run: () => void showProtocol(app.active),
    },
    delete: {
      name: 'Удалить выбранное измерение',
      icon: 'trash',
      key: 'Delete',
      // Depends on the selection, which can change without a full refresh; followSelection is
      // there to keep this state current.
      enabled: () => !!app.selected,
      run: () => deleteSelected(),
    },
    settings: { name: 'Настройки', icon: 'gear', key: '⌘,', run: () => void openSettings() },
    help: { name: 'Справка', icon: 'help', key: 'F1', run: () => void api.help() },
  });
  // The buttons first: what follows them writes on what they say.
  onRefreshUi(refreshButtons);
  followSelection();
  followPref('osr_keys', renameKeys);
  startToolMarks();
  startImageControls();
  startSeriesIcon();
}

/** Selecting a measurement redraws the images and changes nothing else around them. */
function followSelection(): void {
  // Whether something was selected when the buttons were last brought up to date.
  let told = false;
  // Registered after refreshButtons, so a full refresh has already updated the buttons and only
  // the flag needs to follow.
  onRefreshUi(() => {
    told = !!app.selected;
  });
  onDrawAll(() => {
    // Compares presence, not identity: going from one measurement to another leaves both sides
    // true and costs nothing, while a first selection or a deletion refreshes once. Redraws can
    // come in quick succession, so this check stays cheap.
    if (told === !!app.selected) return;
    told = !told;
    refreshButtons();
  });
}
