/** The bars above the drawing view: tools, cine, brush, the run, and what the last run has to say. */
import { keepRows } from '../../../../kit/barRows/barRows.ts';
import { el } from '../../../../kit/dom.ts';
import { openMenu } from '../../../../kit/menu/dropdown.ts';
import { speedControl } from '../../shared/cine.ts';
import { button, type Choice, select, setPressed } from '../../shared/controls.ts';
import { mouseSet } from '../../shared/mouseScheme.ts';
import { type Kind, LBL } from '../core/labels.ts';
import { isOutlined } from '../state/analysis.ts';
import { undo } from '../state/edits.ts';
import { toggleCine, toggleTiles } from '../state/frames.ts';
import { type RunScope, run } from '../state/run.ts';
import type { Session, Tool } from '../state/session.ts';
import { chooseTool, TOOL_KEYS, withKey } from '../tools/keys.ts';
import { drawing, ICONS, RUN_ITEMS } from './menus.ts';

/**
 * toolButton takes the row apart by position. `shapes` is what drawing() turns into the icon, and
 * `title` gets the tool's key added.
 */
export type ToolRow = [id: Tool, label: string, shapes: string, title: string];

// biome-ignore format: one tool a line
const SAX_TOOLS: ToolRow[] = [
  ['ring', 'Круг', ICONS.ring, 'Круг толкает линию: нажмите рядом с ней и ведите'],
  ['pencil', 'Карандаш', ICONS.pencil, 'Проведите линию от контура до контура: участок между концами заменится'],
  ['click', 'Кликами', ICONS.click, 'Первую точку на контуре, затем точки щелчками. Щелчок снова по контуру применит линию'],
  ['drag', 'Тянуть', ICONS.drag, 'Возьмите линию и тяните: участок изгибается плавно'],
  ['thresh', 'Порог', ICONS.thresh, 'Нажмите в полости и тяните вправо и вниз: полость заполнится по яркости (Alt с любым инструментом)'],
  ['wl', 'Яркость', ICONS.brightness, 'Яркость и контраст: ведите по снимку вправо-влево и вверх-вниз. Правая кнопка мыши делает то же при любом инструменте. Shift + двойной щелчок возвращает как было'],
  ['pan', 'Сдвиг', ICONS.pan, 'Сдвиг снимка: ведите по нему'],
  ['zoom', 'Масштаб', ICONS.zoom, 'Масштаб: ведите вверх и вниз. То же — Ctrl или ⌘ + колесо'],
  ['phase', 'Фазы', ICONS.phase, 'Листать фазы: ведите вправо и влево'],
];
// biome-ignore format: one list
const LINES: Choice[] = [['', 'Ближайшая'], ['endo', 'Эндокард'], ['epi', 'Эпикард'], ['rv', 'ПЖ']];
// biome-ignore format: one list
const BRUSHES = [[LBL.lv, 'ЛЖ'], [LBL.myo, 'Миокард'], [LBL.rv, 'ПЖ'], [0, 'Выкл.']] as const;

const DRAFT = 'Это грубый черновик: контуры нарисованы без обученной модели. Проверьте их на каждом срезе.';

/** A button whose look follows the session. */
function following(s: Session, element: HTMLButtonElement, update: (element: HTMLButtonElement) => void) {
  // The look is set on 'controls' events only, not at creation. A new button therefore waits for
  // the first such event, and code that changes a session field shown on a button has to emit it.
  s.events.on('controls', () => update(element));
  return element;
}

export function toolButton(s: Session, [tool, label, shapes, title]: ToolRow): HTMLButtonElement {
  const element = button({ ariaLabel: label, title: withKey(title, TOOL_KEYS[tool]) }, drawing(shapes));
  element.dataset.tool = tool;
  element.onclick = () => chooseTool(s, tool);
  // Browsers send click for the main button alone, so the others are caught on mousedown. Pressing
  // the middle one here assigns the tool to the middle button, and any further one assigns it to
  // the right button; the chosen tool of the main button stays as it is.
  element.addEventListener('mousedown', (event) => {
    if (event.button === 0) return;
    s.note(mouseSet(event.button === 1 ? 'middle' : 'right', tool));
    s.events.emit('controls');
  });
  // While a brush is on, no tool looks pressed, though s.tool still holds the last one.
  return following(s, element, () => setPressed(element, s.tool === tool && !s.brush));
}

function cineControls(s: Session) {
  const speed = speedControl();
  // One function for both ways in: the play button here and the keyboard action that the window
  // takes from the returned object.
  const toggle = () => toggleCine(s, speed.speed);
  const play = following(s, button({ onclick: toggle }), (element) => {
    const name = s.stopCine ? 'Приостановить кино' : 'Запустить кино';
    // aria-pressed doubles as the memory of what was last drawn, so the many 'controls' events
    // that do not concern the cine leave the icon and title alone. A button that has no
    // aria-pressed yet holds null, which equals neither "true" nor "false", so its first update
    // goes through.
    if (element.ariaPressed === String(!!s.stopCine)) return;
    setPressed(element, !!s.stopCine);
    Object.assign(element, { ariaLabel: name, title: withKey(name, 'cdCine') });
    element.replaceChildren(drawing(s.stopCine ? ICONS.pause : ICONS.play));
  });
  const element = el('div', { className: 'cd-cine-controls', hidden: s.a.nt < 2 }, play, speed.element);
  // The speed element is handed out by itself as well, because createToolbar lists it for keepRows
  // apart from the play button beside it.
  return { element, speed: speed.element, toggle, stepSpeed: (by: 1 | -1) => s.note(speed.step(by)) };
}

