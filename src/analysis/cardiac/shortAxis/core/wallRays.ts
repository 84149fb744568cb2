/** The wall of one slice, measured along rays from the centre of its cavity. */
import type { Point } from '../../shared/view.ts';
import { linesOf, nearestOn, type SoftField, softField } from './contourLines.ts';
import { centroid, G, perSlice, REGION, type Slice, talliesOf } from './labels.ts';
import { rayAngle } from './segments.ts';

export interface WallRay {
  /** From the centre to the endocardium. */
  radius: number;
  /** From there to the nearest point of the epicardium: across the wall, not along the ray. */
  thickness: number;
}

const LONGEST_RAY = 70;

/** The outermost place on a ray where the field reaches half height; 0 when it never does. */
function radiusAt({ values }: SoftField, centre: Point, angle: number): number {
  const [cos, sin] = [Math.cos(angle), Math.sin(angle)];
  for (let radius = LONGEST_RAY; radius > 0; radius -= 0.25) {
    const x = centre[0] + radius * cos - 0.5;
    const y = centre[1] + radius * sin - 0.5;
    if (x < 0 || y < 0 || x >= G - 1 || y >= G - 1) continue;
    const cell = Math.floor(x) * G + Math.floor(y);
    const left = values[cell]! + (values[cell + 1]! - values[cell]!) * (y - Math.floor(y));
    const right = values[cell + G]! + (values[cell + G + 1]! - values[cell + G]!) * (y - Math.floor(y));
    if (left + (right - left) * (x - Math.floor(x)) >= 0.5) return radius;
  }
  return 0;
}

function measure(slice: Slice, rays: number): (WallRay | undefined)[] | undefined {
  const centre = centroid([talliesOf(slice).lv]);
  const [endo, epi] = [softField(slice, REGION.endo), softField(slice, REGION.epi)];
  const [outline] = linesOf(slice)
    .filter(({ kind }) => kind === 'epi')
    .sort((a, b) => b.pts.length - a.pts.length);
  if (!centre || !endo || !epi || !outline) return undefined;
  return Array.from({ length: rays }, (_, ray) => {
    const angle = rayAngle(ray, rays);
    const radius = radiusAt(endo, centre, angle);
    if (!radius || radiusAt(epi, centre, angle) <= radius) return undefined;
    const point: Point = [centre[0] + radius * Math.cos(angle), centre[1] + radius * Math.sin(angle)];
    return { radius, thickness: nearestOn(outline.pts, point).d };
  });
}

const measured = perSlice(() => new Map<number, ReturnType<typeof measure>>());

/** A ray that meets no wall has no entry; a slice without a left ventricle has no rays. */
export function wallRays(slice: Slice, rays: number): (WallRay | undefined)[] | undefined {
  const known = measured(slice);
  if (!known.has(rays)) known.set(rays, measure(slice, rays));
  return known.get(rays);
}
