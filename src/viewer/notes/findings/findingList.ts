/** The list of measurements in the notes panel, with what can be done to each. */

import type { Measurement } from '../../../base/records/measurements.ts';
import { T } from '../../../i18n/language.ts';
import { el } from '../../../kit/dom.ts';
import type { FindingAction } from '../../../kit/hotkeys/actions.ts';
import { isFindingAction } from '../../../kit/hotkeys/actions.ts';
import { hotkeys } from '../../../kit/hotkeys/hotkeys.ts';
import { setTyping } from '../../../kit/unsavedWork.ts';
import { app } from '../../display/app.ts';
import { numberedSeriesTitle } from '../../display/names.ts';
import { savedMeasure } from '../../measurements/lists/earlierLists.ts';
import { copyFinding, nameFinding, showFinding, toggleShape } from './actions.ts';
import { type Finding, findingTitle, hasResult } from './findings.ts';

type RowAction = FindingAction | 'show' | 'nameText';

const LONGEST_NAME = 100;

/** `changed` saves, and draws the list again. */
export function createFindingList(list: HTMLElement, changed: () => void) {
  // The rows drawn last. `data-place` in the page is an index into this array, so the two must be
  // replaced together.
  let findings: Finding[] = [];
  /** The measurement that is being named, and what was typed so far. */
  let naming: { measurement: Measurement; text: string } | null = null;
  /** Whose row had the keyboard last. */
  let focused: Measurement | null = null;

  const rowOf = (element: Element | null) => element?.closest<HTMLElement>('.finding') ?? null;
  // Without a row the place is -1, which finds no finding, so callers need only one check.
  const findingOf = (row: HTMLElement | null) => findings[Number(row?.dataset.place ?? -1)];

  // Looks the row up by its measurement, since places may shift between two renders. A measurement
  // no longer listed gives place -1, which no row has, and the focus stays where it is. A field
  // with only a cursor gets its whole text selected.
  function focus(measurement: Measurement, action: RowAction): void {
    const place = findings.findIndex((one) => one.measurement === measurement);
    const field = list.querySelector<HTMLElement>(`[data-place="${place}"] [data-action="${action}"]`);
    field?.focus();
    if (field instanceof HTMLInputElement && field.selectionStart === field.selectionEnd) field.select();
  }

  function render(shown: Finding[], empty: string): void {
    // Replacing the rows destroys the focused element. Its measurement, action and text selection
    // must therefore be read first, while `findings` still matches the old rows.
    const { activeElement } = document;
    const row = list.contains(activeElement) ? rowOf(activeElement) : null;
    const held = findingOf(row)?.measurement;
    const selection = activeElement instanceof HTMLInputElement && [
      activeElement.selectionStart,
      activeElement.selectionEnd,
    ];
    findings = shown;
    const selected = app.selected && savedMeasure(app.selected);
    list.replaceChildren(
      ...shown.map((finding, place) => {
        const own = naming?.measurement === finding.measurement ? naming.text : null;
        return findingRow(finding, place, finding.measurement === selected, own);
      }),
    );
    if (!shown.length) list.append(el('p', { className: 'notes-hint' }, empty));
    if (!held) return;
    // `focus` may select the whole text of the name field, so the old selection is put back after
    // it. Otherwise a redraw during typing would let the next key overwrite the name.
    focus(held, (activeElement as HTMLElement).dataset.action as RowAction);
    if (selection && document.activeElement instanceof HTMLInputElement)
      document.activeElement.setSelectionRange(...(selection as [number, number]));
  }

  /** Keeps the name that is being typed with its measurement, before anything else is named, shown or saved. */
  function keepName(): void {
    const finding = findings.find(({ measurement }) => measurement === naming?.measurement);
    if (finding && naming) endNaming(finding, naming.text);
  }

  // Only one name can be typed at a time, so an unfinished one is stored first. `changed` has to
  // come before `focus`, because the field exists only once the list is drawn with `naming` set.
  function startNaming({ measurement }: Finding): void {
    keepName();
    naming = { measurement, text: measurement.findingName ?? '' };
    setTyping(keepName, true);
    changed();
    focus(measurement, 'nameText');
  }

  // Null leaves the name as it was, while an empty text removes it. `naming` is cleared before
  // `changed`, so the redraw brings back the buttons and the focus can return to the one that
  // began the naming.
  function endNaming(finding: Finding, text: string | null): void {
    if (text !== null) nameFinding(finding, text);
    naming = null;
    setTyping(keepName, false);
    changed();
    focus(finding.measurement, 'nameFinding');
  }

  // Showing waits for the jump before the list is drawn again, so that the row of the newly
  // selected mark stands out. Copying changes nothing in the list and needs no redraw.
  function run(action: string, finding: Finding): void {
    if (action === 'show') void showFinding(finding).then(changed);
    else if (action === 'nameFinding') startNaming(finding);
    else if (action === 'copyFinding') void copyFinding(finding);
    else if (action === 'hideFinding') {
      toggleShape(finding);
      changed();
      focus(finding.measurement, 'hideFinding');
    } else if (action === 'cancel') endNaming(finding, null);
  }

  // The listeners sit on the list because its rows are replaced at every render. The save button
  // has no action of its own and goes through `submit`.
  list.addEventListener('click', ({ target }) => {
    const button = (target as Element).closest<HTMLElement>('button[data-action]');
    const finding = findingOf(rowOf(button));
    if (button && finding) run(button.dataset.action!, finding);
  });
  list.addEventListener('submit', (event) => {
    // Keeps the browser from sending the form and loading the page anew.
    event.preventDefault();
    const finding = findingOf(rowOf(event.target as Element));
    if (finding) endNaming(finding, naming?.text ?? '');
  });
  // Keeps the typed text outside the field, so that a redraw can fill the new field with it and
  // `keepName` can store it at any moment.
  list.addEventListener('input', ({ target }) => {
    if (naming) naming.text = (target as HTMLInputElement).value;
  });
  list.addEventListener('keydown', (event) => {
    const finding = findingOf(rowOf(event.target as Element));
    if (event.key !== 'Escape' || !naming || !finding) return;
    // Escape ends only the naming here; handlers further out must not take the same key as theirs.
    event.stopPropagation();
    endNaming(finding, null);
  });
  list.addEventListener('focusin', ({ target }) => {
    // Stays set when the focus leaves the list, so `runOnSelected` can still fall back on this
    // row.
    focused = findingOf(rowOf(target as Element))?.measurement ?? null;
  });

  return {
    render,
    keepName,
    /** Runs an action on the selected measurement, or else, where the list is seen, on the one last worked on. */
    runOnSelected(action: FindingAction, all: Finding[], seen: boolean): boolean {
      // The selected mark goes before the focused row. The result tells the caller whether there
      // was a measurement to act on, not whether the action succeeded.
      const selected = app.selected && savedMeasure(app.selected);
      const of = (measurement: Measurement | null) => all.find((one) => one.measurement === measurement);
      const finding = of(selected) ?? (seen ? of(focused) : undefined);
      if (finding) run(action, finding);
      return !!finding;
    },
  };
}

