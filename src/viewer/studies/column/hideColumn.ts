/** Whether the series column is on the screen. */

import { addCommands } from '../../../kit/commands/commands.ts';
import { byId } from '../../../kit/dom.ts';
import { loadPref, savePref } from '../../../kit/preferences/preferences.ts';
import { use } from '../../../kit/registry.ts';
import { redrawOthers, refreshUi } from '../../display/redraw.ts';

const column = () => byId('series');

/** Only the second window of a pair on two monitors remembers it. */
const HIDDEN_IN_SECOND = 'osr_secondary_series_hidden';
const isSecond = () => !!use('MonitorLink')?.secondary;

export const isSeriesColumnHidden = (): boolean => !!column().hidden;

function hide(hidden: boolean): void {
  column().hidden = hidden;
  redrawOthers(null);
  refreshUi();
}

function toggleSeriesPanel(): void {
  hide(!isSeriesColumnHidden());
  if (isSecond()) savePref(HIDDEN_IN_SECOND, isSeriesColumnHidden() ? '1' : '0');
}

/** When the window has become the second of a pair, or has ceased to be. */
export const restoreSeriesColumn = (): void => hide(isSecond() && loadPref(HIDDEN_IN_SECOND, '0') === '1');

export const startSeriesColumn = (): void =>
  addCommands({
    seriesColumn: {
      name: 'Показать или скрыть список серий',
      icon: 'sidebar',
      run: toggleSeriesPanel,
    },
  });
