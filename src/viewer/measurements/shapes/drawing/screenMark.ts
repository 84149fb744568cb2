import { toScreen } from '../../../../base/geometry/viewTransform.ts';
import type { ViewportPoint } from '../../../../base/records/points.ts';
import type { ViewTransform } from '../../../../base/records/views.ts';
import type { Mark } from '../mark.ts';
import { type Spaced, shapePts } from '../millimetres.ts';

/** A mark where it lies on the canvas. */
export interface ScreenMark {
  mark: Mark;
  pts: ViewportPoint[];
  /** The lines of a Cobb angle that is seen from one slice. */
  segments?: { pts: ViewportPoint[]; remote: boolean }[];
  pieces?: ViewportPoint[][];
}

export function placeMark(t: ViewTransform, image: Spaced, mark: Mark): ScreenMark {
  const segments = mark.cobbSegments?.map(({ pts, remote }) => ({
    pts: pts.map((point) => toScreen(t, point)),
    remote,
  }));
  if (segments) return { mark, segments, pts: segments.flatMap(({ pts }) => pts) };
  const pieces = mark.pieces?.map((piece) => piece.map((point) => toScreen(t, point)));
  return { mark, pieces, pts: (mark.vpts ?? shapePts(image, mark)).map((point) => toScreen(t, point)) };
}
