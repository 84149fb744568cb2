/** The bar that controls the film. It floats over the page and stays where the doctor put it. */

import { clamp } from '../../../base/numbers.ts';
import { T } from '../../../i18n/language.ts';
import { button, byId, el } from '../../../kit/dom.ts';
import { dragPanel, placeInWindow } from '../../../kit/floating.ts';
import { hotkeys, isDoneOnce } from '../../../kit/hotkeys/hotkeys.ts';
import { loadPref, savePref } from '../../../kit/preferences/preferences.ts';
import { pressesButton } from '../keyboard/pressedButton.ts';
import {
  Cine,
  cineAt,
  cineBounce,
  cineCount,
  cineFps,
  cineGo,
  cinePlay,
  cineStop,
  isAsked,
  setCineSpeed,
  showCineIn,
} from './cine.ts';

/**
 * Builds the floating toolbar of the film and keeps it in step with the shared Cine state.
 * startCineBar hands openBar, syncBar and closeBar to the film's code through showCineIn; the
 * controls act back through calls such as cinePlay and cineGo, or write to Cine and call syncBar
 * themselves. The open bar is held in one module variable, null while there is none, so code that
 * runs later checks it first. goHome chooses the place and syncs before it measures, since a
 * hidden bar has no size.
 */
const PLACE = 'osr_cine_pos';
const PLAYING = '❚❚ Пауза';
const BACK_AND_FORTH = '⇄ туда-обратно';

interface Bar {
  element: HTMLElement;
  play: HTMLButtonElement;
  frame: HTMLInputElement;
  counter: HTMLElement;
  speed: HTMLInputElement;
  speedText: HTMLElement;
  mode: HTMLButtonElement;
  everywhere: HTMLButtonElement;
}

let bar: Bar | null = null;

/**
 * The input event comes while the knob is still being dragged, so run is called at each step.
 * Setting value from code fires no event, which lets syncBar move the knob without starting a
 * jump.
 */
function slider(min: number, max: number, title: string, run: (value: number) => void): HTMLInputElement {
  const made = el('input', { type: 'range', min: String(min), max: String(max), step: '1', title });
  made.addEventListener('input', () => run(Number(made.value)));
  return made;
}

/** Any step by hand pauses the film. */
function show(frame: number): void {
  cinePlay(false);
  cineGo(frame);
}

/**
 * Both ends are zero-based and inclusive, and the callers keep from at or below to. With a range
 * of 3 to 5 and frame 7 on screen, the start button passes min(7, 5) = 5, which leaves the single
 * frame 5.
 */
function setRange(from: number, to: number): void {
  Object.assign(Cine, { from, to });
  syncBar();
}

function openBar(): void {
  const grip = el('span', {
    className: 'cine-grip',
    title: 'Потяните, чтобы перенести панель. Двойной щелчок вернёт её к окну',
  });
  // The text is empty here, and so is that of the mode button, because syncBar writes both
  // according to the state.
  const play = button('', () => cinePlay(!Cine.playing));
  const frame = slider(0, cineCount() - 1, 'Кадр: тяните, чтобы перейти', show);
  const counter = el('output', { className: 'cine-label' });
  const speed = slider(1, 30, 'Скорость', setCineSpeed);
  const speedText = el('output', { className: 'cine-label' });
  const mode = button('', toggleMode, { title: 'По кругу или туда-обратно' });
  const everywhere = button('все окна', toggleEverywhere, { title: 'Показывать кино во всех открытых окнах с фазами' });
  everywhere.hidden = !Cine.phases;
  const element = el(
    'div',
    { className: 'cine-bar card', role: 'toolbar' },
    grip,
    button('◀', () => show(cineAt() - 1), { title: 'Кадр назад' }),
    play,
    button('▶', () => show(cineAt() + 1), { title: 'Кадр вперёд' }),
    frame,
    counter,
    button('[ от', () => setRange(Math.min(cineAt(), Cine.to), Cine.to), { title: 'Начинать кино с этого кадра' }),
    button('до ]', () => setRange(Cine.from, Math.max(cineAt(), Cine.from)), {
      title: 'Заканчивать кино на этом кадре',
    }),
    button('весь', () => setRange(0, cineCount() - 1), { title: 'Весь диапазон' }),
    el('span', { className: 'separator' }),
    speed,
    speedText,
    mode,
    everywhere,
    button('✕', cineStop, { title: 'Остановить кино (Esc)' }),
  );
  // Has to be set before goHome and syncBar run, as both return at once without a bar.
  bar = { element, play, frame, counter, speed, speedText, mode, everywhere };
  document.body.append(element);
  // Widths can be measured only now that the element is in the page; before that each box would be
  // zero wide. For 120 frames the counter is measured with 120/120 and the range 120–120, its
  // widest case.
  const count = cineCount();
  reserve(play, T(PLAYING));
  reserve(mode, T(BACK_AND_FORTH));
  reserve(counter, counterText(count - 1, count, ` · ${count}–${count}`));
  // 30 is the upper end of the speed slider above; the two have to change together.
  reserve(speedText, speedLabel(30));
  element.addEventListener('pointerdown', (press) => dragPanel(element, press, () => keepPlace(element)));
  // Presses and wheel turns on the bar stop here, so listeners further up that wait for bubbling
  // don't take them as meant for the page. The listeners cancel nothing, hence passive.
  for (const type of ['mousedown', 'wheel'] as const)
    element.addEventListener(type, (event) => event.stopPropagation(), { passive: true });
  grip.addEventListener('dblclick', () => {
    savePref(PLACE, '');
    goHome();
  });
  goHome();
  // Its buttons are translated after that, and may make it wider.
  new ResizeObserver(() => placeInWindow(element, element.offsetLeft, element.offsetTop)).observe(element);
}

