/**
 * The blocks of the bar below its head. Its texts are translated here: inside a viewport, nobody watches for them.
 */
import { CLUT_NAMES, CLUTS, type ColourTable, clutGradient } from '../../../dicom/painting/colourTables.ts';
import { T } from '../../../i18n/language.ts';
import { keyOf } from '../../../kit/commands/commands.ts';
import { el } from '../../../kit/dom.ts';
import { autoAlign } from '../align.ts';
import { change, setMode, setTarget } from '../controls.ts';
import type { Direction } from '../difference.ts';
import { type FusionRole, type Roles, roles } from '../roles.ts';
import type { FusionMode, FusionOverlay, Side } from '../state.ts';

/** `base` and `ov` say how each side is seen in the mode. */
const MODES: Record<FusionMode, { name: string; title: string } & Partial<Record<Side, string>>> = {
  blend: { name: 'Цветом', title: 'Вторая серия цветом поверх, прозрачность — ползунком', base: 'серым', ov: 'цветом' },
  swipe: {
    name: 'Шторка',
    title: 'Слева — эта серия, справа — вторая; линию можно тянуть мышью',
    base: 'слева',
    ov: 'справа',
  },
  flicker: { name: 'Мерцание', title: 'Снимки сменяют друг друга: изменения между ними «мигают»', ov: 'по очереди' },
  diff: { name: 'Изменения', title: 'Красным — то, что отличается; совпадающее остаётся серым', base: 'фон' },
};
/**
 * The order of both the series rows and the brightness buttons.
 */
const SIDES = ['base', 'ov'] as const;
/**
 * The wording when `roles` knows which picture is the current one; `UNDATED` speaks of the window
 * and the overlay instead. Both have the same keys, which become `overlay.dir`.
 */
const DATED: Record<Direction, string> = { any: 'Любое отличие', up: 'Ярче в текущем', down: 'Темнее в текущем' };
const UNDATED: Record<Direction, string> = { any: 'Любое отличие', up: 'Ярче в окне', down: 'Ярче в наложенной' };

/**
 * Translates both texts itself, so callers pass them untranslated.
 */
export function button(className: string, text: string, title: string, onclick: () => void): HTMLButtonElement {
  return el('button', { type: 'button', className, title: T(title), onclick }, T(text));
}

/**
 * The pressed mark is fixed when the button is made. A choice shows only after the bar is rendered
 * again, which is why the callers end with `render`.
 */
function choice(text: string, title: string, chosen: boolean, choose: () => void): HTMLButtonElement {
  return Object.assign(button('', text, title, choose), { ariaPressed: String(chosen) });
}

const heading = (text: string) => el('h4', {}, T(text));
const row = (...children: (HTMLElement | string)[]) => el('div', { className: 'fb-row' }, ...children);

/**
 * Gives back the same element, so that it can be used inside a list of children.
 */
function painted<E extends HTMLElement>(element: E, background: string): E {
  element.style.background = background;
  return element;
}

/**
 * A side has no word where `MODES` gives none, as the base in `flicker`. The colour scale belongs
 * to the overlay in `blend` alone. `tag` is translated, while `text` is shown as it comes.
 */
function seriesRow({ mode, clut }: FusionOverlay, side: Side, { tag, text, colour }: FusionRole): HTMLElement {
  const word = MODES[mode][side];
  return el(
    'div',
    { className: 'fb-series', title: `${T(tag)} ${text}` },
    painted(el('span', { className: 'fb-dot' }), colour),
    el('b', {}, T(tag)),
    word && el('i', {}, T(word)),
    mode === 'blend' && side === 'ov' && painted(el('span', { className: 'fb-scale' }), clutGradient(clut)),
    el('small', {}, text),
  );
}

/**
 * Whole numbers from 0 to 100. `moved` is called at each step of a drag, not just on release. Its
 * callers don't render the bar, since that would replace the slider while it is held.
 */
function slider(name: string, title: string, value: number, moved: (value: number) => void): HTMLElement {
  const input = el('input', { type: 'range', min: '0', max: '100', value: String(value) });
  input.addEventListener('input', () => moved(input.valueAsNumber));
  return el('label', { className: 'slider-row', title: T(title) }, T(name), input);
}

