/** The labels of marks over the docked picture: a click leads to the mark's slices, a drag moves the label. */
import { clamp } from '../../../base/numbers.ts';
import { T } from '../../../i18n/language.ts';
import { el } from '../../../kit/dom.ts';
import { app } from '../../../viewer/display/app.ts';
import { canvas } from '../panel/elements.ts';
import { project, type ScreenMap } from '../scene/camera.ts';
import { refreshControls, view } from '../state.ts';
import type { Mpr3dMark } from './markStore.ts';
import { jumpMpr3dNode, moveMpr3dNodeLabel } from './marks.ts';
import { type PlacedPin, placePins } from './pinLayout.ts';

/** A shorter way is a click. */
const DRAG_DISTANCE = 4;
const NO_MARKS: Mpr3dMark[] = [];

export const pinLayer = el('div', { className: 'v3d-layer no-i18n' });

/** The marks that have a pin now. */
let pinned = NO_MARKS;
let drag: { mark: Mpr3dMark; press: PointerEvent; left: number; top: number; label?: Mpr3dMark['label'] } | null = null;

function makePin(mark: Mpr3dMark): HTMLElement {
  const title = `${mark.name} · ${T('щелчок — к срезам, перетаскивание — сдвинуть подпись')}`;
  const pin = el('button', { type: 'button', className: 'v3d-pin', title }, mark.name);
  const ownDrag = ({ pointerId }: PointerEvent) => (drag?.press.pointerId === pointerId ? drag : null);
  let moved = false;
  pin.onpointerdown = (press) => {
    if (press.button || drag) return;
    moved = false;
    drag = { mark, press, left: pin.offsetLeft, top: pin.offsetTop };
    pin.setPointerCapture(press.pointerId);
  };
  pin.onpointermove = (event) => {
    const own = ownDrag(event);
    if (!own) return;
    const [dx, dy] = [event.clientX - own.press.clientX, event.clientY - own.press.clientY];
    moved ||= Math.hypot(dx, dy) >= DRAG_DISTANCE;
    if (!moved) return;
    own.label = [clamp((own.left + dx) / canvas.clientWidth, 0, 1), clamp((own.top + dy) / canvas.clientHeight, 0, 1)];
    refreshControls();
  };
  pin.onpointerup = (event) => {
    const label = ownDrag(event)?.label;
    if (label) moveMpr3dNodeLabel(mark.id, label);
  };
  // Follows a release and a cancelled pointer alike.
  pin.onlostpointercapture = (event) => {
    if (ownDrag(event)) drag = null;
    refreshControls();
  };
  pin.onclick = ({ detail }) => {
    if (!moved || detail === 0) jumpMpr3dNode(mark.id);
  };
  return pin;
}

/** Puts each pin beside its mark and gives their places. Without a map there is no picture, and no pins. */
export function arrangePins(map: ScreenMap | null): PlacedPin[] {
  const marks = (map && view.dock && app.mpr3d?.nodes) || NO_MARKS;
  if (marks !== pinned) {
    pinned = marks;
    drag = null;
    pinLayer.replaceChildren(...marks.map(makePin));
  }
  if (!map) return [];
  const elements = [...pinLayer.children] as HTMLElement[];
  const pins = marks.map((mark, i) => ({
    point: project(map, mark.point),
    width: elements[i]!.offsetWidth,
    height: elements[i]!.offsetHeight,
    label: (drag?.mark === mark && drag.label) || mark.label,
  }));
  const placed = placePins(pins, map.cw, map.ch);
  for (const [i, { style }] of elements.entries()) {
    const box = placed[i];
    // It keeps its size, which the next drawing needs.
    style.visibility = box ? '' : 'hidden';
    if (box) Object.assign(style, { left: `${box.left}px`, top: `${box.top}px` });
  }
  return placed.filter((box) => box !== null);
}
