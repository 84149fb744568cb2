/** Patients' names can be hidden everywhere in the window, say before others look at the screen. */
import { app } from '../display/app.ts';
import { drawAll, refreshUi } from '../display/redraw.ts';
import { showStatus } from '../display/status.ts';
import { forgetHead } from '../display/window/header.ts';
import { T } from '../i18n/language.ts';
import { el } from '../kit/dom.ts';
import { provide, use } from '../kit/registry.ts';

const EYE =
  '<path d="M1.5 8s2.4-4.5 6.5-4.5S14.5 8 14.5 8 12.1 12.5 8 12.5 1.5 8 1.5 8Z"/><circle cx="8" cy="8" r="2"/>';
const STRUCK = '<path d="M2.5 13.5 13.5 2.5"/>';

/**
 * Builds a new button from the present state: the line across the eye and the title depend on
 * app.hideName. It has no click handler, since the listeners in startHidingNames find it by its
 * class.
 */
function eyeBtn(): HTMLButtonElement {
  const title = app.hideName ? 'Показать ФИО' : 'Скрыть ФИО звёздочками во всём исследовании';
  const line = 'fill="none" stroke="currentColor" stroke-width="1.3" stroke-linecap="round"';
  const picture = `<svg viewBox="0 0 16 16" width="14" height="14" ${line}>${EYE}${app.hideName ? STRUCK : ''}</svg>`;
  return el('button', { type: 'button', className: 'name-eye', title: T(title), innerHTML: picture });
}

/**
 * The flag changes first, because all that is drawn afterwards depends on it. The headers are
 * forgotten before drawAll, then the series list, the report and the notes are rendered again.
 */
function toggleName(): void {
  app.hideName = !app.hideName;
  for (const viewport of app.viewports) forgetHead(viewport);
  drawAll();
  use('renderSeriesList')?.();
  use('reportOpen')?.();
  refreshUi();
  use('Notes')?.render();
  showStatus(T(app.hideName ? 'ФИО скрыто звёздочками' : 'ФИО показано'));
}

/**
 * The pointer may hit the svg inside the button, hence closest. An event target such as the
 * document has no such method, hence the optional call.
 */
const isEye = ({ target }: Event) => (target as Element).closest?.('.name-eye');

export function startHidingNames(): void {
  provide('eyeBtn', eyeBtn);
  // Ahead of the image window, which would start to measure. The button itself is gone before a click ends.
  addEventListener(
    'mousedown',
    (event) => {
      if (event.button !== 0 || !isEye(event)) return;
      event.preventDefault();
      event.stopPropagation();
      toggleName();
    },
    true,
  );
  addEventListener('keydown', (event) => {
    // A key press causes no mousedown, so Enter and Space on the focused button need their own way
    // to toggleName.
    if ((event.key === 'Enter' || event.key === ' ') && isEye(event)) toggleName();
  });
}
