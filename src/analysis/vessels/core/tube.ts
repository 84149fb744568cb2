/** Spheres that together cover a vessel, for the 3D view to keep what lies inside them. */

import { add, distance, moved } from '../../../base/geometry/vectors.ts';
import type { PatientPoint } from '../../../base/records/points.ts';
import { median } from '../../../volumes/vessels/values.ts';
import { isOutlined, type Lumens } from './line.ts';

/** Of a vessel without contours. */
const USUAL_RADIUS_MM = 6;
/** A section so many times wider than the vessel has leaked into a neighbour. */
const LEAKED = 1.8;

/** With the wall and a margin around it. */
const reachOf = (radius: number) => Math.max(4, 1.3 * radius + 2.5);

export function tubeAround(points: readonly PatientPoint[], Q: Lumens): { p: PatientPoint; r: number }[] {
  const lumens = Q.filter(isOutlined).map(({ centre, R }) => ({ centre, radius: Math.max(...R) }));
  const usual = lumens.length ? median(lumens.map(({ radius }) => radius)) : USUAL_RADIUS_MM;
  const alongLine = points.slice(1).flatMap((to, i) => {
    const from = points[i]!;
    const steps = Math.max(1, Math.ceil(distance(from, to)));
    return Array.from({ length: steps + 1 }, (_, step) => moved(from, add(to, from, -1), step / steps));
  });
  return [
    ...lumens.map(({ centre, radius }) => ({ p: centre, r: reachOf(Math.min(radius, LEAKED * usual)) })),
    ...alongLine.map((p) => ({ p, r: reachOf(usual) })),
  ];
}
