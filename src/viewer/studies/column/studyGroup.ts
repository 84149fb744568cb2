/** A study in the column, and the patient around several studies. */

import type { PatientRecord, StudyRecord } from '../../../base/records/series.ts';
import { button, el } from '../../../kit/dom.ts';
import { icon } from '../../../kit/look/icons.ts';
import { use } from '../../../kit/registry.ts';
import { app } from '../../display/app.ts';
import { viewerEvents } from '../../display/events.ts';
import { apartInDay, studyHeading } from '../../display/names.ts';
import { studyOf } from '../../display/openStudies.ts';
import { refreshUi } from '../../display/redraw.ts';
import { closeStudy } from '../closeStudy.ts';
import { seriesPicked } from '../compare/comparison.ts';
import { seriesGroups } from '../seriesFolders.ts';
import { returnToStudy } from '../session/session.ts';
import { folderEntry } from './folderEntry.ts';
import { patientFold, studyFold, toggleFold } from './folding.ts';
import { seriesEntry } from './seriesEntry.ts';

/**
 * The arrow is itself a button, yet a click on it has to fold the group: foldsOnClick recognises
 * it by the class sc-arrow and lets it through.
 */
const arrow = () => el('button', { type: 'button', className: 'sc-arrow', textContent: '▾' });

function nameOf(study: StudyRecord): HTMLElement {
  const { name } = studyHeading(study);
  return el('b', { className: 'sc-patient-name no-i18n', textContent: name, title: name });
}

/**
 * Yields a falsy value when the study has no patient name or nothing is registered as eyeBtn. The
 * header then goes without this button, as the callers pass the result on unchecked.
 */
const eye = ({ patientName }: StudyRecord) => patientName && use('eyeBtn')?.();

/** A click on a header folds, one on its buttons doesn't. */
function foldsOnClick(head: HTMLElement, key: string): void {
  // One listener on the header serves every button in it. Because closest climbs from the target,
  // a click on an icon inside a button counts as a click on that button and doesn't fold.
  head.addEventListener('click', ({ target }) => {
    if (!(target as Element).closest('button:not(.sc-arrow)')) toggleFold(key);
  });
}

/**
 * Shared by patients and studies. The key that a click hands to toggleFold is also written to
 * data-fold, so both must stay the same string for the element to be found by its fold.
 */
function group(className: string, key: string, head: HTMLElement, content: readonly HTMLElement[]): HTMLElement {
  foldsOnClick(head, key);
  const element = el('section', { className }, head, el('div', { className: 'sc-content' }, ...content));
  element.dataset.fold = key;
  return element;
}

export function patientGroup(patient: PatientRecord, studies: readonly HTMLElement[]): HTMLElement {
  // The header takes name and eye button from the first study alone, so a patient record must hold
  // at least one study here.
  const first = patient.studies[0]!;
  const head = el('div', { className: 'sc-head' }, arrow(), nameOf(first), eye(first));
  return group('sc-patient', patientFold(patient), head, studies);
}

/** The notes panel shows the study of the active viewport. */
function openNotes(study: StudyRecord): void {
  const { active } = app;
  const [first] = study.series;
  // The viewport changes only if it shows another study and the wanted one has a series. Otherwise
  // the panel just opens beside what is there.
  if (active && first && studyOf(active.series) !== study) {
    // Outside a comparison the event has to go out before returnToStudy or setSeries replaces what
    // the viewport shows.
    if (!app.compare) viewerEvents.emit('beforeTurningAway');
    // During a comparison returnToStudy isn't even tried: the first series goes into the active
    // viewport, and seriesPicked then brings the compared pair up to date. Without a comparison
    // this is the fallback when returnToStudy reports false, and seriesPicked returns at once.
    if (app.compare || !returnToStudy([study])) {
      active.setSeries(first);
      seriesPicked(active);
    }
    refreshUi();
  }
  use('Notes')?.toggle(true);
}

function pacsButton({ uid }: StudyRecord): HTMLButtonElement {
  const title = 'Получить новые снимки этого исследования из PACS';
  const button = el('button', { type: 'button', className: 'sc-pacs', title, hidden: true }, icon('pacs'));
  button.append('Обновить из PACS');
  button.dataset.study = uid;
  // The second press of a double click would stop what the first has begun.
  button.addEventListener('click', ({ detail }) => detail < 2 && void use('refreshStudyPacs')?.(uid));
  // The button is created hidden, so it stays unseen if no such function is registered. It is
  // handed over last, when its label and data-study are already set.
  use('configureStudyPacsButton')?.(button);
  return button;
}

export function studyGroup(study: StudyRecord): HTMLElement {
  const { date } = studyHeading(study);
  const apart = apartInDay(study);
  const head = el(
    'div',
    { className: 'sc-head', title: 'Щелчок — свернуть или развернуть серии' },
    arrow(),
    nameOf(study),
    el('span', { className: 'sc-date', textContent: date || 'без даты' }),
    eye(study),
    use('Notes') &&
      button('✎', () => openNotes(study), { className: 'sc-notes', title: 'Заметки и ключевые изображения (N)' }),
    button('✕', () => void closeStudy(study), { className: 'sc-close', title: 'Закрыть это исследование' }),
    apart && el('span', { className: 'sc-apart no-i18n', textContent: apart, title: apart }),
    pacsButton(study),
  );
  // A folder with an id becomes an entry of its own; one without an id stands for a single series,
  // and its main series is listed directly.
  const content = seriesGroups(study).map((folder) => (folder.id ? folderEntry(folder) : seriesEntry(folder.main)));
  const element = group('sc-study', studyFold(study), head, content);
  // Colours tell studies apart, so a lone study gets none. This is decided when the element is
  // built: after a second study opens, the column has to be rendered again.
  if (app.studies.length > 1) element.style.setProperty('--study', study.colour ?? '');
  element.classList.toggle('coloured', app.studies.length > 1);
  return element;
}
