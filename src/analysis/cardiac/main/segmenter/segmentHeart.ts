/**
 * Labels a short axis without a trained model, by brightness, roundness and the likeness of neighbouring slices and
 * phases. It gives a draft for the doctor to correct.
 */
import type { Point } from '../../shared/view.ts';
import { CELLS, LBL, type Mask } from '../../shortAxis/core/labels.ts';
import { evenOutLight } from './coilShading.ts';
import { beyondEdge, drawnIn, fitWall } from './leftVentricle.ts';
import { dilate, planeOf } from './planes.ts';
import { fitRightCavity, septumDirection, type WalledSlice } from './rightVentricle.ts';
import { ringMask } from './rings.ts';
import { traceBeat } from './traceBeat.ts';
import { ventricleSlices } from './ventricleEnds.ts';

/** Millimetres by which the right cavity may reach beyond that of the slice before. */
const RV_GROWTH = { toBase: 14, toApex: 4 };

/** Millimetres. In narrower cavities papillary muscles fill the edge. */
const PLAIN_RADIUS = 14;

/** Where the right cavity is looked for first, along slices that run from the apex to the base. */
const startOf = (slices: readonly unknown[]): number => Math.floor(slices.length * 0.6);

function traceRightCavity(slices: readonly WalledSlice[], septum: Point): (Mask | undefined)[] {
  const start = startOf(slices);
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

interface HeartSlice extends WalledSlice {
  z: number;
  right?: Mask;
}

/** The right cavities of a beat, on one side of the left ventricle. */
function withRightCavities(phases: readonly HeartSlice[][]): HeartSlice[][] {
  const middle = phases.flatMap((slices) => slices.slice(Math.max(0, startOf(slices) - 1), startOf(slices) + 2));
  if (!middle.length) return [...phases];
  const septum = septumDirection(middle);
  return phases.map((slices) => {
    const rights = traceRightCavity(slices, septum);
    return slices.map((slice, i) => ({ ...slice, right: rights[i] }));
  });
}

/** A part of the right cavity that comes or goes for a single phase is a mistake: two of three neighbours decide. */
function steadyRight(phases: readonly HeartSlice[][], t: number, { z, right }: HeartSlice): (cell: number) => boolean {
  const beside = [phases.at(t - 1)!, phases[(t + 1) % phases.length]!].map((slices) =>
    slices.find((slice) => slice.z === z),
  );
  const [before, after] = beside;
  if (phases.length < 3 || !before || !after) return (cell) => !!right?.[cell];
  return (cell) => Number(!!right?.[cell]) + Number(!!before.right?.[cell]) + Number(!!after.right?.[cell]) >= 2;
}

/** Signals of 0 to 1 in, labels out, for each phase of a beat; all laid out as label volumes. */
export function segmentBeat(volumes: readonly Float32Array[]): Uint8Array[] {
  const depth = volumes[0]!.length / CELLS;
  const planes = volumes.map((volume) => Array.from({ length: depth }, (_, z) => planeOf(volume, z)));
  evenOutLight(planes);
  const { slices, first } = traceBeat(planes);
  const kept = first ? ventricleSlices(slices, slices.indexOf(first)) : [];
  const sights = kept.flatMap((traced, t) =>
    traced.map(({ z, cavities }) => ({ plane: planes[t]![z]!, cavity: cavities[t]! })),
  );
  const tooFar = beyondEdge(sights.filter(({ cavity }) => cavity.radius > PLAIN_RADIUS));
  const phases = withRightCavities(
    kept.map((traced, t) =>
      traced.map(({ z, cavities }): HeartSlice => {
        const [plane, cavity] = [planes[t]![z]!, drawnIn(cavities[t]!, tooFar)];
        return { z, plane, cavity, left: ringMask(cavity.centre, fitWall(plane, cavity)) };
      }),
    ),
  );
  return volumes.map((volume, t) => {
    const labels = new Uint8Array(volume.length);
    for (const slice of phases[t] ?? []) {
      const blood = ringMask(slice.cavity.centre, slice.cavity.endo);
      const isRight = steadyRight(phases, t, slice);
      for (let cell = 0; cell < CELLS; cell++)
        labels[cell * depth + slice.z] = blood[cell] ? LBL.lv : slice.left[cell] ? LBL.myo : isRight(cell) ? LBL.rv : 0;
    }
    return labels;
  });
}
