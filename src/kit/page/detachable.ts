/** A panel that can move into a window of its own and back. That window runs nothing: this page's code works on it. */
import { T } from '../../i18n/language.ts';
import { startCalcNote } from '../calcNote/calcNote.ts';
import { el } from '../dom.ts';
import { startGlide } from '../glide/glide.ts';
import { loadPref, savePref } from '../preferences/preferences.ts';
import { use } from '../registry.ts';

type Size = [width: number, height: number];

export interface DetachOptions {
  /** One of the names under which the main process lets this page open a window. */
  name: string;
  title: string;
  bodyClass: string;
  /** The storage key of the window's size. */
  sizeKey: string;
  least: Size;
  /** From the room on the screen. */
  defaultSize(...room: Size): Size;
  /** The panel has moved either way, or its window has another size. */
  changed(): void;
  /** The window was made and is still empty: for keys and whatever else listens on a whole page. */
  opened?(popup: Window): void;
}

export interface Detachable {
  readonly detached: boolean;
  /** A window that can't be opened leaves the panel where it is. */
  detach(): void;
  /** Closes the window, if there is one. The panel comes back in the same way when the doctor closes it. */
  dock(): void;
  focus(): void;
}

const THEME_MARKS = ['data-theme', 'data-look', 'lang'];

function placeOnScreen({ sizeKey, least, defaultSize }: DetachOptions): string {
  const { availWidth, availHeight, availLeft = 0, availTop = 0 } = screen as Screen & Record<string, number>;
  const [storedWidth = 0, storedHeight = 0] = loadPref(sizeKey, '').split(',').map(Number);
  const usable = storedWidth >= least[0] && storedHeight >= least[1];
  const wanted = usable ? [storedWidth, storedHeight] : defaultSize(availWidth, availHeight);
  const width = Math.round(Math.min(wanted[0]!, availWidth));
  const height = Math.round(Math.min(wanted[1]!, availHeight));
  const left = Math.round(availLeft + (availWidth - width) / 2);
  const top = Math.round(availTop + (availHeight - height) / 2);
  return `popup,width=${width},height=${height},left=${left},top=${top}`;
}

function copyTheme(page: Document): void {
  for (const mark of THEME_MARKS)
    page.documentElement.setAttribute(mark, document.documentElement.getAttribute(mark) ?? '');
}

function dress(page: Document, { title, bodyClass, changed }: DetachOptions): void {
  page.title = T(title);
  for (const { href } of document.querySelectorAll<HTMLLinkElement>('link[rel="stylesheet"]'))
    page.head.append(el('link', { rel: 'stylesheet', href, onload: changed }));
  page.body.className = bodyClass;
  copyTheme(page);
  use('KvtI18nWatch')?.(page);
  startCalcNote(page);
}

/** Sliding highlights belong to the page that made them. */
function clearGlides(panel: HTMLElement): void {
  for (const glide of panel.querySelectorAll('.glide')) glide.remove();
  for (const box of panel.querySelectorAll('.glide-on, .glide-act-on'))
    box.classList.remove('glide-on', 'glide-act-on');
}

export function detachable(panel: HTMLElement, options: DetachOptions): Detachable {
  let popup: Window | null = null;
  const home = document.createComment(options.name);
  const themeObserver = new MutationObserver(() => popup && copyTheme(popup.document));

  function dock(): void {
    const closing = popup;
    if (!closing) return;
    popup = null;
    themeObserver.disconnect();
    removeEventListener('pagehide', dock);
    clearGlides(panel);
    home.replaceWith(panel);
    closing.close();
    options.changed();
  }

  function detach(): void {
    if (popup) return;
    const opened = window.open('', options.name, placeOnScreen(options));
    if (!opened) return;
    popup = opened;
    dress(opened.document, options);
    options.opened?.(opened);
    clearGlides(panel);
    panel.replaceWith(home);
    opened.document.body.append(panel);
    startGlide(opened.document);
    themeObserver.observe(document.documentElement, { attributeFilter: THEME_MARKS });
    opened.addEventListener('pagehide', () => popup === opened && dock());
    opened.addEventListener('resize', () => {
      savePref(options.sizeKey, `${opened.innerWidth},${opened.innerHeight}`);
      options.changed();
    });
    // Without this page the window would stay behind, dead.
    addEventListener('pagehide', dock);
    options.changed();
  }

  return {
    get detached() {
      return popup !== null;
    },
    detach,
    dock,
    focus: () => popup?.focus(),
  };
}
