/** The panel's sizes and places. Stored ones may be anything: they are limited, never refused. */
import { clamp } from '../../base/numbers.ts';
import type { PopupPlace } from '../../kit/popupPlace.ts';

export interface Size {
  width: number;
  height: number;
}

export const LEAST_WIDTH = 360;
const LEFT_FOR_IMAGES = 320;
/** For the series column and two images side by side. */
const LEFT_BY_ITSELF = 840;
const USUAL_WIDTH = 560;
const ASSISTANT_WIDTH = 160;
const FLOATING = { width: 820, height: 700, leastHeight: 320, margin: 20, right: 24, top: 84 };
/** In a window of its own. */
export const OWN_WINDOW: Size = { width: 590, height: 740 };

/** NaN stands for a missing part. */
function storedNumbers(stored: string): [number, number, number, number] {
  const parts = stored.split(',');
  const at = (i: number) => (/^-?\d+$/.test(parts[i] ?? '') ? Number(parts[i]) : Number.NaN);
  return [at(0), at(1), at(2), at(3)];
}

export const mostDockWidth = (windowWidth: number): number => Math.max(LEAST_WIDTH, windowWidth - LEFT_FOR_IMAGES);

export const dockWidth = (wanted: number, windowWidth: number): number =>
  Math.round(clamp(wanted, LEAST_WIDTH, mostDockWidth(windowWidth)));

/** What the panel takes until the doctor drags it. */
export const usualDockWidth = (hasAssistant: boolean, windowWidth: number): number =>
  clamp(windowWidth - LEFT_BY_ITSELF, LEAST_WIDTH, USUAL_WIDTH) + (hasAssistant ? ASSISTANT_WIDTH : 0);

/** From "left,top,width,height"; always inside the window. */
export function floatBounds(stored: string, room: Size): Required<PopupPlace> {
  const [left, top, storedWidth, storedHeight] = storedNumbers(stored);
  const width = Math.min(storedWidth >= LEAST_WIDTH ? storedWidth : FLOATING.width, room.width - FLOATING.margin);
  const height = Math.min(
    storedHeight >= FLOATING.leastHeight ? storedHeight : FLOATING.height,
    room.height - FLOATING.margin,
  );
  return {
    left: clamp(Number.isNaN(left) ? room.width - width - FLOATING.right : left, 0, room.width - width),
    top: clamp(Number.isNaN(top) ? FLOATING.top : top, 0, room.height - height),
    width,
    height,
  };
}
