/** The right column: numbers, maps, the wire model and the patient, and handing the results over. */

import { el } from '../../../../kit/dom.ts';
import type { ProgramResult } from '../../../../report/addToReport.ts';
import { type BodyField, VurareBody } from '../../shared/body.ts';
import { button, noteLine, select, setPressed } from '../../shared/controls.ts';
import { HEART_NUMBERS } from '../../shared/heartFindings.ts';
import { resultButtons } from '../../shared/resultButtons.ts';
import { lgeFinds, lgeLines } from '../enhancement/lgeLines.ts';
import { createLgePanel } from '../enhancement/lgePanel.ts';
import { edited } from '../state/edits.ts';
import { functionFinds } from '../state/functionResults.ts';
import { functionLines } from '../state/reportLines.ts';
import { refresh, type Session } from '../state/session.ts';
import { createFunctionPanel } from './functionPanel.ts';
import { createPolarSection } from './polarSection.ts';
import { createWireModel } from './wireModel.ts';

/**
 * The order of the keys is the order of the tabs. A key is also the name of its button and the
 * value of data-tab on the column.
 */
const TABS = { lv: 'ЛЖ', rv: 'ПЖ', maps: 'Карты', model: 'Модель', patient: 'Пациент' };
type Tab = keyof typeof TABS;

/** Late enhancement, or else the function: one result each in the report of a heart. */
function resultOf({ a, res, lgeRes }: Session): ProgramResult {
  // The result of each kind is asserted to exist. That holds because actions enables the buttons
  // only once there is one, and the result is put together when a button asks for it, not in
  // advance.
  if (a.lge) {
    return {
      source: 'heart-lge',
      section: /* no-i18n */ 'Миокард',
      about: /* no-i18n */ 'Миокард левого желудочка',
      lines: lgeLines(a, lgeRes!),
      finds: lgeFinds(a, lgeRes!),
    };
  }
  return { source: 'heart-function', ...HEART_NUMBERS, lines: functionLines(a, res!), finds: functionFinds(res!) };
}

/**
 * Connects the hand-over buttons to the session. They receive a function and not a result, so what
 * is handed over reflects the edits made up to that moment.
 */
function actions(s: Session): HTMLElement {
  const { element, enable } = resultButtons(
    s.a.candidate.study,
    () => resultOf(s),
    (text, warn) => s.note(text, warn),
  );
  function update(): void {
    // Late enhancement needs at least one entry in per, the function only a result. A running
    // calculation makes either one not ready.
    const ready = !s.running && !!(s.a.lge ? s.lgeRes?.per.length : s.res);
    // The second argument is true only when there is no result and nothing is running; during a
    // calculation both arguments are false.
    enable(ready, !ready && !s.running);
  }
  s.events.on('results', update);
  s.events.on('controls', update);
  return element;
}

function patientFields(s: Session): HTMLElement {
  const { a } = s;
  const { study } = a.candidate;
  const field = (name: string, value: number | string, inputMode: string) =>
    el('input', { className: 'field', name, value: VurareBody.text(value), inputMode, autocomplete: 'off' });

  // Height and weight go through VurareBody, keyed by the study, and so are shared with other
  // windows; heart rate and sex stay in the analysis.
  const body = (['height', 'weight'] as const).map((name) => {
    const input = field(name, a.patient[name], 'decimal');
    input.oninput = () => {
      a.patient[name] = VurareBody.set(study, name, input.value);
      edited(s);
    };
    // The field is rewritten from the kept value only when the doctor leaves it or confirms. Doing
    // this on every input would change the text under the cursor while a number is half typed.
    input.onchange = input.onblur = () => {
      input.value = VurareBody.text(a.patient[name]);
    };
    return input;
  });
  // Browsers send storage events to the other windows of the same origin, not to the one that
  // wrote, so this cannot answer its own input.
  function followOtherWindows(event: StorageEvent): void {
    if (!VurareBody.onChange(study, event)) return;
    Object.assign(a.patient, VurareBody.read(study));
    // The field being typed in is left alone; it takes the kept value when it loses focus.
    for (const input of body)
      if (input !== document.activeElement) input.value = VurareBody.text(a.patient[input.name as BodyField]);
    refresh(s);
  }
  // The signal of the session removes this listener from the window, which would otherwise outlive
  // the column and keep the session in memory.
  addEventListener('storage', followOtherWindows, { signal: s.signal });

  // A decimal comma becomes a point, so "72,5" is kept as "72.5". The value stays text.
  const change = (name: 'hr' | 'sex') => (text: string) => {
    a.patient[name] = text.replace(',', '.');
    edited(s);
  };
  const rate = field('hr', a.patient.hr, 'numeric');
  rate.oninput = () => change('hr')(rate.value);
  // biome-ignore format: one list
  const sex = select([['', 'не указан'], ['M', 'мужской'], ['F', 'женский']], a.patient.sex, change('sex'));
  return el(
    'div',
    { className: 'cd-fields' },
    el('label', {}, 'Рост, см', body[0]),
    el('label', {}, 'Вес, кг', body[1]),
    el('label', {}, 'ЧСС, уд/мин', rate),
    el('label', {}, 'Пол (для референса)', sex),
  );
}

export function rightColumn(s: Session): HTMLElement {
  const note = noteLine();
  // Subscribed before the other parts are built, so that a note they raise has a place to appear.
  s.events.on('note', note.note);
  const maps = createPolarSection(s);
  const model = createWireModel(s);
  const numbers = s.a.lge ? createLgePanel(s) : createFunctionPanel(s);
  const handOver = actions(s);
  const patient = patientFields(s);
  // Pairs each section with the tabs that show it. The polar maps belong to three tabs but are one
  // element, so their chosen controls survive a change of tab. A new section needs an entry here,
  // or it will be visible on every tab.
  const sections: [HTMLElement, Tab[]][] = [
    [maps.element, ['lv', 'rv', 'maps']],
    [numbers, ['lv', 'rv']],
    [handOver, ['lv', 'rv']],
    [model.element, ['model']],
    [patient, ['patient']],
  ];
  const names = Object.keys(TABS) as Tab[];
  const tabs = names.map((tab) => button({ name: tab, onclick: () => show(tab) }, TABS[tab]));
  const column = el(
    'aside',
    { className: 'cd-right' },
    el('div', { className: 'cd-tabs' }, ...tabs),
    el('div', { className: 'cd-pages' }, maps.element, numbers, model.element, patient),
    handOver,
    note.element,
  );
  // Visibility is set before drawing, because the polar section skips its drawing while hidden. In
  // the other order a newly opened tab would show the maps of an earlier state.
  function show(tab: Tab): void {
    column.dataset.tab = tab;
    for (const one of tabs) setPressed(one, one.name === tab);
    for (const [section, shownIn] of sections) section.hidden = !shownIn.includes(tab);
    maps.draw();
    model.draw();
  }
  // The first call comes after the column, tabs and sections exist, since show uses all three.
  show('lv');
  return column;
}
