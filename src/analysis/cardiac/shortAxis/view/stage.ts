/** The drawing view with what lies on it, and the line under it. */
import { el } from '../../../../kit/dom.ts';
import { button, setPressed } from '../../shared/controls.ts';
import { fmt } from '../../shared/format.ts';
import { MOUSE, mouseScheme } from '../../shared/mouseScheme.ts';
import { goTo, stopCine, toggleTiles } from '../state/frames.ts';
import type { Session } from '../state/session.ts';
import { withKey } from '../tools/keys.ts';
import { positionText, TOOL_NAMES } from './frameTexts.ts';
import { drawing, ICONS } from './menus.ts';
import { setText } from './painting.ts';
import type { SliceCanvas } from './sliceCanvas.ts';

const RESTING_HINT = 'Колесо — срезы, ← → — фазы, Ctrl или ⌘ + колесо — масштаб';
const HINT_TITLE =
  'Колесо — срезы, ← → — фазы, Ctrl или ⌘ + колесо — масштаб, средняя кнопка — сдвиг. Щелчок по номеру среза в сетке — считать или не считать его в этой фазе. Контур: нажмите рядом с линией и ведите, круг сдвинет её. Кисть: левая кнопка добавляет, правая стирает.';
const MOUSE_TITLE =
  'Что делает мышь. Щёлкните по инструменту «Яркость», «Сдвиг», «Масштаб» или «Фазы» правой кнопкой — он встанет на правую кнопку; щёлкните колесом — на нажатое колесо';

/**
 * The button holds only a drawing, so its name goes both into the tooltip and to screen readers.
 */
export const iconButton = (shapes: string, name: string, onclick: () => void): HTMLButtonElement =>
  button({ title: name, ariaLabel: name, onclick }, drawing(shapes));

export function createStepper(s: Session): HTMLElement {
  // Returns a click handler that reads the phase and slice at the moment of the click. It does
  // nothing before a frame is shown or while s.clicks is set, and it stops the cine first, so that
  // playback does not move on from the chosen frame.
  const step = (phases: number, slices: number) => () => {
    if (!s.shown || s.clicks) return;
    stopCine(s);
    void goTo(s, { t: s.t + phases, z: s.z + slices });
  };
  const up = iconButton(ICONS.up, 'Предыдущий срез', step(0, -1));
  const down = iconButton(ICONS.down, 'Следующий срез', step(0, 1));
  const phases = [
    iconButton(ICONS.left, 'Предыдущая фаза', step(-1, 0)),
    iconButton(ICONS.right, 'Следующая фаза', step(1, 0)),
  ];
  // The number of phases is checked once, when the buttons are made; with a single phase there is
  // nowhere to step.
  for (const one of phases) one.disabled = s.a.nt < 2;
  // Slices end at 0 and nz - 1: with 10 slices the lower button is disabled at z = 9.
  s.events.on('frame', () => {
    up.toggleAttribute('disabled', s.z === 0);
    down.toggleAttribute('disabled', s.z === s.a.nz - 1);
  });
  return el('div', { className: 'cd-stepper', role: 'group', ariaLabel: 'Срезы и фазы' }, up, ...phases, down);
}

/** Gives the drawing view the whole window, and takes it back. */
export function createFocusToggle(s: Session, root: HTMLElement) {
  const element = button(
    { className: 'cd-focus-toggle', onclick: () => toggle() },
    drawing(ICONS.enlarge),
    el('span', {}, 'Вернуться к обзору'),
  );
  const isEnlarged = () => root.classList.contains('cd-focus');
  function label(): void {
    setPressed(element, isEnlarged());
    element.title = element.ariaLabel = isEnlarged() ? 'Вернуться к обзору' : 'Увеличить окно обрисовки';
  }
  function toggle(): void {
    // Ignored while s.pressed is set, as the change of layout would resize the canvas in the
    // middle of a drag.
    if (s.pressed) return;
    stopCine(s);
    // classList.toggle answers true only when the class was added, so the tiles are closed on
    // entering the large view and are not reopened on leaving it. The check of s.tiles matters
    // because toggleTiles would otherwise open them.
    if (root.classList.toggle('cd-focus') && s.tiles) toggleTiles(s);
    label();
  }
  label();
  return { element, toggle, isEnlarged };
}

function mouseLine(s: Session): HTMLElement {
  const element = el('span', { className: 'cd-mouse', title: MOUSE_TITLE });
  const item = (key: string, name: string) => el('span', {}, el('b', {}, key), name);
  // The line stays empty until the first controls event, and is then rebuilt from the present tool
  // and mouse scheme. The brush takes precedence over the tool, and during the cine the wheel is
  // described as its speed.
  s.events.on('controls', () => {
    const { right, middle } = mouseScheme();
    element.replaceChildren(
      item('Л', s.brush ? 'кисть' : TOOL_NAMES[s.tool]),
      item('П', MOUSE[right]),
      item('К', MOUSE[middle]),
      item('колесо', s.stopCine ? 'скорость кино' : 'срезы'),
    );
  });
  return element;
}

export function createNavigation(s: Session, slice: SliceCanvas, review: HTMLElement): HTMLElement {
  const position = el('span', { className: 'cd-position' });
  const rvVolume = el('span', { className: 'cd-rv-volume quiet' });
  const hint = el('span', { className: 'cd-hint', title: HINT_TITLE }, RESTING_HINT);
  function update(): void {
    // Any missing step gives undefined and an empty text, while a volume of 0 is still printed.
    const volume = s.res?.vols[s.t]?.rv;
    setText(position, positionText(s));
    setText(rvVolume, volume === undefined ? '' : `ПЖ в этой фазе: ${fmt(volume, 1)} мл`);
  }
  s.events.on('frame', update);
  s.events.on('results', update);
  // Null brings back the resting hint without the warning colour; a text replaces it and is marked
  // as a warning.
  s.events.on('hint', (text) => {
    hint.textContent = text ?? RESTING_HINT;
    hint.classList.toggle('cd-warn', text !== null);
  });
  // Sent as an event because the slice canvas itself finds the centre and sets the view; the
  // button beside it needs no search and sets the view directly.
  const toHeart = { title: withKey('К сердцу', 'cdHeart'), onclick: () => s.events.emit('findHeart') };
  return el(
    'div',
    { className: 'cd-nav' },
    el(
      'div',
      {},
      position,
      rvVolume,
      button({ className: 'button', ...toHeart }, 'К сердцу'),
      button({ className: 'button', onclick: () => slice.setView(null) }, 'Весь снимок'),
    ),
    el('div', { className: 'cd-hints quiet' }, hint, mouseLine(s)),
    review,
  );
}
