/** A press of a mouse button on an image, and the drag that may follow it. */

import { toImage } from '../../base/geometry/viewTransform.ts';
import type { ImageRecord } from '../../base/records/images.ts';
import type { ImagePoint } from '../../base/records/points.ts';
import type { ViewState, ViewTransform } from '../../base/records/views.ts';
import { use } from '../../kit/registry.ts';
import { app, type ToolId } from '../display/app.ts';
import { mouseScheme } from '../display/mouseSchemes.ts';
import type { OverlayWindow } from '../display/overlay.ts';
import type { Viewport } from '../display/viewport.ts';

export const LEFT = 0;
export const MIDDLE = 1;
export const RIGHT = 2;

/** Pixels that a hand may shake during a click. */
const CLICK_REACH = 3;

/** Everything as it was when the button went down: drags start from here, so that no rounding adds up. */
export interface Press {
  readonly viewport: Viewport;
  readonly event: MouseEvent;
  readonly button: number;
  readonly tool: ToolId;
  readonly image: ImageRecord;
  readonly transform: ViewTransform;
  /** On the canvas, and on the image. */
  readonly x: number;
  readonly y: number;
  readonly point: ImagePoint;
  readonly view: Readonly<ViewState>;
  readonly index: number;
  /** The brightness of the overlaid series, while the tool works on that one. */
  readonly overlay: OverlayWindow | null;
  /** The mouse has left the place of the press. From then on it is no click. */
  moved: boolean;
}

/** Where the mouse is during a drag. */
export interface Motion {
  /** From the press, in viewport pixels. */
  dx: number;
  dy: number;
  x: number;
  y: number;
  /** Nothing while the viewport has no image. */
  point: ImagePoint | undefined;
}

/** How a press goes on until the button is let go. */
export interface PressDrag {
  move?(motion: Motion): void;
  /** Without a motion when another press ended this one. */
  release?(motion?: Motion): void;
}

/** A drag to follow, "done" when the press has had its whole effect, or nothing when it is left to the next. */
export type Claim = PressDrag | 'done' | null;
export type Claimant = (press: Press) => Claim;

const isMac = navigator.platform.startsWith('Mac');

/** With Ctrl, the Mac's single button is the right one. Elsewhere Ctrl is left to the tools. */
export const effectiveButton = ({ button, ctrlKey }: MouseEvent): number =>
  isMac && button === LEFT && ctrlKey ? RIGHT : button;

const BOTH_BUTTONS = 3;

function toolOf({ buttons }: MouseEvent, button: number): ToolId {
  const { both } = mouseScheme();
  if (both && (buttons & BOTH_BUTTONS) === BOTH_BUTTONS && button !== MIDDLE) return both;
  if (button === MIDDLE) return app.middle;
  return button === RIGHT ? app.tools.right : app.tools.left;
}

export function pressAt(viewport: Viewport, image: ImageRecord, event: MouseEvent): Press {
  const button = effectiveButton(event);
  const transform = viewport.transform(image);
  const { offsetX: x, offsetY: y } = event;
  return {
    viewport,
    event,
    button,
    tool: toolOf(event, button),
    image,
    transform,
    x,
    y,
    point: toImage(transform, x, y),
    view: { ...viewport.view },
    index: viewport.index,
    overlay: viewport.fusion && use('Fusion')?.adjusting(viewport) ? viewport.fusion.win : null,
    moved: false,
  };
}

function motionOf({ viewport, event: start, x, y }: Press, { clientX, clientY }: MouseEvent): Motion {
  const [dx, dy] = [clientX - start.clientX, clientY - start.clientY];
  const { image } = viewport;
  const point = image ? toImage(viewport.transform(image), x + dx, y + dy) : undefined;
  return { dx, dy, x: x + dx, y: y + dy, point };
}

let endCurrent: (() => void) | null = null;

export const isPressed = (): boolean => !!endCurrent;

/** Lets go of a press that is still held, or whose release never came. */
export function endPress(): void {
  endCurrent?.();
}

/** The whole page is listened to, since the mouse may leave the viewport. */
export function follow(press: Press, drag: PressDrag): void {
  const move = (event: MouseEvent) => {
    // The button was let go where the page could not see it.
    if (!event.buttons) {
      end();
      return;
    }
    const motion = motionOf(press, event);
    press.moved ||= Math.hypot(motion.dx, motion.dy) > CLICK_REACH;
    drag.move?.(motion);
  };
  const end = (motion?: Motion) => {
    removeEventListener('mousemove', move);
    removeEventListener('mouseup', up);
    endCurrent = null;
    drag.release?.(motion);
  };
  const up = (event: MouseEvent) => {
    if (event.button === press.event.button) end(motionOf(press, event));
  };
  endCurrent = () => end();
  addEventListener('mousemove', move);
  addEventListener('mouseup', up);
}
