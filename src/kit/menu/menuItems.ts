/** The one list form from which both kinds of menu are drawn. */
import { T } from '../../i18n/language.ts';
import { esc } from '../dom.ts';
import { autoIcon, lineDrawing } from './pictures.ts';

export interface MenuItem {
  /** What the pick hands back. */
  id?: string | number;
  name: string;
  /** The name is recorded, and stays as it is in every language. */
  literal?: boolean;
  /** The picture: a drawing on a square of 24 units, an address, or markup of its own. */
  icon?: string;
  img?: string;
  thumb?: string;
  html?: string;
  key?: string;
  disabled?: boolean;
  checked?: boolean;
  /** Opens beside a row of a right-click menu. A dropdown only shows its arrow, and its row is picked. */
  sub?: readonly MenuEntry[] | true;
  /** Destroys something. */
  danger?: boolean;
  title?: string;
  /** A second, quieter line. */
  detail?: string;
  /** Still being tried out. */
  beta?: boolean;
  /** Why it is disabled; see `explainDisabled`. */
  why?: string;
}

export type MenuEntry = '-' | { header: string; literal?: boolean } | MenuItem;

export const isItem = (entry: MenuEntry | undefined): entry is MenuItem =>
  entry !== undefined && entry !== '-' && 'name' in entry;

function pictureOf(item: MenuItem): string {
  const { html, img, icon, thumb } = { ...(hasPicture(item) ? undefined : autoIcon(item.id)), ...item };
  if (html !== undefined) return html;
  if (img) return `<img alt="" src="${esc(img)}">`;
  if (icon) return lineDrawing(icon);
  return thumb ?? '';
}

const hasPicture = ({ html, img, icon, thumb }: MenuItem) => [html, img, icon, thumb].some((one) => one !== undefined);

const keyText = (key: string) => (key.length === 1 ? key.toUpperCase() : key);

/** A menu is placed by its width at once, so its texts can't wait for the page's translation. */
const shown = (text: string, literal = false) => esc(literal ? text : T(text));

function rowHtml(item: MenuItem, place: number): string {
  const marks = { disabled: item.disabled, checked: item.checked, 'has-sub': item.sub, danger: item.danger };
  const classes = ['menu-item', ...Object.entries(marks).flatMap(([mark, on]) => (on ? [mark] : []))].join(' ');
  const title = item.title ? ` title="${esc(item.title)}"` : '';
  const why = item.disabled && item.why ? ` data-why="${esc(item.why)}"` : '';
  const beta = item.beta ? ' <i class="mi-beta">бета</i>' : '';
  const detail = item.detail ? `<small>${shown(item.detail, item.literal)}</small>` : '';
  return [
    `<div class="${classes}" data-id="${esc(item.id ?? '')}" data-i="${place}"${title}${why}>`,
    `<span class="mi-picture">${pictureOf(item)}</span>`,
    `<span class="mi-name${item.literal ? ' no-i18n' : ''}">${shown(item.name, item.literal)}${beta}${detail}</span>`,
    item.key ? `<span class="mi-key">${esc(keyText(item.key))}</span>` : '',
    item.sub ? '<span class="mi-sub">›</span>' : '',
    '</div>',
  ].join('');
}

/** Markup of a menu's rows. Each keeps its entry's place in the list as `data-i`. */
export function menuHtml(entries: readonly MenuEntry[]): string {
  return entries
    .map((entry, place) => {
      if (entry === '-') return '<div class="menu-separator"></div>';
      if (isItem(entry)) return rowHtml(entry, place);
      return `<div class="menu-header${entry.literal ? ' no-i18n' : ''}">${shown(entry.header, entry.literal)}</div>`;
    })
    .join('');
}
