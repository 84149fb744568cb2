/** The mouse on the slice: which tool a press goes to, the hover, the wheel and the image menu. */
import { contextMenu } from '../../../../kit/menu/contextMenu.ts';
import { app } from '../../../../viewer/display/app.ts';
import { create as createWheelSteps } from '../../../../viewer/mouse/wheelSteps.ts';
import { isPictureTool, mouseScheme } from '../../shared/mouseScheme.ts';
import { dragPicture, type Picture, zoomByWheel } from '../../shared/pictureTools.ts';
import { circleOf, gripAt } from '../core/strokes.ts';
import { counted } from '../state/analysis.ts';
import { deleteStructure, openSlice, setCounted, setPhase } from '../state/edits.ts';
import { goTo, stopCine, toggleTiles } from '../state/frames.ts';
import { run } from '../state/run.ts';
import { type ContourTool, isDisplayed, type LgeTool, mayEdit, type Session, WL0 } from '../state/session.ts';
import { countItem, ICONS, PHASE_ITEMS } from '../view/menus.ts';
import type { SliceCanvas } from '../view/sliceCanvas.ts';
import { type Press, toolLines } from './gesture.ts';
import { outlineInto, remote } from './lgeTools.ts';
import { click, clicksEnd, pencil } from './outlineTools.ts';
import { brush, dotAt, drag, dragDot, resetDots, ring, threshold } from './shapingTools.ts';

/**
 * Routes mouse events on the slice canvas to picture handling, contour tools or navigation. A
 * press stops the cine, then either drags the picture or, if the shown frame may be edited, goes
 * on to editPress with the slice's cells. Hovering keeps s.hotKind and the previews up to date,
 * which the image menu and the Delete key then rely on. Presses and hovers both stand back while
 * s.pressed is set, so a running gesture keeps the session to itself.
 */
const [LEFT, MIDDLE, RIGHT] = [0, 1, 2];

const TOOLS: Record<ContourTool | LgeTool, (press: Press) => void> = {
  ...{ ring, pencil, click, drag, remote },
  thresh: threshold,
  excl: outlineInto('exclude'),
  mvo: outlineInto('mvo'),
};

const DELETE_NAMES = { endo: 'Удалить: эндокард ЛЖ', epi: 'Удалить: эпикард ЛЖ', rv: 'Удалить: контур ПЖ' };

export interface MouseActions {
  stepSpeed(by: 1 | -1): void;
  toggleFocus(): void;
}

function imageMenu(s: Session, picture: Picture, { clientX, clientY }: MouseEvent): void {
  // The values are taken when the menu opens. The pointer leaving the canvas clears s.hotKind, yet
  // the delete row still knows its line.
  const { a, t, z, hotKind } = s;
  const rows = [
    hotKind && { name: DELETE_NAMES[hotKind], icon: ICONS.remove, pick: () => deleteStructure(s, hotKind) },
    a.labels[t] && { ...countItem(counted(a, t, z)), pick: () => setCounted(s, z, !counted(a, t, z)) },
    { name: 'Обвести это изображение заново', icon: ICONS.again, disabled: s.running, pick: () => run(s, 'image') },
    ...PHASE_ITEMS.slice(0, s.res && !a.lge ? 2 : 0).map((item) => ({ ...item, pick: () => setPhase(s, item.id) })),
    { name: 'Все срезы этой фазы', icon: ICONS.tiles, pick: () => toggleTiles(s) },
    { name: 'Яркость как была', icon: ICONS.brightness, pick: () => picture.setBrightness(WL0) },
  ].filter((row) => !!row);
  // Ids are given after the absent rows are filtered out, so an id is the row's index and the
  // callback can look it up directly.
  const entries = rows.map((row, id) => ({ ...row, id }));
  contextMenu(clientX, clientY, entries, (id) => rows[Number(id)]!.pick());
}

function pictureOf(s: Session, { canvas, view, setView }: SliceCanvas): Picture {
  const picture: Picture = {
    ...{ canvas, view, setView },
    signal: s.signal,
    brightness: () => s.wl,
    // Brightness changes the picture itself, so this emits `frame`; `overlay` would announce only
    // what lies over it.
    setBrightness(brightness) {
      s.wl = brightness;
      s.events.emit('frame');
    },
    phase: () => s.t,
    setPhase: (t) => void goTo(s, { t }),
    openMenu: (event) => imageMenu(s, picture, event),
  };
  return picture;
}

