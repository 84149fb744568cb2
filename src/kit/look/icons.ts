import { el } from '../dom.ts';
import { observeDom } from '../page/domObserver.ts';
import { colours, type drawings } from './icons.json';

/**
 * These are needed while a study opens, when the page's pictures may be made anew: they are part of the page and
 * wait for no file.
 */
const INLINE = {
  length: '<path d="M4 20 20 4M2 18l4 4M18 2l4 4M8.5 13l2.5 2.5M13 8.5l2.5 2.5"/>',
  pacs: '<rect x="3" y="4" width="18" height="7" rx="2"/><rect x="3" y="13" width="18" height="7" rx="2"/><path d="M7 7.5h.01M7 16.5h.01"/>',
  support: '<path d="M6 4h12a3 3 0 0 1 3 3v7a3 3 0 0 1-3 3h-7l-5 4v-4a3 3 0 0 1-3-3V7a3 3 0 0 1 3-3Z"/>',
};

type InlineName = keyof typeof INLINE;
export type IconName = keyof typeof drawings | InlineName;
type Theme = keyof typeof colours;

const root = document.documentElement;
const currentTheme = (): Theme => (root.dataset.theme === 'light' ? 'light' : 'dark');
const FOLDERS = { dark: 'icons/line', light: 'icons/line-light' };
const FILE = /(?:^|\/)icons\/line(-light)?\/([\w-]+)\.svg$/;

function inlinePicture(name: InlineName, theme: Theme): string {
  const line = `fill="none" stroke="${colours[theme]}" stroke-width="1.6" stroke-linecap="round" stroke-linejoin="round"`;
  const markup = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 24 24" ${line}>${INLINE[name]}</svg>`;
  return `data:image/svg+xml,${encodeURIComponent(markup)}`;
}

const inlineNames = Object.keys(INLINE) as InlineName[];
const inlineNameOf = new Map(
  inlineNames.flatMap((name) => [
    [inlinePicture(name, 'dark'), name],
    [inlinePicture(name, 'light'), name],
  ]),
);
const isInline = (name: string): name is InlineName => name in INLINE;

/** The picture of an icon in the theme of the page, for whoever needs an address; see also `icon`. */
export function iconPath(name: IconName): string {
  const theme = currentTheme();
  return isInline(name) ? inlinePicture(name, theme) : `${FOLDERS[theme]}/${name}.svg`;
}

/** An icon for a button, a menu or a list. It follows the theme by itself, as every icon in the page does. */
export function icon(name: IconName): HTMLImageElement {
  return el('img', { className: 'icon', alt: '', src: iconPath(name) });
}

/** Any picture of the icon folders counts, and in markup one that has only its name: data-initial-icon="open". */
function nameOf(image: HTMLImageElement): string | undefined {
  const source = image.getAttribute('src');
  return source ? (inlineNameOf.get(source) ?? FILE.exec(source)?.[2]) : image.dataset.initialIcon;
}

function followTheme(image: HTMLImageElement): void {
  const name = nameOf(image);
  if (!name || image.dataset.iconFallback === name) return;
  const path = iconPath(name as IconName);
  if (image.getAttribute('src') !== path) image.setAttribute('src', path);
}

function followThemeIn(part: Element): void {
  if (part instanceof HTMLImageElement) followTheme(part);
  for (const image of part.querySelectorAll('img')) followTheme(image);
}

/** An icon that the light set lacks keeps its dark drawing from then on. */
function fallBack({ target }: Event): void {
  if (!(target instanceof HTMLImageElement)) return;
  const [, light, name] = FILE.exec(target.getAttribute('src') ?? '') ?? [];
  if (!light || !name) return;
  target.dataset.iconFallback = name;
  target.setAttribute('src', `${FOLDERS.dark}/${name}.svg`);
}

/** Marks the page with the program's one look: thin icons, no glow. */
function applyLook(): void {
  root.dataset.look = 'strict';
}

export function startIcons(): void {
  applyLook();
  addEventListener('error', fallBack, true);
  observeDom((parts) => parts.forEach(followThemeIn));
  new MutationObserver(() => followThemeIn(document.body)).observe(root, { attributeFilter: ['data-theme'] });
}
