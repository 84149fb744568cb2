/** Where studies come from. */

import { addCommands } from '../../../kit/commands/commands.ts';
import { openCommandMenu } from '../../../kit/menu/commandEntries.ts';
import { app } from '../../display/app.ts';
import { openFolder } from '../loading/openRequests.ts';

/**
 * Ids of commands in the order of the menu, with `-` for a divider. Two of them, `base` and
 * `openFolder`, are added below.
 */
const SOURCES = ['base', 'studyDialog', 'pacs', 'receiver', '-', 'compare', 'openFolder'];

/**
 * The button in the full view, the entry in the menu and the shortcut share `chooseFolder`, so a
 * folder is opened the same way from each of them.
 */
export function startOpenButton(): void {
  const chooseFolder = () => void openFolder();
  addCommands({
    open: {
      name: 'Открыть исследование',
      label: 'Открыть',
      icon: 'open',
      menu: true,
      // The full view has a button for every other source.
      run: (button) => (app.view === 'simple' ? openCommandMenu(button!, SOURCES) : chooseFolder()),
    },
    openFolder: { name: 'Папка с исследованием…', icon: 'open', key: '⌘O', run: chooseFolder },
    base: {
      name: 'База исследований',
      label: 'База',
      icon: 'database',
      run: () => void api.showBrowser(''),
    },
  });
}
