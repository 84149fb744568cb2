/** The button for everything that is computed from the images. */

import type { SeriesRecord } from '../../../base/records/series.ts';
import { addCommands, runCommand } from '../../../kit/commands/commands.ts';
import { byId } from '../../../kit/dom.ts';
import { commandEntries } from '../../../kit/menu/commandEntries.ts';
import { openMenu } from '../../../kit/menu/dropdown.ts';
import type { MenuEntry, MenuItem } from '../../../kit/menu/menuItems.ts';
import { use } from '../../../kit/registry.ts';
import { app } from '../../display/app.ts';
import { seriesTitle } from '../../display/names.ts';
import { refreshUi } from '../../display/redraw.ts';

declare module '../../../kit/registry.ts' {
  interface PageModules {
    /** What can be computed from a series, as menu entries. */
    analysisItems(series: SeriesRecord): readonly MenuItem[];
    /**
     * Takes the id as `analysisItems` gave it, without the `a:` that the menu puts before it.
     */
    runAnalysis(id: string): void;
    RPanel: { openAnalysis(): void };
  }
}

/**
 * Commands that are offered whatever series is active, and also when there is none.
 */
const FOR_EVERY_SERIES = ['fusion', 'cpr', 'chartProfile', 'chartHist'];

/**
 * No series, no registered `analysisItems` and an empty list all end in the same header. Both
 * results close with a divider, because the general commands follow directly.
 */
function ownAnalysis(series: SeriesRecord | null | undefined): MenuEntry[] {
  const items = (series && use('analysisItems')?.(series)) ?? [];
  if (!items.length) return [{ header: 'Для этой серии нет своего анализа' }, '-'];
  const title = seriesTitle(series!);
  return [
    { header: title || 'Эта серия', literal: !!title },
    ...items.map((item) => ({ ...item, id: `a:${item.id}` })),
    '-',
  ];
}

/**
 * The right panel takes the place of the menu only while it can be seen in the full view. In all
 * other cases the same button opens the menu.
 */
function analysisMenu(button: HTMLElement): void {
  const panel = use('RPanel');
  if (panel && app.view === 'full' && byId('rpanel').checkVisibility()) {
    panel.openAnalysis();
    return;
  }
  const entries = [...ownAnalysis(app.active?.series), ...commandEntries([...FOR_EVERY_SERIES, '-', 'view'])];
  openMenu(button, entries, (id) => {
    // The prefix keeps the two sources apart in one menu: `a:x` runs the analysis `x`, while a
    // bare `cpr` runs as a command.
    if (id.startsWith('a:')) use('runAnalysis')?.(id.slice(2));
    else runCommand(id, button);
    refreshUi();
  });
}

export function startAnalysisMenu(): void {
  addCommands({
    analysisPanel: {
      name: 'Анализ',
      icon: 'hist',
      menu: true,
      run: (button = byId('btn-analysis')) => analysisMenu(button),
    },
  });
}
