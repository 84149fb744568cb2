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
import { keptPlace, type PopupPlace, placeToKeep } from './popupPlace.ts';
import { loadPref, savePref } from './preferences/preferences.ts';

interface PopupOptions {
  /** The main process opens windows of these names only. */
  name: 'osr-report' | 'osr-charts';
  title: string;
  bodyClass: string;
  /** The setting that keeps where the doctor left it. */
  keptAs: string;
  /** Until it has been open once. */
  usual: PopupPlace;
  /** The window is going, whoever closed it: the last moment to take the panel back. */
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
export function openPopup({ name, title, bodyClass, keptAs, usual, onClose }: PopupOptions): Window | null {
  const place = keptPlace(loadPref(keptAs, ''), usual);
  const features = Object.entries(place).map(([key, value]) => `${key}=${value}`);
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

  // One that is minimised has no size.
  const keep = () => popup.innerWidth && savePref(keptAs, placeToKeep(popup));
  // Nothing would run it any more.
  const closeWithPage = () => {
    keep();
    popup.close();
  };
  addEventListener('pagehide', closeWithPage);
  popup.addEventListener('pagehide', () => {
    keep();
    look.disconnect();
    removeEventListener('pagehide', closeWithPage);
    onClose(popup);
  });
  return popup;
}
