/** The strip beside the status line: which layout a study was opened in, and the way back. */
import { quoted } from '../../../i18n/language.ts';
import './layouts.css';
import { keyOfStudy } from '../../../dicom/recognising/samePatient.ts';
import { button, byId, el } from '../../../kit/dom.ts';
import { app } from '../../display/app.ts';
import { studiesInView } from '../../display/openStudies.ts';
import { applyDocLayout } from './applyDocLayout.ts';
import { docLayouts, layoutFits, READY_LAYOUTS } from './docLayouts.ts';
import { hangMenu } from './ownLayoutsMenu.ts';
import { plainStudy } from './plainStudy.ts';

/**
 * Makes the strip on the first call and finds it by its id afterwards; a new one isn't connected
 * yet and is put after the status line once.
 */
function bar(): HTMLElement {
  const made = document.getElementById('hang-bar') ?? el('div', { id: 'hang-bar' });
  if (!made.isConnected) byId('status').after(made);
  return made;
}

/**
 * Lays the study out plainly on the grid from before the layout. The new record carries the name
 * as `undone` instead of `name`, which makes hangBar draw the button for the way back.
 */
function undo(): void {
  const { hang } = app;
  if (!hang?.name) return;
  const { study, name, prev } = hang;
  plainStudy(study, prev);
  app.hang = { study, undone: name, prev };
  hangBar();
}

/**
 * Looks for the undone name among the doctor's layouts, then among the ready ones. If it was
 * deleted meanwhile, the first saved layout that fits is used. `prev` is passed on, so a second
 * undo still returns to the grid from before.
 */
function bringBack(): void {
  const { hang } = app;
  if (!hang?.undone) return;
  const { study, undone, prev } = hang;
  const named = ({ name }: { name: string }) => name === undone;
  const saved = docLayouts();
  const own = saved.find(named);
  const ready = own ? undefined : READY_LAYOUTS.find(named);
  const layout = own ?? ready ?? saved.find((one) => layoutFits(one, study));
  if (layout) applyDocLayout(study, layout, prev, !!ready);
}

/**
 * `open` names `other` before it is declared, which works because it runs on a click, when the
 * button exists.
 */
function otherButton(): HTMLButtonElement {
  const open = () => app.hang && hangMenu(other, app.hang.study);
  const title = 'Показать исследование в другой раскладке';
  const other = button('Другая ▾', open, { className: 'link drop-btn', title });
  return other;
}

/** The study may have been closed, or got a new record with new images. */
function followStudy(): void {
  const { hang } = app;
  if (!hang) return;
  const key = keyOfStudy(hang.study);
  const study = app.studies.find((open) => keyOfStudy(open) === key);
  app.hang = study ? { ...hang, study } : null;
}

/** The strip of a patient who has left the screen comes back with him. */
export function showHangBar(): void {
  bar().hidden = !app.hang || !studiesInView().includes(app.hang.study);
}

/**
 * The record is renewed first: showHangBar compares study records by identity, and one from before
 * new images came would hide the strip.
 */
export function hangBar(): void {
  followStudy();
  showHangBar();
  const { hang } = app;
  if (!hang) return;
  bar().replaceChildren(
    ...(hang.name
      ? [
          el('span', {}, `Раскладка «${quoted(hang.name)}»`),
          button('Отменить', undo, { className: 'link', title: 'Открыть как обычно' }),
        ]
      : [button('Вернуть раскладку', bringBack, { className: 'link' })]),
    ...(docLayouts().length ? [otherButton()] : []),
  );
}
