/** One viewport fills the grid, or its image the whole screen. */
import { T } from '../../../i18n/language.ts';
import { byId, el } from '../../../kit/dom.ts';
import { use } from '../../../kit/registry.ts';
import { reviewHint, showHint, showStatus } from '../../../kit/status/status.ts';
import { app } from '../app.ts';
import { viewerEvents } from '../events.ts';
import { redrawOthers, refreshUi } from '../redraw.ts';
import type { Viewport } from '../viewport.ts';
import { setActive } from './activeViewport.ts';

const CLEAN_HINT_MS = 2600;

/** Without a word in the status line: other changes end it too. */
export function unmaximize(): void {
  app.maxVp = null;
  markMaximized();
  reviewHint();
}

function markMaximized(): void {
  byId('grid').classList.toggle('maxed', !!app.maxVp);
  for (const viewport of app.viewports) viewport.el.classList.toggle('max', viewport === app.maxVp);
}

export function toggleMaximize(viewport: Viewport): void {
  const fills = app.maxVp !== viewport && app.viewports.length > 1;
  if (!fills) setClean(false);
  app.maxVp = fills ? viewport : null;
  markMaximized();
  viewerEvents.emit('maximizedChanged', viewport);
  if (!viewport.el.classList.contains('mpr3d-host')) setActive(viewport);
  redrawOthers(null);
  if (fills)
    showHint(T('Окно на весь экран · двойной щелчок или Esc — вернуть все окна'), () => app.maxVp === viewport);
  else showStatus('');
}

/** A double click on an image: the viewport fills the grid, then the image the whole screen, then all comes back. */
export function enlargeStep(viewport: Viewport): void {
  if (app.clean) {
    setClean(false);
    unmaximize();
    redrawOthers(null);
  } else if (app.maxVp === viewport || app.viewports.length === 1) setClean(true, viewport);
  else toggleMaximize(viewport);
}

let hintTimer = 0;

/** Nothing but images, on the whole screen. */
export function setClean(on: boolean, viewport: Viewport | null = app.active): void {
  if (on === !!app.clean || (on && (!viewport?.series || use('View3d')?.visible))) return;
  if (on) {
    if (app.viewports.length > 1 && app.maxVp !== viewport) toggleMaximize(viewport!);
    viewerEvents.emit('beforeClean');
  }
  app.clean = on;
  document.body.classList.toggle('clean', on);
  void api.viewer.clean(on);
  clearTimeout(hintTimer);
  const hint = cleanHint();
  hint.hidden = !on;
  if (on)
    hintTimer = window.setTimeout(() => {
      hint.hidden = true;
    }, CLEAN_HINT_MS);
  redrawOthers(null);
  refreshUi();
}

function cleanHint(): HTMLElement {
  const made = document.getElementById('clean-hint');
  if (made) return made;
  const hint = el('div', { id: 'clean-hint', textContent: T('Esc или двойной щелчок — вернуть программу') });
  document.body.append(hint);
  return hint;
}
