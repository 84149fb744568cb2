/** Where to search and for what. The choices are remembered. */
import * as v from 'valibot';
import type { PacsNode } from '../../base/records/network.ts';
import { daysAgo, WHEN } from '../../database/filters/filters.ts';
import { unambiguous } from '../../i18n/language.ts';
import { dayField, dayIn } from '../../kit/dayField.ts';
import { el } from '../../kit/dom.ts';
import { loadPref, savePref } from '../../kit/preferences/preferences.ts';
import { pacsNodes } from '../shared/pacsNodes.ts';
import { choice, input, markChosen } from '../shared/parts.ts';
import type { SearchPlan } from './searchPasses.ts';

/**
 * Stands in the select beside real IDs; `plan` resolves it into the IDs of all nodes, so it does
 * not reach a search.
 */
export const EVERY_NODE = '*';
const DATES = [...WHEN, ['custom', 'Период']] as const;
const MODALITIES = ['MR', 'CT', 'CR', 'DX', 'US', 'MG'];

/**
 * Reads a remembered choice. Text that is no JSON, or JSON that does not fit `form`, throws inside
 * and gives the fallback, so a value kept from another set of choices cannot break the form.
 */
function stored<T>(key: string, form: v.GenericSchema<unknown, T>, fallback: T): T {
  try {
    return v.parse(form, JSON.parse(loadPref(key, '')));
  } catch {
    return fallback;
  }
}
const store = (key: string, value: unknown) => savePref(key, JSON.stringify(value));

/**
 * The rows of choices take a 'div', since a label belongs to a single control and would pass a
 * click on the caption to it.
 */
const captioned = (name: string, control: HTMLElement, tag: 'label' | 'div' = 'label') =>
  el(tag, { className: 'pq-field' }, el('span', {}, name), control);

/**
 * The chosen period and types live in the two variables below, and the rows are only painted from
 * them. Node, name, ID and the custom dates live in their fields and are read when a plan is asked
 * for.
 */
export function createSearchForm(handlers: { search(): void; nodeChanged(): void }) {
  let when = stored('osr_pq_when', v.picklist(DATES.map(([value]) => value)), '7');
  // One unknown type in the stored list discards the whole list in favour of MR. An empty list is
  // valid and means any type.
  let modalities = stored('osr_pq_mods', v.array(v.picklist(MODALITIES)), ['MR']);

  const node = el('select', { id: 'pq-node', className: 'field', onchange: () => chooseNode(node.value) });
  const name = input({ id: 'pq-name', placeholder: 'Фамилия' });
  const patientId = input({ id: 'pq-id' });
  const [from, to] = [input({ id: 'pq-from' }), input({ id: 'pq-to' })];
  const fromName = unambiguous(/* no-i18n */ 'с', 'Период: с');
  const toName = unambiguous(/* no-i18n */ 'по', 'Период: по');
  const period = el(
    'div',
    { className: 'pq-period' },
    captioned(fromName, dayField(from)),
    captioned(toName, dayField(to)),
  );
  const dateRow = el('fieldset', { id: 'pq-when', className: 'fseg', title: 'Дата исследования' });
  const typeHint = 'Тип исследования: можно выбрать несколько, ни одного — любой';
  const typeRow = el('fieldset', { id: 'pq-mods', className: 'fchips', title: typeHint });

  // Must follow every change of `when` or `modalities`, as nothing else marks the choices or shows
  // the custom period.
  function showFilters(): void {
    markChosen(dateRow, when);
    markChosen(typeRow, ...modalities);
    period.hidden = when !== 'custom';
  }
  function chooseDate(value: typeof when): void {
    when = value;
    store('osr_pq_when', when);
    showFilters();
  }
  function toggleType(code: string): void {
    // Makes a new array instead of changing the old one. A plan already handed out holds the old
    // array, so a running search keeps its types.
    modalities = modalities.includes(code) ? modalities.filter((other) => other !== code) : [...modalities, code];
    store('osr_pq_mods', modalities);
    showFilters();
  }
  // Serves both the select and callers from outside. Setting `value` by code fires no change
  // event, so this does not call itself again.
  function chooseNode(id: string): void {
    node.value = id;
    store('osr_pq_node', id);
    handlers.nodeChanged();
  }

  // Null means any date. Both ends are included in the plan as days without dashes; yesterday is
  // the one choice whose two ends are equal and not today.
  function dates(): SearchPlan['dates'] {
    if (when === 'all') return null;
    if (when === 'custom') {
      // A day such as '2024-01-08' becomes '20240108', the form that the queries carry.
      const [dateFrom, dateTo] = [from, to].map(({ value }) => dayIn(value).replaceAll('-', ''));
      return { dateFrom: dateFrom!, dateTo: dateTo! };
    }
    if (when === 'y') return { dateFrom: daysAgo(1), dateTo: daysAgo(1) };
    // What is left is a number of days as text: '7' gives the span from seven days ago to today.
    return { dateFrom: daysAgo(Number(when)), dateTo: daysAgo(0) };
  }

  dateRow.append(...DATES.map(([value, text]) => choice(value, text, () => chooseDate(value))));
  typeRow.append(...MODALITIES.map((code) => choice(code, code, () => toggleType(code))));
  showFilters();
  const submit = el('button', { id: 'pq-find', className: 'button primary' }, 'Найти');
  const element = el(
    'form',
    { id: 'pq-form', noValidate: true },
    el('div', {}, captioned('PACS', node), captioned('Пациент', name), captioned('ID', patientId), submit),
    el('div', {}, captioned('Дата', dateRow, 'div'), captioned('Тип', typeRow, 'div'), period),
  );
  element.onsubmit = (event) => {
    // Without this the browser would submit the form itself and load the page anew.
    event.preventDefault();
    // A date that nobody can read would let all dates through.
    if (when !== 'custom' || [from, to].every((field) => field.reportValidity())) handlers.search();
  };

  return {
    element,
    name,
    chooseNode,
    /** A node's ID, `EVERY_NODE`, or empty while there is no node. */
    chosenNode: () => node.value,
    /** False when the node that was chosen is gone. */
    offerNodes(nodes: readonly PacsNode[]): boolean {
      // Has to be read before the options are replaced, because that resets the select. The stored
      // node counts only while the select has no value.
      const wanted = node.value || stored('osr_pq_node', v.string(), '');
      const options = nodes.map(({ id, name }) => el('option', { value: id, className: 'no-i18n' }, name));
      // With a single node the choice of all is not offered. A remembered '*' then finds no
      // option, and the method returns false.
      if (nodes.length > 1) options.unshift(el('option', { value: EVERY_NODE }, 'Все узлы PACS'));
      node.replaceChildren(...options);
      // If the wanted node is gone, the select stays on whatever the browser picks among the new
      // options, and the caller learns of it by the result.
      const stays = options.some(({ value }) => value === wanted);
      if (stays) node.value = wanted;
      // Nothing wanted yet, as at a first start, is no loss and counts as true.
      return stays || !wanted;
    },
    chosenNodeName: () => node.selectedOptions[0]?.textContent ?? '',
    // The select is compared with the current nodes, so a chosen node that no longer exists gives
    // an empty `nodeIds`, which the caller has to handle.
    plan: (): SearchPlan => ({
      nodeIds: pacsNodes().flatMap(({ id }) => (node.value === EVERY_NODE || node.value === id ? id : [])),
      name: name.value,
      patientId: patientId.value,
      dates: dates(),
      modalities,
    }),
  };
}
