/** The panel in the viewer window: docked beside the images, or floating over them. */
import { clamp } from '../../base/numbers.ts';
import { loadPref, savePref } from '../../kit/preferences/preferences.ts';
import { redrawOthers } from '../../viewer/display/redraw.ts';
import { assistant } from '../assistant/column/liveDraft.ts';
import { reportEvents } from '../editor/reportEvents.ts';
import { SETTINGS } from '../editor/state.ts';
import { isDetached, isOpen, tell, ui } from '../elements/elements.ts';
import { dockWidth, floatBounds, LEAST_WIDTH, mostDockWidth, usualDockWidth } from './bounds.ts';

/**
 * The grip is the panel's left edge, so moving left adds width: ArrowLeft turns 400 px into 424
 * before the limits apply. Keys without an entry are left to other handlers.
 */
const KEY_STEPS: Record<string, number> = { ArrowLeft: 24, ArrowRight: -24 };
/** So much of a dragged panel stays in the window, to be taken hold of again. */
const REACHABLE = { width: 120, height: 60 };

const { root, grip, header } = ui;
/**
 * Set from the press until the pointer capture is lost. Meanwhile a window resize must not call
 * `place`, which would put the stored place back under the moving pointer.
 */
let dragging = false;

const isFloating = () => root.classList.contains('floating');

/**
 * Fits the wanted width to the window first, so the preference receives the fitted number. A drag
 * leaves `commit` off until its end, and storage isn't written on each move.
 */
function applyDockWidth(wanted: number, commit = false): void {
  const width = dockWidth(wanted, innerWidth);
  root.style.width = `${width}px`;
  grip.ariaValueMin = String(LEAST_WIDTH);
  grip.ariaValueMax = String(mostDockWidth(innerWidth));
  grip.ariaValueNow = String(width);
  if (commit) savePref(SETTINGS.width, String(width));
  redrawOthers(null);
}

/** Applies the stored place. */
export function place(): void {
  const floating = !isDetached() && loadPref(SETTINGS.mode, 'dock') === 'float';
  // Docking sets an inline width, floating sets position and size as well. Both go first, or
  // leftovers of one mode would distort the next.
  root.removeAttribute('style');
  root.classList.toggle('floating', floating);
  root.classList.toggle('detached', isDetached());
  ui.float.ariaPressed = String(floating);
  ui.float.title = ui.float.ariaLabel = floating
    ? 'Вернуть окно на место сбоку от снимков'
    : 'Плавающее окно поверх снимков: двигайте за заголовок, тяните за угол';
  ui.detach.ariaPressed = String(isDetached());
  ui.detach.title = ui.detach.ariaLabel = isDetached() ? 'Вернуть в программу' : 'В отдельное окно';

  if (floating) {
    const bounds = floatBounds(loadPref(SETTINGS.floatBounds, ''), { width: innerWidth, height: innerHeight });
    for (const [name, value] of Object.entries(bounds)) root.style.setProperty(name, `${value}px`);
  } else if (!isDetached()) {
    const usual = usualDockWidth(assistant.region !== null, innerWidth);
    // An empty preference gives 0 and an unreadable one NaN, and both fall back to the usual
    // width.
    applyDockWidth(Number(loadPref(SETTINGS.width, '')) || usual);
  }
  redrawOthers(null);
}

function keepFloat(): void {
  // The resize observer also reports a panel that is docked or has no width, and neither may
  // overwrite the stored floating bounds.
  if (!isFloating() || !root.offsetWidth) return;
  const { left, top, width, height } = root.getBoundingClientRect();
  // Stored in this order as whole pixels, such as `100,50,400,600`.
  savePref(SETTINGS.floatBounds, [left, top, width, height].map(Math.round).join());
}

/** Follows the pointer from a press until it is released or lost. */
function drag(handle: HTMLElement, press: PointerEvent, move: (dx: number, dy: number) => void, end: () => void): void {
  press.preventDefault();
  dragging = true;
  handle.classList.add('held');
  handle.setPointerCapture(press.pointerId);
  // Distances count from the press, not from the last move, so callers add them to what they
  // measured at the start.
  handle.onpointermove = ({ clientX, clientY }) => move(clientX - press.clientX, clientY - press.clientY);
  handle.addEventListener(
    'lostpointercapture',
    () => {
      dragging = false;
      handle.classList.remove('held');
      handle.onpointermove = null;
      end();
    },
    { once: true },
  );
}

function startGrip(): void {
  grip.addEventListener('pointerdown', (press) => {
    if (press.button !== 0) return;
    // With 400 px at the press and the pointer 30 px further left, `dx` is -30 and 430 px are
    // wanted.
    const width = root.offsetWidth;
    grip.focus();
    drag(
      grip,
      press,
      (dx) => applyDockWidth(width - dx),
      () => applyDockWidth(root.offsetWidth, true),
    );
  });
  grip.addEventListener('keydown', (event) => {
    const step = KEY_STEPS[event.key];
    if (!step) return;
    event.preventDefault();
    event.stopPropagation();
    applyDockWidth(root.offsetWidth + step, true);
  });
  grip.addEventListener('dblclick', () => {
    // Emptying the preference lets `place` choose the usual width again.
    savePref(SETTINGS.width, '');
    place();
  });
}

function startFloating(): void {
  ui.float.addEventListener('click', () => {
    // Saved first, because `place` reads the mode from the preferences.
    savePref(SETTINGS.mode, isFloating() ? 'dock' : 'float');
    place();
    tell(
      isFloating()
        ? 'Плавающее окно: двигайте за заголовок, размер меняется за правый нижний угол'
        : 'Окно описания сбоку: его левый край тянется',
    );
  });
  header.addEventListener('pointerdown', (press) => {
    if (!isFloating() || press.button !== 0 || (press.target as Element).closest('button, [role="button"]')) return;
    const { left, top } = root.getBoundingClientRect();
    const move = (dx: number, dy: number) => {
      // In a window 1000 px wide, `left` stops at 880, which keeps 120 px in view.
      root.style.left = `${clamp(left + dx, 0, innerWidth - REACHABLE.width)}px`;
      root.style.top = `${clamp(top + dy, 0, innerHeight - REACHABLE.height)}px`;
    };
    drag(header, press, move, keepFloat);
  });
  // It floats in this window only.
  new ResizeObserver(keepFloat).observe(root);
}

export function startPlacement(): void {
  startGrip();
  startFloating();
  reportEvents.on('regionChanged', place);
  // Nothing is committed for a docked panel here, so a width cut down by a small window returns
  // when the window grows.
  addEventListener('resize', () => {
    if (isOpen() && !isDetached() && !dragging) place();
  });
}
