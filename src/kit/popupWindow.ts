/**
 * A window of its own for a panel of this page. It has no script and no bridge: the panel's element moves there with
 * its listeners and is still run by this page.
 */
import { T } from '../i18n/language.ts';
import { el } from './dom.ts';
import { startGlide } from './glide/glide.ts';
import { keepBrowserMenuAway } from './page/browserMenu.ts';
import { takeDoubleClicksAsOne } from './page/doubleClicks.ts';
import { translateOpened } from './page/translatePage.ts';

export interface PopupPlace {
  width: number;
  height: number;
  /** Without them the desktop chooses the place. */
  left?: number;
  top?: number;
}

interface PopupOptions {
  /** The main process opens windows of these names only. */
  name: 'osr-report' | 'osr-charts';
  title: string;
  bodyClass: string;
  place: PopupPlace;
  /** The window is going, whoever closed it: the last moment to read its place and to take the panel back. */
  onClose(popup: Window): void;
}

/** Attributes of the root element that decide how a page looks. */
const LOOK = ['data-theme', 'data-look', 'lang', 'style', 'class'];

function copyLook(to: Document): void {
  for (const name of LOOK) {
    const value = document.documentElement.getAttribute(name);
    if (value === null) to.documentElement.removeAttribute(name);
    else to.documentElement.setAttribute(name, value);
  }
}

/** Opens an empty window with this page's styles, look and language. Null when the desktop refuses it. */
export function openPopup({ name, title, bodyClass, place, onClose }: PopupOptions): Window | null {
  const features = Object.entries(place).flatMap(([key, value]) => (value === undefined ? [] : [`${key}=${value}`]));
  const popup = window.open('', name, ['popup', 'resizable', ...features].join());
  if (!popup) return null;
  const page = popup.document;
  // An empty window is in quirks mode, and only a written document can leave it.
  page.write('<!doctype html><html><head><meta charset="utf-8"></head><body></body></html>');
  page.close();
  page.title = T(title);
  const sheets = [...document.querySelectorAll<HTMLLinkElement>('link[rel="stylesheet"], link[rel="icon"]')];
  page.head.append(el('base', { href: document.baseURI }), ...sheets.map(({ rel, href }) => el('link', { rel, href })));
  page.body.className = `window ${bodyClass}`;

  copyLook(page);
  const look = new MutationObserver(() => copyLook(page));
  look.observe(document.documentElement, { attributeFilter: LOOK });
  translateOpened(page);
  startGlide(page);
  keepBrowserMenuAway(popup);
  takeDoubleClicksAsOne(popup);

  // Nothing would run it any more.
  const closeWithPage = () => popup.close();
  addEventListener('pagehide', closeWithPage);
  popup.addEventListener('pagehide', () => {
    look.disconnect();
    removeEventListener('pagehide', closeWithPage);
    onClose(popup);
  });
  return popup;
}
