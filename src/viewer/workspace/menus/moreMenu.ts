/** What is needed rarely, and in the simple view whatever has no button there. */

import { addCommands } from '../../../kit/commands/commands.ts';
import { openCommandMenu } from '../../../kit/menu/commandEntries.ts';
import { sparedCommands } from '../../../kit/toolbarFit.ts';
import { app } from '../../display/app.ts';
import { setView } from '../viewMode.ts';

const IN_BOTH = [
  'seriesColumn',
  '-',
  'prevSeries',
  'nextSeries',
  'prevPatient',
  'nextPatient',
  '-',
  'delete',
  'clear',
  'startOver',
  '-',
];
/** The full view has buttons for these, and no menu at its button for opening studies. */
const WITHOUT_BUTTON = ['protocol', 'notes', 'texts', 'help', 'settings', '-'];
const SOURCES = ['receiver', 'pacs'];

function moreMenu(button: HTMLElement): void {
  const simple = app.view === 'simple';
  const usual = ['view', '-', ...(simple ? [] : SOURCES), ...IN_BOTH, ...(simple ? WITHOUT_BUTTON : []), 'support'];
  const spared = sparedCommands().filter((id) => !usual.includes(id));
  openCommandMenu(button, [...spared, '-', ...usual]);
}

export function startMoreMenu(): void {
  addCommands({
    more: { name: 'Остальные команды', label: 'Ещё', icon: 'more', menu: true, run: (button) => moreMenu(button!) },
    view: {
      name: 'Простой или полный вид',
      entry: () =>
        app.view === 'simple' ? 'Полный вид: все кнопки и правая панель' : 'Простой вид: только нужное для чтения',
      icon: 'layout',
      run: () => setView(app.view === 'simple' ? 'full' : 'simple'),
    },
  });
}