function closeBar(): void {
  bar?.element.remove();
  bar = null;
}

/**
 * The mode itself lives in the preferences, not in Cine. The direction goes back to 1, so that a
 * switch made on the way back doesn't carry the reversed direction into the new mode.
 */
function toggleMode(): void {
  savePref('osr_cine_bounce', cineBounce() ? '0' : '1');
  Cine.dir = 1;
  syncBar();
}

function toggleEverywhere(): void {
  Cine.everywhere = !Cine.everywhere;
  syncBar();
}

/**
 * Takes a zero-based frame and shows it from one: at 4 with count 20 gives 5/20. The range is
 * added after the translation, as it holds only numbers.
 */
const counterText = (at: number, count: number, range = '') =>
  T(`${Cine.phases ? 'фаза' : 'срез'} ${at + 1}/${count}`) + range;
const speedLabel = (fps: number) => T(`${fps} ${Cine.phases ? 'фаз/с' : 'кадров/с'}`);

/** Keeps a part as wide as its longest text, so that the bar doesn't jump with it. */
function reserve(label: HTMLElement, longest: string): void {
  label.textContent = longest;
  // Rounded up, so that a fraction of a pixel can't make the longest text wider than its place.
  // The sample text stays until syncBar writes the real one.
  label.style.minWidth = `${Math.ceil(label.getBoundingClientRect().width)}px`;
}

/** The bar follows every frame, and most of its texts stay. */
function write(label: HTMLElement, text: string): void {
  if (label.textContent !== text) label.textContent = text;
}

function syncBar(): void {
  if (!bar || !Cine.vp?.series) return;
  const count = cineCount();
  const at = cineAt();
  // The counter names the range only when it is cut: with 20 frames, from 4 and to 9 are shown as
  // 5–10, while 0 and 19 add nothing.
  const whole = Cine.from === 0 && Cine.to === count - 1;
  // Hidden viewports have no box.
  bar.element.hidden = !Cine.vp.el.offsetParent;
  write(bar.play, T(Cine.playing ? PLAYING : '▶ Кино'));
  // The limit goes before the value, because a range input cuts its value to the current max: with
  // max still 9, a value of 15 would become 9.
  bar.frame.max = String(count - 1);
  bar.frame.value = String(at);
  write(bar.counter, counterText(at, count, whole ? '' : ` · ${Cine.from + 1}–${Cine.to + 1}`));
  bar.speed.value = String(cineFps());
  write(bar.speedText, speedLabel(cineFps()));
  write(bar.mode, T(cineBounce() ? BACK_AND_FORTH : '↻ по кругу'));
  bar.everywhere.classList.toggle('on', Cine.everywhere);
  bar.everywhere.ariaPressed = String(Cine.everywhere);
}

/** Where it was left, or under its viewport. */
function goHome(): void {
  if (!bar || !Cine.vp) return;
  // Shows or hides the bar and fills in its texts first, so that the width and height read below
  // are the real ones.
  syncBar();
  // Text that isn't two whole numbers leaves x and y undefined, and the place under the viewport
  // is used. Both are strings, so a saved "0" still counts as present.
  const [, x, y] = /^(-?\d+),(-?\d+)$/.exec(loadPref(PLACE, '')) ?? [];
  if (x && y) {
    placeInWindow(bar.element, Number(x), Number(y));
    return;
  }
  // The bar is centred on the viewport, then kept within the grid. In a grid from 200 to 1400, a
  // viewport at 200 that is 200 wide gives a bar of 300 the left edge 200 - 50 = 150, which is
  // moved to 200.
  const box = Cine.vp.el.getBoundingClientRect();
  const images = byId('grid').getBoundingClientRect();
  const { offsetWidth, offsetHeight } = bar.element;
  // Rather over the neighbouring viewport than over the series.
  const left = clamp(box.left + (box.width - offsetWidth) / 2, images.left, images.right - offsetWidth);
  placeInWindow(bar.element, left, box.bottom - offsetHeight - 10);
}

function keepPlace(element: HTMLElement): void {
  // The bar may have been closed or replaced by the time a drag ends, so only the current one is
  // saved. Rounding matters: goHome reads back whole numbers only.
  if (bar?.element === element) savePref(PLACE, `${Math.round(element.offsetLeft)},${Math.round(element.offsetTop)}`);
}

/** Where a Space means something else than the film. */
const OWN_SPACE = 'input:not([type=range]), textarea, select, [contenteditable], .menu, dialog';

export function startCineBar(): void {
  showCineIn({ open: openBar, sync: syncBar, close: closeBar });
  // Listens on the window in the capture phase, so the key arrives here before the handlers of the
  // elements inside the page.
  addEventListener(
    'keydown',
    (event) => {
      if (
        !bar ||
        bar.element.hidden ||
        event.code !== 'Space' ||
        (event.target as Element).closest?.(OWN_SPACE) ||
        pressesButton(event)
      )
        return;
      if (isAsked() || isDoneOnce(hotkeys.match(event))) return;
      event.preventDefault();
      event.stopImmediatePropagation();
      // A held key is still swallowed above, but only its first press toggles; otherwise the film
      // would flicker between playing and paused.
      if (!event.repeat) cinePlay(!Cine.playing);
    },
    true,
  );
  // Also when a panel beside the images opens, whose buttons it would cover.
  new ResizeObserver(goHome).observe(byId('grid'));
}
