/** The full view's panel on the right edge: the image's controls, its measurements and those of its overlay. */
import './rightPanel.css';
import { isRecord } from '../../../base/isRecord.ts';
import { byId, el } from '../../../kit/dom.ts';
import { followPref, loadPref, savePref } from '../../../kit/preferences/preferences.ts';
import { provide } from '../../../kit/registry.ts';
import { app } from '../../display/app.ts';
import { onDrawAll, onRefreshUi } from '../../display/redraw.ts';
import type { Viewport } from '../../display/viewport.ts';
import { whenLayoutIsFree } from '../../mouse/heldLayout.ts';
import { closeAnalysis, openAnalysis, refreshCard, startAnalysisCard } from './analysisCard.ts';
import { renderMeasurements } from './measurementsTab.ts';

/**
 * A JSON record with `tab`, the last tab chosen, and `start`, which is 'open' when the panel is to
 * start unfolded.
 */
const STORED = 'kvt_rpanel';
const TABS = { image: 'Снимок', measures: 'Измерения', fusion: 'Наложение' };
type Tab = keyof typeof TABS;

let tab: Tab = 'image';
let folded = true;
/**
 * The overlay seen at the last refresh. By it a new overlay, which brings its tab forward, is told
 * from one that was there already.
 */
let lastOverlay: object | null = null;

const measuresPage = el('section', { className: 'rp-page' });
const overlayPage = el('section', { className: 'rp-page' });
/**
 * Which viewport each bar belongs to. The keys are weak, so a bar that was removed isn't kept
 * alive by this map.
 */
const overlayBars = new WeakMap<Element, Viewport>();

/**
 * Read afresh at each call, as other windows write the same key. Broken JSON or a value that is no
 * record counts as nothing stored.
 */
function stored(): Record<string, unknown> {
  try {
    const record: unknown = JSON.parse(loadPref(STORED, '{}'));
    return isRecord(record) ? record : {};
  } catch {
    return {};
  }
}

/**
 * A field left out keeps its value. Folding by hand is not stored and holds for this window alone,
 * while `start` is read and written back so that saving the tab doesn't lose it.
 */
function change(to: { tab?: Tab; folded?: boolean }): void {
  tab = to.tab ?? tab;
  folded = to.folded ?? folded;
  savePref(STORED, JSON.stringify({ tab, start: stored().start }));
  refresh();
}

/** Puts the controls of a viewport's overlay on the overlay tab. They leave it with `bar.remove()`. */
export function dockOverlayBar(viewport: Viewport, bar: HTMLElement): void {
  overlayBars.set(bar, viewport);
  if (bar.parentElement !== overlayPage) overlayPage.append(bar);
  refresh();
}

/**
 * Calls change() when the overlay came or went, and change() calls this again. The second pass
 * finds nothing new and draws.
 */
function refresh(): void {
  const overlay = app.active?.fusion ?? null;
  const started = overlay && overlay !== lastOverlay;
  // Has to be set before change() is called: otherwise the second pass would take the overlay for
  // new again, without end.
  lastOverlay = overlay;
  if (started) change({ tab: 'fusion', folded: false });
  else if (!overlay && tab === 'fusion') change({ tab: 'image' });
  else draw();
}

function draw(): void {
  const panel = byId('rpanel');
  panel.classList.toggle('folded', folded);
  for (const button of panel.querySelectorAll<HTMLElement>('[data-tab]')) {
    button.ariaSelected = String(button.dataset.tab === tab);
    button.hidden = button.dataset.tab === 'fusion' && !lastOverlay;
  }
  for (const page of panel.querySelectorAll<HTMLElement>('[data-page]')) page.hidden = page.dataset.page !== tab;
  // Bars of several viewports may be docked together; only those of the active one show.
  for (const bar of overlayPage.children) bar.toggleAttribute('hidden', overlayBars.get(bar) !== app.active);
  refreshCard();
  refreshMeasurements();
}

/** Values on other slices may have to be reconstructed, so nothing is computed for a list that nobody sees. */
function refreshMeasurements(): void {
  if (tab === 'measures' && !folded && app.view === 'full') renderMeasurements(measuresPage);
}

/**
 * Anything but 'open', a missing value included, leaves the panel folded.
 */
function reload(): void {
  folded = stored().start !== 'open';
  refresh();
}

function tabButton([id, name]: [string, string]): HTMLElement {
  const button = el(
    'button',
    { type: 'button', className: 'rp-tab', role: 'tab', onclick: () => change({ tab: id as Tab }) },
    name,
  );
  button.dataset.tab = id;
  return button;
}

/**
 * The tabs go before what the panel already contains and the two pages after it. draw() finds
 * pages and tabs by their data attributes, so those must match the keys of TABS.
 */
function buildPanel(panel: HTMLElement): void {
  const fold = el('button', { type: 'button', className: 'rp-fold', title: 'Свернуть панель' }, '›');
  const unfold = el(
    'button',
    { type: 'button', className: 'panel-strip', title: 'Развернуть панель' },
    'Снимок и измерения',
  );
  fold.addEventListener('click', () => change({ folded: true }));
  unfold.addEventListener('click', () => change({ folded: false }));
  measuresPage.dataset.page = 'measures';
  overlayPage.dataset.page = 'fusion';
  panel.prepend(
    unfold,
    el('div', { className: 'rp-tabs', role: 'tablist' }, ...Object.entries(TABS).map(tabButton), fold),
  );
  panel.append(measuresPage, overlayPage);
}

/** After a choice with the mouse the arrow keys belong to the images again, not to the list or slider. */
export function returnKeysAfterMouse(panel: HTMLElement): void {
  let byMouse = false;
  panel.addEventListener('pointerdown', () => {
    byMouse = true;
  });
  panel.addEventListener('keydown', () => {
    byMouse = false;
  });
  panel.addEventListener('change', ({ target }) => {
    if (byMouse) (target as HTMLElement).blur();
  });
}

export const foldRightPanel = (): void => change({ folded: true });

const RPanel = { refresh, reload, show: (shown: Tab) => change({ tab: shown }), openAnalysis, closeAnalysis };

export function startRightPanel(): void {
  const panel = byId('rpanel');
  buildPanel(panel);
  returnKeysAfterMouse(panel);
  startAnalysisCard();
  // Only this tab is restored: the image tab is the default, and the overlay tab comes forward by
  // itself once there is an overlay.
  if (stored().tab === 'measures') tab = 'measures';
  provide('RPanel', RPanel);
  // Every window stores its tab under this key too, and that must not fold the panels of the others.
  let start: unknown = null;
  // `start` begins as null, which differs from the undefined of a missing setting, so the first
  // call reloads even with nothing stored. Later ones pass only when the setting itself changed.
  followPref(STORED, () => {
    if (start === stored().start) return;
    start = stored().start;
    reload();
  });
  onRefreshUi(() => whenLayoutIsFree(refresh));
  // A redraw can alter measured values but not the tabs, so it updates the list alone.
  onDrawAll(refreshMeasurements);
}
