import { clamp } from '../../base/numbers.ts';

/** As much wheel distance zooms by the factor e. */
const DISTANCE = 300;
/** A trackpad sends many small distances; one click of a mouse wheel sends 100 pixels or more. */
const MOST = 1.15;

/** The factor by which one wheel event zooms. */
export const wheelZoom = ({ deltaX, deltaY }: WheelEvent): number =>
  clamp(Math.exp(-(deltaY || deltaX) / DISTANCE), 1 / MOST, MOST);
