/** The short-axis, long-axis and flow windows take turns in one root element over the viewer page. */
import './cardiacWindow.css';
import { latestOnly } from '../../../base/latestOnly.ts';
import type { SeriesWork } from '../../../base/records/opening.ts';
import { el } from '../../../kit/dom.ts';
import { isContextOpen } from '../../../kit/menu/contextMenu.ts';
import { isMenuOpen } from '../../../kit/menu/dropdown.ts';
import { closeMenus } from '../../../kit/menu/oneMenu.ts';
import { app } from '../../../viewer/display/app.ts';
import { viewerEvents } from '../../../viewer/display/events.ts';
import { refreshUi } from '../../../viewer/display/redraw.ts';
import { tellWork } from '../../../viewer/launcher/openWork.ts';

export type CardiacKind = 'sax' | 'lax' | 'flow';

export interface CardiacOwner {
  kind: CardiacKind;
  /** The window closes with its study. */
  work: SeriesWork;
  /** A key that went neither to a text field, nor to a menu or a dialog. The viewer's own keys stand down. */
  keyDown(event: KeyboardEvent): void;
}

/** One window's time in the root. */
export interface CardiacWindow {
  root: HTMLElement;
  /** Aborted when the window closes or another takes the root: for listeners, timers and the last save. */
  signal: AbortSignal;
  /** The question to ask after every wait. */
  isOpen(): boolean;
}

const TYPED_INTO = 'textarea, [contenteditable], input:not([type="checkbox"], [type="range"])';

const openings = latestOnly();
let current: { kind: CardiacKind; life: AbortController } | undefined;

/** Call before the first wait of an opening. It stays wanted until another cardiac window is asked for or closed. */
export const beginOpening = openings.begin;

export const openKind = (): CardiacKind | undefined => current?.kind;

function release(): void {
  const last = current;
  current = undefined;
  last?.life.abort();
  closeMenus();
}

/** Ends the window that has the root, and hands the root over empty, with the classes `cd` and the owner's kind. */
export function takeRoot(owner: CardiacOwner): CardiacWindow {
  release();
  tellWork(owner.work);
  const life = new AbortController();
  const { signal } = life;
  current = { kind: owner.kind, life };
  const root = el('div', { id: 'vurare', className: `cd ${owner.kind}` });
  document.getElementById('vurare')?.remove();
  document.body.append(root);
  document.body.classList.add('vurare-mode');

  keepKeysFromControls(root);
  document.addEventListener('keydown', (event) => passKey(event, owner), { capture: true, signal });
  const stopWatching = viewerEvents.on('studyClosed', () => {
    if (!app.studies.some(({ uid }) => uid === owner.work.study)) closeCardiac();
  });
  signal.addEventListener('abort', stopWatching);
  return { root, signal, isOpen: () => !signal.aborted };
}

/** A control that was worked with the mouse keeps no focus, so that Space and the arrows stay with the window. */
function keepKeysFromControls(root: HTMLElement): void {
  root.addEventListener('mousedown', (event) => {
    if (!(event.target as Element).closest('button, canvas')) return;
    event.preventDefault();
    (document.activeElement as HTMLElement | null)?.blur();
  });
  let byMouse = false;
  root.addEventListener('pointerdown', () => {
    byMouse = true;
  });
  root.addEventListener('change', ({ target }) => {
    if (byMouse && (target as Element).matches('select, [type="checkbox"]')) (target as HTMLElement).blur();
    byMouse = false;
  });
  root.addEventListener('contextmenu', (event) => {
    if (!(event.target as Element).closest('input')) event.preventDefault();
  });
}

function passKey(event: KeyboardEvent, owner: CardiacOwner): void {
  if (document.querySelector('dialog[open]') || (event.target as Element).closest?.(TYPED_INTO)) return;
  if (!isMenuOpen() && !isContextOpen()) owner.keyDown(event);
  else if (event.key === 'Escape') closeMenus();
}

/** Closes whichever cardiac window is open, and gives up an opening under way. */
export function closeCardiac(): void {
  openings.cancel();
  if (!current) return;
  release();
  tellWork(null);
  document.getElementById('vurare')?.remove();
  document.body.classList.remove('vurare-mode');
  refreshUi();
}
