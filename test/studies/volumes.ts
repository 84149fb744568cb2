/** Volumes straight from a formula, for the numeric cores: no files are written or read. */
import type { ImageRecord } from '../../src/base/records/images.ts';
import type { Volume } from '../../src/base/records/volumes.ts';

type Triple = [x: number, y: number, z: number];
export type Field = (x: number, y: number, z: number) => number;

/** An axial CT volume of so many millimetres, centred on the origin. */
export function volumeOf(extent: Triple, voxelMm: number | Triple, field: Field): Volume {
  const spacing: Triple = typeof voxelMm === 'number' ? [voxelMm, voxelMm, voxelMm] : voxelMm;
  const sizes = extent.map((mm, axis) => Math.round(mm / spacing[axis]!) + 1) as Triple;
  const origin = extent.map((mm) => -mm / 2) as Triple;
  const data = new Float32Array(sizes[0] * sizes[1] * sizes[2]);
  for (let k = 0, at = 0; k < sizes[2]; k++)
    for (let j = 0; j < sizes[1]; j++)
      for (let i = 0; i < sizes[0]; i++)
        data[at++] = field(origin[0] + i * spacing[0], origin[1] + j * spacing[1], origin[2] + k * spacing[2]);
  const slice = { modality: 'CT', colSpacing: spacing[0], rowSpacing: spacing[1], position: origin } as ImageRecord;
  return {
    slices: [slice],
    cols: sizes[0],
    rows: sizes[1],
    normal: [0, 0, 1],
    axes: [
      [1, 0, 0],
      [0, 1, 0],
      [0, 0, 1],
    ],
    sizes,
    spacing,
    plane: 'axial',
    data,
    min: -1000,
    max: 3000,
    measured: false,
  };
}

/** 1 well within `radius`, 0 well beyond it, a half at it: the blurred edge that a scanner gives. */
export const within = (away: number, radius: number): number => 1 / (1 + Math.exp((away - radius) / 0.18));

/** A 6 mm vessel of 400 HU that winds in an S along z, and touches a column of 1000 HU at one of its bends. */
export const S_TUBE = {
  middleX: (z: number) => 8 * Math.sin((z * Math.PI) / 32),
  /** How far a point lies from the vessel's middle line. */
  away(x: number, y: number, z: number): number {
    const slope = (Math.PI / 4) * Math.cos((z * Math.PI) / 32);
    return Math.hypot((x - S_TUBE.middleX(z)) / Math.hypot(1, slope), y);
  },
  /** Below 0 inside the column. */
  beyondColumn: (x: number, y: number) => Math.hypot(x - 17, y) - 6,
  value(x: number, y: number, z: number): number {
    const tube = within(S_TUBE.away(x, y, z), 3);
    return 40 + 360 * tube + 960 * within(S_TUBE.beyondColumn(x, y), 0);
  },
};
