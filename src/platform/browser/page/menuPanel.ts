import type { MenuView } from './messages.ts';

/** The colours are the page's own, which follow its theme. */
const STYLE = `
:host {
  all: initial !important;
  display: block !important;
  position: fixed !important;
  inset: 0 !important;
  width: 100% !important;
  height: 100% !important;
  color-scheme: inherit !important;
}
.panel {
  position: absolute;
  box-sizing: border-box;
  min-width: 180px;
  max-width: calc(100% - 8px);
  max-height: calc(100% - 8px);
  padding: 4px;
  overflow-y: auto;
  border: 1px solid var(--line, GrayText);
  border-radius: var(--radius, 6px);
  outline: none;
  background: var(--raised, Canvas);
  box-shadow: var(--shadow, 0 8px 24px rgb(0 0 0 / 40%));
  color: var(--text, CanvasText);
  font: 400 var(--type, 13px) / 1.4 var(--font, system-ui, sans-serif);
  cursor: default;
  user-select: none;
}
[role="menuitem"] {
  display: flex;
  justify-content: space-between;
  gap: 32px;
  padding: 4px 10px;
  border-radius: var(--radius-small, 4px);
  outline: none;
  white-space: nowrap;
}
[role="menuitem"]:focus {
  background: var(--accent-fill, Highlight);
  color: var(--on-accent, HighlightText);
}
.label {
  overflow: hidden;
  text-overflow: ellipsis;
}
.key {
  color: var(--text-quiet, inherit);
}
:focus > .key {
  color: inherit;
}
[role="separator"] {
  height: 1px;
  margin: 4px 10px;
  background: var(--line, GrayText);
}`;

/** Keeps the menu off the window's very edge. */
const MARGIN = 4;

const POINTER_EVENTS = ['pointer', 'mouse'].flatMap((device) => ['down', 'move', 'up'].map((what) => device + what));
/** While a menu is open the page hears none of these. */
const HIDDEN_EVENTS = [...POINTER_EVENTS, 'click', 'auxclick', 'dblclick', 'contextmenu', 'wheel'];

function element(className: string, text = ''): HTMLElement {
  const made = document.createElement('div');
  made.className = className;
  made.textContent = text;
  return made;
}

export function createPanel({ label, items }: MenuView): { panel: HTMLElement; rows: HTMLElement[] } {
  const panel = element('panel');
  panel.role = 'menu';
  panel.ariaLabel = label;
  panel.tabIndex = -1;
  const rows = items.map((item) => {
    const row = element('');
    row.role = item.label ? 'menuitem' : 'separator';
    if (!item.label) return row;
    row.tabIndex = -1;
    row.append(element('label', item.label));
    if (item.keyText) {
      const key = element('key', item.keyText);
      key.ariaHidden = 'true';
      row.setAttribute('aria-keyshortcuts', item.keyText);
      row.append(key);
    }
    return row;
  });
  panel.append(...rows);
  return { panel, rows };
}

/** The transparent ground that covers the page, with the panel in a part of it that the page cannot enter. */
export function createGround(panel: HTMLElement): HTMLElement {
  const ground = document.createElement('div');
  ground.popover = 'manual';
  const shadow = ground.attachShadow({ mode: 'closed' });
  const style = new CSSStyleSheet();
  style.replaceSync(STYLE);
  shadow.adoptedStyleSheets = [style];
  shadow.append(panel);
  for (const name of HIDDEN_EVENTS) ground.addEventListener(name, (event) => event.stopPropagation());
  // A press would take the focus; the browser's own menu has no place here.
  for (const name of ['mousedown', 'contextmenu']) ground.addEventListener(name, (event) => event.preventDefault());
  return ground;
}

/** Puts the panel at a point of the page, or as near as it fits; the page's zoom scales its own lengths. */
export function moveInside(ground: HTMLElement, panel: HTMLElement, x: number, y: number): void {
  const room = ground.getBoundingClientRect();
  const { width, height } = panel.getBoundingClientRect();
  const zoom = room.width / ground.offsetWidth || 1;
  const fit = (at: number, size: number, whole: number) => Math.max(MARGIN, Math.min(at, whole - size - MARGIN)) / zoom;
  panel.style.left = `${fit(x, width, room.width)}px`;
  panel.style.top = `${fit(y, height, room.height)}px`;
}

/** The row of menu buttons whose button stands just above a point, when it has one for each menu. */
export function titlesAbove(x: number, y: number, count: number): Element[] {
  const title = document.elementFromPoint(x + 1, y - 3)?.closest('[aria-haspopup]');
  const row = [...(title?.parentElement?.children ?? [])];
  return row.length === count ? row : [];
}
