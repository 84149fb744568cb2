/** The list of vessels, with the model search and the tools for lines. */

import { T } from '../../../i18n/language.ts';
import { el } from '../../../kit/dom.ts';
import { runReported } from '../../../viewer/launcher/programs.ts';
import { EVAR, REGIONS } from '../core/names.ts';
import { groupOf } from '../model/tubes.ts';
import { toggleBridge } from '../state/planeClicks.ts';
import { findAll } from '../state/search.ts';
import { current, hasLine, type ListGroup, onCt, state, type VesselEntry, vesselEvents } from '../state/state.ts';
import { armStentPoint, armTool } from '../state/tools.ts';
import { addVessel, chooseVessel, removeVessel, renameVessel, toggleChecked } from '../state/vesselList.ts';
import { show3d } from '../state/views.ts';
import { box, button, heading, note, row } from './controls.ts';

const GROUPS: Record<ListGroup, string> = { artery: 'Артерии', vein: 'Вены', mine: 'Мои линии' };
const SUGGESTIONS = 'vp-names';
/**
 * Has no entry for `bridge`, so `vesselBlock` must rule that kind out before it looks a hint up.
 */
const HINTS = {
  branch: 'Щёлкните по концу ветви в одном из нижних окон: линия пойдёт от ближайшей точки выбранного сосуда',
  new: 'Щёлкните по сосуду в одном из нижних окон: аксиальном, сагиттальном или корональном. Линия пройдёт по нему сама',
};

function searchControls(): HTMLElement[] {
  // Only null means that no search runs; an empty progress text still counts as searching.
  const searching = state.progress !== null;
  const title = 'Модель найдёт аорту, её ветви и крупные вены и проведёт линии. Это занимает несколько минут';
  // Start and stop share one button and one handler, `findAll`; just the caption tells them apart
  // here. Images other than CT get no button.
  const controls = onCt() ? [button('find', searching ? 'Остановить поиск' : 'Найти сосуды', findAll, { title })] : [];
  if (searching) return [...controls, note(state.progress!, 'vp-progress')];
  // The hint on how to begin goes away as soon as one vessel has a line.
  if (state.vessels.some(hasLine)) return controls;
  return [
    ...controls,
    note(onCt() ? 'Несколько минут. Или щёлкните по сосуду внизу' : 'Щёлкните по сосуду в нижнем окне'),
  ];
}

function nameField(vessel: VesselEntry): HTMLElement {
  const { name } = vessel;
  const field = el('input', { className: 'field no-i18n', value: name, title: name, spellcheck: false });
  // An input's `list` property is read-only, so the attribute is set by hand. It names the
  // `datalist` that `vesselBlock` puts beside the rows.
  field.setAttribute('list', SUGGESTIONS);
  // Without this a click into the field would reach the row, whose own listener chooses the
  // vessel.
  field.addEventListener('click', (event) => event.stopPropagation());
  // Enter leaves the field, so an edited name is handed on through `change` just as when the
  // doctor clicks elsewhere.
  field.addEventListener('keydown', ({ key }) => key === 'Enter' && field.blur());
  field.addEventListener('change', () => {
    renameVessel(vessel, field.value);
    // Reads the name back from the vessel, so the field shows what was kept even where that
    // differs from what was typed.
    Object.assign(field, { value: vessel.name, title: vessel.name });
    vesselEvents.emit('renamed');
  });
  return field;
}

function vesselRow(vessel: VesselEntry): HTMLElement {
  // Taken when the row is built and used later by choosing and removing, so rows must be built
  // anew once the list changes its order or length.
  const index = state.vessels.indexOf(vessel);
  const choose = () => chooseVessel(index);
  const className = 'plain vp-sign';
  const made = box(
    'vp-vessel',
    button('show', '', choose, { title: 'Показать сосуд', className: `${className} vp-show` }),
    nameField(vessel),
    hasLine(vessel) &&
      button('check', '✓', () => toggleChecked(vessel), {
        title: vessel.checked ? 'Проверено, снять отметку' : 'Отметить линию как проверенную',
        pressed: !!vessel.checked,
        className,
      }),
    state.vessels.length > 1 && button('remove', '✕', () => removeVessel(index), { title: 'Убрать сосуд', className }),
  );
  // Compares objects and not names, since two vessels may be called the same.
  made.ariaCurrent = String(vessel === current());
  made.addEventListener('click', () => void runReported(choose));
  return made;
}