function editPress(press: Press): void {
  const { s, event, at } = press;
  // Insertion points are ignored during an outline by clicks, so a click near one still adds a
  // point to the outline.
  const dot = s.clicks ? -1 : dotAt(s, at);
  // The brush comes first because it uses the right button too, passing it on to its dabs. Without
  // a brush, a right press that gets here ends the outline or resets the insertion points.
  if (s.brush) brush(press);
  else if (event.button === RIGHT) (s.clicks ? clicksEnd : resetDots)(s);
  else if (dot >= 0) dragDot(press, dot);
  else if (event.altKey && !s.clicks) threshold(press);
  else if (!isPictureTool(s.tool)) TOOLS[s.tool](press);
}

export function listenToMouse(s: Session, slice: SliceCanvas, actions: MouseActions): void {
  const { canvas, pointerOf } = slice;
  const picture = pictureOf(s, slice);
  const wheelSteps = createWheelSteps();
  /** The first click of a double click edited, or was made with a tool that draws by clicks. */
  let firstClickEdits = false;
  const drawsByClicks = () => !!s.brush || s.tool === 'click' || s.tool === 'pencil';

  function onPress(event: MouseEvent): void {
    if (!s.shown || s.pressed || event.button > RIGHT) return;
    stopCine(s);
    const at = pointerOf(event);
    const cells = openSlice(s);
    // The right button edits only when there is something for it to do: a brush, an open outline
    // or an insertion point under the pointer. Otherwise it handles the picture by the mouse
    // scheme.
    const rightEdits = s.brush || s.clicks || dotAt(s, at) >= 0;
    if (event.button === MIDDLE) dragPicture(mouseScheme().middle, event, picture);
    else if (event.button === RIGHT && !rightEdits) dragPicture(mouseScheme().right, event, picture);
    else if (event.button === LEFT && !s.brush && isPictureTool(s.tool)) dragPicture(s.tool, event, picture);
    else if (cells && isDisplayed(s) && mayEdit(s)) editPress({ s, event, at, slice: cells, pointerOf });
  }

  function onHover(event: MouseEvent): void {
    const cells = openSlice(s);
    // A held button or an active brush leaves the hover state as it was, so the hot line does not
    // change in the middle of a drag.
    if (event.buttons || s.pressed || s.brush || s.running || !cells) return;
    const at = pointerOf(event);
    const grip = gripAt(cells, toolLines(s), at);
    s.hotKind = grip?.kind ?? null;
    s.ring = grip && s.tool === 'ring' ? circleOf(grip, at) : null;
    // The pointer's place is added to a copy, so the line stretches to it without becoming a point
    // of the outline.
    if (s.clicks) s.preview = { pts: [...s.clicks.pts, at], dots: true };
    s.events.emit('overlay');
  }

  function onDoubleClick(event: MouseEvent): void {
    // An open outline is ended before the other checks, which would otherwise return because the
    // click tool draws by clicks.
    if (s.clicks) clicksEnd(s);
    else if (firstClickEdits || drawsByClicks() || s.pressed) return;
    else if (event.shiftKey && s.tool === 'wl') picture.setBrightness(WL0);
    else if (!event.altKey && !event.ctrlKey && !event.metaKey) actions.toggleFocus();
  }

  function onWheel(event: WheelEvent): void {
    event.preventDefault();
    if (event.ctrlKey || event.metaKey) {
      if (s.shown) zoomByWheel(event, picture);
      return;
    }
    const step = wheelSteps.feed(event, app.wheelSpeed);
    if (!step) return;
    // While the cine plays the wheel sets its speed, and a positive step slows it by one.
    // Otherwise it moves through slices, or through phases with Shift.
    if (s.stopCine) actions.stepSpeed(step > 0 ? -1 : 1);
    else void goTo(s, event.shiftKey ? { t: s.t + step } : { z: s.z + step });
  }

  canvas.addEventListener('mousedown', (event) => {
    // Read before onPress, since the press may end the outline and put the ring back in hand.
    const drew = drawsByClicks();
    onPress(event);
    // Only the first press of a double click is recorded. With the ring, a press that grips a line
    // sets s.pressed, so the double click does not toggle the focus; a press that finds no line
    // lets it.
    if (event.button === LEFT && event.detail <= 1) firstClickEdits = drew || s.pressed;
  });
  canvas.addEventListener('mousemove', onHover);
  canvas.addEventListener('mouseleave', () => {
    if (s.pressed) return;
    // Delete must not remove a line that the pointer has long left.
    Object.assign(s, { ring: null, hotKind: null });
    s.events.emit('overlay');
  });
  canvas.addEventListener('dblclick', onDoubleClick);
  // onWheel calls preventDefault, which a passive listener would ignore.
  canvas.addEventListener('wheel', onWheel, { passive: false });
}