function blendSettings(overlay: FusionOverlay, render: () => void): HTMLElement[] {
  const swatch = (clut: ColourTable) => {
    // Renders after the change, because the pressed swatch and the scale in the overlay's series
    // row both depend on the table.
    const choose = () => {
      change(overlay, { clut });
      render();
    };
    return painted(choice('', CLUT_NAMES[clut], clut === overlay.clut, choose), clutGradient(clut));
  };
  // Opacity is a share from 0 to 1 and the slider works in percent: 0.35 stands at 35, and moving
  // it to 36 stores 0.36.
  return [
    slider('Прозрачность', 'Прозрачность', Math.round(overlay.opacity * 100), (percent) =>
      change(overlay, { opacity: percent / 100 }),
    ),
    el('div', { className: 'fb-tables' }, ...(Object.keys(CLUTS) as ColourTable[]).map(swatch)),
  ];
}

function changeSettings(overlay: FusionOverlay, { known }: Roles): HTMLElement[] {
  // Each option's value is the direction itself, so the list's value can be stored without a
  // lookup. `known` changes only the wording.
  const options = Object.entries(known ? DATED : UNDATED).map(([value, name]) =>
    el('option', { value, selected: value === overlay.dir }, T(name)),
  );
  const list = el('select', { className: 'field', title: T('Какие изменения показывать') }, ...options);
  list.addEventListener('change', () => change(overlay, { dir: list.value as Direction }));
  return [
    row(el('span', { className: 'fb-red' }), T('отличие'), list),
    slider('Чувствительность', 'Чувствительность: правее — краснеет и слабая разница', overlay.sens, (sens) =>
      change(overlay, { sens }),
    ),
  ];
}

function modeButtons(overlay: FusionOverlay, render: () => void): HTMLElement {
  const buttons = Object.entries(MODES).map(([mode, { name, title }]) =>
    choice(name, title, mode === overlay.mode, () => {
      // The mode is set before the bar is rendered, since the body picks its settings block and
      // the words beside the series by `overlay.mode`.
      setMode(overlay, mode as FusionMode);
      render();
    }),
  );
  return el('div', { className: 'fseg fb-seg' }, ...buttons);
}

function brightness(overlay: FusionOverlay, sides: Roles, render: () => void): HTMLElement[] {
  // An empty key adds nothing to the title, not even brackets.
  const key = keyOf('fusionWl');
  const title = T('Какую серию меняет мышь с инструментом «Яркость»') + (key && ` (${key})`);
  const targets = SIDES.map((side) =>
    choice(sides[side].tag, title, side === overlay.wlTarget, () => {
      setTarget(overlay, side);
      render();
    }),
  );
  return [
    el('div', { className: 'fseg fb-seg' }, ...targets),
    row(
      el('span', { className: 'fb-win', title: T('Окно наложенной серии') }),
      button('button', 'Авто', 'Окно наложенной серии по её снимку', () => change(overlay, { win: null })),
    ),
  ];
}

function alignment(overlay: FusionOverlay): HTMLElement[] {
  // Not awaited. Pressing again during a search does nothing, as `autoAlign` returns at once while
  // `aligning` is set.
  const align = () => void autoAlign(overlay);
  // With all three at 0 the reading in `fb-info` goes empty as well.
  const reset = () => change(overlay, { dx: 0, dy: 0, offset: 0 });
  return [
    row(
      button('button fb-align', 'Совместить', 'Найти сдвиг и срез, при которых снимки совпадают лучше всего', align),
      button('button fb-reset', 'Сброс', 'Вернуть положение по координатам томографа', reset),
    ),
    el('div', { className: 'fb-info' }),
  ];
}

/** `render` builds the bar anew, after a choice that changes what it offers. */
export function barBody(overlay: FusionOverlay, render: () => void): HTMLElement {
  // Worked out once for the whole body, so that the series rows, the wording of the changes and
  // the brightness buttons agree on which side is which.
  const sides = roles(overlay);
  return el(
    'div',
    { className: 'fb-body' },
    heading('Серии'),
    ...SIDES.map((side) => seriesRow(overlay, side, sides[side])),
    sides.otherPatient && el('p', { className: 'fb-warning' }, T('Внимание: другой пациент')),
    heading('Режим'),
    modeButtons(overlay, render),
    ...(overlay.mode === 'blend' ? blendSettings(overlay, render) : []),
    ...(overlay.mode === 'diff' ? changeSettings(overlay, sides) : []),
    heading('Яркость и контраст'),
    ...brightness(overlay, sides, render),
    heading('Совмещение'),
    ...alignment(overlay),
  );
}
