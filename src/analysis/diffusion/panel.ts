/** The body of the calculation step: b-values, limits, the scanner's map and saving. */
import './diffusion.css';
import type { DiffusionGroup } from '../../base/records/series.ts';
import { button, el } from '../../kit/dom.ts';
import { showStatus } from '../../kit/status/status.ts';
import { renderToolBody } from '../../viewer/launcher/steps/stepColumn.ts';
import type { StepBody } from '../../viewer/launcher/steps/tool.ts';
import { scannerAdc } from '../../viewer/studies/seriesFolders.ts';
import { saveButton } from '../derivedMaps/saveButton.ts';
import { maskPreview } from './maskPreview.ts';
import { saveAdc } from './saving.ts';
import { currentSource, NO_DWI, type Source, showBeside, showScannerMap } from './showing.ts';
import { bValuesInUse, bValuesOf, changeOptions, measured, partialText, stateOf } from './state.ts';

const note = (text: string, className = 'step-note') => el('p', { className }, text);

/** The control gets the focus back when the body is built anew. */
function keepingFocus<E extends HTMLElement>(name: string, control: E): E {
  // The name must be unique within the body and the same in the next one, or the focus cannot find
  // its control again.
  control.dataset.keep = name;
  return control;
}

/**
 * The warning about changed options takes the place of the one about missing slices, which
 * concerns the map already made.
 */
function summary(group: DiffusionGroup): HTMLElement[] {
  const used = bValuesInUse(group);
  const selection = used.length > 1 ? `b-факторы в расчёте: ${used.join(', ')} с/мм²` : NO_DWI;
  const outdated = group.adc && stateOf(group).dirty;
  const warning = outdated ? 'Параметры изменены. На экране прежняя карта ADC.' : partialText(group);
  return [note(selection, 'adc-line'), ...(warning ? [note(warning, 'adc-line adc-warning')] : [])];
}

/**
 * The last two b-values cannot be switched off: with 0 and 800 in use, pressing 800 is refused,
 * while pressing 1400 adds it. The set is a copy, so the options change only through
 * changeOptions.
 */
function toggleB(group: DiffusionGroup, b: number): void {
  const use = new Set(bValuesInUse(group));
  if (use.has(b) && use.size <= 2) {
    showStatus('Для ADC нужны хотя бы два b-фактора');
    return;
  }
  // delete returns false for a value that was not in the set, and then it is added.
  if (!use.delete(b)) use.add(b);
  changeOptions(group, { use });
  renderToolBody(true);
}

function bButtons(group: DiffusionGroup): HTMLElement | null {
  const all = bValuesOf(measured(group));
  // With two b-values or fewer there is nothing to choose, as the fit needs both.
  if (all.length <= 2) return null;
  const used = bValuesInUse(group);
  const toggle = (b: number) => {
    const properties = { ariaPressed: String(used.includes(b)), onclick: () => toggleB(group, b) };
    return keepingFocus(`b${b}`, el('button', { type: 'button', ...properties }, `b=${b}`));
  };
  return el('div', { className: 'fchips' }, ...all.map(toggle));
}

const SLIDERS = {
  noise: { name: 'Порог шума', max: '0.3', step: '0.005', text: (x: number) => `${Math.round(x * 1000) / 10}%` },
  fit: {
    name: 'Ошибка наклона',
    max: '1',
    step: '0.05',
    // At 0 the fitter skips its error test, so the slider reads as switched off.
    text: (x: number) => (x ? `≤${Math.round(x * 100)}%` : 'выкл'),
  },
};

/**
 * While the slider moves, the option and the number beside it change at once, and the caller may
 * redraw something through `moved`. The rest of the body, such as the warning about an outdated
 * map, follows on release.
 */
function slider(group: DiffusionGroup, option: keyof typeof SLIDERS, disabled: boolean, moved?: () => void) {
  const { name, max, step, text } = SLIDERS[option];
  const value = stateOf(group).options[option];
  const shown = el('output', {}, text(value));
  const input = el('input', { type: 'range', min: '0', max, step, value: String(value), disabled });
  input.oninput = () => {
    changeOptions(group, { [option]: input.valueAsNumber });
    shown.textContent = text(input.valueAsNumber);
    moved?.();
  };
  // Not while it is dragged: a new body would take the slider from under the mouse.
  input.onchange = () => renderToolBody(true);
  return el('label', { className: 'adc-slider' }, name, shown, keepingFocus(option, input));
}

/**
 * Everything that changes the calculation sits in one fieldset, which rests while a calculation
 * runs. The slider for the slope error also rests below three b-values, where the fitter ignores
 * it.
 */
function optionsSection(source: Source): HTMLElement {
  const { group } = source;
  const state = stateOf(group);
  const preview = maskPreview(source);
  const controls = el(
    'fieldset',
    { disabled: state.busy },
    bButtons(group),
    slider(group, 'noise', false, preview.draw),
    preview.canvas,
    slider(group, 'fit', bValuesInUse(group).length < 3),
  );
  const heading = keepingFocus('options', el('summary', {}, 'Параметры расчёта'));
  const section = el('details', { className: 'adc-options', open: state.optionsOpen }, heading, controls);
  // The open state is kept with the group, because each new body builds a new, otherwise closed
  // section.
  section.ontoggle = () => {
    state.optionsOpen = section.open;
    if (section.open) preview.draw();
  };
  // Paints at once from pixels already loaded, without waiting for a frame; if there are none the
  // canvas stays hidden.
  if (state.optionsOpen) preview.paint();
  return section;
}

/**
 * Saving and eADC are offered only for a map that matches the present options and while nothing is
 * being calculated. The scanner's map does not depend on the options, so its button remains and
 * merely rests during a calculation.
 */
function actions({ dwi, group }: Source): HTMLElement[] {
  const state = stateOf(group);
  const showEadc = () => {
    // Asked anew at the press, since the window may have changed after the button was built.
    const source = currentSource();
    if (source && group.eadc) showBeside(source, group.eadc, 3);
  };
  const scanner = scannerAdc(dwi) ? [button('Открыть ADC томографа', showScannerMap, { disabled: state.busy })] : [];
  if (!group.adc || state.dirty || state.busy) return scanner;
  return [...scanner, saveButton(state, () => saveAdc(dwi)), button('Показать eADC рядом', showEadc)];
}

export function calculationBody(): StepBody {
  const source = currentSource();
  if (!source) return { key: '', fill: (body) => body.append(note(NO_DWI)) };
  const { group } = source;
  return {
    key: JSON.stringify([group[0]!.uid, group.adc?.desc, stateOf(group).busy]),
    fill: (body) => body.append(...summary(group), optionsSection(source), ...actions(source)),
  };
}
