/** Reading on two monitors: the button in the status bar, and what the main process tells of the pair. */
import type { MonitorState } from '../../../base/records/monitors.ts';
import { addCommands, runCommand } from '../../../kit/commands/commands.ts';
import { byId } from '../../../kit/dom.ts';
import { isMenuOpen, openMenu } from '../../../kit/menu/dropdown.ts';
import type { MenuEntry } from '../../../kit/menu/menuItems.ts';
import { menuKeys } from '../../../kit/menu/menuKeys.ts';
import { provide } from '../../../kit/registry.ts';
import { showStatus } from '../../../kit/status/status.ts';
import { viewerEvents } from '../../display/events.ts';
import { refreshUi } from '../../display/redraw.ts';
import { isSeriesColumnHidden, restoreSeriesColumn } from '../../studies/column/hideColumn.ts';
import { monitorLink } from './monitorLink.ts';
import { followStudy, otherSeries, requestForSecond } from './secondScreen.ts';

declare module '../../../kit/registry.ts' {
  interface PageModules {
    MonitorLink: typeof monitorLink;
  }
}

const GAP = 4;

function showMonitorState(state: MonitorState | null | undefined): void {
  if (!state) return;
  // Copied out before `state()` runs: these getters read live variables, so afterwards they would
  // already give the new values and no change would be noticed.
  const { paired, secondary } = monitorLink;
  monitorLink.state(state);
  if (secondary !== state.secondary) restoreSeriesColumn();
  if (paired !== state.paired) refreshUi();
}

/** In a pair it brings the second window back to its screen. */
async function spread(): Promise<void> {
  // requestForSecond() also records which studies were given to the second window, and
  // followStudy() relies on that record. In a pair it is therefore not called, and the record
  // stays as it was.
  const state = await api.viewer.monitors(2, monitorLink.paired ? undefined : requestForSecond());
  showMonitorState(state);
  if (!state?.paired) showStatus('Не удалось открыть окно на втором мониторе');
}

/**
 * Keyed by the ids from entriesFor(): an entry without a handler here would throw when picked.
 */
const CHOICES: Record<string, () => unknown> = {
  one: async () => showMonitorState(await api.viewer.monitors(1)),
  two: spread,
  series: () => runCommand('seriesColumn'),
};

function entriesFor({ paired, available, secondary }: MonitorState): MenuEntry[] {
  const column = { id: 'series', name: isSeriesColumnHidden() ? 'Показать список серий' : 'Скрыть список серий' };
  return [
    { id: 'one', name: 'Один монитор', checked: !paired },
    {
      id: 'two',
      name: 'Два монитора',
      checked: paired,
      disabled: !available || (!paired && !otherSeries()),
      title: available ? undefined : 'Подключите второй монитор',
    },
    ...(secondary ? ['-' as const, column] : []),
  ];
}

async function openMonitorMenu(button: HTMLElement): Promise<void> {
  const state = await api.viewer.monitors();
  if (!state) return;
  showMonitorState(state);
  openMenu(button, entriesFor(state), (id) => void CHOICES[id]!());
  if (!isMenuOpen()) return;
  const menu = byId('menu');
  // Measured once the menu is open, to place it above the button: with the button at 700 and a
  // menu 120 high, the top is 576. A menu too tall for that starts at 4.
  menu.style.top = `${Math.max(GAP, button.getBoundingClientRect().top - menu.offsetHeight - GAP)}px`;
  menuKeys(menu, button);
}

export function startMonitors(): void {
  provide('MonitorLink', monitorLink);
  // The methods can be passed bare, here and below, since they use the variables of their module
  // and not `this`.
  viewerEvents.on('linkedPanned', monitorLink.publish);
  viewerEvents.on('sliceStepped', monitorLink.stepped);
  followStudy();
  addCommands({
    monitors: {
      name: 'Один или два монитора',
      icon: 'monitors',
      menu: true,
      on: () => monitorLink.paired,
      run: (button) => void openMonitorMenu(button!),
    },
  });
  api.viewer.onMonitors(showMonitorState);
  api.viewer.onMonitorAction(monitorLink.receive);
  // Asked for after the listeners are set, so that a change in the meantime is heard; the window
  // may already belong to a pair.
  void api.viewer.monitors().then(showMonitorState);
}
