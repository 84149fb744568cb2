/** The row of tools. */
import { onRefreshUi } from '../../display/redraw.ts';
import { addCommands } from '../../kit/commands.ts';
import { followPref } from '../../kit/preferences/preferences.ts';
import { openFolder } from '../loading/orders.ts';
import { refreshButtons, renameKeys } from './commandButtons.ts';
import { startToolButtons } from './toolButtons.ts';

export function startToolbar(): void {
  addCommands({
    base: {
      name: 'База исследований',
      label: 'База',
      icon: 'database',
      key: '⌘B',
      run: () => void api.showBrowser(''),
    },
    open: { name: 'Открыть исследование', label: 'Открыть', icon: 'open', run: () => void openFolder() },
    help: { name: 'Справка', icon: 'help', key: 'F1', run: () => void api.help() },
  });
  startToolButtons();
  onRefreshUi(refreshButtons);
  followPref('osr_keys', renameKeys);
}
