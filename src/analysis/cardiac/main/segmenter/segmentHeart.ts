/**
 * Labels one phase of a short axis without a trained model, by brightness, roundness and the likeness of neighbouring
 * slices. It gives a draft for the doctor to correct.
 */
import { gap } from '../../shortAxis/core/contourLines.ts';
import { CELLS, LBL, type Mask } from '../../shortAxis/core/labels.ts';
import { findCavity, type Pool, poolNear, poolsOn } from './bloodPools.ts';
import { type Cavity, fitCavity, fitWall, walledShare } from './leftVentricle.ts';
import { dilate, mean, type Plane, planeOf } from './planes.ts';
import { fitRightCavity, septumDirection, type WalledSlice } from './rightVentricle.ts';
import { ringMask } from './rings.ts';

interface Traced {
  z: number;
  cavity: Cavity;
  walled: number;
}

/** Millimetres by which the right cavity may reach beyond that of the slice before. */
const RV_GROWTH = { toBase: 14, toApex: 4 };

/** Blood in a wall, and not far from the cavity before it. */
function continues(cavity: Cavity, before: Cavity, first: Cavity): boolean {
  const { blood, muscle, radius, closed, centre } = cavity;
  const distinct = muscle < 0.8 * blood && blood > 0.35 * before.blood;
  // Past the apex lies fat, which would make a cavity that has narrowed wide again.
  const widens = before.radius < 0.7 * first.radius && radius > before.radius + 2;
  return distinct && closed >= 0.6 && radius >= 2.5 && !widens && gap(centre, before.centre) <= 6 + before.radius / 2;
}

/** The cavities on one side of the first, nearest first. */
function follow(planes: readonly Plane[], pools: readonly Pool[][], first: Traced, way: number): Traced[] {
  const traced: Traced[] = [];
  let before = first.cavity;
  for (let z = first.z + way; planes[z]; z += way) {
    const pool = poolNear(pools[z], before.centre);
    const starts = [
      pool,
      { centre: before.centre, radius: before.radius * 0.9 },
      { ...before, radius: before.radius / 2 },
    ];
    const fits = starts.flatMap((start) => (start && fitCavity(planes[z]!, start.centre, start.radius)) ?? []);
    const [best] = fits
      .filter((cavity) => continues(cavity, before, first.cavity))
      .map((cavity) => ({ z, cavity, walled: walledShare(planes[z]!, cavity, first.cavity) }))
      .sort((a, b) => b.walled - a.walled);
    if (!best) break;
    traced.push(best);
    before = best.cavity;
  }
  return traced;
}

/** The wall opens for the outflow tract on the last slice of the ventricle; above it the atrium has hardly any. */
function isAtrium({ cavity, walled }: Traced, below: Traced, middle: Traced): boolean {
  const share = walled / middle.walled;
  // A cavity that is still closed all round has only a thin or a bright stretch of wall.
  const afterOutflow = below.walled / middle.walled < 0.9 && cavity.closed < 0.97;
  const narrows = cavity.radius < 0.85 * below.cavity.radius;
  return share < (afterOutflow ? 0.75 : narrows ? 0.6 : 0.48);
}

/** From the apex to the last slice below the mitral valve. */
function traceVentricle(planes: readonly Plane[]): Traced[] {
  const pools = planes.map(poolsOn);
  const found = findCavity(pools);
  const cavity = found && fitCavity(planes[found.z]!, found.pool.centre, found.pool.radius);
  if (!found || !cavity || !continues(cavity, cavity, cavity)) return [];
  const first = { z: found.z, cavity, walled: walledShare(planes[found.z]!, cavity, cavity) };
  const traced = [...follow(planes, pools, first, -1).reverse(), first, ...follow(planes, pools, first, 1)];

  const width = (end: Traced[]) => mean(end.map((one) => one.cavity.radius));
  if (width(traced.slice(0, 2)) > width(traced.slice(-2))) traced.reverse();
  const above = traced.findIndex((one, i) => i > traced.indexOf(first) && isAtrium(one, traced[i - 1]!, first));
  return above < 0 ? traced : traced.slice(0, above);
}

/** `slices` run from the apex to the base. */
function traceRightCavity(slices: readonly WalledSlice[]): (Mask | undefined)[] {
  const start = Math.floor(slices.length * 0.6);
  const septum = septumDirection(slices.slice(Math.max(0, start - 1), start + 2));
  const masks: (Mask | undefined)[] = [];
  masks[start] = fitRightCavity(slices[start]!, septum);
  for (let i = start + 1; i < slices.length; i++)
    masks[i] = fitRightCavity(slices[i]!, septum, masks[i - 1] && dilate(masks[i - 1]!, RV_GROWTH.toBase));
  for (let i = start - 1; i >= 0 && masks[i + 1]; i--) {
    // The septum moves inwards as the left ventricle narrows, and the right cavity with it.
    const narrowing = Math.max(0, slices[i + 1]!.cavity.radius - slices[i]!.cavity.radius);
    masks[i] = fitRightCavity(slices[i]!, septum, dilate(masks[i + 1]!, RV_GROWTH.toApex + narrowing));
  }
  return masks;
}

/** Signals of 0 to 1 in, labels out; both laid out as a label volume. */
export function segmentHeart(volume: Float32Array): Uint8Array {
  const depth = volume.length / CELLS;
  const planes = Array.from({ length: depth }, (_, z) => planeOf(volume, z));
  const slices = traceVentricle(planes).map(({ z, cavity }) => {
    const plane = planes[z]!;
    return { z, plane, cavity, left: ringMask(cavity.centre, fitWall(plane, cavity)) };
  });
  const labels = new Uint8Array(volume.length);
  const rights = slices.length ? traceRightCavity(slices) : [];
  slices.forEach(({ z, cavity, left }, i) => {
    const blood = ringMask(cavity.centre, cavity.endo);
    for (let cell = 0; cell < CELLS; cell++)
      labels[cell * depth + z] = blood[cell] ? LBL.lv : left[cell] ? LBL.myo : rights[i]?.[cell] ? LBL.rv : 0;
  });
  return labels;
}