/**
 * `typed` is compared with null because an empty name that is being typed must still show the
 * form.
 */
function findingRow(finding: Finding, place: number, selected: boolean, typed: string | null): HTMLElement {
  const row = el(
    'div',
    { className: `finding${selected ? ' selected' : ''}` },
    mainButton(finding),
    typed === null ? actions(finding) : nameForm(typed),
  );
  row.dataset.place = String(place);
  return row;
}

function button(action: RowAction | 'cancel', text: string, title = ''): HTMLButtonElement {
  // Only finding actions can have a key. With one, the title is translated here, before the key is
  // added to it.
  const key = isFindingAction(action) && hotkeys.label(action);
  const made = el('button', { type: 'button', title: key ? `${T(title)} (${key})` : title }, text);
  made.dataset.action = action;
  return made;
}

function mainButton(finding: Finding): HTMLButtonElement {
  const { view, series, plane, available, measurement } = finding;
  const made = button('show', '');
  made.className = 'finding-main';
  made.disabled = !available;
  // Slices count from 0 and are shown from 1, so index 0 reads "1". A missing, negative or
  // fractional index reads as an unavailable slice.
  const index = finding.centreSlice ?? view?.slice ?? -1;
  const slice = Number.isInteger(index) && index >= 0 ? String(index + 1) : 'Срез недоступен';
  // Each part is translated by itself, because they are then joined with the series' own
  // description into one text.
  const rest = [slice, plane, measurement.findingHidden && 'Скрыто'].filter(Boolean).map((text) => T(text as string));
  made.append(
    el('b', { className: 'no-i18n' }, findingTitle(measurement)),
    el('span', { className: 'no-i18n' }, [series.desc || numberedSeriesTitle(series), ...rest].join(' · ')),
  );
  return made;
}

function actions(finding: Finding): HTMLElement {
  const hidden = finding.measurement.findingHidden;
  return el(
    'div',
    { className: 'finding-actions' },
    button('nameFinding', 'Имя…', 'Дать имя'),
    hasResult(finding) && button('copyFinding', 'Копировать результат', 'Копировать результат'),
    hidden
      ? button('hideFinding', 'Показать', 'Показать на снимке')
      : button('hideFinding', 'Скрыть', 'Скрыть на снимке'),
  );
}

function nameForm(text: string): HTMLElement {
  const name = 'Имя находки';
  const field = el('input', {
    className: 'field',
    value: text,
    maxLength: LONGEST_NAME,
    placeholder: name,
    ariaLabel: name,
  });
  // With this action `focus` and `render` find the field again after a redraw.
  field.dataset.action = 'nameText';
  const save = el('button', { type: 'submit', className: 'button primary' }, 'Сохранить');
  const cancel = button('cancel', 'Отмена');
  cancel.className = 'button';
  return el('form', { className: 'finding-name' }, field, save, cancel);
}
