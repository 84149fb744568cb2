/** Which tool a press, a wheel step or a right click on the panes goes to. */
import { contextMenu } from '../../../../kit/menu/contextMenu.ts';
import { wheelZoom } from '../../../../viewer/mouse/wheelZoom.ts';
import { emptyPhase } from '../../series/preparedCine.ts';
import { mouseScheme } from '../../shared/mouseScheme.ts';
import { canvasPoint, dragPicture, type Picture, USUAL_BRIGHTNESS } from '../../shared/pictureTools.ts';
import { zoomed } from '../../shared/view.ts';
import { isModelView } from '../core/landmarkGrid.ts';
import { assign, clickCavity, placeAnnulus } from '../state/marking.ts';
import { correctCavity, dragPoint, editDraft, editProposal, type Press } from './gestures.ts';
import type { Pane, Stage } from './stage.ts';

/**
 * Existing points are tried before the tool, so they can be dragged with any tool or with none.
 * The press stops a running cine even when nothing is marked afterwards.
 */
function mark(press: Press): void {
  const { s, point } = press;
  s.stopCine();
  const { marks, activeTool: tool } = s;
  if (s.previewing) return;
  if (!marks)
    s.note(
      'Контуры ставятся только в диастоле и в систоле: перейдите туда кнопками сверху или назначьте эту фазу правой кнопкой мыши по снимку.',
    );
  else if (!isModelView(s.cine.view)) s.note('Выберите слева вид этой серии: 4- или 2-камерная.');
  else if (dragPoint(press, marks) || !tool) return;
  else if (tool === 'tv') {
    // The tricuspid point is the one mark that can be placed without dismissing the preview; the
    // other tools dismiss it first.
    marks.tv = point;
    s.commit();
  } else {
    s.preview.dismiss(s);
    if (tool === 'ann') placeAnnulus(s, marks, point);
    else if (tool === 'edit') correctCavity(press, marks);
    else clickCavity(s, marks, tool, point);
  }
}

function openMenu(stage: Stage, { clientX, clientY }: MouseEvent): void {
  const { session: s } = stage;
  const { marks } = s;
  if (s.previewing) return;
  // Keeps the marks of the phase on which the menu was opened. The non-null assertion holds
  // because the rows that use this exist only when there are marks.
  const changing = (change: object) => () => {
    Object.assign(marks!, change);
    s.commit();
  };
  // Used only when the frame has marks, so a frame that is not end-diastole is the systolic one.
  const clear = s.frame === s.cine.edT ? 'Убрать всё на этой фазе (диастола)' : 'Убрать всё на этой фазе (систола)';
  const rows = [
    { name: 'Диастола — эта фаза', pick: () => assign(s, 'ed') },
    { name: 'Систола — эта фаза', pick: () => assign(s, 'es') },
    marks && { name: clear, pick: changing(emptyPhase()) },
    marks?.la && { name: 'Убрать ЛП на этой фазе', pick: changing({ la: null, laSeed: null, laEdited: false }) },
    stage.brightness !== USUAL_BRIGHTNESS && {
      name: 'Яркость как была',
      pick: () => stage.setBrightness(USUAL_BRIGHTNESS),
    },
  ].filter((row) => !!row);
  // The identifiers are positions in the filtered list, and the same list is used to look up the
  // pick, so rows must not be filtered again after this.
  const entries = rows.map(({ name }, i) => ({ id: String(i), name }));
  contextMenu(clientX, clientY, entries, (id) => rows[Number(id)]!.pick());
}

export function wireMouse(stage: Stage, stepSpeed: (by: 1 | -1) => string, signal: AbortSignal): void {
  const { session: s, edit, reference } = stage;
  const picture: Picture = {
    canvas: edit.canvas,
    signal,
    // These are functions and not values because the view, the brightness and the frame change
    // while a drag is under way.
    view: () => stage.view,
    setView: (view) => stage.setView(view),
    brightness: () => stage.brightness,
    setBrightness: (brightness) => stage.setBrightness(brightness),
    phase: () => s.frame,
    setPhase: (frame) => s.showFrame(frame),
    openMenu: (event) => openMenu(stage, event),
  };

  // The left button is offered to the draft brush, then to the proposed landmarks, and to the
  // marking tools only if neither took it. The reference pane stops there: it accepts no marking
  // and no picture dragging.
  function onPress(pane: Pane, event: MouseEvent): void {
    if (s.locked) return;
    const press = { s, pane, event, signal, point: pane.pixelAt(event) };
    if (event.button === 0) {
      if (!editDraft(press) && !editProposal(press) && pane === edit) mark(press);
    } else if (event.button <= 2 && pane === edit) {
      s.stopCine();
      dragPicture(mouseScheme()[event.button === 1 ? 'middle' : 'right'], event, picture);
    }
  }

  function onWheel(event: WheelEvent): void {
    // Comes before the early return, so the page neither scrolls nor zooms under the picture even
    // when the step is ignored during a drag or has no vertical part.
    event.preventDefault();
    if (s.drag || !event.deltaY) return;
    // Rolling away gives 1 and rolling towards the user gives -1. While the cine plays this
    // changes the speed; otherwise the sign is reversed, and rolling towards the user goes from
    // frame 4 to frame 5.
    const away = event.deltaY < 0 ? 1 : -1;
    if (event.ctrlKey || event.metaKey)
      stage.setView(zoomed(stage.view, canvasPoint(event, edit.canvas), wheelZoom(event)));
    else if (s.playing) s.note(stepSpeed(away));
    else s.showFrame(s.frame - away);
  }

  for (const pane of [edit, reference]) {
    pane.canvas.onmousedown = (event) => onPress(pane, event);
    pane.canvas.oncontextmenu = (event) => event.preventDefault();
  }
  // A passive listener would not be allowed to call preventDefault, which onWheel depends on.
  edit.canvas.addEventListener('wheel', onWheel, { passive: false });
}
