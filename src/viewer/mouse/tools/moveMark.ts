/** Moving measurements along their slice. */

import { add } from '../../../base/geometry/vectors.ts';
import type { Measurement, VertebraLabel } from '../../../base/records/measurements.ts';
import type { ImagePoint, PatientPoint } from '../../../base/records/points.ts';
import type { Viewport } from '../../display/viewport.ts';
import { updateDerived } from '../../measurements/derived.ts';
import { followChange } from '../../measurements/mirror/reflections.ts';
import type { Mark } from '../../measurements/shapes/mark.ts';
import type { Motion, Press } from '../press.ts';

type Move = (dx: number, dy: number) => void;

/** Moves a measurement by image pixels from where it is now. `follows` says which of its points do. */
export function mover(viewport: Viewport, measurement: Measurement, follows = (_: number): boolean => true): Move {
  const mark: Mark = measurement;
  const { pts, edge } = structuredClone({ pts: mark.pts, edge: mark.edge });
  return (dx, dy) => {
    const moved = ([x, y]: ImagePoint): ImagePoint => [x + dx, y + dy];
    mark.pts = pts.map((point, i) => (follows(i) ? moved(point) : point));
    if (edge) mark.edge = edge.map(moved);
    updateDerived(viewport, measurement, viewport.image);
    followChange(viewport, viewport.image, measurement);
  };
}

/** Moves a vertebra label within the plane of the shown image. */
export function labelMover({ viewport, image, transform }: Press, label: VertebraLabel): (motion: Motion) => void {
  const { pos } = label;
  return ({ dx, dy }) => {
    const shift = viewport.screenDir(image, transform, dx, dy);
    if (shift) label.pos = add(pos, shift) as PatientPoint;
  };
}
