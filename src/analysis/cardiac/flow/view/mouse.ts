/** The mouse on the two views: the outline tools, the picture tools and the menu. */
import { T } from '../../../../i18n/language.ts';
import { type IconName, iconPath } from '../../../../kit/look/icons.ts';
import { contextMenu } from '../../../../kit/menu/contextMenu.ts';
import { wheelZoom } from '../../../../viewer/mouse/wheelZoom.ts';
import { disc } from '../../shared/masks.ts';
import { mouseScheme } from '../../shared/mouseScheme.ts';
import { canvasPoint, dragPicture, followDrag, type Picture, USUAL_BRIGHTNESS } from '../../shared/pictureTools.ts';
import { type Point, zoomed } from '../../shared/view.ts';
import { VESSELS } from '../state/vessels.ts';
import type { Cine } from './cine.ts';
import type { Stage } from './stage.ts';

/**
 * Turns presses and wheel turns on either view into edits of the session or changes of the stage
 * that both views share. The button and the tool choose the action. The circle and brush tools
 * keep their unfinished shape in stage.gesture, where paint finds it, and hand it to the session
 * only on release. The gesture is emptied before that call, so a repaint that follows shows the
 * session's state and not the draft.
 */
const BRUSH_SCREEN_PIXELS = 7;
const SMALLEST_CIRCLE = 1.5;

interface Press {
  stage: Stage;
  event: MouseEvent;
  signal: AbortSignal;
  /** In image pixels. */
  pixelOf(event: Pick<MouseEvent, 'clientX' | 'clientY'>): Point;
}

const distance = (a: Point, b: Point) => Math.hypot(a[0] - b[0], a[1] - b[1]);

function drawCircle({ stage, event, signal, pixelOf }: Press): void {
  const { session } = stage;
  // The gesture holds this same object, so changing r is enough for the next paint. A click
  // without a drag leaves r at 0 and is refused on release.
  const circle = { at: pixelOf(event), r: 0 };
  stage.gesture = { circle };
  followDrag(event, signal, {
    move(to) {
      circle.r = distance(circle.at, pixelOf(to));
      stage.paint();
    },
    release() {
      const { at, r } = circle;
      stage.gesture = {};
      if (r < SMALLEST_CIRCLE) session.refresh('Круг: нажмите в центре сосуда и ведите до его края.');
      else if (session.tool === 'circle') session.placeCircle(at, r);
      else
        session.change(
          { bgRoi: { x: at[0], y: at[1], r } },
          'Область фона задана: её средняя скорость на каждой фазе вычитается. Убрать её — правой кнопкой по снимку.',
        );
    },
  });
}

/** A stroke that begins inside the outline widens it, any other cuts it. */
function brush({ stage, event, signal, pixelOf }: Press): void {
  const { session } = stage;
  const { vessel, t } = session;
  if (!vessel) {
    session.note('Сначала обведите сосуд: править можно готовый контур.');
    return;
  }
  const { w, h } = session.plane;
  let last = pixelOf(event);
  // A point 7 screen pixels to the right gives the brush radius in image pixels, so the brush
  // keeps its size on the screen when zoomed, down to a floor of 1.2 image pixels.
  const beside = pixelOf({ clientX: event.clientX + BRUSH_SCREEN_PIXELS, clientY: event.clientY });
  const radius = Math.max(1.2, distance(last, beside));
  // Works on a copy, so the stored mask stays as it was until correct receives the finished one,
  // together with the phase on which the stroke began.
  const brushed = vessel.masks[t]!.slice();
  // Without the test on x, a press left of the image would read the row above: x = -1, y = 5 at
  // width 100 is index 499, the end of row 4. A row outside the image reads undefined and counts
  // as 0.
  const value = last[0] >= 0 && last[0] < w && brushed[Math.floor(last[1]) * w + Math.floor(last[0])] ? 1 : 0;
  stage.gesture = { brushed };
  function strokeTo(to: MouseEvent): void {
    const [from, [x, y]] = [last, pixelOf(to)];
    last = [x, y];
    // Dabs lie at most half a radius apart, so a fast stroke leaves no gaps: radius 4 over 10
    // pixels gives 5 dabs. A press without movement still gets one.
    const dabs = Math.max(1, Math.ceil(distance(from, last) / (radius / 2)));
    for (let i = 1; i <= dabs; i++)
      disc(brushed, w, h, from[0] + ((x - from[0]) * i) / dabs, from[1] + ((y - from[1]) * i) / dabs, radius, value);
    stage.paint();
  }
  strokeTo(event);
  followDrag(event, signal, {
    move: strokeTo,
    release() {
      stage.gesture = {};
      session.correct(t, brushed);
    },
  });
}

