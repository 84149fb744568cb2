import { onPageChange } from '../page/domObserver.ts';
import { addColumnLines } from './columns.ts';
import { addPanelLine } from './panels.ts';

/** Side panels by their id, with the edge that is pulled. They are stored under the same names. */
const PANELS = {
  series: 'right',
  albums: 'right',
  toolside: 'right',
  rpanel: 'left',
  vpanel: 'left',
  notes: 'left',
} as const;

/** Tables and the names under which their widths are stored. */
const TABLES = { '#db-table': 'db', '.tags-table': 'tags' };

const SEARCH_DELAY_MS = 300;

/** Lets the doctor pull panels and columns wider or narrower, also those that come to the page later. */
export function startResizable(): void {
  const lines = new Map<HTMLElement, HTMLElement>();
  const handled = new WeakSet<HTMLTableElement>();

  function search(): void {
    for (const [panel, line] of lines) {
      if (panel.isConnected) continue;
      line.remove();
      lines.delete(panel);
    }
    // The report's own window holds nothing to make room for.
    const ids = document.body.classList.contains('report-window') ? [] : Object.entries(PANELS);
    for (const [id, edge] of ids) {
      const panel = document.getElementById(id);
      if (panel && !lines.has(panel)) lines.set(panel, addPanelLine(panel, edge, id));
    }
    for (const [selector, name] of Object.entries(TABLES)) {
      const table = document.querySelector<HTMLTableElement>(selector);
      if (!table?.tHead || !table.tBodies.length || handled.has(table)) continue;
      handled.add(table);
      addColumnLines(table, name);
    }
  }

  let timer: ReturnType<typeof setTimeout> | undefined;
  onPageChange((changes) => {
    if (timer || !changes.some(({ type }) => type === 'childList')) return;
    timer = setTimeout(() => {
      timer = undefined;
      search();
    }, SEARCH_DELAY_MS);
  });
  search();
}
