/** The dialog that keeps the viewports as they are as a layout of the doctor. */

import type { StudyRecord } from '../../../base/records/series.ts';
import { areaGroup, HANG_AREAS, hangArea } from '../../../dicom/recognising/bodyAreas.ts';
import { type SeriesRole, seriesRole } from '../../../dicom/recognising/seriesRole.ts';
import { quoted, T, unambiguous } from '../../../i18n/language.ts';
import { openModal } from '../../../kit/dialogs/modal.ts';
import { el } from '../../../kit/dom.ts';
import { showStatus } from '../../../kit/status/status.ts';
import { app } from '../../display/app.ts';
import { viewerEvents } from '../../display/events.ts';
import { shownDescription } from '../../display/names.ts';
import { studyOf } from '../../display/openStudies.ts';
import { type DocLayout, docLayouts, hangKey, hangMod, saveDocLayouts } from './docLayouts.ts';
import { areaFull, roleName } from './layoutTexts.ts';

/**
 * Shares the select's values with the area ids and with '', which means any study, so no area may
 * have this id. The submit handler compares with it to tell which of the two fields, area or
 * description, the layout is saved with.
 */
const BY_DESCRIPTION = 'desc:';

/** One viewport in the layout. */
interface Cell {
  role: SeriesRole | null;
  /** The series that stands there now. */
  desc: string;
}

/**
 * One cell for each viewport, in their order, since a role's place in the saved list is its
 * viewport's place. A viewport with a guest series from another study counts as empty: its role is
 * null.
 */
function cellsOf(study: StudyRecord): Cell[] {
  return app.viewports.map(({ series }) => {
    const own = series && study.series.includes(series) ? series : null;
    return { role: own && seriesRole(own), desc: own ? shownDescription(own) : '' };
  });
}

function proposedName(study: StudyRecord, area: string): string {
  // Proposing the name of the layout in force means that saving again without a change replaces
  // that layout in keep instead of adding a second one.
  if (app.hang?.name) return app.hang.name;
  if (!area) return study.desc || T('Моя раскладка');
  // An area that is its own group is a whole section and takes its name straight from HANG_AREAS,
  // so hangArea must return an id that is listed there.
  const name = areaGroup(area) === area ? HANG_AREAS.find(({ id }) => id === area)!.name : areaFull(area);
  return T(`${name} — стандарт`);
}

const option = (value: string, text: string, selected = false) =>
  el('option', { value, textContent: text, defaultSelected: selected });

/** Each section with its areas. */
function areaOptions(chosen: string): HTMLElement[] {
  // Just two levels are listed: an area shows up only if its section is the id of an entry that
  // has no section itself.
  return HANG_AREAS.filter(({ section }) => !section).map(({ id, name }) =>
    el(
      'optgroup',
      { label: T(name) },
      option(id, `${name} — любое исследование`, id === chosen),
      ...HANG_AREAS.filter(({ section }) => section === id).map((area) =>
        option(area.id, area.name, area.id === chosen),
      ),
    ),
  );
}

function studyOptions(study: StudyRecord, area: string): HTMLElement[] {
  // Preselected only when no area was recognised; otherwise areaOptions marks the recognised one.
  const byDescription = study.desc && option(BY_DESCRIPTION, `только описание «${quoted(study.desc)}»`, !area);
  const others = el('optgroup', { label: T('Другое') }, byDescription, option('', 'любое исследование'));
  return [...areaOptions(area), others];
}

/**
 * The place counts from 0, so the first viewport reads as 1. The description comes from the study
 * and is kept from translation, which is why the word before it goes through T here.
 */
function cellLine({ role, desc }: Cell, place: number): HTMLElement {
  return el(
    'li',
    {},
    el('span', { className: 'quiet', textContent: unambiguous(`Окно ${place + 1}`, `Окно снимка ${place + 1}`) }),
    el('b', { textContent: role ? roleName(role) : 'пусто' }),
    role && el('span', { className: 'quiet no-i18n', textContent: `${T('сейчас')} «${desc}»` }),
  );
}

