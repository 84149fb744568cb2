/** The row of tools. */
import { app } from '../../display/app.ts';
import { onRefreshUi } from '../../display/redraw.ts';
import { addCommands } from '../../kit/commands.ts';
import { followPref } from '../../kit/preferences/preferences.ts';
import { provide, use } from '../../kit/registry.ts';
import { openFolder } from '../loading/orders.ts';
import { homeTool } from '../tools/mouseSchemes.ts';
import { refreshButtons, renameKeys } from './commandButtons.ts';
import { startToolButtons } from './toolButtons.ts';

/**
 * Call once per window: it registers commands, a refresh handler and a preference follower.
 */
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
    protocol: {
      name: 'Протокол последовательности',
      icon: 'protocol',
      // A function, so that it looks at the viewport active at the time of asking, not at the one
      // from startup.
      enabled: () => !!app.active?.series,
      // Does nothing while no `Protocol` is registered; `void` drops whatever `show` returns.
      run: () => void use('Protocol')?.show(app.active),
    },
    settings: { name: 'Настройки', icon: 'gear', key: '⌘,', run: () => void use('Settings')?.open() },
    help: { name: 'Справка', icon: 'help', key: 'F1', run: () => void api.help() },
  });
  startToolButtons();
  // Lets code that knows only the name reach the function without importing the mouse schemes.
  provide('homeTool', homeTool);
  onRefreshUi(refreshButtons);
  // Ties the key names on the buttons to the `osr_keys` preference.
  followPref('osr_keys', renameKeys);
}
