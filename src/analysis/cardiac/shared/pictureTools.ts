/** Dragging on a cardiac picture: brightness, pan, zoom and phases. */
import { clamp } from '../../../base/numbers.ts';
import { wheelZoom } from '../../../viewer/mouse/wheelZoom.ts';
import type { PictureTool } from './mouseScheme.ts';
import { type Point, panned, type SliceView, zoomed } from './view.ts';

/** Centre and width over a signal of 0 to 1. */
export interface Brightness {
  c: number;
  w: number;
}

export const USUAL_BRIGHTNESS: Brightness = { c: 0.5, w: 1 };

/** What the tools read and change. Each setter draws. */
export interface Picture {
  canvas: HTMLCanvasElement;
  /** Of the window; a drag ends with it. */
  signal: AbortSignal;
  view(): SliceView;
  setView(view: SliceView): void;
  brightness(): Brightness;
  setBrightness(brightness: Brightness): void;
  phase(): number;
  /** The phase may lie outside the cycle; see `wrapPhase`. */
  setPhase(phase: number): void;
  openMenu(event: MouseEvent): void;
}

export interface DragHandlers {
  /** `shift` is the way since the press, in screen pixels. */
  move(event: MouseEvent, shift: Point): void;
  release?(event: MouseEvent, shift: Point): void;
  /** The window lost the focus; without this handler that counts as a release. */
  cancel?(): void;
}

/** A right press that moves less than this many screen pixels is a click. */
const CLICK_PX = 4;
const RIGHT = 2;

export const wrapPhase = (phase: number, count: number): number => ((phase % count) + count) % count;

/** The pointer in canvas pixels. */
export function canvasPoint(event: MouseEvent, canvas: HTMLCanvasElement): Point {
  const { left, top, width, height } = canvas.getBoundingClientRect();
  return [((event.clientX - left) / width) * canvas.width, ((event.clientY - top) / height) * canvas.height];
}

/** Follows a press over the whole page until its button is released or `signal` aborts. */
export function followDrag(press: MouseEvent, signal: AbortSignal, { move, release, cancel }: DragHandlers): void {
  const drag = new AbortController();
  const options = { signal: AbortSignal.any([signal, drag.signal]) };
  const shiftOf = (event: MouseEvent): Point => [event.clientX - press.clientX, event.clientY - press.clientY];
  let last = press;
  function onMove(event: MouseEvent): void {
    last = event;
    move(event, shiftOf(event));
  }
  function onRelease(event: MouseEvent): void {
    if (event.button !== press.button) return;
    drag.abort();
    release?.(event, shiftOf(event));
  }
  function onBlur(): void {
    drag.abort();
    if (cancel) cancel();
    else release?.(last, shiftOf(last));
  }
  addEventListener('mousemove', onMove, options);
  addEventListener('mouseup', onRelease, options);
  addEventListener('blur', onBlur, options);
}

export function zoomByWheel(event: WheelEvent, picture: Picture): void {
  picture.setView(zoomed(picture.view(), canvasPoint(event, picture.canvas), wheelZoom(event)));
}

/** Each gives what to do with the way that the pointer has gone since the press. */
const TOOLS: Record<PictureTool, (picture: Picture, press: MouseEvent) => (shift: Point) => void> = {
  wl(picture) {
    const { c, w } = picture.brightness();
    return ([dx, dy]) =>
      picture.setBrightness({ c: clamp(c + dy / 520, -0.5, 1.5), w: clamp(w * Math.exp(dx / 220), 0.03, 3) });
  },
  pan(picture) {
    const view = picture.view();
    const scale = picture.canvas.width / picture.canvas.clientWidth;
    return ([dx, dy]) => picture.setView(panned(view, [dx * scale, dy * scale]));
  },
  zoom(picture, press) {
    const view = picture.view();
    const at = canvasPoint(press, picture.canvas);
    return ([, dy]) => picture.setView(zoomed(view, at, Math.exp(-dy / 160)));
  },
  phase(picture) {
    const first = picture.phase();
    return ([dx]) => picture.setPhase(first + Math.round(dx / 14));
  },
};

/** Runs a picture tool under a held button. A right click without a move changes nothing and opens the menu. */
export function dragPicture(tool: PictureTool, press: MouseEvent, picture: Picture): void {
  press.preventDefault();
  const apply = TOOLS[tool](picture, press);
  const isClick = (shift: Point) => press.button === RIGHT && Math.hypot(...shift) < CLICK_PX;
  let moved = false;
  followDrag(press, picture.signal, {
    move(_event, shift) {
      moved ||= !isClick(shift);
      if (moved) apply(shift);
    },
    release(event, shift) {
      if (!isClick(shift)) return;
      if (moved) apply([0, 0]);
      picture.openMenu(event);
    },
    cancel() {},
  });
}