/** Takes the place of a layout with the same name, else comes last. */
function keep(layout: DocLayout, study: StudyRecord): void {
  const layouts = docLayouts();
  // Names are compared exactly, so a difference in case makes another layout. The place is found
  // before the push, so that the status below can still tell a new layout from a replaced one.
  const place = layouts.findIndex(({ name }) => name === layout.name);
  if (place < 0) layouts.push(layout);
  else layouts[place] = layout;
  saveDocLayouts(layouts);
  // The saved layout becomes the one in force. An earlier prev is carried over: with prev '1x1',
  // saving a '2x2' leaves '1x1'; with none, prev becomes the '2x2' itself. This comes before the
  // event, so that listeners find the new state.
  app.hang = { study, name: layout.name, prev: app.hang?.prev ?? layout.layout };
  viewerEvents.emit('hangChanged');
  const name = quoted(layout.name);
  showStatus(place < 0 ? `Раскладка «${name}» запомнена` : `Раскладка «${name}» обновлена`);
}

const NOTE =
  'Серии подбираются по смыслу (T2, FLAIR, DWI, ADC, плоскость, контраст), а не по номеру, поэтому раскладка подходит и к исследованиям с другого аппарата.';

/**
 * Study, area, roles and grid are read once, when the dialog opens. Submitting saves these, so the
 * layout matches the list that the doctor saw even if the viewports have changed since.
 */
export function saveDocLayout(): void {
  const study = studyOf(app.active?.series);
  if (!study) return;
  const area = hangArea(study);
  const mod = hangMod(study);
  const cells = cellsOf(study);
  const grid = app.layout!;

  const name = el('input', { type: 'text', className: 'field', value: proposedName(study, area) });
  const studies = el('select', { className: 'field' }, ...studyOptions(study, area));
  const auto = el('input', { type: 'checkbox', checked: true });
  const cancel = el('button', { type: 'button', className: 'button', textContent: 'Отмена' });
  const form = el(
    'form',
    { className: 'layout-form' },
    el('label', {}, el('span', { textContent: 'Название' }), name),
    el('label', {}, el('span', { textContent: ['Для каких исследований', mod].filter(Boolean).join(' · ') }), studies),
    el('label', { className: 'check' }, auto, 'Открывать такие исследования по этой раскладке автоматически'),
    el('h3', { textContent: `Что в каком окне · ${grid.replace('x', ' × ')}` }),
    el('ol', { className: 'layout-cells' }, ...cells.map(cellLine)),
    el('p', { className: 'quiet', textContent: NOTE }),
    el(
      'div',
      { className: 'answers' },
      cancel,
      el('button', { type: 'submit', className: 'button primary', textContent: 'Запомнить' }),
    ),
  );
  const modal = openModal({ title: 'Запомнить как мою раскладку', className: 'layout-dialog', content: [form] });
  // Keys typed in the name field must not bubble on to handlers of the document, where letters
  // could act on the viewer.
  for (const type of ['keydown', 'keyup']) modal.element.addEventListener(type, (event) => event.stopPropagation());
  cancel.addEventListener('click', modal.close);
  form.addEventListener('submit', (event) => {
    // Without this the browser would submit the form itself and load the page anew.
    event.preventDefault();
    const title = name.value.trim();
    // A name of spaces alone counts as empty; the dialog stays open for another try.
    if (!title) {
      name.focus();
      return;
    }
    // The choice fills at most one field: 'desc:' gives an empty area and the study's hangKey, an
    // area id gives that area and an empty desc, and '' leaves both empty.
    const described = studies.value === BY_DESCRIPTION;
    const layout: DocLayout = {
      name: title,
      layout: grid,
      mod,
      area: described ? '' : studies.value,
      desc: described ? hangKey(study) : '',
      auto: auto.checked,
      cells: cells.map(({ role }) => role),
    };
    modal.close();
    keep(layout, study);
  });
  // Focus works only once the form is in the document, so this follows openModal. With the text
  // selected, typing replaces the proposed name.
  name.focus();
  name.select();
}
