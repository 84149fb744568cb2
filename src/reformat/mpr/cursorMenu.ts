/** How the 3D cursor and the reference lines look. */
import { openMenu } from '../../kit/menu/dropdown.ts';
import type { MenuEntry } from '../../kit/menu/menuItems.ts';
import { changePref } from '../../kit/preferences/preferences.ts';
import { showHint } from '../../kit/status/status.ts';
import { type AppState, app } from '../../viewer/display/app.ts';
import { cursorOn } from '../../viewer/display/frame/cursor.ts';
import { drawAll, refreshUi } from '../../viewer/display/redraw.ts';

/**
 * Off is not a cursor style: it lives in `app.cursorOn`, apart from `app.cursorStyle`.
 */
type Look = AppState['cursorStyle'] | 'off';
type Choice<Value> = readonly [value: Value, name: string, icon: string];

const STRUCK_OUT = '<path d="M12 6v12M6 12h12" opacity=".55"/><path d="M4 20 20 4"/>';
const FRAME = '<rect x="3" y="4" width="18" height="16" rx="1.5" opacity=".55"/>';

const CURSOR_STYLES: Choice<Look>[] = [
  ['off', 'Выкл.', STRUCK_OUT],
  ['cross', 'Перекрестие', '<path d="M12 2v20M2 12h20" stroke-dasharray="2 3"/><circle cx="12" cy="12" r="3"/>'],
  ['small', 'Крестик', '<path d="M12 6v3.5M12 14.5V18M6 12h3.5M14.5 12H18"/>'],
  ['dot', 'Точка', '<circle cx="12" cy="12" r="2.5" fill="currentColor"/>'],
];

const REF_LINES: Choice<AppState['refLines']>[] = [
  ['full', 'Через всё окно', `${FRAME}<path d="M3 12h18"/>`],
  ['edges', 'Метки по краям', `${FRAME}<path d="M3 12h3M18 12h3" stroke-width="2.6"/>`],
  ['off', 'Выкл.', STRUCK_OUT],
];

/**
 * The kind in front keeps the ids apart, since both lists have an `off` row: `m:off` hides the
 * cursor, `r:off` the reference lines.
 */
const rows = <Value>(kind: string, choices: Choice<Value>[], chosen: Value): MenuEntry[] =>
  choices.map(([value, name, icon]) => ({ id: `${kind}:${value}`, name, icon, checked: value === chosen }));

/**
 * Choosing a style also switches the cursor on. Off returns before the preference is written, so
 * `osr_cursor` keeps the style chosen last.
 */
function chooseLook(look: Look): void {
  app.cursorOn = look !== 'off';
  if (look === 'off') {
    // The located point goes together with the cursor.
    app.locate = null;
    return;
  }
  changePref('osr_cursor', look);
  showHint('3D-курсор: щёлкните точку · выключится при выборе другого инструмента', () => app.cursorOn);
}

function choose(id: string): void {
  // Undoes the id made by `rows`: `m:dot` gives the kind `m` and the value `dot`. No value may
  // contain a colon, or its end would be lost here.
  const [kind, value] = id.split(':');
  if (kind === 'm') chooseLook(value as Look);
  else changePref('osr_reflines', value as AppState['refLines']);
  // Both kinds of choice need this, the off branch included, which returns early from `chooseLook`
  // but not from here.
  refreshUi();
  drawAll();
}

export function openCursorMenu(button: HTMLElement): void {
  const entries: MenuEntry[] = [
    { header: '3D-курсор по клику' },
    ...rows<Look>('m', CURSOR_STYLES, cursorOn() ? app.cursorStyle : 'off'),
    '-',
    { header: 'Линии привязки' },
    ...rows('r', REF_LINES, app.refLines),
  ];
  openMenu(button, entries, choose);
}
