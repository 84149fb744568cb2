/** Whether the series column is on the screen. */

import { addCommands } from '../../../kit/commands/commands.ts';
import { byId } from '../../../kit/dom.ts';
import { savePref } from '../../../kit/preferences/preferences.ts';
import { app } from '../../display/app.ts';
import { redrawOthers, refreshUi } from '../../display/redraw.ts';

const column = () => byId('series');

function toggleSeriesPanel(): void {
  column().hidden = !column().hidden;
  // Only the second window of a pair on two monitors remembers it.
  if (app.monitorView) savePref('osr_secondary_series_hidden', column().hidden ? '1' : '0');
  redrawOthers(null);
  refreshUi();
}

export const startSeriesColumn = (): void =>
  addCommands({
    seriesColumn: {
      name: 'Показать или скрыть список серий',
      icon: 'sidebar',
      run: toggleSeriesPanel,
    },
  });
