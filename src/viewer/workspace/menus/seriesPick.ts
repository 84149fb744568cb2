/**
 * Several series picked in a menu of series open side by side: with Ctrl or Cmd one by one, with Shift from the first
 * to the last. With Shift the menu waits for Enter; otherwise it opens them when the key is let go.
 */

import { T } from '../../../i18n/language.ts';
import { el } from '../../../kit/dom.ts';
import { type ContextPanel, closeContext, extendContextMenu } from '../../../kit/menu/contextMenu.ts';
import { isItem, type MenuItem } from '../../../kit/menu/menuItems.ts';
import { showStatus } from '../../../kit/status/status.ts';
import { allSeries } from '../../display/openStudies.ts';
import { openGroup } from '../../studies/viewports/openGroup.ts';

const PREFIX = 'series:';

interface Pick {
  panel: ContextPanel;
  /** Uids. */
  series: Set<string>;
  /** Where a range with Shift begins. */
  anchor: string | null;
  /** What the current range added. */
  range: string[];
  /**
   * Set once the range has its last series; the next Shift click then begins a new range.
   */
  rangeDone: boolean;
  /** Shift has been used. */
  ranging: boolean;
}

/**
 * Belongs to one panel: a click in another starts a new pick, and closing the menu forgets it.
 */
let pick: Pick | null = null;

const seriesIn = ({ entries }: ContextPanel): string[] =>
  entries.flatMap((entry) =>
    isItem(entry) && String(entry.id).startsWith(PREFIX) ? [String(entry.id).slice(PREFIX.length)] : [],
  );

/**
 * False for an item that is no series. Ctrl and Cmd are not looked at here: whatever comes without
 * Shift toggles one series.
 */
function takeClick(event: MouseEvent, { id }: MenuItem, panel: ContextPanel): boolean {
  if (!String(id).startsWith(PREFIX)) return false;
  const uid = String(id).slice(PREFIX.length);
  if (pick?.panel !== panel)
    pick = { panel, series: new Set(), anchor: null, range: [], rangeDone: false, ranging: false };
  if (event.shiftKey) pickRange(pick, uid);
  else pickOne(pick, uid);
  paint(pick);
  showStatus(told(pick));
  return true;
}

/**
 * Before any Shift click the anchor follows the last click, so Ctrl on B and then Shift on D picks
 * B to D. Later the anchor stays, and single changes don't move the range.
 */
function pickOne(picked: Pick, uid: string): void {
  if (!picked.series.delete(uid)) picked.series.add(uid);
  if (!picked.ranging) picked.anchor = uid;
}

/**
 * Among A to E, Shift on B sets the anchor and Shift on D picks B, C and D. Shift on E then drops
 * those three and begins anew from E; series added with Ctrl outside the old range stay picked.
 */
function pickRange(picked: Pick, uid: string): void {
  const order = seriesIn(picked.panel);
  const underWay = picked.anchor !== null && order.includes(picked.anchor) && !picked.rangeDone;
  for (const one of picked.range) picked.series.delete(one);
  picked.ranging = true;
  if (underWay && picked.anchor === uid) {
    picked.series.delete(uid);
    Object.assign(picked, { anchor: null, range: [] });
    return;
  }
  picked.rangeDone = underWay;
  if (!underWay) picked.anchor = uid;
  // The last may stand above the first: D (3) and then B (1) sort to 1 and 3, and slice(1, 4)
  // takes B, C and D.
  const [from, to] = [order.indexOf(picked.anchor!), order.indexOf(uid)].sort((a, b) => a - b);
  picked.range = order.slice(from, to! + 1);
  for (const one of picked.range) picked.series.add(one);
}

function told({ series, anchor, rangeDone, ranging }: Pick): string {
  if (!ranging) return T(`Выбрано серий: ${series.size} · отпустите Ctrl/⌘ — откроются в окнах`);
  if (anchor === null) return T('Первая серия снята · щёлкните с ⇧ Shift новую первую');
  if (!rangeDone) return T('Первая серия выбрана · щёлкните с ⇧ Shift последнюю — выберутся все между ними');
  return T(
    `Выбрано серий: ${series.size} · ⇧ Shift + щелчок — заново с новой первой, ⌘ + щелчок — добавить или убрать одну, Esc — сбросить · Enter — открыть`,
  );
}

function paint({ panel, series, ranging }: Pick): void {
  for (const row of panel.element.querySelectorAll<HTMLElement>(`.menu-item[data-id^="${PREFIX}"]`))
    row.classList.toggle('checked', series.has(row.dataset.id!.slice(PREFIX.length)));
  panel.element.querySelector('.open-picked')?.remove();
  // Without a range no row is needed, as letting go of the key opens the series.
  if (!ranging || !series.size) return;
  const open = el(
    'div',
    { className: 'menu-item open-picked' },
    el('span', { className: 'mi-name' }, `Открыть выбранные (${series.size})`),
    el('span', { className: 'mi-key' }, 'Enter'),
  );
  open.onclick = openPicked;
  panel.element.prepend(open);
}

function openPicked(): void {
  const uids = pick?.series ?? new Set();
  // Gathered before the menu closes, since `closed` sets `pick` to null. The order is that of
  // allSeries(), not of the clicks, and its first becomes `main`.
  const members = allSeries().filter(({ uid }) => uids.has(uid));
  closeContext();
  if (members.length) openGroup({ id: '', kind: 'pick', main: members[0]!, members });
}

const HELD = ['Control', 'Meta', 'Shift'];

function letGo(event: KeyboardEvent): void {
  if (!pick || pick.ranging || !HELD.includes(event.key)) return;
  // Waits for the last held key: if Shift was pressed before Ctrl was let go, nothing opens until
  // Shift is up too.
  if (!event.ctrlKey && !event.metaKey && !event.shiftKey) openPicked();
}

function takeKey(event: KeyboardEvent): void {
  if (!pick?.ranging || !pick.series.size || (event.key !== 'Enter' && event.key !== 'Escape')) return;
  event.preventDefault();
  event.stopImmediatePropagation();
  if (event.key === 'Enter') {
    openPicked();
    return;
  }
  const { panel } = pick;
  // Emptied and painted while `pick` still exists, so that the ticks and the row for opening
  // vanish from the menu.
  pick.series.clear();
  paint(pick);
  pick = null;
  panel.element.focus({ preventScroll: true });
  showStatus('Выбор серий сброшен');
}

export function startSeriesPick(): void {
  extendContextMenu({
    takeClick,
    closed: () => {
      pick = null;
    },
  });
  addEventListener('keyup', letGo, true);
  // Ahead of the panels and of the window's own keys.
  addEventListener('keydown', takeKey, true);
}
