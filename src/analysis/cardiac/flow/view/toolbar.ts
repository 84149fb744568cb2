/** The bar above the pictures and the row below them. */
import { keepRows } from '../../../../kit/barRows/barRows.ts';
import { el } from '../../../../kit/dom.ts';
import { button, setPressed } from '../../shared/controls.ts';
import type { FlowSession, FlowTool } from '../state/session.ts';
import { VESSEL_IDS, VESSELS } from '../state/vessels.ts';
import type { Cine } from './cine.ts';
import { phaseText } from './drawView.ts';
import type { Stage } from './stage.ts';

/**
 * Builds the flow window's controls and ties them to one shared session. Clicks write to the
 * session or the stage, while pressed, disabled and slider states are set by listeners on the
 * session's events, so a field changed by other code shows here once the event fires. Because the
 * session is read in those listeners and not while the elements are built, the bar and the phase
 * row show its state only after a first 'changed'. Playback controls are made by the cine and
 * merely placed here.
 */
const TOOLS: [id: FlowTool, name: string, title: string][] = [
  ['thr', 'По порогу', 'Щелчок по сосуду: контур находится по яркости и переносится на все фазы'],
  ['circle', 'Круг', 'Нажмите в центре сосуда и ведите до края: круг одного размера на всех фазах'],
  [
    'edit',
    'Правка',
    'Правка контура на открытой фазе. Начните внутри контура и ведите наружу — контур расширится; начните снаружи и ведите внутрь — срежется',
  ],
  [
    'bg',
    'Фон',
    'Область фона: обведите кругом неподвижную ткань рядом с сосудом. Её средняя скорость на каждой фазе вычитается из скорости в сосуде',
  ],
];

/** A button that sets one field of the session, and is pressed while the field has its value. */
function choice<K extends 'pick' | 'tool'>(
  session: FlowSession,
  field: K,
  value: FlowSession[K],
  name: string,
  title: string,
) {
  const element = button({ title }, name);
  element.onclick = () => {
    session[field] = value;
    session.refresh();
  };
  // The click does not touch the pressed look. It is derived from the field here, so among buttons
  // that share a field only the one whose value matches stays pressed.
  session.events.on('changed', () => setPressed(element, session[field] === value));
  return element;
}

function thresholdSlider(session: FlowSession): HTMLElement {
  const slider = el('input', { type: 'range', min: '30', max: '70', step: '5' });
  const value = el('output');
  const show = () => value.replaceChildren(`${slider.value} %`);
  slider.oninput = show;
  // Dragging fires input, which just rewrites the label. The threshold is stored when the value is
  // committed, so the contour is not searched again at every step of a drag; 55 on the slider
  // becomes a frac of 0.55.
  slider.onchange = () => {
    const { vessel } = session;
    session.frac = slider.valueAsNumber / 100;
    // Only a 'thr' contour is placed again, from its own seed and its own phase t0 rather than the
    // phase now open.
    if (vessel?.kind === 'thr') session.place(vessel.seed, vessel.t0);
  };
  session.events.on('changed', () => {
    // Rounding removes the floating-point remainder: 0.55 * 100 gives 55.00000000000001. Setting
    // the value from code fires no input event, so show() has to be called afterwards.
    Object.assign(slider, { value: String(Math.round(session.frac * 100)), disabled: session.tool !== 'thr' });
    show();
  });
  const title = 'Насколько ярким должен быть пиксель, чтобы войти в контур: середина между фоном и просветом — 50 %';
  return el('label', { className: 'flow-threshold', title }, 'Порог', slider, value);
}

export function toolbar(stage: Stage, cine: Cine): HTMLElement {
  const { session, look } = stage;
  const vessels = VESSEL_IDS.map((id) => {
    const element = choice(
      session,
      'pick',
      id,
      VESSELS[id].name,
      'Какой сосуд будет обведён следующим щелчком по снимку',
    );
    element.className = 'flow-swatch';
    element.style.setProperty('--vessel', VESSELS[id].colour);
    return element;
  });
  const title = 'Убрать контур выбранного сосуда на этой серии';
  const remove = button({ className: 'button', title, onclick: () => session.setVessel(null) }, 'Убрать контур');
  // The second argument sets the attribute instead of flipping it, so repeated events cannot leave
  // the button in the wrong state.
  session.events.on('changed', () => remove.toggleAttribute('disabled', !session.vessel));
  const undo = button(
    { className: 'button flow-undo', title: 'Отменить последнее изменение', onclick: () => session.undo() },
    'Отменить',
  );
  session.events.on('changed', () => undo.toggleAttribute('disabled', !session.canUndo));
  const colour = button(
    {
      className: 'button',
      ariaPressed: 'true',
      title: 'Показать скорость цветом поверх снимка величины: красное и синее — два направления, шкала справа',
    },
    'Цвет',
  );
  // The colour switch lives in the stage's look, not in the session, so this handler must update
  // the button and repaint by itself.
  colour.onclick = () => {
    look.colour = !look.colour;
    setPressed(colour, look.colour);
    stage.paint();
  };
  // Each tuple is spread into value, name and title, so its order must match the last three
  // parameters of choice.
  const tools = TOOLS.map((tool) => choice(session, 'tool', ...tool));
  const threshold = thresholdSlider(session);
  const { play, speed } = cine;
  const bar = el(
    'div',
    { className: 'cd-bar' },
    el('div', { className: 'cd-tools' }, ...vessels),
    el('div', { className: 'cd-tools' }, ...tools),
    threshold,
    remove,
    undo,
    el('div', { className: 'flow-display' }, colour, play, speed.element),
  );
  // The last tool and the last vessel are picked by position, so reordering TOOLS or VESSEL_IDS
  // changes which buttons are passed here.
  keepRows(bar, 1, [speed.element, remove, threshold, colour, play, undo, tools.at(-1)!, vessels.at(-1)!]);
  return bar;
}

export function phaseRow(stage: Stage, cine: Cine): HTMLElement {
  const { session } = stage;
  const position = el('output', { className: 'flow-position no-i18n' });
  const slider = el('input', { type: 'range', min: '0', ariaLabel: 'Фаза' });
  // The slider's position is the phase index itself, counted from 0.
  slider.oninput = () => session.showPhase(slider.valueAsNumber);
  for (const name of ['changed', 'phase'] as const)
    session.events.on(name, () => {
      position.textContent = phaseText(session);
      // The maximum must be assigned before the value, because a range input clamps its value at
      // once. Going from 20 phases to 30 with t at 25, the old maximum of 19 would turn 25 into
      // 19.
      Object.assign(slider, { max: String(session.plane.nt - 1), value: String(session.t) });
    });
  const title = 'Колесо и ← → — фазы, Ctrl или ⌘ + колесо — масштаб, средняя кнопка — сдвиг, пробел — кино.';
  return el(
    'div',
    { className: 'cd-bar flow-phases' },
    position,
    slider,
    button({ className: 'button', onclick: () => stage.toVessel() }, 'К сосуду'),
    button({ className: 'button', onclick: () => stage.setView(null) }, 'Весь снимок'),
    el('div', {}, cine.mouseLine, el('span', { title }, 'Колесо — фазы · Ctrl + колесо — масштаб')),
  );
}