function groupRows(group: ListGroup): HTMLElement[] {
  // A vessel that isn't `auto` goes to "mine" even if it has a group. An `auto` one keeps its
  // stored group, and only without one is the group worked out from its name.
  const members = state.vessels.filter((one) => (one.auto ? (one.group ?? groupOf(one.name)) : 'mine') === group);
  if (!members.length) return [];
  const folded = state.closed.has(group);
  const toggle = () => {
    // Uses the state from when the header was built: a folded group is taken out of `closed`, an
    // open one is put in. The event then tells the listeners.
    state.closed[folded ? 'delete' : 'add'](group);
    vesselEvents.emit('vessels');
  };
  // Counts over the whole group, so a folded header still tells, say, 2 of 5.
  const count = el('small', {}, `проверено ${members.filter(({ checked }) => checked).length} из ${members.length}`);
  const header = button(`group-${group}`, [GROUPS[group], count], toggle, { className: 'plain vp-group' });
  header.ariaExpanded = String(!folded);
  return folded ? [header] : [header, ...members.map(vesselRow)];
}

function lineTools(): HTMLElement {
  // With no click awaited the kind is undefined, which equals none of the names, and no button
  // looks pressed.
  const waits = (kind: string) => ({ pressed: state.nextClick?.kind === kind });
  return row(
    button('add', '+ Сосуд', () => addVessel('new'), waits('new')),
    button('branch', 'Ветвь от линии', () => addVessel('branch'), waits('branch')),
    button('bridge', 'Через окклюзию', toggleBridge, waits('bridge')),
    button('keep', 'Обрезать линию', () => armTool('keep'), {
      title: 'Два щелчка по выпрямленному сосуду: линия останется только между ними',
    }),
    button('vr', 'Открыть VR', show3d, {
      title: 'Объём с осевой линией; там же можно оставить только сосуд и убрать кости',
    }),
  );
}

export function vesselBlock(): (HTMLElement | false)[] {
  const { vessels, missing, nextClick } = state;
  // The suggestions are translated here because they stand in the options' `value`, which is what
  // lands in the field.
  const names = REGIONS[state.region].vessels.map((name) => el('option', { value: T(name) }));
  const searched = vessels.some(({ auto }) => auto);
  // One `auto` vessel is enough to switch from a flat list to groups, which follow the order of
  // the keys in `GROUPS`.
  const rows = searched ? (Object.keys(GROUPS) as ListGroup[]).flatMap(groupRows) : vessels.map(vesselRow);
  const missed = missing.map((name) => T(name).toLowerCase()).join(', ');
  // Parts that don't apply stay in the list as `false`, so the caller has to skip them.
  return [
    el('datalist', { id: SUGGESTIONS }, ...names),
    ...searchControls(),
    box('vp-list', ...rows),
    searched &&
      !!missed &&
      note(`Линии не построены: ${missed}. Возможно, сосуд вне снимка. Это не означает его отсутствия`),
    lineTools(),
    !!nextClick &&
      nextClick.kind !== 'bridge' &&
      Object.assign(note(HINTS[nextClick.kind], 'vp-hint'), { role: 'status' }),
  ];
}

export function stentBlock(): HTMLElement[] {
  if (state.region !== 'aorta') return [];
  // A button looks pressed once its point has any value but undefined, so even 0 or null would
  // count as placed.
  const points = (Object.keys(EVAR) as (keyof typeof EVAR)[]).map((id) =>
    button(`evar-${id}`, EVAR[id], () => armStentPoint(id), { pressed: current().evar[id] !== undefined }),
  );
  return [heading('Точки для стента', 'кнопка, затем щелчок по выпрямленному сосуду'), row(...points)];
}
