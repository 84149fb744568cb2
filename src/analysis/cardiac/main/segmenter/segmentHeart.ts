/**
 * Labels one phase of a short axis without a trained model, by brightness, roundness and the likeness of neighbouring
 * slices. It gives a draft for the doctor to correct.
 */
import { CELLS, LBL, type Mask } from '../../shortAxis/core/labels.ts';
import { type Cavity, fitWall } from './leftVentricle.ts';
import { dilate, type Plane, planeOf } from './planes.ts';
import { fitRightCavity, septumDirection, type WalledSlice } from './rightVentricle.ts';
import { ringMask } from './rings.ts';
import { traceBeat } from './traceBeat.ts';
import { ventricleSlices } from './ventricleEnds.ts';

/** Millimetres by which the right cavity may reach beyond that of the slice before. */
const RV_GROWTH = { toBase: 14, toApex: 4 };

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

function labelled(volume: Float32Array, planes: readonly Plane[], traced: readonly { z: number; cavity: Cavity }[]) {
  const depth = planes.length;
  const slices = traced.map(({ z, cavity }) => {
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

/** Signals of 0 to 1 in, labels out, for each phase of a beat; all laid out as label volumes. */
export function segmentBeat(volumes: readonly Float32Array[]): Uint8Array[] {
  const depth = volumes[0]!.length / CELLS;
  const planes = volumes.map((volume) => Array.from({ length: depth }, (_, z) => planeOf(volume, z)));
  const { slices, first } = traceBeat(planes);
  const kept = first ? ventricleSlices(slices, slices.indexOf(first)) : [];
  return volumes.map((volume, t) => {
    const traced = (kept[t] ?? []).map(({ z, cavities }) => ({ z, cavity: cavities[t]! }));
    return labelled(volume, planes[t]!, traced);
  });
}