function openMenu({ clientX, clientY }: MouseEvent, stage: Stage): void {
  const { session, look } = stage;
  const { vessel, plane } = session;
  const name = T(VESSELS[session.pick].name);
  const resetBrightness = () => {
    look.brightness = USUAL_BRIGHTNESS;
    stage.paint();
  };
  const rows: [shown: unknown, text: string, icon: IconName, run: () => void][] = [
    [vessel, `${name}: этот контур на все фазы`, 'sync', () => session.carry(0)],
    [vessel, `${name}: этот контур на следующие фазы`, 'next', () => session.carry(session.t)],
    [vessel, `${name}: обвести заново от этой фазы`, 'grow', () => session.placeAgain()],
    [vessel, `${name}: убрать контур`, 'trash', () => session.setVessel(null)],
    [plane.bgRoi, 'Убрать область фона', 'clear', () => session.change({ bgRoi: null })],
    [plane.range, 'Считать весь цикл', 'curve', () => session.change({ range: null })],
    [look.brightness !== USUAL_BRIGHTNESS, 'Яркость как была', 'wl', resetBrightness],
  ];
  // The id is the place in rows, not among the rows shown, so the choice finds its action even
  // when rows before it were left out.
  const items = rows.flatMap(([shown, name, icon], id) => (shown ? { id, name, img: iconPath(icon) } : []));
  if (items.length) contextMenu(clientX, clientY, items, (id) => rows[Number(id)]![3]());
  else session.note('Меню появится, когда будет обведён сосуд.');
}

export function wireMouse(stage: Stage, cine: Cine, signal: AbortSignal): void {
  const { session } = stage;
  for (const { canvas } of stage.views) {
    const pixelOf: Press['pixelOf'] = (event) => stage.pixelAt(canvasPoint(event as MouseEvent, canvas));
    // The values are read through functions, so a drag gets the current view, brightness and phase
    // and not those from the time of wiring.
    const picture: Picture = {
      canvas,
      signal,
      view: () => stage.view,
      setView: (view) => stage.setView(view),
      brightness: () => stage.look.brightness,
      setBrightness(brightness) {
        stage.look.brightness = brightness;
        stage.paint();
      },
      phase: () => session.t,
      setPhase: (t) => session.showPhase(t),
      openMenu: (event) => openMenu(event, stage),
    };
    canvas.oncontextmenu = (event) => event.preventDefault();
    canvas.onmousedown = (event) => {
      if (event.button > 2) return;
      cine.stop();
      if (event.button) dragPicture(mouseScheme()[event.button === 1 ? 'middle' : 'right'], event, picture);
      else if (session.tool === 'thr') session.place(pixelOf(event));
      else (session.tool === 'edit' ? brush : drawCircle)({ stage, event, signal, pixelOf });
    };
    canvas.onwheel = (event) => {
      // Comes before the early return, so the page does not scroll even when the turn is ignored.
      // A purely sideways turn has sign 0 and does nothing.
      event.preventDefault();
      const down = Math.sign(event.deltaY);
      // A stroke belongs to the phase on which it began.
      if (!down || stage.gesture.brushed) return;
      if (event.ctrlKey || event.metaKey)
        stage.setView(zoomed(stage.view, canvasPoint(event, canvas), wheelZoom(event)));
      else if (cine.playing()) session.note(cine.speed.step(down > 0 ? -1 : 1));
      else session.showPhase(session.t + down);
    };
  }
}