function brushControls(s: Session): [toggle: HTMLElement, bar: HTMLElement] {
  function choose(brush: number): void {
    // Changing the brush, also to 0 for off, drops what a tool had under way: the clicked points,
    // the preview, the ring and the highlighted line. Otherwise they would stay in the session
    // while the brush is in use.
    Object.assign(s, { brush, clicks: null, preview: null, ring: null, hotKind: null });
    s.events.emit('controls');
  }
  const brushes = BRUSHES.map(([brush, name]) =>
    following(s, button({ onclick: () => choose(brush) }, name), (element) => setPressed(element, s.brush === brush)),
  );
  const bar = el(
    'div',
    { className: 'cd-bar cd-brush', hidden: true },
    'Кисть:',
    el('div', { className: 'cd-tools' }, ...brushes),
  );
  const toggle = button({ className: 'button cd-brush-toggle', title: 'Кисть закрашивает контур вручную' }, 'Кисть ▾');
  // Opens and closes the bar and nothing more. s.brush is not touched, so a chosen brush stays on
  // while its bar is closed.
  toggle.onclick = () => {
    bar.hidden = !bar.hidden;
    toggle.ariaExpanded = String(!bar.hidden);
  };
  return [toggle, bar];
}

function runControls(s: Session): HTMLElement {
  const start = button(
    { className: 'button primary', title: withKey('Обвести автоматически', 'cdAuto'), onclick: () => run(s) },
    'Обвести автоматически',
  );
  const more = button(
    { className: 'button primary drop-btn', title: 'Что обвести: диастолу и систолу, фазу, срез или одно изображение' },
    '▾',
  );
  // The menu hands back the id of the chosen item, which serves as the scope. The button beside it
  // calls run() without a scope and so gets that function's default.
  more.onclick = () => openMenu(more, RUN_ITEMS, (scope) => run(s, scope as RunScope));
  // Both buttons are blocked during a run. They learn of its start and end through 'controls', so
  // s.running has to be set before that event is sent.
  const buttons = [start, more].map((one) => following(s, one, () => one.toggleAttribute('disabled', s.running)));
  return el('div', { className: 'cd-run' }, ...buttons);
}

function notices(s: Session) {
  const draft = el('p', { className: 'cd-draft cd-warn', role: 'status', hidden: true }, DRAFT);
  const runLine = el('p', { className: 'cd-run-line quiet', role: 'status' });
  // Shown only when the analysis is a draft and has outlines; a draft with nothing outlined yet
  // has nothing to warn about.
  s.events.on('results', () => draft.toggleAttribute('hidden', !(s.a.draft && isOutlined(s.a))));
  // An empty text leaves no children, which clears the line. The element itself stays, so that
  // screen readers go on announcing changes in this status region.
  s.events.on('runLine', (text) => runLine.replaceChildren(...(text ? [text] : [])));
  return { draft, runLine };
}

/**
 * Builds the parts without placing them: the window puts the bars and the run line into its main
 * column, and the draft notice and run buttons into the header. It also passes the cine functions
 * on to the keyboard and the mouse, so these act on the same speed control as the buttons.
 */
export function createToolbar(s: Session) {
  const cine = cineControls(s);
  const [brushToggle, brushBar] = brushControls(s);
  // The empty value of the first choice becomes null, which stands for the nearest line instead of
  // a fixed one.
  const line = select(LINES, '', (kind) => {
    s.kind = (kind as Kind) || null;
  });
  // Blocked during a run as well as with an empty undo list, so that an edit is not taken back
  // while the run is working.
  const undoButton = following(
    s,
    button(
      { className: 'button', title: 'Отменить последнюю правку контура или кисти', onclick: () => undo(s) },
      'Отменить',
    ),
    (element) => element.toggleAttribute('disabled', s.running || !s.undo.length),
  );
  const tilesTitle =
    'Все срезы открытой фазы рядом, с контурами: быстро проверить обводку. Щелчок по срезу открывает его';
  const tiles = following(
    s,
    button({ className: 'button', title: withKey(tilesTitle, 'cdTiles'), onclick: () => toggleTiles(s) }, 'Все срезы'),
    (element) => setPressed(element, s.tiles),
  );
  const lineChoice = el('label', { title: 'С какой линией работают инструменты' }, 'Линия', line);
  const bar = el(
    'div',
    { className: 'cd-bar' },
    el('div', { className: 'cd-tools' }, ...SAX_TOOLS.map((row) => toolButton(s, row))),
    cine.element,
    lineChoice,
    brushToggle,
    undoButton,
    tiles,
  );
  keepRows(bar, 1, [cine.speed, lineChoice, brushToggle, tiles, undoButton]);
  return { bar, brushBar, ...notices(s), run: runControls(s), undoButton, cine };
}
