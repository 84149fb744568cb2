/** The eye beside a patient's name hides the names in the whole window, say while a picture is shown to others. */

import { T } from '../../i18n/language.ts';
import { el } from '../../kit/dom.ts';
import { lineDrawing } from '../../kit/menu/pictures.ts';
import { provide } from '../../kit/registry.ts';
import { showStatus } from '../../kit/status/status.ts';
import { app } from '../display/app.ts';
import { drawAll, refreshUi } from '../display/redraw.ts';
import { notes } from '../notes/notes.ts';
import { renderSeriesList } from '../studies/column/column.ts';
import { reportOpen } from './reportOpen.ts';

declare module '../../kit/registry.ts' {
  interface PageModules {
    eyeBtn: typeof eyeBtn;
  }
}

const EYE = '<path d="M2 12s3.5-6.5 10-6.5S22 12 22 12s-3.5 6.5-10 6.5S2 12 2 12Z"/><circle cx="12" cy="12" r="3"/>';
const STRUCK = '<path d="m4 4 16 16"/>';

function eyeBtn(): HTMLButtonElement {
  const title = T(app.hideName ? 'Показать ФИО' : 'Скрыть ФИО звёздочками во всём исследовании');
  const drawing = lineDrawing(EYE + (app.hideName ? STRUCK : ''));
  return el('button', { type: 'button', className: 'name-eye', title, ariaLabel: title, innerHTML: drawing });
}

function toggleName(): void {
  app.hideName = !app.hideName;
  drawAll();
  renderSeriesList();
  reportOpen();
  refreshUi();
  notes?.render();
  showStatus(T(app.hideName ? 'ФИО скрыто звёздочками' : 'ФИО показано'));
}

export function startHidingNames(): void {
  provide('eyeBtn', eyeBtn);
  const onEye = ({ target }: Event) => target instanceof Element && target.closest('.name-eye') !== null;
  let pressed = false;
  // Ahead of the image and of the folding headers, which answer a press anywhere on them. The names are written anew
  // at once, so that the click may land on whatever lies there by then.
  addEventListener(
    'mousedown',
    (event) => {
      pressed = event.button === 0 && onEye(event);
      if (!pressed) return;
      event.preventDefault();
      event.stopImmediatePropagation();
      toggleName();
    },
    true,
  );
  addEventListener(
    'click',
    (event) => {
      const byKeyboard = event.detail === 0 && onEye(event);
      if (!pressed && !byKeyboard) return;
      event.preventDefault();
      event.stopImmediatePropagation();
      pressed = false;
      if (byKeyboard) toggleName();
    },
    true,
  );
}
