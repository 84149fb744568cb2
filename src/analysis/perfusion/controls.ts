/** The small controls of the settings panel and of the graph's legend. */
import { el } from '../../kit/dom.ts';
import { runReported } from '../../viewer/launcher/programs.ts';

/**
 * Builds the panel's elements through `el`, from plain notes and rows to controls that report a
 * change to a callback. Controls whose state the caller sets later return their `root` together
 * with a `show` function or the input itself. Buttons and check boxes run their callbacks through
 * `runReported`, while choices and sliders call theirs directly.
 */
type Child = Node | string;

export const button = (text: string, run: () => unknown, title = ''): HTMLButtonElement =>
  el('button', { type: 'button', className: 'button', title, onclick: () => void runReported(run) }, text);

export function dot(colour: string): HTMLElement {
  const made = el('span', { className: 'chart-dot' });
  made.style.background = colour;
  return made;
}

export const note = (...content: Child[]): HTMLElement => el('p', { className: 'perf-note' }, ...content);

export const buttonRow = (...buttons: Node[]): HTMLElement => el('div', { className: 'perf-buttons' }, ...buttons);

export const legend = (...entries: [colour: string, name: string][]): HTMLElement =>
  el('div', { className: 'perf-legend' }, ...entries.map(([colour, name]) => el('span', {}, dot(colour), name)));

export const folding = (...content: Node[]): HTMLDetailsElement =>
  el('details', {}, el('summary', {}, 'Дополнительно'), el('div', { className: 'perf-stack' }, ...content));

export function checkBox(changed: (on: boolean) => unknown, ...label: Child[]) {
  // The box is read when the event fires, so `changed` gets the new state. Setting `input.checked`
  // from code fires no such event and does not call it.
  const input = el('input', { type: 'checkbox', onchange: () => void runReported(() => changed(input.checked)) });
  return { input, root: el('label', { className: 'perf-check' }, input, ...label) };
}

/** A row of buttons of which `show` marks one. */
export function choice<V>(label: string, options: readonly [V, string][], chosen: (value: V) => void) {
  const show = (value: V) => {
    // Options are compared by identity, so an object must be the very one from `options`. A value
    // that matches none leaves every button unpressed.
    for (const [i, one] of buttons.entries()) one.ariaPressed = String(options[i]![0] === value);
  };
  const buttons = options.map(([value, name]) => {
    const onclick = () => {
      // The mark moves before the callback runs, so a callback that calls `show` itself has the
      // last word.
      show(value);
      chosen(value);
    };
    return el('button', { type: 'button', onclick }, name);
  });
  const row = el('div', { className: 'fchips', role: 'group' }, ...buttons);
  return { show, root: el('div', { className: 'perf-choice' }, el('span', {}, label), row) };
}

export function slider(label: string, [min, max, step = 1]: number[], changed: (value: number) => void) {
  const input = el('input', { type: 'range', min: `${min}`, max: `${max}`, step: `${step}` });
  // This event comes repeatedly while the thumb is dragged, so `changed` should be quick. Dragging
  // does not update the text beside the slider: the caller does that through `show`, which in turn
  // does not trigger `changed`.
  input.addEventListener('input', () => changed(input.valueAsNumber));
  const shown = el('b');
  return {
    root: el('label', { className: 'perf-slider' }, el('span', {}, label), shown, input),
    show(value: number, text = `${value}`) {
      input.valueAsNumber = value;
      shown.textContent = text;
    },
  };
}
